// Tables for engineers, on standard output. Each call reads its records into the main pool, or with
// "WithMemory" into the named pool whose id it gets. Results: net/libnet/net_error.h; most failures
// are only printed.
#pragma once

#include <cstdint>

// Prints the interfaces, the DNS servers, and how much memory is free.
int32_t kroNetShowIfconfig();
int32_t kroNetShowIfconfigWithMemory(int32_t pool);

// Prints the route table with the neighbours.
int32_t kroNetShowRoute();
int32_t kroNetShowRouteWithMemory(int32_t pool);

// Prints the sockets.
int32_t kroNetShowNetstat();
int32_t kroNetShowNetstatWithMemory(int32_t pool);

// Prints the traffic shaper's policies (bandwidth.h).
int32_t kroNetShowPolicy();
int32_t kroNetShowPolicyWithMemory(int32_t pool);
