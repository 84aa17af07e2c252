// Writes values as text.

#include <array>
#include <charconv>
#include <cstdio>
#include <string_view>

#include "common_lib/json/json_error.h"
#include "common_lib/json/value.h"

namespace kro::Json {
namespace {

void AppendWhole(String& out, auto number) {
  char digits[20];
  out.append(digits, std::to_chars(digits, std::end(digits), number).ptr - digits);
}

// Writes a number with six digits after the point, or with none if all six are 0.
void AppendReal(String& out, double number) {
  char digits[320];  // the largest numbers have 309 digits before the point
  std::string_view text(
      digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, 6).ptr);
  constexpr std::string_view kNoFraction = ".000000";
  if (text.ends_with(kNoFraction)) text.remove_suffix(kNoFraction.size());
  out.append(text);
}

bool StandsForItself(unsigned char c) {
  static constexpr std::array<bool, 256> kTable = [] {
    std::array<bool, 256> table = {};
    for (int i = 0x20; i < 256; ++i) table[i] = i != 0x7F && i != '"' && i != '/' && i != '\\';
    return table;
  }();
  return kTable[c];
}

void AppendEscaped(String& out, unsigned char c) {
  constexpr std::string_view kLetters = "\bb\tt\nn\ff\rr\"\"//\\\\";
  for (size_t i = 0; i < kLetters.size(); i += 2) {
    if (kLetters[i] == c) {
      out += '\\';
      out += kLetters[i + 1];
      return;
    }
  }
  char code[8];
  out.append(code, snprintf(code, sizeof(code), "\\u%04x", c));
}

void AppendQuoted(String& out, std::string_view text) {
  out += '"';
  while (!text.empty()) {
    size_t plain = 0;
    while (plain < text.size() && StandsForItself(text[plain])) plain++;
    out.append(text, 0, plain);
    text.remove_prefix(plain);
    if (text.empty()) break;
    AppendEscaped(out, text.front());
    text.remove_prefix(1);
  }
  out += '"';
}

class Serializer {
 public:
  Serializer(String& out, Value::Receiver receiver, void* user_data)
      : out_(out), receiver_(receiver), user_data_(user_data) {}

  int32_t Write(Value& value, const Value* parent) {
    value.setParent(parent);
    int32_t result = 0;
    if (const String* text = value.referString()) {
      AppendQuoted(out_, *text);
    } else if (Array* elements = value.referArray()) {
      result = WriteAll(*elements, "[]", [&](Value& element) { return Write(element, &value); });
    } else if (Object* members = value.referObject()) {
      result = WriteAll(*members, "{}", [&](Object::value_type& member) {
        AppendQuoted(out_, member.first);
        out_ += ':';
        return Write(member.second, &value);
      });
    } else {
      value.toString(out_);
    }
    return result < 0 ? result : Report();
  }

 private:
  int32_t Report() { return receiver_ ? receiver_(out_, user_data_) : 0; }

  template <typename Container, typename WriteOne>
  int32_t WriteAll(Container& container, const char* brackets, WriteOne write_one) {
    out_ += brackets[0];
    if (int32_t result = Report(); result < 0) return result;
    bool first = true;
    for (auto& item : container) {
      if (!first) out_ += ',';
      first = false;
      if (int32_t result = write_one(item); result < 0) return result;
    }
    out_ += brackets[1];
    return 0;
  }

  String& out_;
  Value::Receiver receiver_;
  void* user_data_;
};

}  // namespace

void Value::toString(String& out) const {
  switch (getType()) {
    case ValueType::kNull:
      out += "null";
      break;
    case ValueType::kBoolean:
      out += getBoolean() ? "true" : "false";
      break;
    case ValueType::kInteger:
      AppendWhole(out, getInteger());
      break;
    case ValueType::kUInteger:
      AppendWhole(out, getUInteger());
      break;
    case ValueType::kReal:
      AppendReal(out, getReal());
      break;
    case ValueType::kString:
      out += getString();
      break;
    case ValueType::kArray:
      out += "array";
      break;
    case ValueType::kObject:
      out += "object";
      break;
  }
}

int32_t Value::serialize(String& out) { return serialize(out, nullptr, nullptr); }

int32_t Value::serialize(String& out, Receiver receiver, void* user_data) {
  if (!s_initparam) return kNotInitialized;
  try {
    return Serializer(out, receiver, user_data).Write(*this, nullptr);
  } catch (int) {
    return kOutOfMemory;
  }
}

}  // namespace kro::Json
