/*
 * Wraps kernel calls, registry settings and C string functions for the rest of the engine. The one
 * piece of state kept here is the shutdown flag, which is atomic because one thread may set it
 * while others poll it. The remaining functions work on their arguments or ask the system anew at
 * every call, so they need no particular order.
 */
#include "dreb/base/ut.h"

#include <atomic>
#include <chrono>
#include <cstdarg>
#include <cstdlib>
#include <cstring>

#include "base/text.h"
#include "dreb/base/buffer.h"
#include "dreb/base/dreb_error.h"
#include "platform/wait.h"
#include "system/kernel/time.h"
#include "system/regmgr/regmgr.h"
#include "yn/ynext/util/settings.h"

namespace oru {
namespace {

constinit std::atomic<bool> shutdown_requested = false;

// Runs one of the strto functions and turns its end pointer into an index. "12ab" gives 12 and
// index 2, while "12" gives 12 and kWholeText. A text without a number, such as "ab", gives 0 and
// index 0.
auto ToNumber(auto convert, const orustring& text, uint32_t* index) {
  char* end;
  const auto number = convert(text.c_str(), &end, 10);
  if (index != nullptr) *index = *end == '\0' ? OruUT::kWholeText : end - text.c_str();
  return number;
}

}  // namespace

void OruUT::requestShutdown() { shutdown_requested = true; }

void OruUT::clearShutdownRequest() { shutdown_requested = false; }

bool OruUT::isShutdownRequested() { return shutdown_requested; }

void OruUT::sleep(uint32_t milliseconds) {
  platform::Sleep(std::chrono::milliseconds(milliseconds));
}

int32_t OruUT::getTimeofday(OruTimeval& time) {
  KroKernelTimeval now;
  if (const int32_t error = kroKernelGettimeofday(&now); error < 0) return error;
  time = {now.seconds, now.microseconds};
  return 0;
}

int32_t OruUT::getSystemLanguage() {
  int32_t language;
  int32_t result = kroRegMgrGetInt(setting::kSystemLanguage, &language);
  // The second query runs after a failure of the first, and if it fails too, its code is the one
  // returned.
  if (result < 0) result = kroRegMgrGetIntInitVal(setting::kSystemLanguage, &language);
  return result < 0 ? result : language;
}

orustring OruUT::getYnEnv() {
  char name[KRO_YN_ENV_NAME_SIZE];
  return kroYnUtilGetEnv(name) < 0 ? orustring() : orustring(name);
}

bool OruUT::isFakeFinalized() { return IntegerSetting(setting::kFakeFinalized) == 1; }

int32_t OruUT::getBdCopyMode() { return IntegerSetting(setting::kDiscCopyMode).value_or(0); }

int32_t OruUT::getProductCode(orustring& code) {
  int32_t value;
  const int32_t result = kroRegMgrGetInt(setting::kProductCode, &value);
  if (result >= 0) code = formatString("%04X", value);
  return result;
}

orustring OruUT::formatString(const char* format, ...) {
  OruBuffer text;
  va_list arguments;
  va_start(arguments, format);
  const int32_t result = text.vformat(format, arguments);
  va_end(arguments);
  if (result == kNoMemory) throw std::bad_alloc();  // an empty text could be a valid path or URL
  // The buffer's size counts the terminating null, which must not become part of the string.
  return result < 0 ? orustring() : orustring(text.c_str(), text.size() - 1);
}

long OruUT::toInteger(const orustring& text, uint32_t* index) {
  return ToNumber(strtol, text, index);
}

unsigned long OruUT::toUInteger(const orustring& text, uint32_t* index) {
  return ToNumber(strtoul, text, index);
}

int64_t OruUT::toInteger64(const orustring& text, uint32_t* index) {
  return ToNumber(strtoll, text, index);
}

uint64_t OruUT::toUInteger64(const orustring& text, uint32_t* index) {
  return ToNumber(strtoull, text, index);
}

const char* OruUT::getFileBaseName(const char* path) {
  // The order of the separators decides, not their position: "a/b\c" gives "b\c", because "/" is
  // tried first.
  for (const char separator : {'/', '\\', ':'}) {
    if (const char* last = strrchr(path, separator)) return last + 1;
  }
  return path;
}

const char* OruUT::getFileSuffix(const char* path) {
  const char* dot = strrchr(path, '.');
  return dot != nullptr ? dot + 1 : nullptr;
}

orustring OruUT::getDirName(const char* path) {
  const std::string_view whole = path != nullptr ? path : "";
  // Without a separator the search gives npos, and substr then keeps the whole text. "/file" gives
  // an empty text.
  return orustring(whole.substr(0, whole.find_last_of("/\\")));
}

void OruUT::tokenize(orulist<orustring>& tokens, std::string_view text, size_t start,
                     std::string_view delimiters) {
  // Skipping whole runs of delimiters avoids empty pieces: "a,,b" split at "," gives "a" and "b".
  // After the last piece `end` is npos, substr clamps the length, and the next search from npos
  // ends the loop.
  while ((start = text.find_first_not_of(delimiters, start)) != text.npos) {
    const size_t end = text.find_first_of(delimiters, start);
    tokens.emplace_back(text.substr(start, end - start));
    start = end;
  }
}

int32_t OruUT::normalize(orustring& path) {
  orustring result;
  std::string_view name;
  for (std::string_view rest = path; !rest.empty();) {
    name = base::TakeUntil(&rest, '/');
    if (name == "..") {
      if (result.empty()) {
        path.clear();
        return -1;
      }
      // A result that isn't empty contains a "/", because names are appended with one in front.
      // Cutting at the last one removes one name: "/a/b" becomes "/a".
      result.resize(result.rfind('/'));
    } else if (!name.empty() && name != ".") {
      result.append("/").append(name);
    }
  }
  // A path that ends in "/", "." or ".." keeps a final slash: "a/b/.." becomes "/a/", and "a/.."
  // becomes "/" and not an empty text. `name` is a view into `path`, so this test has to come
  // before the swap.
  if (path.ends_with('/') || name == "." || name == "..") result += '/';
  path.swap(result);
  return 0;
}

}  // namespace oru
