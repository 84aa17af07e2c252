// Tables for engineers, on standard output. Each takes its records from the main pool, or from the
// named pool that is given. Results: net/libnet/net_error.h; most failures are only printed.
#pragma once

#include <cstdint>

// The interfaces, the DNS servers, and how much memory is free.
int32_t kroNetShowIfconfig();
int32_t kroNetShowIfconfigWithMemory(int32_t pool);

int32_t kroNetShowRoute();
int32_t kroNetShowRouteWithMemory(int32_t pool);

// The sockets.
int32_t kroNetShowNetstat();
int32_t kroNetShowNetstatWithMemory(int32_t pool);

// The policies of bandwidth.h.
int32_t kroNetShowPolicy();
int32_t kroNetShowPolicyWithMemory(int32_t pool);
