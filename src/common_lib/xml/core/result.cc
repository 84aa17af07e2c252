#include "common_lib/xml/core/result.h"

namespace kro::zHro {

namespace {

constexpr int32_t kAlreadyInitialized = 0x00851002;
constexpr int32_t kMoreInput = 0x00851001;
constexpr int32_t kOtherInformation = 0x00851000;
constexpr int32_t kOtherFailure = base::ErrorCode(0x80851003);

// The codes in these ranges are translated by adding 0x1000.
constexpr struct {
  uint32_t first;
  uint32_t last;
} kMovedRanges[] = {{0x80850000, 0x8085002A}, {0x80850101, 0x80850103}, {0x80850200, 0x80850210},
                    {0x80850300, 0x80850300}, {0x80850500, 0x80850503}, {0x80850600, 0x80850602}};

}  // namespace

int32_t zHResultToResult_t(zHResult code) {
  if (code == 0) return 0;
  if (code == zhro::kManagerExists) return kAlreadyInitialized;
  if (code == zhro::kMoreInput) return kMoreInput;
  if (code > 0) return kOtherInformation;
  const auto number = static_cast<uint32_t>(code);
  for (const auto& range : kMovedRanges) {
    if (number >= range.first && number <= range.last) return base::ErrorCode(number + 0x1000);
  }
  return kOtherFailure;
}

}  // namespace kro::zHro
