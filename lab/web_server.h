// Real web servers for tests and benchmarks that run inside lab/network. Their configurations in
// lab/web_servers/ say what they serve on which ports. Functions that fail throw
// std::runtime_error.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "lab/certificates.h"

namespace lab {

// Returns the contents of a file, or an empty string if there is no such file.
std::string Content(const std::filesystem::path& file);

// Starts a program that ends with this process (lab/end_with), and returns its process id.
// `command` begins with the program's path or name.
pid_t StartServer(std::vector<std::string> command);

// Waits until a socket of this network listens on the port. Returns false if the child process
// `server` ends or a minute passes before that.
bool AwaitListener(uint16_t port, pid_t server);

// The server runs as long as this object, but no longer than the thread that has made it.
class WebServer {
 public:
  // Starts nginx. `authority` issues its certificate, which is for "localhost". The server accepts
  // clients whose certificates are from the same authority.
  static WebServer Nginx(const std::filesystem::path& folder, const Credential& authority);
  // Starts Squid, which is a proxy.
  static WebServer Squid(const std::filesystem::path& folder);
  // Starts Apache.
  static WebServer Apache(const std::filesystem::path& folder);
  ~WebServer();
  WebServer(const WebServer&) = delete;
  WebServer& operator=(const WebServer&) = delete;

  // Waits until the server's log has `count` lines or half a minute has passed, and returns one
  // field of each line. Field 0 is "METHOD TARGET STATUS"; the configuration lists the others. A
  // server writes its line after it has answered.
  std::vector<std::string> Log(size_t count, size_t field = 0) const;

 private:
  WebServer(const std::string& name, const std::filesystem::path& folder, uint16_t last_port);

  const std::filesystem::path log_;
  const pid_t pid_;
};

}  // namespace lab
