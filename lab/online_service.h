// The online service, for tests and benchmarks that run inside lab/network. What it answers, and
// the names of its answers ("token", "bind", ...), stand at the top of lab/online_service. Failures
// throw std::runtime_error. A program links `network_lab` too.
//
//   TestDevice device{lab::OnlineDeviceConf()};
//   lab::OnlineService service;
//   lab::PlugIn(device.folder());  // unless network control runs
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <string>
#include <vector>

namespace lab {

inline constexpr char kAnnasRefreshToken[] = "refresh-token-of-anna-00000000000000";
inline constexpr char kAnnasAccessToken[] = "access-token-of-anna-000000000000000";
inline constexpr char kBensRefreshToken[] = "refresh-token-of-ben-000000000000000";
inline constexpr char kBensAccessToken[] = "access-token-of-ben-0000000000000000";

// The sample device's device.conf, with the hosts, secrets and keys that go with the service, and
// the line by which the device owns this network.
std::string OnlineDeviceConf();

// Does what network control would: eth0 gets its address and route, and the device the router as
// its name server. Before kroNetInit.
void PlugIn(const std::filesystem::path& device);

// Takes connections from its construction to its end, or that of the thread that has made it. One
// at a time.
class OnlineService {
 public:
  struct Request {
    std::string name;     // of its answer
    std::string target;   // "GET https://host/path?query", or "MESSAGE"
    std::string status;   // of the answer; a message's return code; "None" for silence
    std::string headers;  // "Name: value | Name: value"
    std::string body;
  };

  // With a certificate from listed authority 0 for "*.yn.online.lab" and "*.online.lab".
  OnlineService();
  // With the certificate in STEM.pem and STEM.key.
  explicit OnlineService(const std::filesystem::path& stem);
  ~OnlineService();
  OnlineService(const OnlineService&) = delete;
  OnlineService& operator=(const OnlineService&) = delete;

  // To every open push channel; there must be one.
  void Push(const std::string& data_type, const std::string& online_id = "Anna");
  void Send(const std::string& message, int times = 1);
  void CloseChannel(int code = 1000);
  void CutChannel();
  // Nothing passes any more, and neither end is told.
  void ForgetChannel();

  void PublishUpdate(const std::string& version = "01.700.001");
  void PublishPatch(const std::string& version = "01.02");

  // These hold until Behave. `name` may also be a path that the service doesn't know. In the answer
  // to a message, "$tranId" stands for the message's.
  void Answer(const std::string& name, int status, const std::string& text);
  void AddHeader(const std::string& name, const std::string& header, const std::string& value);
  // "half", "empty", "huge", "wrong-types", "nulls", "status-500", "silence", "trickle" (an answer
  // that never ends) or "reset".
  void Misbehave(const std::string& name, const std::string& fault);
  void Behave();

  // Those that have arrived, with that name if one is given; a request is here before its answer
  // leaves.
  std::vector<Request> Requests(const std::string& name = {}) const;
  // The same once there are `count`, or half a minute is over.
  std::vector<Request> Await(const std::string& name, size_t count = 1) const;

 private:
  void Order(const std::string& line, const std::string& text = {});

  pid_t pid_ = -1;
};

}  // namespace lab
