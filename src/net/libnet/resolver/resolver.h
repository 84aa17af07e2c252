// Resolvers turn host names into IPv4 addresses and back, by asking the name servers
// (dns_servers.h). Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/libnet/epoll.h"
#include "net/libnet/resolver/host_addresses.h"

enum KroNetResolverFlag : int32_t {
  // The start returns immediately. The caller adds the resolver to an epoll set, and the lookup
  // makes progress while somebody waits in that set. The place for the answer must exist until the
  // lookup has ended.
  KRO_NET_RESOLVER_ASYNC = 0x1,
  // The name servers are asked even for a host like "10.0.0.1", which is an address already.
  KRO_NET_RESOLVER_START_NTOA_DISABLE_IPADDRESS = 0x10000,
};
enum KroNetResolverAbortFlag : int32_t {
  // The abort also ends the next kroNetResolverStartNtoa, unless a blocking lookup was running.
  KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION = 0x1,
  // The abort also ends the next kroNetResolverStartAton, unless a blocking lookup was running.
  KRO_NET_RESOLVER_ABORT_FLAG_ATON_PRESERVATION = 0x2,
};

// Creates a resolver and returns its id. `pool` is the named pool that holds it
// (net/libnet/pool.h), `name` may have at most 31 characters, and `flags` must be 0.
int32_t kroNetResolverCreate(const char* name, int32_t pool, int32_t flags);
// Deletes a resolver. Returns net::kResolverBusy while it has a lookup running.
int32_t kroNetResolverDestroy(int32_t resolver);

// Looks up the address of a host, and waits for the answer unless `flags` has
// KRO_NET_RESOLVER_ASYNC. A resolver runs one lookup at a time.
//
// `timeout` is how long each name server has to answer at first, in microseconds; the time doubles
// with each of the `retries`. 0 stands for the default of either, with which the call gives up
// after half a minute (patience.h).
int32_t kroNetResolverStartNtoa(int32_t resolver, const char* host, KroNetInAddr* address,
                                int32_t timeout, int32_t retries, int32_t flags);
// Looks up the host name of an address. Time-outs and flags are those of kroNetResolverStartNtoa.
int32_t kroNetResolverStartAton(int32_t resolver, const KroNetInAddr* address, char* host,
                                int32_t host_size, int32_t timeout, int32_t retries, int32_t flags);
// Always returns net::kFamilyNotSupported: there is no IPv6 here.
int32_t kroNetResolverStartNtoa6(int32_t resolver, const char* host, void* address, int32_t timeout,
                                 int32_t retries, int32_t flags);
// Always returns net::kFamilyNotSupported: there is no IPv6 here.
int32_t kroNetResolverStartAton6(int32_t resolver, const void* address, char* host,
                                 int32_t host_size, int32_t timeout, int32_t retries,
                                 int32_t flags);

// Reads the result of the last lookup: 0 or an error. While a lookup runs, that is 0.
int32_t kroNetResolverGetError(int32_t resolver, int32_t* result);

// Ends the running lookup, which returns net::kAborted. Any thread may call it. `flags` can make it
// end the next lookup too (KroNetResolverAbortFlag).
int32_t kroNetResolverAbort(int32_t resolver, int32_t flags);

namespace net {

// Does what kroNetResolverStartNtoa does, but stores all addresses of the host, the best one first.
int32_t FindAddresses(int32_t resolver, const char* host, HostAddresses* addresses, int32_t timeout,
                      int32_t retries, int32_t flags);

// Drops an address from the DNS cache, so that the next lookup asks the name servers again. Call
// this if you can't be sure that the right server is at an address from a lookup: the address may
// be forged or out of date.
void ForgetAddress(KroNetInAddr address);

// Says what an attempt has shown about a server. For ten minutes, or until its next rating, lookups
// sort the addresses of its host accordingly. Other hosts that share its address also avoid it, but
// not as strictly. If the server wasn't useful, its address is also dropped from the DNS cache, and
// the next lookup begins with the first name server. For address 0, only the last of these happens.
void RateServer(ServerId server, Rating rating);

// Continues an asynchronous lookup. The wait of an epoll set calls it for each event that has
// KRO_NET_EPOLLDESCID. Returns true while the lookup isn't finished; the caller of the wait then
// doesn't get the event. Takes the library lock.
bool libnet_resolver_descriptor_cb(const KroNetEpollEvent& event);

}  // namespace net
