// A name server at 127.0.0.x, over UDP and TCP. For each query, it does what the test's script
// says.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "base/descriptor.h"
#include "base/mutex.h"
#include "dns_bytes.h"

struct ServedQuery {
  // Returns a reply to this query.
  std::string With(const std::vector<std::string>& answers, int flags = dns_bytes::kReply) const {
    const auto id = static_cast<uint16_t>(uint8_t(bytes[0]) << 8 | uint8_t(bytes[1]));
    const std::string question = bytes.substr(12, bytes.find('\0', 12) + 5 - 12);
    return dns_bytes::Message(id, flags, question, answers);
  }
  void Send(const std::string& message) const {
    SendRaw(tcp ? dns_bytes::Word(message.size()) + message : message);
  }

  std::string bytes;
  bool tcp;
  std::function<void(const std::string&)> SendRaw;
  std::function<void()> HangUp = {};  // otherwise a connection stays until the server ends
};

// The queries that the servers have got, in order: "1u 2u 2t" means that the first was asked by
// UDP, then the second by UDP, then the second by TCP.
class QueryLog {
 public:
  void Add(const std::string& entry) {
    base::Lock hold(lock_);
    text_ += (text_.empty() ? "" : " ") + entry;
  }
  std::string Take() {
    base::Lock hold(lock_);
    return std::exchange(text_, {});
  }

 private:
  base::Mutex lock_;
  std::string text_ GUARDED_BY(lock_);
};

class ScriptedServer {
 public:
  using Script = std::function<void(const ServedQuery&)>;

  // The script runs on one of the server's threads.
  ScriptedServer(uint8_t number, QueryLog* log, Script script, bool with_tcp = true)
      : number_(number),
        log_(log),
        script_(std::move(script)),
        udp_(Open(number, SOCK_DGRAM)),
        listener_(with_tcp ? Open(number, SOCK_STREAM) : base::Descriptor()),
        thread_([this] { Serve(); }) {}
  ~ScriptedServer() {
    eventfd_write(stop_.get(), 1);
    thread_.join();
  }

  // Opens a server's socket. For TCP it has room for one connection that waits to be accepted;
  // further ones get no answer.
  static base::Descriptor Open(uint8_t number, int type) {
    base::Descriptor opened(socket(AF_INET, type, 0));
    const int on = 1;
    setsockopt(opened.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    setsockopt(opened.get(), IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    const sockaddr_in address = {AF_INET, htons(53), {htonl(0x7f000000 + number)}, {}};
    EXPECT_EQ(bind(opened.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    listen(opened.get(), 0);
    return opened;
  }

  // Takes the next connection and its query.
  static ServedQuery Accept(int listener, std::vector<base::Descriptor>* connections) {
    const int peer = connections->emplace_back(accept(listener, nullptr, nullptr)).get();
    uint16_t size = 0;
    recv(peer, &size, 2, MSG_WAITALL);
    std::string bytes(ntohs(size), '\0');
    recv(peer, bytes.data(), bytes.size(), MSG_WAITALL);
    return {bytes, true,
            [peer](const std::string& data) { send(peer, data.data(), data.size(), MSG_NOSIGNAL); },
            [peer] { shutdown(peer, SHUT_RDWR); }};
  }

 private:
  void Serve() {
    std::vector<base::Descriptor> connections;
    for (;;) {
      pollfd ready[] = {
          {udp_.get(), POLLIN, 0}, {listener_.get(), POLLIN, 0}, {stop_.get(), POLLIN, 0}};
      if (poll(ready, std::size(ready), -1) < 0) continue;
      if (ready[2].revents != 0) return;
      const ServedQuery query =
          ready[0].revents != 0 ? ReceiveDatagram() : Accept(listener_.get(), &connections);
      log_->Add(std::to_string(number_) + (query.tcp ? "t" : "u"));
      script_(query);
    }
  }

  ServedQuery ReceiveDatagram() const {
    char bytes[1024];
    sockaddr from;
    socklen_t from_size = sizeof from;
    const ssize_t size = recvfrom(udp_.get(), bytes, sizeof bytes, 0, &from, &from_size);
    return {{bytes, static_cast<size_t>(size)}, false, [this, from](const std::string& data) {
              sendto(udp_.get(), data.data(), data.size(), 0, &from, sizeof from);
            }};
  }

  const uint8_t number_;
  QueryLog* const log_;
  const Script script_;
  const base::Descriptor udp_;
  const base::Descriptor listener_;
  const base::Descriptor stop_{eventfd(0, 0)};
  std::thread thread_;
};

// A script that answers with the address 1.2.3.4.
inline void Answer(const ServedQuery& query) { query.Send(query.With({dns_bytes::Address()})); }
inline void BeSilent(const ServedQuery&) {}
