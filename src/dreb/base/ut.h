// What the engine asks of the system around it, and small things to do with texts and paths. All is
// safe from any thread.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"

namespace oru {

struct OruTimeval {
  int64_t seconds;
  int64_t microseconds;
};

class OruUT {
 public:
  // This processor is ready from its start; nobody has to say so or to wait for it.
  static void setSystemReady() {}
  static bool isSystemReady() { return true; }
  static void waitForSystemReady(const OruCancel*) {}

  // Every loop of the engine asks. Only the engine's start takes the request back.
  static void requestShutdown();
  static void clearShutdownRequest();
  static bool isShutdownRequested();

  static void sleep(uint32_t milliseconds);
  static int32_t getTimeofday(OruTimeval& time);
  // This processor has no such counters.
  static uint64_t getProcessTime() { return 0; }
  static uint64_t getTscFrequency() { return 0; }
  static uint64_t readTsc() { return 0; }

  // Settings. One that can't be read gives a negative code, an empty text, false and 0.
  static int32_t getSystemLanguage();
  static orustring getYnEnv();
  static bool isFakeFinalized();
  static int32_t getBdCopyMode();
  // At least four hexadecimal digits; `code` stays as it is after a failure.
  static int32_t getProductCode(orustring& code);

  static bool isDevelopmentMode() { return false; }
  static bool isDevKit() { return false; }
  static bool isTestKit() { return false; }

  [[gnu::format(printf, 1, 2)]] static orustring formatString(const char* format, ...);

  // Decimal, as strtol and its kin. `*index`, if given, becomes where the number ended, or
  // kWholeText.
  static constexpr uint32_t kWholeText = UINT32_MAX;
  static long toInteger(const orustring& text, uint32_t* index);
  static unsigned long toUInteger(const orustring& text, uint32_t* index);
  static int64_t toInteger64(const orustring& text, uint32_t* index);
  static uint64_t toUInteger64(const orustring& text, uint32_t* index);

  // What is behind the last "/", else the last "\", else the last ":", else all.
  static const char* getFileBaseName(const char* path);
  // What is behind the last ".", or null.
  static const char* getFileSuffix(const char* path);
  // What is before the last "/" or "\", else all. `path` may be null.
  static orustring getDirName(const char* path);

  // Appends the pieces that are not empty.
  static void tokenize(orulist<orustring>& tokens, std::string_view text, size_t start,
                       std::string_view delimiters);
  static void tokenize(orulist<orustring>& tokens, std::string_view text, size_t start,
                       char delimiter) {
    tokenize(tokens, text, start, std::string_view(&delimiter, 1));
  }
  // Makes `path` absolute and takes "." and ".." out. -1 and an empty path for one that climbs
  // above the root.
  static int32_t normalize(orustring& path);
};

}  // namespace oru
