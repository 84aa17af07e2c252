// Requests to the Ethernet driver. Safe from any thread.
//
// `interface` is a name index (net/libnet/interface_name.h). Results: 0;
// net::config::kBadDeviceRequest for what is no name index, or a null pointer; else the driver's, a
// code of net/libnet/net_error.h. Nothing is written on failure.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"

// The bit of a link mode that says that the link is present.
constexpr uint32_t KRO_NET_ETHER_LINK_PRESENT = 0x1;

int32_t kroNetConfigEtherGetLinkMode(int32_t interface, uint32_t* mode);
int32_t kroNetConfigEtherSetLinkMode(int32_t interface, uint32_t mode);

// Gives the interface's event callbacks a link event, whether the link has changed or not. Results:
// those of kroNetControl.
int32_t kroNetConfigEtherPostPlugInOutEvent(int32_t interface);

// The registers of the transceiver.
int32_t kroNetConfigEtherDiagMdioAttach(int32_t interface);
int32_t kroNetConfigEtherDiagMdioDetach(int32_t interface);
int32_t kroNetConfigEtherDiagMdioReadReg(int32_t interface, int32_t phy, int32_t reg,
                                         int32_t* value);
int32_t kroNetConfigEtherDiagMdioWriteReg(int32_t interface, int32_t phy, int32_t reg,
                                          int32_t value);
