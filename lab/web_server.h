// Real web servers for tests and benchmarks that run inside lab/network. What they serve, and on
// which ports, stands in web_servers/. Failures throw std::runtime_error.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "lab/certificates.h"

namespace lab {

// Empty if there is no such file.
std::string Content(const std::filesystem::path& file);

// Until a socket of this network listens on the port. False if the child process `server` ends
// first.
bool AwaitListener(uint16_t port, pid_t server);

// Takes connections from its construction to its end, or that of the thread that has made it.
class WebServer {
 public:
  // Its certificate is for "localhost", from `authority`, whose clients it also trusts.
  static WebServer Nginx(const std::filesystem::path& folder, const Credential& authority);
  static WebServer Squid(const std::filesystem::path& folder);
  static WebServer Apache(const std::filesystem::path& folder);
  ~WebServer();
  WebServer(const WebServer&) = delete;
  WebServer& operator=(const WebServer&) = delete;

  // The lines of its log, once there are `count` or half a minute is over: a server writes a line
  // after it has answered. Each is split at "|"; field 0 is "METHOD TARGET STATUS".
  std::vector<std::string> Log(size_t count, size_t field = 0) const;

 private:
  WebServer(const std::string& name, const std::filesystem::path& folder, uint16_t last_port);

  const std::filesystem::path log_;
  pid_t pid_ = -1;
};

}  // namespace lab
