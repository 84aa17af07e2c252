/*
 * Gives the Ethernet driver's requests typed parameters. Most calls go through _kro_net_control,
 * which checks the interface; the plug event goes through kroNetControl and needs its own check.
 * The reading calls let the driver write into a local variable and copy it out only on success.
 */
#include "net/config/ether_control.h"

#include "net/config/driver_request.h"
#include "net/libnet/info/control.h"
#include "net/libnet/interface_name.h"
#include "platform/net/device_control.h"

namespace net::config {
namespace {

constexpr uint32_t kMdioAttach = 0x50280001;
constexpr uint32_t kMdioDetach = 0x50280002;
constexpr uint32_t kMdioRead = 0x40280001;
constexpr uint32_t kMdioWrite = 0x60280001;

// The driver gets this record as raw bytes, so the order and the size of the fields belong to the
// request.
struct MdioRegister {
  int32_t phy;
  int32_t reg;
  int32_t value;
};

// The buffer covers exactly the record: 4 bytes for a link mode, 12 for an MdioRegister. A record
// must therefore be plain data without pointers to more.
template <typename Record>
int32_t Request(int32_t interface, uint32_t code, Record* record) {
  return _kro_net_control(interface, code, {reinterpret_cast<uint8_t*>(record), sizeof *record});
}

}  // namespace
}  // namespace net::config

using namespace net::config;

int32_t kroNetConfigEtherGetLinkMode(int32_t interface, uint32_t* mode) {
  if (mode == nullptr) return kBadDeviceRequest;
  uint32_t word = 0;
  const int32_t result = Request(interface, platform::kEthernetGetLinkMode, &word);
  if (result >= 0) *mode = word;
  return result;
}

int32_t kroNetConfigEtherSetLinkMode(int32_t interface, uint32_t mode) {
  // `mode` is this call's own copy, so whatever the driver writes back doesn't reach the caller.
  return Request(interface, platform::kEthernetSetLinkMode, &mode);
}

int32_t kroNetConfigEtherPostPlugInOutEvent(int32_t interface) {
  // For kroNetControl, -1 means that the kernel's index follows.
  if (!net::IsNameIndex(interface)) return net::kNotPresent;
  uint32_t word = 0;
  return kroNetControl(interface, 0, platform::kPlugEvent, &word, sizeof word);
}

int32_t kroNetConfigEtherDiagMdioAttach(int32_t interface) {
  return _kro_net_control(interface, kMdioAttach);
}

int32_t kroNetConfigEtherDiagMdioDetach(int32_t interface) {
  return _kro_net_control(interface, kMdioDetach);
}

int32_t kroNetConfigEtherDiagMdioReadReg(int32_t interface, int32_t phy, int32_t reg,
                                         int32_t* value) {
  if (value == nullptr) return kBadDeviceRequest;
  // The value starts as 0 and is filled in by the driver; `phy` and `reg` select what is read.
  MdioRegister record = {phy, reg, 0};
  const int32_t result = Request(interface, kMdioRead, &record);
  if (result >= 0) *value = record.value;
  return result;
}

int32_t kroNetConfigEtherDiagMdioWriteReg(int32_t interface, int32_t phy, int32_t reg,
                                          int32_t value) {
  MdioRegister record = {phy, reg, value};
  return Request(interface, kMdioWrite, &record);
}
