#include "updater/checker/system/update_list_parser.h"

#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "platform/log.h"
#include "updater/events/updater_error.h"
#include "updater/update/console.h"

namespace kro::Updater::Checker {

constexpr size_t kLongestImageText = 1024;
constexpr size_t kLongestKeptText = 1023;

std::optional<uint32_t> ConvertSystemVersion(std::string_view text) {
  uint32_t fields[3] = {};
  int index = 0;
  int digits = 0;
  const auto pad = [&](uint32_t& field) { field <<= 4 * std::max(3 - digits, 0); };
  for (const char c : text.substr(0, 10)) {
    if (c >= '0' && c <= '9') {
      fields[index] = fields[index] * 16 + (c - '0');
      ++digits;
    } else if (c == '.' && index < 2) {
      if (index == 1) pad(fields[1]);
      ++index;
      digits = 0;
    } else {
      return std::nullopt;
    }
  }
  pad(fields[2]);
  return fields[0] << 24 | fields[1] << 12 | fields[2];
}

// Reads the attributes of one element, and remembers whether a required one was missing or
// malformed.
class UpdateListParser::Attributes {
 public:
  explicit Attributes(const zHro::AttributeList& list) : list_(list) {}

  std::optional<std::string> Optional(std::string_view name) const {
    const zHro::Attr* attribute = list_.GetAttribute(name);
    if (attribute == nullptr) return std::nullopt;
    return std::string(attribute->value().substr(0, kLongestKeptText));
  }
  std::string Text(std::string_view name) { return Require(Optional(name)); }
  uint32_t Version(std::string_view name) { return Require(ConvertSystemVersion(Text(name))); }

  int32_t CompleteOr(int32_t error) const { return complete_ ? 0 : error; }

 private:
  template <typename T>
  T Require(std::optional<T> value) {
    if (!value) complete_ = false;
    return std::move(value).value_or(T());
  }

