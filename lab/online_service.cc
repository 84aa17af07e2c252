#include "lab/online_service.h"

#include <signal.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

#include "base/descriptor.h"
#include "lab/network_lab.h"
#include "lab/web_server.h"

namespace lab {

using namespace std::chrono_literals;

constexpr sockaddr_un kOrders = {AF_UNIX, "/run/online_service"};

std::string OnlineDeviceConf() { return Content(LAB "/sample_device/device.conf") + OwnNetwork(); }

void PlugIn(const std::filesystem::path& device) {
  Run("ip link set eth0 up && ip address add 10.7.0.50/24 dev eth0 && "
      "ip route add default via 10.7.0.1");
  AwaitLink("srv0");
  std::filesystem::create_directories(device / "root/etc");
  std::ofstream(device / "root/etc/resolv.conf") << "nameserver 10.7.0.1\n";
}

OnlineService::OnlineService() {
  std::filesystem::remove(kOrders.sun_path);
  pid_ = StartServer({"nsenter", "--net=/run/netns/world", LAB "/online_service", CERTIFICATE});
  const auto deadline = std::chrono::steady_clock::now() + 1min;
  for (; !std::filesystem::exists(kOrders.sun_path); std::this_thread::sleep_for(5ms)) {
    if (waitpid(pid_, nullptr, WNOHANG) != 0) throw std::runtime_error("The online service ended");
    if (std::chrono::steady_clock::now() > deadline) {
      throw std::runtime_error("The online service doesn't start");
    }
  }
}

OnlineService::~OnlineService() {
  kill(pid_, SIGKILL);
  waitpid(pid_, nullptr, 0);
}

void OnlineService::Push(const std::string& data_type, const std::string& online_id) {
  Order("push " + data_type + " " + online_id);
}
void OnlineService::Send(const std::string& message, int times) {
  Order("send " + std::to_string(times), message);
}
void OnlineService::CloseChannel(int code) { Order("close " + std::to_string(code)); }
void OnlineService::CutChannel() { Order("cut"); }
void OnlineService::ForgetChannel() { Order("forget"); }
void OnlineService::PublishUpdate(const std::string& version) { Order("update " + version); }
void OnlineService::PublishPatch(const std::string& version) { Order("patch " + version); }
void OnlineService::Answer(const std::string& name, int status, const std::string& text) {
  Order("answer " + name + " " + std::to_string(status), text);
}
void OnlineService::AddHeader(const std::string& name, const std::string& header,
                              const std::string& value) {
  Order("header " + name + " " + header, value);
}
void OnlineService::ShowCertificate(const std::filesystem::path& stem) {
  Order("certificate " + stem.string());
}
void OnlineService::Misbehave(const std::string& name, const std::string& fault) {
  Order("misbehave " + name + " " + fault);
}
void OnlineService::Behave() { Order("behave"); }

std::vector<OnlineService::Request> OnlineService::Requests(const std::string& name) const {
  std::vector<Request> requests;
  std::ifstream log("/run/online_service.log");
  for (std::string line; std::getline(log, line) && !log.eof();) {
    std::istringstream fields(line);
    Request request;
    for (std::string* field :
         {&request.name, &request.target, &request.status, &request.headers, &request.body}) {
      std::getline(fields, *field, '\t');
    }
    if (name.empty() || request.name == name) requests.push_back(request);
  }
  return requests;
}

std::vector<OnlineService::Request> OnlineService::Await(const std::string& name,
                                                         size_t count) const {
  const auto deadline = std::chrono::steady_clock::now() + 30s;
  for (;; std::this_thread::sleep_for(2ms)) {
    std::vector<Request> requests = Requests(name);
    if (requests.size() >= count || std::chrono::steady_clock::now() > deadline) return requests;
  }
}

void OnlineService::Order(const std::string& line, const std::string& text) {
  const base::Descriptor service(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const std::string order = line + "\n" + text;
  char reply[256] = {};
  if (connect(service.get(), reinterpret_cast<const sockaddr*>(&kOrders), sizeof kOrders) != 0 ||
      send(service.get(), order.data(), order.size(), MSG_NOSIGNAL) != std::ssize(order) ||
      shutdown(service.get(), SHUT_WR) != 0 ||
      recv(service.get(), reply, sizeof reply - 1, MSG_WAITALL) < 0 ||
      !std::string_view(reply).starts_with("ok")) {
    throw std::runtime_error("The online service refuses \"" + line + "\": " + reply);
  }
}

}  // namespace lab
