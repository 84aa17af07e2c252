#include "yn/ynext/util/characters.h"

#include <algorithm>

#include "yn/ynext/util/text_output.h"

namespace kro::yn {
namespace {

bool IsContinuation(char byte) { return (byte & 0xc0) == 0x80; }

// Returns the length in bytes of a sequence that begins with `lead`, or 1 if no sequence begins
// with it.
uint32_t SequenceLength(uint8_t lead) {
  if (lead < 0xc2 || lead > 0xf7) return 1;
  return lead < 0xe0 ? 2 : lead < 0xf0 ? 3 : 4;
}

// Removes up to `most` characters from the beginning of `text`, and returns how many.
int32_t TakeCharacters(std::string_view* text, int32_t most) {
  int32_t count = 0;
  for (; count < most && !text->empty(); ++count) {
    const size_t length = PrintableLength(*text);
    if (length == 0) return KRO_YN_UTIL_ERROR_INVALID_CHARACTER;
    text->remove_prefix(length);
  }
  return count;
}

}  // namespace

Character Character::Of(std::string_view bytes, uint32_t used) {
  Character character{kWhole, used};
  character.length = bytes.copy(character.bytes, sizeof(character.bytes));
  return character;
}

Character DecodeUtf8(std::string_view text) {
  uint32_t length = SequenceLength(text.front());
  if (text.size() < length) return {Character::kIncomplete, length};
  if (!std::ranges::all_of(text.substr(1, length - 1), IsContinuation)) length = 1;
  return Character::Of(text.substr(0, length), length);
}

size_t PrintableLength(std::string_view text) {
  const uint32_t length = DecodeUtf8(text).length;
  if (length != 1) return length;
  const uint8_t byte = text.front();
  return (byte >= ' ' && byte < 0x7f) || byte == '\t' || byte == '\n' || byte == '\r';
}

int32_t GetOneChar(Character (*decode)(std::string_view), char* out, uint32_t size, const char* in,
                   uint32_t in_length, uint32_t* length, uint32_t* used) {
  if (in == nullptr || in_length == 0 || (out == nullptr && length == nullptr)) {
    return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  }
  const Character character = decode({in, in_length});
  if (length != nullptr) *length = character.length;
  if (used != nullptr) *used = character.used;
  if (character.status != Character::kWhole) return KRO_YN_UTIL_ERROR_INSUFFICIENT;
  if (out == nullptr) return 0;
  if (size < character.length) return KRO_YN_UTIL_ERROR_INSUFFICIENT;
  character.text().copy(out, size);
  return 0;
}

int32_t ConvertText(int32_t (*convert)(std::string_view, base::ByteWriter&), char* out,
                    uint32_t size, const char* in, int32_t in_length, uint32_t* length) {
  if (in == nullptr || in_length <= 0 || (out == nullptr && length == nullptr)) {
    return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  }
  int32_t converted = 0;
  const int32_t written = WriteTerminated(
      out, size, length, KRO_YN_UTIL_ERROR_INSUFFICIENT,
      [&](auto& writer) { converted = convert(std::string_view(in, in_length), writer); });
  return converted < 0 ? converted : written;
}

bool AppendCharacters(std::span<char> field, uint32_t* count, std::string_view piece) {
  const size_t copied = piece.copy(field.data() + *count, field.size() - *count);
  *count += copied;
  if (copied == piece.size()) return true;
  if (!IsContinuation(piece[copied])) return false;
  // The cut may go through a character that began in an earlier piece.
  uint32_t kept = 1;
  while (kept < 3 && kept < *count && IsContinuation(field[*count - kept])) ++kept;
  if (SequenceLength(field[*count - kept]) > kept) *count -= kept;
  return false;
}

}  // namespace kro::yn

int32_t kroYnUtilNumChars(const char* text) {
  if (text == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  std::string_view rest = text;
  return kro::yn::TakeCharacters(&rest, INT32_MAX);
}

int32_t kroYnUtilGetNthChar(int32_t n, const char* text, const char** position) {
  if (text == nullptr) return KRO_YN_UTIL_ERROR_INVALID_ARGUMENT;
  std::string_view rest = text;
  if (const int32_t result = kro::yn::TakeCharacters(&rest, n); result < 0) return result;
  if (position != nullptr) *position = rest.data();
  return 0;
}
