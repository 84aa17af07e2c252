#include "lab/web_server.h"

#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

namespace lab {

using namespace std::chrono_literals;

std::string Content(const std::filesystem::path& file) {
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  return text.str();
}

pid_t StartServer(std::vector<std::string> command) {
  command.insert(command.begin(), {LAB "/end_with", std::to_string(getpid()), "KILL"});
  std::vector<char*> arguments;
  for (std::string& argument : command) arguments.push_back(argument.data());
  arguments.push_back(nullptr);
  pid_t id;
  if (posix_spawn(&id, arguments[0], nullptr, nullptr, arguments.data(), environ) != 0) {
    throw std::runtime_error(command[0] + " can't be run");
  }
  return id;
}

// Looks at the kernel's list of sockets, because a trial connection would appear in the server's
// log.
bool AwaitListener(uint16_t port, pid_t server) {
  char listening[32];
  snprintf(listening, sizeof listening, ":%04X 00000000:0000 0A", port);
  const auto deadline = std::chrono::steady_clock::now() + 1min;
  while (Content("/proc/net/tcp").find(listening) == std::string::npos) {
    if (waitpid(server, nullptr, WNOHANG) != 0) return false;
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(5ms);
  }
  return true;
}

WebServer WebServer::Nginx(const std::filesystem::path& folder, const Credential& authority) {
  WriteCredential(authority, folder / "authority");
  WriteCredential(MakeCertificate({.name = "localhost", .issuer = &authority}), folder / "server");
  return {"nginx", folder, 8445};
}

WebServer WebServer::Squid(const std::filesystem::path& folder) { return {"squid", folder, 3128}; }

WebServer WebServer::Apache(const std::filesystem::path& folder) {
  return {"apache", folder, 8081};
}

WebServer::WebServer(const std::string& name, const std::filesystem::path& folder,
                     uint16_t last_port)
    : log_(folder / (name + ".log")), pid_(StartServer({LAB "/web_server", name, folder})) {
  if (!AwaitListener(last_port, pid_)) {
    throw std::runtime_error(name + " did not start\n" + Content(folder / (name + ".errors")));
  }
}

WebServer::~WebServer() {
  // Our child process waits for the server, so only the server is killed. Once the child has ended
  // by itself, nothing writes into the folder any more.
  const std::string id = std::to_string(pid_);
  const pid_t server = atoi(Content("/proc/" + id + "/task/" + id + "/children").c_str());
  kill(server > 0 ? server : pid_, SIGKILL);
  waitpid(pid_, nullptr, 0);
}

std::vector<std::string> WebServer::Log(size_t count, size_t field) const {
  const auto deadline = std::chrono::steady_clock::now() + 30s;
  for (;; std::this_thread::sleep_for(5ms)) {
    std::vector<std::string> values;
    std::ifstream log(log_);
    for (std::string line; std::getline(log, line) && !log.eof();) {
      std::istringstream fields(line);
      std::string& value = values.emplace_back();
      for (size_t i = 0; i <= field; ++i) std::getline(fields, value, '|');
    }
    if (values.size() >= count || std::chrono::steady_clock::now() > deadline) return values;
  }
}

}  // namespace lab
