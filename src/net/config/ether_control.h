// Requests to the Ethernet driver. All calls are safe from any thread.
//
// `interface` is a name index (net/libnet/interface_name.h). The calls return 0, the driver's
// error, or net::config::kBadDeviceRequest if `interface` isn't a name index or a pointer is null.
// A call that fails writes nothing.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"

// The bit of a link mode that is set while the link is present.
constexpr uint32_t KRO_NET_ETHER_LINK_PRESENT = 0x1;

// Reads the link's mode: whether it is present, and its speed.
int32_t kroNetConfigEtherGetLinkMode(int32_t interface, uint32_t* mode);
// Asks for a link mode. The driver here accepts every mode, but the link chooses its own.
int32_t kroNetConfigEtherSetLinkMode(int32_t interface, uint32_t mode);

// Reports a link event to all event callbacks of the interface, even if the link hasn't changed, so
// that they check the link again. Results: those of kroNetControl.
int32_t kroNetConfigEtherPostPlugInOutEvent(int32_t interface);

// Prepares access to the transceiver's registers. The driver here doesn't know this request, and
// refuses it.
int32_t kroNetConfigEtherDiagMdioAttach(int32_t interface);
// Ends access to the transceiver's registers. The driver here refuses this.
int32_t kroNetConfigEtherDiagMdioDetach(int32_t interface);
// Reads a register of the transceiver `phy`. The driver here refuses this.
int32_t kroNetConfigEtherDiagMdioReadReg(int32_t interface, int32_t phy, int32_t reg,
                                         int32_t* value);
// Writes a register of the transceiver `phy`. The driver here refuses this.
int32_t kroNetConfigEtherDiagMdioWriteReg(int32_t interface, int32_t phy, int32_t reg,
                                          int32_t value);
