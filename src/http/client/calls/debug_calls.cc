// The public calls that help to debug a service.

#include "http/client/calls/calls.h"
#include "http/client/http.h"
#include "platform/log.h"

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
  platform::Log("**** libhttp debug information ****\n");
  platform::Log("\nMEMORY POOL\n");
  kroHttpDbgShowMemoryPoolStat();
  platform::Log("\nCONNECTION\n");
  kroHttpDbgShowConnectionStat();
  platform::Log("\nREQUEST\n");
  kroHttpDbgShowRequestStat();
}

void kroHttpDbgShowMemoryPoolStat() { platform::Log(" current      max\n       0        0\n"); }

void kroHttpDbgShowConnectionStat() { platform::Log("num. of active connection = 0\n"); }

void kroHttpDbgShowRequestStat() { platform::Log("num. of current request = 0\n"); }

int32_t kroHttpDbgEnableProfile(int32_t enable) { return enable; }

int32_t kroHttpDbgSetPrintf(int (*)(const char*, ...)) { return 0; }
