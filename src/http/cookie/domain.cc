#include "http/cookie/domain.h"

#include <algorithm>

#include "base/text.h"
#include "net/libnet/address.h"

namespace http {
namespace {

bool IsGenericTopLevel(std::string_view label) {
  constexpr std::string_view kLabels[] = {"com", "edu", "net", "org", "gov", "mil", "int"};
  return std::ranges::any_of(
      kLabels, [label](std::string_view known) { return base::EqualIgnoringCase(label, known); });
}

}  // namespace

bool IsIpv4Address(std::string_view text) {
  char terminated[KRO_NET_INET_ADDRSTRLEN];
  if (text.size() >= sizeof terminated) return false;
  base::CopyTerminated(terminated, text);
  return kroNetInetPton(KRO_NET_AF_INET, terminated, nullptr) == 1;
}

bool HasMinimumDomain(std::string_view domain) {
  domain = base::WithoutLastDot(domain);
  if (domain.starts_with('.')) domain.remove_prefix(1);
  const size_t last_dot = domain.rfind('.');
  if (last_dot == domain.npos) return false;
  const std::string_view before = domain.substr(0, last_dot);
  if (before.find('.') != before.npos) return true;
  // With only two labels, a short first one belongs to a country's own division, as in "co.uk".
  return before.size() >= 3 || IsGenericTopLevel(domain.substr(last_dot + 1));
}

bool DomainCovers(std::string_view domain, std::string_view host) {
  if (domain.empty() || host.empty()) return false;
  domain = base::WithoutLastDot(domain);
  host = base::WithoutLastDot(host);
  if (!domain.starts_with('.')) return base::EqualIgnoringCase(domain, host);
  const bool covered =
      host.size() < domain.size()
          ? base::EqualIgnoringCase(domain.substr(1), host)
          : base::EqualIgnoringCase(domain, host.substr(host.size() - domain.size()));
  return covered && !IsIpv4Address(host);
}

}  // namespace http