  const zHro::AttributeList& list_;
  bool complete_ = true;
};

int32_t UpdateListParser::Initialize() {
  if (const int32_t result = parser_.Initialize(nullptr); result < 0) {
    platform::Log("[ERROR]Parser::Initialize() failed : %x\n\n", result);
    return result;
  }
  parser_.SetResolveEntity(true);
  parser_.SkipIgnorableWhiteSpace(true);
  parser_.SetHandler(this);
  return 0;
}

int32_t UpdateListParser::Parse(std::string_view piece, bool last) {
  const int32_t result = parser_.Parse(reinterpret_cast<const uint8_t*>(piece.data()),
                                       static_cast<uint32_t>(piece.size()), last);
  return result_ != 0 ? result_ : std::min(result, 0);
}

int32_t UpdateListParser::startElement(void*, const char* name, int32_t length,
                                       zHro::AttributeList& attributes) {
  Attributes reader(attributes);
  return result_ = Start(std::string_view(name, length), reader);
}

int32_t UpdateListParser::endElement(void*, const char* name, int32_t length) {
  return result_ = End(std::string_view(name, length));
}

int32_t UpdateListParser::characters(void*, const char* text, int32_t length) {
  if (state_ != State::kImage) return 0;
  if (item_.url.size() + length > kLongestImageText) return result_ = kTooLong;
  item_.url.append(text, length);
  return 0;
}

int32_t UpdateListParser::Start(std::string_view name, Attributes& attributes) {
  switch (state_) {
    case State::kOutside:
      return name == "update_data_list" ? Enter(State::kRoot) : kBadRoot;
    case State::kRoot:
      if (name != "region" || region_found_) return 0;
      region_found_ = attributes.Text("id") == region_;
      return region_found_ ? Enter(State::kRegion) : attributes.CompleteOr(kBadRegion);
    case State::kRegion:
      return StartInRegion(name, attributes);
    case State::kForceUpdate:
      return StartInForceUpdate(name, attributes);
    case State::kSystemRequirement:
      if (name != "product_requirement") return 0;
      list_.force.titles.push_back({attributes.Text("id").substr(0, ForceUpdate::kIdLength),
                                    attributes.Version("level1_system_version"),
                                    attributes.Version("level2_system_version")});
      return attributes.CompleteOr(kBadProductRequirement);
    case State::kPackage:
      return StartInPackage(name, attributes);
    case State::kUpdateData:
      return name == "image" ? StartImage(attributes) : 0;
    case State::kRecovery:
      return StartInRecovery(name, attributes);
    case State::kImage:
    case State::kAfterImage:
      break;
  }
  return 0;
}

int32_t UpdateListParser::StartInRegion(std::string_view name, Attributes& attributes) {
  if (name == "force_update") return Enter(State::kForceUpdate);
  if (name == "system_vog") {
    OpenPackage(State::kPackage, list_.system, "system_vog");
    package_->version = attributes.Version("version");
    package_->label = attributes.Optional("label").value_or(attributes.Text("version"));
    return attributes.CompleteOr(kBadSystemVog);
  }
  if (name == "system_ex_vog") {
    OpenPackage(State::kPackage, list_.system_ex, "system_ex_vog");
    package_->product_id = attributes.Text("id");
    package_->version = attributes.Version("version");
    package_->label = attributes.Text("label");
    return attributes.CompleteOr(kBadSystemExVog);
  }
  if (name == "recovery_vog") {
    OpenPackage(State::kRecovery, list_.recovery, "recovery_vog");
    if (const auto type = attributes.Optional("type")) list_.recovery.type = *type;
  }
  return 0;
}

int32_t UpdateListParser::StartInForceUpdate(std::string_view name, Attributes& attributes) {
  ForceUpdate& force = list_.force;
  if (name == "system") {
    Enter(State::kSystemRequirement);
    force.system_level0 = attributes.Version("level0_system_version");
    force.system_level1 = attributes.Version("level1_system_version");
    return attributes.CompleteOr(kBadSystemRequirement);
  }
  if (name == "system_ex") {
    attributes.Text("id");  // required, but not used
    force.system_ex_level1 = attributes.Version("level1_system_version");
    force.system_ex_level2 = attributes.Version("level2_system_version");
    return attributes.CompleteOr(kBadSystemExRequirement);
  }
  return 0;
}

int32_t UpdateListParser::StartInPackage(std::string_view name, Attributes& attributes) {
  const bool in_system = package_ == &list_.system;
  if (name != "update_data") {
    stray_child_seen_ = true;
    return in_system ? 0 : kUnexpectedChild;
  }
  if (stray_child_seen_) return kUnexpectedChild;
  const std::string type = attributes.Optional("update_type").value_or("full");
  if (type != "full" && type != "patch") return kBadUpdateType;
  item_.type = type == "full" ? UpdateType::kFull : UpdateType::kPatch;
  return Enter(State::kUpdateData);
}

int32_t UpdateListParser::StartInRecovery(std::string_view name, Attributes& attributes) {
  RecoveryVog& recovery = list_.recovery;
  if (name == "preinst_vog") {
    recovery.preinst_version = attributes.Text("version");
    return attributes.CompleteOr(kBadPreinstVog);
  }
  if (name == "system_vog") {
    recovery.version = attributes.Version("version");
    recovery.label = attributes.Text("label");
    return attributes.CompleteOr(kBadSystemVog);
  }
  if (name == "system_ex_vog") {
    recovery.product_id = attributes.Text("id");
    recovery.system_ex_version = attributes.Text("version");
    recovery.system_ex_label = attributes.Text("label");
    return attributes.CompleteOr(kBadSystemExVog);
  }
  return name == "image" ? StartImage(attributes) : 0;
}

int32_t UpdateListParser::StartImage(Attributes& attributes) {
  const std::string size = attributes.Optional("size").value_or("");
  item_.size = std::min<uint64_t>(strtoull(size.c_str(), nullptr, 10), UINT32_MAX);
  return Enter(State::kImage);
}

int32_t UpdateListParser::End(std::string_view name) {
  switch (state_) {
    case State::kOutside:
      break;
    case State::kRoot:
      if (name != "update_data_list") return 0;
      return region_found_ ? Enter(State::kOutside) : kRegionNotListed;
    case State::kRegion:
      return name == "region" ? Enter(State::kRoot) : 0;
    case State::kSystemRequirement:
      if (name == "system") return Enter(State::kForceUpdate);
      [[fallthrough]];
    case State::kForceUpdate:
      return name == "force_update" ? Enter(State::kRegion) : 0;
    case State::kPackage:
    case State::kUpdateData:
      return kMissingChild;
    case State::kImage:
      if (name != "image") return 0;
      package_->items.push_back(
          {item_.type, item_.size,
           std::string(base::TrimWhiteSpace(item_.url).substr(0, kLongestKeptText))});
      return Enter(State::kAfterImage);
    case State::kRecovery:
    case State::kAfterImage:
      return name == package_element_ ? Enter(State::kRegion) : 0;
  }
  return 0;
}

void UpdateListParser::OpenPackage(State state, Vog& package, std::string_view element) {
  state_ = state;
  package_ = &package;
  package_element_ = element;
  item_ = {};
}

int32_t UpdateListParser::Enter(State state) {
  state_ = state;
  return 0;
}

}  // namespace kro::Updater::Checker
