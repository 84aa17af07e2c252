// The CA list file has the certificates of all authorities that the device trusts. This table says
// where in the file each certificate is, and which digest proves that it is the right one. The
// build makes the file and the table together (ca_list_maker/).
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

// The entries in the order of the file.
extern const std::array<CaEntry, kCaPositions> kCaDirectory;

}  // namespace ssl
