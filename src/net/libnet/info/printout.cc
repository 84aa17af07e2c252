/*
 * Builds up the text of a table and turns addresses into strings, with "---" for one that can't be
 * converted.
 */
#include "net/libnet/info/printout.h"

#include <cstdarg>
#include <cstdio>

namespace net {

void Printout::Add(const char* format, ...) {
  char piece[256];  // far more than any name or number needs
  va_list arguments;
  va_start(arguments, format);
  // Cuts a longer piece off after 255 characters, so a long line has to be added in several calls.
  vsnprintf(piece, sizeof piece, format, arguments);
  va_end(arguments);
  text_ += piece;
}

Printout& Printout::Indent() {
  text_ += "   ";
  return *this;
}

std::string AddressText(KroNetInAddr address) {
  char text[KRO_NET_INET_ADDRSTRLEN];
  return kroNetInetNtop(KRO_NET_AF_INET, &address, text, sizeof text) != nullptr ? text : "---";
}

std::string AddressText(const KroNetEtherAddr& address) {
  char text[KRO_NET_ETHER_ADDRSTRLEN];
  return kroNetEtherNtostr(&address, text, sizeof text) == 0 ? text : "---";
}

}  // namespace net
