#include "net/libnet/resolver/resolver.h"

#include <cstring>
#include <map>
#include <optional>
#include <utility>

#include "base/no_destructor.h"
#include "base/text.h"
#include "net/libnet/clock.h"
#include "net/libnet/guard.h"
#include "net/libnet/pool.h"
#include "net/libnet/resolver/dns_cache.h"
#include "net/libnet/resolver/resolver_context.h"
#include "platform/net/event_set.h"

namespace net::dns {
namespace {

static_assert(sizeof(ResolverContext) <= 1304, "callers choose the size of their pools by this");

constexpr KroNetInAddr kLoopback = Ipv4(127, 0, 0, 1);
constexpr std::string_view kLocalHost = "localhost";

using Contexts = std::map<int32_t, PoolPtr<ResolverContext>>;

Contexts& AllContexts() REQUIRES(library_lock) {
  static base::NoDestructor<Contexts> contexts;
  return *contexts;
}

ResolverContext* Find(int32_t id) REQUIRES(library_lock) {
  const auto found = AllContexts().find(id);
  return found == AllContexts().end() ? nullptr : found->second.get();
}

std::optional<Reply> KnownAddress(const Name& name, int32_t flags) {
  if (name.text() == kLocalHost) {
    return Reply{.kind = Reply::kAnswer, .addresses = HostAddresses(kLoopback)};
  }
  if ((flags & KRO_NET_RESOLVER_START_NTOA_DISABLE_IPADDRESS) != 0) return std::nullopt;
  char text[Name::kLongest + 1];
  base::CopyTerminated(text, name.text());
  KroNetInAddr address;
  if (kroNetInetPton(KRO_NET_AF_INET, text, &address) != 1) return std::nullopt;
  return Reply{.kind = Reply::kAnswer, .addresses = HostAddresses(address)};
}

std::optional<Reply> KnownHost(KroNetInAddr address) {
  if (address != kLoopback) return std::nullopt;
  return Reply{.kind = Reply::kAnswer, .host = *Name::OfHost(kLocalHost)};
}

bool IsBlocking(int32_t flags) { return (flags & KRO_NET_RESOLVER_ASYNC) == 0; }

// `found` is where the lookup writes one address, or all of them.
int32_t StartNtoa(int32_t resolver, const char* host, auto* found, int32_t timeout, int32_t retries,
                  int32_t flags) {
  constexpr int32_t kFlags = KRO_NET_RESOLVER_ASYNC | KRO_NET_RESOLVER_START_NTOA_DISABLE_IPADDRESS;
  return Locked([=]() REQUIRES(library_lock) {
    const auto patience = Patience::Of(timeout, retries);
    if (!patience || (flags & ~kFlags) != 0) return kInvalid;
    ResolverContext* const context = Find(resolver);
    if (context == nullptr) return kBadId;
    const auto name = host == nullptr ? std::nullopt : Name::OfHost(host);
    if (!name || found == nullptr) return kInvalid;
    return context->Start({*name, found, *patience, IsBlocking(flags), KnownAddress(*name, flags)});
  });
}

}  // namespace
}  // namespace net::dns

using net::library_lock;
using net::dns::ResolverContext;
namespace dns = net::dns;

int32_t kroNetResolverCreate(const char* name, int32_t pool, int32_t flags) {
  return net::Locked([&]() REQUIRES(library_lock) {
    if (name == nullptr || flags != 0) return net::kInvalid;
    if (strlen(name) > ResolverContext::kLongestName) return net::kNameTooLong;
    net::Pool* const memory = net::libnet_pool_get(pool);
    if (memory == nullptr) return net::kBadId;
    const int32_t id = net::FromPlatform(platform::OpenResolverId(name));
    if (id < 0) return id;
    auto context = net::MakeInPool<ResolverContext>(*memory, net::Socket(id), name);
    if (context == nullptr) return net::kPoolExhausted;
    dns::AllContexts().emplace(id, std::move(context));
    return id;
  });
}

