#include "lab/settings_writer.h"

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <span>
#include <sstream>
#include <stdexcept>
#include <string>

#include "system/regmgr/settings_file.h"

namespace lab {
namespace {

using settings_file::BytesOf;
using settings_file::DataDigest;
using settings_file::Header;
using settings_file::Record;

using Bytes = std::vector<uint8_t>;

void Append(Bytes& bytes, std::span<const uint8_t> more) {
  bytes.insert(bytes.end(), more.begin(), more.end());
}

std::map<std::string, Setting> SettingsByName() {
  std::map<std::string, Setting> settings;
  for (const Setting& setting : kSettings) settings[setting.name] = setting;
  for (const auto& [name, ids, type, size] : kSlotSettings) {
    for (size_t slot = 0; slot < ids.size(); ++slot) {
      settings[name + ("[" + std::to_string(slot) + "]")] = {name, ids[slot], type, size};
    }
  }
  return settings;
}

int64_t ParseNumber(const std::string& text) {
  char* end;
  errno = 0;
  const int64_t number = text.starts_with('-')
                             ? strtoll(text.c_str(), &end, 0)
                             : static_cast<int64_t>(strtoull(text.c_str(), &end, 0));
  if (text.empty() || *end != '\0' || errno != 0) throw std::runtime_error("not a number");
  return number;
}

class FileMaker {
 public:
  explicit FileMaker(SettingsForm form) : scrambled_(form == SettingsForm::kScrambled) {}

  void Add(const Setting& setting, const std::string& text) {
    Record record = {setting.id, setting.type, setting.size, 0, 0, 0};
    switch (setting.type) {
      case SettingType::kInteger: {
        const int64_t number = ParseNumber(text);
        if (number < INT32_MIN || number > UINT32_MAX) throw std::runtime_error("out of range");
        record.value = static_cast<uint32_t>(number);
        break;
      }
      case SettingType::kText: {
        if (text.size() >= setting.size) throw std::runtime_error("too long");
        record.size = static_cast<uint16_t>(text.size() + 1);
        record.value = AddValue({reinterpret_cast<const uint8_t*>(text.c_str()), record.size});
        break;
      }
      case SettingType::kBinary: {
        int64_t number = ParseNumber(text);
        record.value = AddValue(BytesOf(number).first(setting.size));
        break;
      }
    }
    AddUnit(records_, record);
    ++record_count_;
  }

  Bytes Finish() const {
    Bytes file;
    AddUnit(file, Header{kVersion, record_count_, static_cast<uint32_t>(values_.size()), 0, {}});
    Append(file, records_);
    Append(file, values_);
    return file;
  }

 private:
  // A version that marks a plain file (settings_file::IsPlain).
  static constexpr uint32_t kVersion = 0x00090000;

  template <typename Unit>
  void AddUnit(Bytes& bytes, Unit unit) const {
    if (scrambled_) {
      unit.digest = static_cast<decltype(unit.digest)>(settings_file::Digest(BytesOf(unit)));
      settings_file::Scramble(BytesOf(unit));
    }
    Append(bytes, BytesOf(unit));
  }

  // Adds a value, and returns the offset at which the reader will find it.
  uint32_t AddValue(std::span<const uint8_t> value) {
    const size_t offset = values_.size();
    const size_t end = offset + settings_file::StoredSize(value.size(), !scrambled_);
    if (end >= settings_file::kDataAreaSize) throw std::runtime_error("no room left");
    if (scrambled_) {
      auto digest = static_cast<DataDigest>(settings_file::Digest(value));
      Append(values_, BytesOf(digest));
    }
    Append(values_, value);
    values_.resize(end);
    if (scrambled_) settings_file::Scramble(std::span(values_).subspan(offset));
    return static_cast<uint32_t>(offset);
  }

  const bool scrambled_;
  uint32_t record_count_ = 0;
  Bytes records_;
  Bytes values_;
};

struct Line {
  explicit Line(const std::string& line) : text(line) {
    std::istringstream words(line);
    std::string equals;
    words >> name >> equals;
    std::getline(words >> std::ws, value);
    Quoted([&] {
      if (equals != "=") throw std::runtime_error("not \"Name = value\"");
    });
  }

  // Calls `work`, and puts the line before the message of any error that it throws.
  void Quoted(auto work) const try { work(); } catch (const std::runtime_error& error) {
    throw std::runtime_error(text + ": " + error.what());
  }

  std::string text, name, value;
};

// "UserId[2..4]" is "UserId[2]", "UserId[3]" and "UserId[4]".
std::vector<std::string> SlotsOf(const std::string& range) {
  char name[32];
  int first, last;
  if (sscanf(range.c_str(), "%31[^[][%d..%d]", name, &first, &last) != 3 || first > last) {
    throw std::runtime_error("not a range of slots");
  }
  std::vector<std::string> slots;
  for (; first <= last; ++first) slots.push_back(name + ("[" + std::to_string(first) + "]"));
  return slots;
}

}  // namespace

std::vector<uint8_t> MakeSettingsFile(std::istream& text, SettingsForm form) {
  std::map<std::string, Setting> settings = SettingsByName();
  FileMaker file(form);
  const auto add = [&](const std::string& name, const std::string& value) {
    const auto setting = settings.extract(name);
    if (setting.empty()) throw std::runtime_error("no such setting, or given twice");
    file.Add(setting.mapped(), value);
  };
  std::vector<Line> ranges;
  for (std::string words; std::getline(text, words);) {
    if (words.empty() || words.starts_with('#')) continue;
    const Line line(words);
    if (line.name.find("..") != std::string::npos) {
      ranges.push_back(line);
    } else {
      line.Quoted([&] { add(line.name, line.value); });
    }
  }
  for (const Line& line : ranges) {
    line.Quoted([&] {
      for (const std::string& name : SlotsOf(line.name)) {
        if (settings.contains(name)) add(name, line.value);
      }
    });
  }
  return file.Finish();
}

}  // namespace lab
