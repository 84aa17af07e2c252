// A server inside the test's process, on the loopback interface, that sends exactly the bytes that
// the test wants. It uses Linux's sockets and none of the code under test.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <list>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

// Returns a whole HTTP response. `lines` are further lines of the header, each with "\r\n".
inline std::string Response(int status, std::string_view body = "", std::string_view lines = "") {
  return "HTTP/1.1 " + std::to_string(status) + " X\r\n" + std::string(lines) +
         "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" + std::string(body);
}

// The server's end of one connection. If the client closes it, every read returns what has come by
// then.
class Peer {
 public:
  Peer(int socket, int number) : socket_(socket), number_(number) {}

  // The server's first connection has the number 0, the next one 1.
  int number() const { return number_; }
  int socket() const { return socket_; }

  std::string Read(size_t size) {
    while (received_.size() < size && Receive()) continue;
    std::string bytes = received_.substr(0, size);
    received_.erase(0, size);
    return bytes;
  }
  // Reads up to and including `end`.
  std::string ReadThrough(std::string_view end) {
    while (received_.find(end) == std::string::npos) {
      if (!Receive()) return Read(received_.size());
    }
    return Read(received_.find(end) + end.size());
  }
  std::string ReadHeader() { return ReadThrough("\r\n\r\n"); }
  std::string ReadToEnd() { return Read(std::string::npos); }

  // Reads a whole HTTP request: the header and the body that it announces, as they came.
  std::string ReadRequest() {
    const std::string header = ReadHeader();
    constexpr std::string_view kLength = "\r\nContent-Length: ";
    if (const size_t at = header.find(kLength); at != std::string::npos) {
      return header + Read(std::stoull(header.substr(at + kLength.size())));
    }
    std::string request = header;
    for (bool more = header.find("\r\nTransfer-Encoding: chunked") != std::string::npos; more;) {
      const std::string line = ReadThrough("\r\n");
      const size_t size = strtoull(line.c_str(), nullptr, 16);
      request += line + Read(size + 2);
      more = size != 0;
    }
    return request;
  }

  // Returns false if the client has gone.
  bool Send(std::string_view bytes) {
    return send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) >= 0;
  }

 private:
  bool Receive() {
    char bytes[16384];
    const ssize_t size = recv(socket_, bytes, sizeof bytes, 0);
    if (size > 0) received_.append(bytes, size);
    return size > 0;
  }

  const int socket_;
  const int number_;
  std::string received_;
};

class ScriptedServer {
 public:
  // Runs `script` for each connection, in a thread of its own, and closes the connection after it.
  explicit ScriptedServer(std::function<void(Peer&)> script) : script_(std::move(script)) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(listener_, 128), 0);
    getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
    port_ = ntohs(address.sin_port);
    acceptor_ = std::thread([this] { Accept(); });
  }

  // Answers the requests with `responses` in turn, on whichever connections they come. requests()
  // has them afterwards. If a response is empty, or if there are none left, the connection is
  // closed.
  explicit ScriptedServer(std::vector<std::string> responses)
      : ScriptedServer([this, responses](Peer& peer) {
          for (std::string request; !(request = peer.ReadRequest()).empty();) {
            const size_t turn = Keep(request);
            if (turn >= responses.size() || responses[turn].empty()) return;
            peer.Send(responses[turn]);
          }
        }) {}
  // Lets a test write the responses in braces.
  explicit ScriptedServer(std::initializer_list<std::string> responses)
      : ScriptedServer(std::vector<std::string>(responses)) {}

  // Closes all connections, which ends scripts that still read or send.
  ~ScriptedServer() {
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    close(listener_);
    {
      std::lock_guard hold(lock_);
      for (const Accepted& accepted : accepted_) shutdown(accepted.socket, SHUT_RDWR);
    }
    for (Accepted& accepted : accepted_) accepted.thread.join();
  }

  uint16_t port() const { return port_; }
  std::string host() const { return "127.0.0.1:" + std::to_string(port_); }
  std::string Url(std::string_view path = "/") const {
    return "http://" + host() + std::string(path);
  }

  // Returns how many connections were accepted.
  int connections() const { return connections_; }
  // Returns how many of them have been closed.
  int closed() const { return closed_; }
  // Returns the requests so far, if the server was made with responses and not with a script.
  std::vector<std::string> requests() const {
    std::lock_guard hold(lock_);
    return requests_;
  }

 private:
  struct Accepted {
    int socket;
    std::thread thread;
  };

  void Accept() {
    for (int socket; (socket = accept(listener_, nullptr, nullptr)) >= 0;) {
      const int on = 1;
      setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
      std::lock_guard hold(lock_);
      Accepted& accepted = accepted_.emplace_back(Accepted{socket, {}});
      accepted.thread =
          std::thread([this, &accepted, peer = Peer(socket, connections_++)]() mutable {
            script_(peer);
            std::lock_guard hold_for_close(lock_);
            close(accepted.socket);
            accepted.socket = -1;
            ++closed_;
          });
    }
  }

  size_t Keep(const std::string& request) {
    std::lock_guard hold(lock_);
    requests_.push_back(request);
    return requests_.size() - 1;
  }

  const std::function<void(Peer&)> script_;
  const int listener_ = socket(AF_INET, SOCK_STREAM, 0);
  uint16_t port_ = 0;
  std::atomic<int> connections_ = 0;
  std::atomic<int> closed_ = 0;
  mutable std::mutex lock_;
  std::list<Accepted> accepted_;
  std::vector<std::string> requests_;
  std::thread acceptor_;
};
