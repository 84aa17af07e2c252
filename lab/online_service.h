// The online service, for tests and benchmarks that run inside lab/network. The top of the script
// lab/online_service lists its answers and their names ("token", "bind" and so on). Functions that
// fail throw std::runtime_error. A program that uses this links `network_lab` too.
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

// Returns the device.conf of the lab's sample device, which has the service's hosts, secrets and
// keys, and the line that lets the process change this network.
std::string OnlineDeviceConf();

// Does what network control would do: gives eth0 its address and route, and makes the router the
// device's name server. Call it before kroNetInit.
void PlugIn(const std::filesystem::path& device);

// The service runs as long as this object, but no longer than the thread that has made it. There
// can be only one at a time.
class OnlineService {
 public:
  struct Request {
    std::string name;     // of its answer
    std::string target;   // "GET https://host/path?query", or "MESSAGE"
    std::string status;   // of the answer, or a message's return code; "None" if none was sent
    std::string headers;  // "Name: value | Name: value"
    std::string body;
  };

  // The service's certificate is for "*.yn.online.lab" and "*.online.lab". ListedAuthority(0) has
  // issued it, so the process trusts it.
  OnlineService();
  ~OnlineService();
  OnlineService(const OnlineService&) = delete;
  OnlineService& operator=(const OnlineService&) = delete;

  // Sends a notification to every open push channel. There must be one.
  void Push(const std::string& data_type, const std::string& online_id = "Anna");
  // Sends any message to every open push channel. There must be one.
  void Send(const std::string& message, int times = 1);
  // Closes every push channel properly, with this WebSocket code.
  void CloseChannel(int code = 1000);
  // Breaks off the connection of every push channel, without a closing message.
  void CutChannel();
  // From now on, drops everything that is sent through the push channels, and tells neither end.
  void ForgetChannel();

  // Offers system software of this version from now on.
  void PublishUpdate(const std::string& version = "01.700.001");
  // Offers a patch of this version from now on.
  void PublishPatch(const std::string& version = "01.02");

  // Changes the answer with this name until Behave is called. `name` may also be a path that the
  // service doesn't know. Here and in the next functions, "token/Anna" names an answer that only
  // Anna gets, and "10.9.0.2" stands for all answers to the requests that arrive at this address.
  // In the answer to a message, "$tranId" stands for the transaction id of that message.
  void Answer(const std::string& name, int status, const std::string& text);
  // Adds a header line to the answer with this name until Behave is called.
  void AddHeader(const std::string& name, const std::string& header, const std::string& value);
  // Makes the service use another certificate until Behave is called. The certificate is in the
  // file STEM.pem, and its key in STEM.key.
  void ShowCertificate(const std::filesystem::path& stem);
  // Spoils the answer with this name until Behave is called. `fault` is "half", "empty", "huge",
  // "wrong-types", "nulls", "status-500", "silence", "trickle" (an answer that never ends) or
  // "reset".
  void Misbehave(const std::string& name, const std::string& fault);
  // Makes the service behave as it did at first.
  void Behave();

  // Returns the requests that have arrived: all of them, or those with this name. A request is
  // among them before its answer is sent.
  std::vector<Request> Requests(const std::string& name = {}) const;
  // Waits until there are `count` requests with this name, or half a minute has passed, and returns
  // them.
  std::vector<Request> Await(const std::string& name, size_t count = 1) const;

 private:
  void Order(const std::string& line, const std::string& text = {});

  pid_t pid_ = -1;
};

}  // namespace lab
