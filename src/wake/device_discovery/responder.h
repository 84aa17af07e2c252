// Answers the requests of companion devices. A request is a text with one of these lines anywhere
// in it:
//
//   SRCH * HTTP/1.1         asks for the console's id and name. The answer comes from another port.
//   WAKEUP * HTTP/1.1       boots the main processor, if the settings allow it. It gets no answer.
//
// A WAKEUP also has these values:
//
//   client-type:dr          "dr" and "vr" mean a viewer, whose boot request has a cause of its own;
//                           only the first two characters count
//   auth-type:R             the credential's type (credential.h); only the first character counts
//   user-credential:1234    only the first 64 characters count
//
// A value ends at the line feed. A carriage return before it belongs to the value. Requests from
// other subnets than the console's own are ignored.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "net/libnet/address.h"
#include "platform/named_thread.h"

namespace device_discovery {

// Only one thread may use a Responder.
class Responder {
 public:
  // Does what the request asks for. A request with an error is dropped without an answer or a log
  // line. The function never waits for the network.
  void Respond(std::string_view request, const KroNetSockaddrIn& sender);

 private:
  void AnswerSearch(const KroNetSockaddrIn& sender);
  void Wake(std::string_view request, KroNetInAddr sender);
  void BootIfPaired(KroNetInAddr sender, int32_t cause, int32_t user);

  std::string status_;                // the answer to a search; empty until it can be made
  std::atomic<bool> asking_ = false;  // `asker_` is at work
  // Asks the network for a sender's hardware address, which can take three seconds. It serves only
  // one sender at a time.
  platform::Thread asker_;
};

}  // namespace device_discovery
