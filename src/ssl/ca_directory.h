// Where the certificates stand in the CA list file that is installed with this program, and the
// digests that prove them. The build makes the file and this table together: ca_list_maker/.
#pragma once

#include <array>
#include <cstdint>

namespace ssl {

constexpr char kCaListPath[] = "/ryx_hul/common/cert/CA_LIST.cer";
constexpr int32_t kCaPositions = 52;

struct CaEntry {
  int32_t offset;
  int32_t length;
  std::array<uint8_t, 20> sha1;
};

// By position: in the order of the file.
extern const std::array<CaEntry, kCaPositions> kCaDirectory;

}  // namespace ssl
