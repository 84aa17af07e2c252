// The engine's access to settings and other system information, and functions for texts and paths.
// All calls are safe from any thread.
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
  // Does nothing: this processor is ready as soon as it starts.
  static void setSystemReady() {}
  // Always returns true: this processor is ready as soon as it starts.
  static bool isSystemReady() { return true; }
  // Returns at once: this processor is ready as soon as it starts.
  static void waitForSystemReady(const OruCancel*) {}

  // Asks the engine's loops to end.
  static void requestShutdown();
  // Withdraws that request. Only the engine's start calls this.
  static void clearShutdownRequest();
  // Every loop of the engine checks this between its steps.
  static bool isShutdownRequested();

  static void sleep(uint32_t milliseconds);
  static int32_t getTimeofday(OruTimeval& time);
  // Always returns 0: this processor has no such counter.
  static uint64_t getProcessTime() { return 0; }
  // Always returns 0: this processor has no tick counter.
  static uint64_t getTscFrequency() { return 0; }
  // Always returns 0: this processor has no tick counter.
  static uint64_t readTsc() { return 0; }

  // Returns a negative code if the setting can't be read.
  static int32_t getSystemLanguage();
  // Returns the name of the online environment, or an empty text if the setting can't be read.
  static orustring getYnEnv();
  // Returns the setting that makes package downloads use a manifest from another folder
  // (OruYnDebugUT::fakeFinalizedPackageManifest).
  static bool isFakeFinalized();
  // Returns the mode of the disc copy, or 0 if the setting can't be read.
  static int32_t getBdCopyMode();
  // Reads the console's product code as at least four hexadecimal digits. After a failure, `code`
  // is unchanged.
  static int32_t getProductCode(orustring& code);

  static bool isDevelopmentMode() { return false; }
  static bool isDevKit() { return false; }
  static bool isTestKit() { return false; }

  [[gnu::format(printf, 1, 2)]] static orustring formatString(const char* format, ...);

  // The index that toInteger, toUInteger and their 64-bit versions give if nothing follows the
  // number.
  static constexpr uint32_t kWholeText = UINT32_MAX;
  // Reads a decimal number as strtol does. `*index` becomes the position after it; `index` may be
  // null.
  static long toInteger(const orustring& text, uint32_t* index);
  // Reads a decimal number as strtoul does. `*index` becomes the position after it; `index` may be
  // null.
  static unsigned long toUInteger(const orustring& text, uint32_t* index);
  // Reads a decimal number as strtoll does. `*index` becomes the position after it; `index` may be
  // null.
  static int64_t toInteger64(const orustring& text, uint32_t* index);
  // Reads a decimal number as strtoull does. `*index` becomes the position after it; `index` may be
  // null.
  static uint64_t toUInteger64(const orustring& text, uint32_t* index);

  // Returns the part after the last "/", or after the last "\" if there is no "/", or after the
  // last ":" if there is neither. Without any of them, returns the whole path.
  static const char* getFileBaseName(const char* path);
  // Returns the part after the last ".", or null if there is none.
  static const char* getFileSuffix(const char* path);
  // Returns the part before the last "/" or "\", or the whole path if it has neither. `path` may be
  // null.
  static orustring getDirName(const char* path);

  // Splits `text`, from `start` on, at each of the delimiters, and appends the pieces that are not
  // empty to `tokens`.
  static void tokenize(orulist<orustring>& tokens, std::string_view text, size_t start,
                       std::string_view delimiters);
  static void tokenize(orulist<orustring>& tokens, std::string_view text, size_t start,
                       char delimiter) {
    tokenize(tokens, text, start, std::string_view(&delimiter, 1));
  }
  // Makes `path` absolute and resolves "." and ".." in it. If the path leads above the root, it
  // becomes empty, and the call returns -1.
  static int32_t normalize(orustring& path);
};

}  // namespace oru
