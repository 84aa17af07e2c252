// Reads the update list piece by piece as it arrives. For each region, the list names the newest
// packages of the system software, and the lowest versions that a console may have:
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
//         update_data, image     as in system_vog
//       recovery_vog [type]
//         preinst_vog version
//         system_vog version label
//         system_ex_vog id version label
//         image [size]
//
// Attributes in brackets may be missing. Unknown elements are skipped, except before the image of a
// system_vog or system_ex_vog, where they make the list malformed. What follows an image in its
// package is not read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "common_lib/xml/sax/raw_parser.h"
#include "updater/checker/system/update_list.h"

namespace kro::Updater::Checker {

// Returns a version as a number: 0x05050000 for "05.050.000". If it has three parts, zeros are
// added at the end of a short second or third part, so "5.5.0" means "05.500.000". Reads the first
// ten characters, and returns nothing if one is neither a digit nor one of the two dots.
std::optional<uint32_t> ConvertSystemVersion(std::string_view text);

// Reads one list.
class UpdateListParser final : private zHro::SAX::DocumentHandler {
 public:
  // `list` must live longer than the parser. After a failure, it holds what had been read by then.
  UpdateListParser(std::string region, UpdateList* list)
      : region_(std::move(region)), list_(*list) {}

  int32_t Initialize();
  // Reads the next piece, which may end anywhere and may be empty. Returns 0, the XML parser's
  // code, or the code for what is wrong with the list (events/updater_error.h).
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

  // Handles an element's start tag. Returns 0, or the code for what is wrong with the list.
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
