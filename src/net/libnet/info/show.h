// Tables for engineers, on standard output. A call takes its memory from the main pool, or, if its
// name ends with "WithMemory", from the named pool whose id it gets. Results:
// net/libnet/net_error.h; most failures are only printed. Nothing in this process prints them.
#pragma once

#include <cstdint>

// Prints the interfaces, the DNS servers, and how much memory is free.
int32_t kroNetShowIfconfig();
int32_t kroNetShowIfconfigWithMemory(int32_t pool);

// Prints the route table with the neighbours.
int32_t kroNetShowRoute();
// Prints the route table with the neighbours. The routes are read into the main pool; the named
// pool only needs room for one line of text.
int32_t kroNetShowRouteWithMemory(int32_t pool);

// Prints the sockets.
int32_t kroNetShowNetstat();
int32_t kroNetShowNetstatWithMemory(int32_t pool);

// Prints the traffic shaper's policies (bandwidth.h).
int32_t kroNetShowPolicy();
int32_t kroNetShowPolicyWithMemory(int32_t pool);
