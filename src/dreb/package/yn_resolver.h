// Reads the header of a package, which shows what the package is. Error codes are those of
// package_error.h, dreb_error.h and the reader. After a failure, the record may be partly filled.
#pragma once

#include <cstddef>
#include <cstdint>

#include "dreb/base/heap.h"
#include "dreb/base/reader.h"
#include "dreb/task_types/content_id.h"

namespace oru {

struct OruPkgInformation {
  enum Kind : int32_t { kUnknown, kGame, kPatch, kAddOn, kAddOnWithoutData };
  struct Table {
    bool present = false;
    uint64_t offset = 0;  // from the package's start; may be beyond its end
    uint64_t size = 0;
  };

  OruTaskContentId content_id;
  Kind kind = kUnknown;
  uint64_t package_size = 0;
  uint64_t value_7c = 0;  // each value_ is named after its offset in the header
  uint32_t first_count = 0;
  uint32_t second_count = 0;
  uint64_t value_420 = 0;
  uint64_t value_428 = 0;
  uint64_t value_410 = 0;
  uint64_t value_418 = 0;
  Table chunk_table;   // the chunks of a game or a patch
  Table second_table;  // for a patch, the chunks of the game that it belongs to
  uint8_t digest[32] = {};
};

struct OruNewEntitlementMeta {
  orustring package_url;
  orustring title;
  orustring icon_url;
};

class OruYnResolver {
 public:
  static constexpr uint32_t getPkgHeaderSize() { return 0x10000; }

  // Reads the header of a package. `reader` must be open.
  static int32_t GetPkgInfo(OruReader& reader, OruPkgInformation& info);
  static int32_t getPkgInfo(const void* bytes, size_t length, OruPkgInformation& info);
  // Reads the headers of a package and its patch. Fails unless `patch` is a patch of this package.
  static int32_t GetPkgInfo(OruReader& package, OruReader& patch, OruPkgInformation& package_info,
                            OruPkgInformation& patch_info);

  // Asks the commerce service for the URL, the title and the icon of something that the user has
  // bought.
  static int32_t getNewEntitlementMeta(int32_t user_id, const orustring& entitlement_id,
                                       OruNewEntitlementMeta& meta);
};

}  // namespace oru
