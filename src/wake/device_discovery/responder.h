// What companion devices say, and what comes of it. A request is a text that holds, anywhere:
//
//   SRCH * HTTP/1.1         answered, from another port, with the console's id and name
//
//   WAKEUP * HTTP/1.1       never answered; boots the main processor if the settings allow it
//   client-type:dr          two characters count; "dr" and "vr" are viewers
//   auth-type:R             one counts: credential.h
//   user-credential:1234    64 count
//
// A value ends at the line feed; a carriage return before that belongs to it.
#pragma once

#include <string>
#include <string_view>

#include "net/libnet/address.h"

namespace device_discovery {

// For one thread.
class Responder {
 public:
  // Whatever is wrong with a request, it is dropped without a word.
  void Respond(std::string_view request, const KroNetSockaddrIn& sender);

 private:
  void AnswerSearch(const KroNetSockaddrIn& sender);

  std::string status_;  // made at the first search for which all is known
};

}  // namespace device_discovery
