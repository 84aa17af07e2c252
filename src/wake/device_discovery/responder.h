// What companion devices say, and what comes of it. A request counts only from a subnet that the
// console is attached to. It is a text that holds, anywhere:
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

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "net/libnet/address.h"
#include "platform/named_thread.h"

namespace device_discovery {

// For one thread.
class Responder {
 public:
  // Whatever is wrong with a request, it is dropped without a word. Never waits for the network.
  void Respond(std::string_view request, const KroNetSockaddrIn& sender);

 private:
  void AnswerSearch(const KroNetSockaddrIn& sender);
  void Wake(std::string_view request, KroNetInAddr sender);
  void BootIfPaired(KroNetInAddr sender, int32_t cause, int32_t user);

  std::string status_;  // made at the first search for which all is known
  // Asks the network for the hardware address of one sender at a time, which can take three
  // seconds.
  std::atomic<bool> asking_ = false;
  platform::Thread asker_;
};

}  // namespace device_discovery
