// Reads the update list as it arrives. Attributes in brackets may be missing:
//
//   update_data_list
//     region id                  only the first with the console's id is read
//       force_update
//         system level0_system_version level1_system_version
//           product_requirement id level1_system_version level2_system_version
//         system_ex id level1_system_version level2_system_version
//       system_vog version [label]
//         update_data [update_type]
//           image [size]         its text is the package's address
//       system_ex_vog id version label
//         update_data, image     the same
//       recovery_vog [type]
//         preinst_vog version
//         system_vog version label
//         system_ex_vog id version label
//         image [size]
//
// Other elements are passed over, but for those before the image of the first two packages. What
// follows an image in its package is not read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "common_lib/xml/sax/raw_parser.h"
#include "updater/checker/system/update_list.h"

namespace kro::Updater::Checker {

// 0x05050000 for "05.050.000" and 0x05500000 for "5.5.0". Only ten characters are looked at.
std::optional<uint32_t> ConvertSystemVersion(std::string_view text);

// For one document.
class UpdateListParser final : private zHro::SAX::DocumentHandler {
 public:
  // `list` outlives the parser, and keeps what came before a failure.
  UpdateListParser(std::string region, UpdateList* list)
      : region_(std::move(region)), list_(*list) {}

  int32_t Initialize();
  // A piece may end anywhere, and be empty. 0, a code of the grammar, or the XML parser's.
  int32_t Parse(std::string_view piece, bool last);

 private:
  class Attributes;

  enum class State {
    kOutside,
    kRoot,
    kRegion,
    kForceUpdate,
    kSystemRequirement,
    kPackage,     // before its update_data
    kUpdateData,  // before its image
    kRecovery,    // before its image
    kImage,
    kAfterImage,
  };

  int32_t startElement(void*, const char* name, int32_t length,
                       zHro::AttributeList& attributes) override;
  int32_t endElement(void*, const char* name, int32_t length) override;
  int32_t characters(void*, const char* text, int32_t length) override;
  int32_t entityData(void* context, int32_t, const char* text, int32_t length) override {
    return characters(context, text, length);
  }
  int32_t startDocument(void*) override { return 0; }
  int32_t endDocument(void*) override { return 0; }
  int32_t skippedText(void*, int32_t, const char*, int32_t) override { return 0; }
  int32_t fatalError(void*, int32_t) override { return 0; }

  // These return 0 or the grammar's code.
  int32_t Start(std::string_view name, Attributes& attributes);
  int32_t StartInRegion(std::string_view name, Attributes& attributes);
  int32_t StartInForceUpdate(std::string_view name, Attributes& attributes);
  int32_t StartInPackage(std::string_view name, Attributes& attributes);
  int32_t StartInRecovery(std::string_view name, Attributes& attributes);
  int32_t StartImage(Attributes& attributes);
  int32_t End(std::string_view name);

  void OpenPackage(State state, Vog& package, std::string_view element);
  int32_t Enter(State state);

  const std::string region_;
  UpdateList& list_;
  zHro::SAX::Parser parser_;
  int32_t result_ = 0;

  State state_ = State::kOutside;
  bool region_found_ = false;
  bool stray_child_seen_ = false;
  Vog* package_ = nullptr;
  std::string_view package_element_;
  UpdateData item_;
};

}  // namespace kro::Updater::Checker
