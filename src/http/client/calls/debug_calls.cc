// Looks at the library for whoever debugs a service.

#include <cstdio>

#include "http/client/calls/calls.h"
#include "http/client/http.h"

using namespace http;

int32_t kroHttpDbgGetConnectionStat(int32_t connection, KroHttpConnectionStat* stat) {
  if (stat == nullptr) return kBadArgument;
  const ObjectCall call(&Context::connections, connection);
  if (!call) return call.error();
  const Transport::Status status = call->transport.status();
  *stat = {.reusable = call->IsIdle() && status.established && !status.aborted,
           .aborted = status.aborted,
           .socket = status.socket,
           .resolver = status.resolver};
  return 0;
}

int32_t kroHttpDbgGetRequestStat(int32_t request, KroHttpRequestStat* stat) {
  if (stat == nullptr) return kBadArgument;
  const RequestCall call(request);
  if (!call) return call.error();
  const Transport::Status status = call->transport().status();
  *stat = {.socket = status.socket, .reservedSocket = -1, .resolver = status.resolver};
  return 0;
}

void kroHttpDbgShowStat() {
  printf("**** libhttp debug information ****\n");
  printf("\nMEMORY POOL\n");
  kroHttpDbgShowMemoryPoolStat();
  printf("\nCONNECTION\n");
  kroHttpDbgShowConnectionStat();
  printf("\nREQUEST\n");
  kroHttpDbgShowRequestStat();
}

void kroHttpDbgShowMemoryPoolStat() { printf(" current      max\n%8x %8x\n", 0, 0); }

void kroHttpDbgShowConnectionStat() { printf("num. of active connection = %d\n", 0); }

void kroHttpDbgShowRequestStat() { printf("num. of current request = %d\n", 0); }

int32_t kroHttpDbgEnableProfile(int32_t enable) { return enable; }

int32_t kroHttpDbgSetPrintf(int (*)(const char*, ...)) { return 0; }
