#include "common_lib/json/parser.h"

#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "base/descriptor.h"
#include "base/hex.h"
#include "base/utf8.h"
#include "common_lib/json/json_error.h"
#include "platform/file.h"

namespace kro::Json {
namespace {

// Values are read and destroyed recursively, with one call for each level of nesting, and the
// stacks of some threads are small.
constexpr int kMaxDepth = 256;

constexpr auto kIsDigit = [](int32_t c) { return c >= '0' && c <= '9'; };

// Returns whether a character in a string stands for itself.
constexpr auto kIsPlainText = [](char c) {
  return static_cast<unsigned char>(c) >= 0x20 && c != '"' && c != '\\';
};

constexpr auto kIsPartOfNumber = [](char c) {
  return kIsDigit(c) || c == '-' || c == '+' || c == '.' || c == 'e' || c == 'E';
};

// Reads a number without fraction and exponent. Returns an integer if it has a minus sign,
// otherwise an unsigned integer. Returns null if the number doesn't fit, and for -2^63.
Value WholeNumber(std::string_view text) {
  const bool negative = text.starts_with('-');
  if (negative) text.remove_prefix(1);
  uint64_t magnitude = 0;
  const auto end = std::from_chars(text.data(), text.data() + text.size(), magnitude);
  if (end.ec == std::errc::result_out_of_range) return {};
  if (!negative) return magnitude;
  if (magnitude > INT64_MAX) return {};
  return -static_cast<int64_t>(magnitude);
}

// Reads one value with everything in it. The functions return false if the text has an error, ends
// too early or can't be read.
class Reader {
 public:
  explicit Reader(InputStream& in) : in_(in) {}

  bool ReadValue(Value& value) {
    value.clear();
    in_.skipWhiteSpace();
    const int32_t c = in_.getChar();
    switch (c) {
      case '"':
        value.set(ValueType::kString);
        return ReadString(*value.referString());
      case '[':
        return ReadNested(value, &Reader::ReadArray);
      case '{':
        return ReadNested(value, &Reader::ReadObject);
      case 'f':
        return ReadWord("alse", value, false);
      case 't':
        return ReadWord("rue", value, true);
      case 'n':
        return in_.match("ull");
      default:
        in_.unGetChar();
        return (kIsDigit(c) || c == '-') && ReadNumber(value);
    }
  }

 private:
  bool ReadWord(std::string_view rest, Value& value, bool meaning) {
    if (!in_.match(rest)) return false;
    value = meaning;
    return true;
  }

  bool ReadNested(Value& value, bool (Reader::*read)(Value&)) {
    if (depth_ == kMaxDepth) return false;
    depth_++;
    const bool complete = (this->*read)(value);
    depth_--;
    return complete;
  }

  bool ReadChild(Value& child, const Value& container) {
    child.setParent(&container);
    return ReadValue(child);
  }

  bool ReadArray(Value& value) {
    value.set(ValueType::kArray);
    if (in_.expect(']')) return true;
    do {
      if (!ReadChild(value.referArray()->emplace_back(), value)) return false;
    } while (in_.expect(','));
    return in_.expect(']');
  }

  bool ReadObject(Value& value) {
    value.set(ValueType::kObject);
    if (in_.expect('}')) return true;
    do {
      String key;
      if (!in_.expect('"') || !ReadString(key) || !in_.expect(':')) return false;
      if (!ReadChild((*value.referObject())[std::move(key)], value)) return false;
    } while (in_.expect(','));
    return in_.expect('}');
  }

  // Moves characters from the stream to the end of `text`, as long as `belongs` is true for them.
  template <typename Belongs>
  void Take(String& text, Belongs belongs) {
    std::string_view at_hand;
    size_t count;
    do {
      at_hand = in_.atHand();
      count = 0;
      while (count < at_hand.size() && belongs(at_hand[count])) count++;
      text.append(at_hand, 0, count);
      in_.skip(count);
    } while (count == at_hand.size());
  }

  // Reads the rest of a string whose opening quotation mark has been read.
  bool ReadString(String& text) {
    for (;;) {
      Take(text, kIsPlainText);
      const int32_t c = in_.getChar();
      if (c == '"') return true;
      if (c != '\\' || !ReadEscape(text)) return false;
    }
  }

