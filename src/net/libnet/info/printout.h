// The common part of the functions of show.h. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <string>

#include "net/libnet/address.h"
#include "net/libnet/guard.h"
#include "net/libnet/info/interfaces.h"
#include "net/libnet/pool.h"
#include "net/libnet/socket.h"

namespace net {

// Collects the text of a table, so that it is printed in one piece, without other threads' lines in
// between.
class Printout {
 public:
  [[gnu::format(printf, 2, 3)]] void Add(const char* format, ...);
  // Adds the spaces at the beginning of a line that belongs to the one above it. The caller adds
  // the rest of the line.
  Printout& Indent();

  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

std::string AddressText(KroNetInAddr address);
std::string AddressText(const KroNetEtherAddr& address);

// Prints the interfaces, the DNS servers and the free memory into `out`. It reads their records
// into `scratch`.
int32_t libnet_show_ifconfig(Pool& scratch, Printout& out) REQUIRES(library_lock);
// Prints the routes and neighbours. It reads their records into the main pool, and uses `scratch`
// only for one line of text.
int32_t libnet_show_route(Pool& scratch, Printout& out);
// Prints the sockets. It reads their records into `scratch`.
int32_t libnet_show_netstat(Pool& scratch, Printout& out);
// Prints the traffic shaper's policies. It reads their records into `scratch`.
int32_t libnet_show_policy(Pool& scratch, Printout& out);

// Prints one interface, as a part of libnet_show_ifconfig.
void show_interface(const KroNetIfRecord& record, Printout& out);
// Prints one socket, as a part of libnet_show_netstat.
void show_socket(const KroNetSockInfo& socket, Printout& out);

}  // namespace net
