// Result codes as they appear in logs: EXPECT_EQ(Code(kroSomething()), 0x80431022).
#pragma once

#include <cstdint>
#include <ostream>
#include <string>
#include <string_view>

class Code {
 public:
  constexpr explicit Code(int64_t result) : code_(static_cast<uint32_t>(result)) {}
  constexpr operator uint32_t() const { return code_; }

 private:
  uint32_t code_;
};

// Writes the code with its name, as "0x80431022, kNoMemory in http/http_error.h". A failed
// expectation calls this.
void PrintTo(Code code, std::ostream* out);

// Returns a line for each result code that appears in `message` as a negative number, such as
// "-2143088606 is 0x80431022, kNoMemory in http/http_error.h". Leaves out all other numbers.
std::string NamesOfCodesIn(std::string_view message);