  bool ReadEscape(String& text) {
    const int32_t c = in_.getChar();
    switch (c) {
      case '"':
      case '/':
      case '\\':
        text += static_cast<char>(c);
        return true;
      case 'b':
        text += '\b';
        return true;
      case 'f':
        text += '\f';
        return true;
      case 'n':
        text += '\n';
        return true;
      case 'r':
        text += '\r';
        return true;
      case 't':
        text += '\t';
        return true;
      case 'u':
        return ReadCodePoint(text);
      default:
        return false;
    }
  }

  // Reads what follows "\u": four hexadecimal digits. A character that needs more than 16 bits is
  // written as two such escapes (a surrogate pair), and both are read.
  bool ReadCodePoint(String& text) {
    uint32_t code_point;
    if (!ReadHex(code_point)) return false;
    if (code_point >= 0xDC00 && code_point <= 0xDFFF) return false;
    if (code_point >= 0xD800 && code_point <= 0xDBFF) {
      uint32_t low;
      if (!in_.match("\\u") || !ReadHex(low) || low < 0xDC00 || low > 0xDFFF) return false;
      code_point = 0x10000 + ((code_point - 0xD800) << 10) + (low - 0xDC00);
    }
    char character[6];
    text.append(character, base::EncodeUtf8(code_point, character));
    return true;
  }

  bool ReadHex(uint32_t& number) {
    number = 0;
    for (int i = 0; i < 4; i++) {
      const int digit = base::HexDigitValue(static_cast<char>(in_.getChar()));
      if (digit < 0) return false;
      number = number << 4 | digit;
    }
    return true;
  }

  bool ReadNumber(Value& value) {
    String text;
    Take(text, kIsPartOfNumber);
    if (in_.getResult() < 0) return false;

    const bool real = text.find_first_of("+-.eE", 1) != String::npos;
    if (!real) value = WholeNumber(text);
    if (value.getType() != ValueType::kNull) return true;
    const double number = atof(text.c_str());
    // A number that is too large for a double would become infinite, and JSON can't express that.
    if (!std::isfinite(number)) return false;
    value = number;
    return true;
  }

  InputStream& in_;
  int depth_ = 0;
};

int32_t ParseStream(Value& value, InputStream& in) {
  if (!s_initparam) return kNotInitialized;
  try {
    const bool complete = Reader(in).ReadValue(value);
    value.setParent(nullptr);
    if (complete) return 0;
  } catch (int) {
    value.clear();
    return kOutOfMemory;
  }
  return in.getResult() < 0 ? in.getResult() : kSyntaxError;
}

// Gives the characters of a file to the parser, through a buffer. If the file can't be read any
// further, the text ends there.
class FileDataProvider {
 public:
  FileDataProvider(const char* path, uint32_t buffer_size)
      : buffer_(buffer_size), file_(platform::Open(path, platform::kReadOnlyFile, 0)) {}

  int32_t Provide(char& next) {
    if (!file_) return kNoFile;
    if (position_ == filled_) {
      position_ = 0;
      filled_ = std::max<ssize_t>(read(file_.get(), buffer_.data(), buffer_.size()), 0);
    }
    if (position_ < filled_) next = buffer_[position_++];
    return 0;
  }

 private:
  std::vector<char, StlAlloc<char>> buffer_;
  base::Descriptor file_;
  size_t position_ = 0;
  size_t filled_ = 0;
};

}  // namespace

int32_t Parser::parse(Value& value, InputStream::Provider provider, void* user_data) {
  InputStream in(provider, user_data);
  return ParseStream(value, in);
}

int32_t Parser::parse(Value& value, const char* text, uint32_t length) {
  InputStream in(std::string_view(text, text ? length : 0));
  return ParseStream(value, in);
}

int32_t Parser::parse(Value& value, const char* path) {
  if (!s_initparam) return kNotInitialized;
  if (s_initparam->file_buffer_size == 0) return kNoFileBuffer;
  try {
    FileDataProvider file(path, s_initparam->file_buffer_size);
    return parse(
        value,
        [](char& next, void* user_data) {
          return static_cast<FileDataProvider*>(user_data)->Provide(next);
        },
        &file);
  } catch (int) {
    return kOutOfMemory;
  }
}

}  // namespace kro::Json
