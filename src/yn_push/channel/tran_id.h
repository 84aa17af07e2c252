// A transaction id, by which the response to a request is recognised: "kx9-" and a number.
#pragma once

#include <cstdint>

namespace kro::yn::push {

class TranId {
 public:
  // Stores the next transaction id of the process in `id`. Any thread may call this.
  static void Assign(TranId* id);
  // Returns only the number of the next transaction id. It is never 0 (id_counter.h).
  static int32_t AssignId();
  // Sets the number that was given out last, for tests.
  static void SetLastId(int32_t number);

  // Reads an id from a packet, and keeps its first 31 characters. Returns
  // KRO_YN_PUSH_ERROR_BAD_TRAN_ID if it doesn't begin with "kx9-", and
  // KRO_YN_ARCH_ERROR_NOT_A_NUMBER if no number of 32 bits follows.
  static int32_t Parse(TranId* id, const char* text);

  const char* GetStr() const { return text_; }
  bool operator==(const TranId&) const = default;

 private:
  char text_[32] = {};  // padded with NULs
};

}  // namespace kro::yn::push
