#include "system/rtc/names.h"

#include <cctype>
#include <iterator>

#include "base/text.h"

namespace rtc {
namespace {

struct ZoneName {
  std::string_view name;
  int32_t offset;
};

// A text is compared with these names in order, and the first one that it begins with is used. A
// long name must therefore come before a shorter one with the same beginning.
constexpr ZoneName kZoneNames[] = {
    {"GMT", 0},     {"EST", -300},   {"EDT", -240},  {"CST", -360},   {"CDT", -300}, {"MST", -420},
    {"MDT", -360},  {"PST", -480},   {"PDT", -420},  {"NZDT", 780},   {"NZST", 720}, {"IDLE", 720},
    {"NZT", 720},   {"AESST", 660},  {"ACSST", 630}, {"CADT", 630},   {"SADT", 630}, {"AEST", 600},
    {"EAST", 600},  {"GST", 600},    {"LIGT", 600},  {"ACST", 570},   {"SAST", 570}, {"CAST", 570},
    {"AWSST", 540}, {"JST", 540},    {"KST", 540},   {"WDT", 540},    {"MT", 510},   {"AWST", 480},
    {"CCT", 480},   {"WADT", 480},   {"WST", 480},   {"JT", 450},     {"WAST", 420}, {"IT", 210},
    {"BT", 180},    {"EETDST", 180}, {"EET", 120},   {"CETDST", 120}, {"FWT", 120},  {"IST", 120},
    {"MEST", 120},  {"METDST", 120}, {"SST", 120},   {"BST", 60},     {"CET", 60},   {"DNT", 60},
    {"FST", 60},    {"MET", 60},     {"MEWT", 60},   {"MEZ", 60},     {"NOR", 60},   {"SET", 60},
    {"SWT", 60},    {"WETDST", 60},  {"WET", 0},     {"WAT", -60},    {"NDT", -90},  {"ADT", -180},
    {"NFT", -150},  {"NST", -150},   {"AST", -240},  {"YDT", -480},   {"HDT", -540}, {"YST", -540},
    {"AHST", -600}, {"CAT", -600},   {"NT", -660},   {"IDLW", -720},
};
static_assert(std::size(kZoneNames) == 70);

// The time zones that have a single letter. The position of a letter in its list is the offset in
// hours.
constexpr std::string_view kEastLetters = "ZABCDEFGHIKLM";
constexpr std::string_view kWestLetters = "ZNOPQRSTUVWXY";

}  // namespace

std::optional<int32_t> OffsetOfZoneName(std::string_view text) {
  // This accepts "UT" and "UTC", but also everything else that begins with "U" or has a "T" as its
  // second letter.
  if (text.starts_with('U') || (text.size() > 1 && text[1] == 'T')) return 0;
  for (const ZoneName& zone : kZoneNames) {
    if (base::StartsWithIgnoringCase(text, zone.name)) return zone.offset;
  }
  if (text.empty()) return std::nullopt;
  const char letter = static_cast<char>(toupper(static_cast<unsigned char>(text.front())));
  const size_t east = kEastLetters.find(letter);
  if (east != text.npos) return 60 * static_cast<int32_t>(east);
  const size_t west = kWestLetters.find(letter);
  if (west != text.npos) return -60 * static_cast<int32_t>(west);
  return std::nullopt;
}

}  // namespace rtc
