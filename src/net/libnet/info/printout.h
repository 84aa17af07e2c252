// What the printers of show.h share. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <string>

#include "net/libnet/address.h"
#include "net/libnet/guard.h"
#include "net/libnet/info/interfaces.h"
#include "net/libnet/pool.h"
#include "net/libnet/socket.h"

namespace net {

// Collects a table, so that it goes out in one piece and no other thread's line lands in it.
class Printout {
 public:
  [[gnu::format(printf, 2, 3)]] void Add(const char* format, ...);
  // Begins a line that belongs to the one above.
  Printout& Indent();

  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

std::string AddressText(KroNetInAddr address);
std::string AddressText(const KroNetEtherAddr& address);

// The printers; `scratch` is where their records lie.
int32_t libnet_show_ifconfig(Pool& scratch, Printout& out) REQUIRES(library_lock);
int32_t libnet_show_route(Pool& scratch, Printout& out);
int32_t libnet_show_netstat(Pool& scratch, Printout& out);
int32_t libnet_show_policy(Pool& scratch, Printout& out);

// One record of their tables.
void show_interface(const KroNetIfRecord& record, Printout& out);
void show_socket(const KroNetSockInfo& socket, Printout& out);

}  // namespace net
