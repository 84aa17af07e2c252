#include <algorithm>
#include <cstdlib>

#include "system/rtc/local_time.h"
#include "system/rtc/names.h"
#include "system/rtc/ticks.h"

namespace {

class Writer {
 public:
  explicit Writer(char* text) : to_(text) {}

  Writer& Text(std::string_view text) {
    to_ = std::copy(text.begin(), text.end(), to_);
    return *this;
  }

  // Writes the last two digits of a number.
  Writer& Store2(int64_t number) {
    *to_++ = static_cast<char>('0' + number / 10 % 10);
    *to_++ = static_cast<char>('0' + number % 10);
    return *this;
  }
  // Writes the last four digits of a number.
  Writer& Store4(int64_t number) { return Store2(number / 100).Store2(number); }

  Writer& Time(const KroRtcDateTime& date) {
    return Store2(date.hour).Text(":").Store2(date.minute).Text(":").Store2(date.second);
  }

  Writer& Offset(int32_t offset, std::string_view separator) {
    const int64_t minutes = std::abs(int64_t{offset});
    return Text(offset < 0 ? "-" : "+").Store2(minutes / 60).Text(separator).Store2(minutes % 60);
  }

  void End() { *to_ = '\0'; }

 private:
  char* to_;
};

std::string_view ShortName(std::string_view name) { return name.substr(0, rtc::kShortName); }

// Stores the date in the time zone with this offset. Fails if its year isn't between 1 and 9999.
int32_t GetDate(const KroRtcTick* utc, int32_t offset, KroRtcDateTime* date) {
  const KroRtcTick local = rtc::Moved(*utc, offset, rtc::kMinute);
  if (local >= rtc::kYear10000) return KRO_RTC_ERROR_YEAR;
  return kroRtcSetTick(date, &local);
}

}  // namespace

int32_t kroRtcFormatRFC2822(char* text, const KroRtcTick* utc, int32_t offset) {
  if (text == nullptr || utc == nullptr) return KRO_RTC_ERROR_NULL;
  KroRtcDateTime date;
  if (const int32_t result = GetDate(utc, offset, &date); result != 0) return result;
  const int32_t weekday = kroRtcGetDayOfWeek(date.year, date.month, date.day);
  Writer writer(text);
  writer.Text(ShortName(rtc::kWeekdays[weekday])).Text(", ").Store2(date.day).Text(" ");
  writer.Text(ShortName(rtc::kMonths[date.month - 1])).Text(" ").Store4(date.year).Text(" ");
  writer.Time(date).Text(" ").Offset(offset, "").End();
  return 0;
}

int32_t kroRtcFormatRFC3339(char* text, const KroRtcTick* utc, int32_t offset) {
  if (text == nullptr || utc == nullptr) return KRO_RTC_ERROR_NULL;
  KroRtcDateTime date;
  if (const int32_t result = GetDate(utc, offset, &date); result != 0) return result;
  Writer writer(text);
  writer.Store4(date.year).Text("-").Store2(date.month).Text("-").Store2(date.day).Text("T");
  writer.Time(date).Text(".").Store2(date.microsecond / 10'000);
  (offset == 0 ? writer.Text("Z") : writer.Offset(offset, ":")).End();
  return 0;
}

int32_t kroRtcFormatRFC2822LocalTime(char* text, const KroRtcTick* utc) {
  int32_t offset;
  const int32_t result = rtc::GetLocalOffset(&offset);
  return result == 0 ? kroRtcFormatRFC2822(text, utc, offset) : result;
}

int32_t kroRtcFormatRFC3339LocalTime(char* text, const KroRtcTick* utc) {
  int32_t offset;
  const int32_t result = rtc::GetLocalOffset(&offset);
  return result == 0 ? kroRtcFormatRFC3339(text, utc, offset) : result;
}
