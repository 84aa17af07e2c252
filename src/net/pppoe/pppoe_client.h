// One PPPoE connection from its start to its end, and the thread that watches it. Only the files of
// this folder use it. Results: those of pppoe.h.
#pragma once

#include <pthread.h>

#include <cstdint>

#include "net/libnet/sync.h"
#include "net/libnet/thread.h"
#include "net/pppoe/pppoe.h"
#include "platform/net/pppoe.h"

namespace net {

class PppoeClient {
 public:
  PppoeClient(int32_t ether_interface, const KroNetPppoeParam& parameter,
              KroNetPppoeCallback callback, void* argument);
  PppoeClient(const PppoeClient&) = delete;
  PppoeClient& operator=(const PppoeClient&) = delete;

  int32_t Start();
  // Ends the connection, and returns when the thread has ended. Called once, after a start that has
  // succeeded.
  void Stop();

 private:
  // What the client's thread does, from the first request to the last event.
  void Run();
  // Asks the platform to connect.
  int32_t Dial();
  // Checks the connection once a second. Returns the error with which it has ended, or 0 after
  // Stop.
  int32_t Watch();
  // Sets routes and DNS servers, once the connection is up.
  int32_t Configure(const platform::PppoeStatus& status);
  void TearDown();
  void Report(KroNetPppoeEvent event, int32_t code) const;

  bool has_own_dns() const { return (parameter_.options & KRO_NET_PPPOE_OPTION_MANUAL_DNS) != 0; }

  const int32_t ether_interface_;
  KroNetPppoeParam parameter_;
  const KroNetPppoeCallback callback_;
  void* const argument_;

  KroNetThreadParam entry_;
  pthread_t thread_ = {};
  KroNetSync dialled_;
  int32_t dial_result_ = 0;  // written before dialled_ is signalled
  KroNetSync stop_requested_;
  KroNetInAddr address_ = 0;  // 0 until the peer has assigned one
};

}  // namespace net
