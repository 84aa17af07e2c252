#include "yn/xml/xml_escape.h"

#include <algorithm>

namespace kro::yn {
namespace {

struct Entity {
  char meaning;
  std::string_view text;
};
constexpr Entity kEntities[] = {
    {'<', "&lt;"}, {'>', "&gt;"}, {'&', "&amp;"}, {'\'', "&apos;"}, {'"', "&quot;"}};
constexpr size_t kShortestEntity = 4;
constexpr size_t kLongestEntity = 6;

// Decodes the first character or entity for the public calls. Unlike the tokenizer, it asks for
// more bytes as long as the longest entity could still follow.
Character Decode(std::string_view text) {
  if (text.front() != '&') return DecodeUtf8(text);
  const Character entity = NextXmlEntity(text);
  const bool resolved = entity.status == Character::kWhole && entity.used > 1;
  if (resolved || text.size() >= kLongestEntity) return entity;
  return {Character::kIncomplete,
          static_cast<uint32_t>(std::max(text.size() + 1, kShortestEntity))};
}

int32_t Escape(std::string_view text, base::ByteWriter& out) {
  while (!text.empty()) {
    const size_t length = PrintableLength(text);
    if (length == 0) return KRO_YN_UTIL_ERROR_INVALID_CHARACTER;
    const Entity* entity = std::ranges::find(kEntities, text.front(), &Entity::meaning);
    out.Text(entity != std::end(kEntities) ? entity->text : text.substr(0, length));
    text.remove_prefix(length);
  }
  return 0;
}

int32_t Unescape(std::string_view text, base::ByteWriter& out) {
  while (!text.empty()) {
    Character character = Decode(text);
    if (character.status != Character::kWhole) character = Character::Of(text.substr(0, 1), 1);
    out.Text(character.text());
    text.remove_prefix(character.used);
  }
  return 0;
}

}  // namespace

Character NextXmlEntity(std::string_view text) {
  for (const Entity& entity : kEntities) {
    const uint32_t length = entity.text.size();
    if (text.starts_with(entity.text)) return Character::Of({&entity.meaning, 1}, length);
    if (entity.text.starts_with(text)) return {Character::kIncomplete, length};
  }
  return Character::Of("&", 1);
}

}  // namespace kro::yn

int32_t kroYnUtilXmlGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                               uint32_t* length, uint32_t* used) {
  return kro::yn::GetOneChar(kro::yn::Decode, out, size, in, in_length, length, used);
}

int32_t kroYnUtilXmlEscape(char* out, uint32_t size, const char* in, int32_t in_length,
                           uint32_t* length) {
  return kro::yn::ConvertText(kro::yn::Escape, out, size, in, in_length, length);
}

int32_t kroYnUtilXmlUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                             uint32_t* length) {
  return kro::yn::ConvertText(kro::yn::Unescape, out, size, in, in_length, length);
}
