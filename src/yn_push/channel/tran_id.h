// What pairs a request with its response: "kx9-" and a number.
#pragma once

#include <cstdint>

namespace kro::yn::push {

class TranId {
 public:
  // One count for the process, safe from any thread: from 1 up, round through the negative numbers,
  // and never 0.
  static void Assign(TranId* id);
  static int32_t AssignId();
  // For tests: the number that was given out last.
  static void SetLastId(int32_t number);

  // KRO_YN_PUSH_ERROR_BAD_TRAN_ID for another prefix, KRO_YN_ARCH_ERROR_NOT_A_NUMBER unless a
  // number of 32 bits follows it. 31 characters are kept.
  static int32_t Parse(TranId* id, const char* text);

  const char* GetStr() const { return text_; }
  bool operator==(const TranId&) const = default;

 private:
  char text_[32] = {};  // padded with NULs
};

}  // namespace kro::yn::push