int32_t kroNetResolverDestroy(int32_t resolver) {
  return net::Locked([=]() REQUIRES(library_lock) {
    const ResolverContext* const context = dns::Find(resolver);
    if (context == nullptr) return net::kBadId;
    if (context->busy()) return net::kResolverBusy;
    dns::AllContexts().erase(resolver);
    return 0;
  });
}

int32_t kroNetResolverStartNtoa(int32_t resolver, const char* host, KroNetInAddr* address,
                                int32_t timeout, int32_t retries, int32_t flags) {
  return dns::StartNtoa(resolver, host, address, timeout, retries, flags);
}

int32_t net::FindAddresses(int32_t resolver, const char* host, HostAddresses* addresses,
                           int32_t timeout, int32_t retries, int32_t flags) {
  return dns::StartNtoa(resolver, host, addresses, timeout, retries, flags);
}

int32_t kroNetResolverStartAton(int32_t resolver, const KroNetInAddr* address, char* host,
                                int32_t host_size, int32_t timeout, int32_t retries,
                                int32_t flags) {
  return net::Locked([=]() REQUIRES(library_lock) {
    const auto patience = dns::Patience::Of(timeout, retries);
    if (!patience || (flags & ~KRO_NET_RESOLVER_ASYNC) != 0) return net::kInvalid;
    ResolverContext* const context = dns::Find(resolver);
    if (context == nullptr) return net::kBadId;
    if (address == nullptr || host == nullptr || host_size <= 0) return net::kInvalid;
    return context->Start({dns::Name::OfAddress(*address),
                           std::span(host, static_cast<size_t>(host_size)), *patience,
                           dns::IsBlocking(flags), dns::KnownHost(*address)});
  });
}

int32_t kroNetResolverStartNtoa6(int32_t, const char*, void*, int32_t, int32_t, int32_t) {
  return net::libnet_make_errno(net::kFamilyNotSupported);
}

int32_t kroNetResolverStartAton6(int32_t, const void*, char*, int32_t, int32_t, int32_t, int32_t) {
  return net::libnet_make_errno(net::kFamilyNotSupported);
}

int32_t kroNetResolverGetError(int32_t resolver, int32_t* result) {
  return net::Locked([=]() REQUIRES(library_lock) {
    if (result == nullptr) return net::kInvalid;
    const ResolverContext* const context = dns::Find(resolver);
    if (context == nullptr) return net::kBadId;
    *result = context->last_result();
    return 0;
  });
}

int32_t kroNetResolverAbort(int32_t resolver, int32_t flags) {
  constexpr int32_t kFlags =
      KRO_NET_RESOLVER_ABORT_FLAG_NTOA_PRESERVATION | KRO_NET_RESOLVER_ABORT_FLAG_ATON_PRESERVATION;
  return net::Locked([=]() REQUIRES(library_lock) {
    if ((flags & ~kFlags) != 0) return net::kInvalid;
    ResolverContext* const context = dns::Find(resolver);
    return context == nullptr ? net::kBadId : context->Abort(flags);
  });
}

void net::ForgetAddress(KroNetInAddr address) {
  base::Lock hold(library_lock);
  dns::SharedCache().Forget(address);
}

void net::RateServer(ServerId server, Rating rating) {
  base::Lock hold(library_lock);
  // The address may come from a second name server that gives wrong answers, even 0.0.0.0.
  if (rating > Rating::kUseful) dns::BeginWithFirstServer();
  if (server.address == 0) return;
  if (rating > Rating::kUseful) dns::SharedCache().Forget(server.address);
  dns::SharedCache().Rate(server, rating, MonotonicTime());
}

bool net::libnet_resolver_descriptor_cb(const KroNetEpollEvent& event) {
  base::Lock hold(library_lock);
  ResolverContext* const context = dns::Find(static_cast<int32_t>(event.ident));
  return context != nullptr && context->Advance();
}
