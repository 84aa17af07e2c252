// Resolvers turn host names into IPv4 addresses and back, by asking the name servers
// (dns_servers.h). Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/epoll.h"

enum KroNetResolverFlag : int32_t {
  // The start returns at once, and the lookup goes on inside the waits of an epoll set that holds
  // the resolver's id. The caller's result buffer stays until it has ended.
  KRO_NET_RESOLVER_ASYNC = 0x1,
  KRO_NET_RESOLVER_START_NTOA_DISABLE_IPADDRESS = 0x10000,  // asks even for "10.0.0.1"
};
// If no lookup runs, the next start of that kind gives net::kAborted.
enum KroNetResolverAbortFlag : int32_t {
  KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION = 0x1,
  KRO_NET_RESOLVER_ABORT_FLAG_ATON_PRESERVATION = 0x2,
};

// Returns the resolver's id. It lives in the named pool (net/libnet/pool.h).
int32_t kroNetResolverCreate(const char* name, int32_t pool, int32_t flags);
// net::kResolverBusy while a lookup runs.
int32_t kroNetResolverDestroy(int32_t resolver);

// `timeout` is that of the first round, in microseconds; it doubles with each retry. 0 gives the
// default of either.
int32_t kroNetResolverStartNtoa(int32_t resolver, const char* host, KroNetInAddr* address,
                                int32_t timeout, int32_t retries, int32_t flags);
int32_t kroNetResolverStartAton(int32_t resolver, const KroNetInAddr* address, char* host,
                                int32_t host_size, int32_t timeout, int32_t retries, int32_t flags);
// Always net::kFamilyNotSupported.
int32_t kroNetResolverStartNtoa6(int32_t resolver, const char* host, void* address, int32_t timeout,
                                 int32_t retries, int32_t flags);
int32_t kroNetResolverStartAton6(int32_t resolver, const void* address, char* host,
                                 int32_t host_size, int32_t timeout, int32_t retries,
                                 int32_t flags);

// How the last lookup ended.
int32_t kroNetResolverGetError(int32_t resolver, int32_t* result);

// From any thread: the lookup ends with net::kAborted.
int32_t kroNetResolverAbort(int32_t resolver, int32_t flags);

namespace net {

// For whoever could not connect to an address that a lookup gave: the answer may be forged or out
// of date, so the next lookup asks the name servers again.
void ForgetAddress(KroNetInAddr address);

// For the epoll wait, with each event that has KRO_NET_EPOLLDESCID: moves the lookup on. True while
// it goes on; the event is then none of the caller's business. Takes the library lock.
bool libnet_resolver_descriptor_cb(const KroNetEpollEvent& event);

}  // namespace net
