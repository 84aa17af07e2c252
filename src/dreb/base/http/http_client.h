// The engine's own contexts in the HTTP library, and the clients that its requests use. Results are
// those of the HTTP, TLS and socket libraries.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/cancel.h"
#include "dreb/base/heap.h"

namespace oru {

// Call `init` and `term` only while no client is in use.
class OruHttp {
 public:
  // Opens the contexts and creates the shared client. Logs a failure. `priority` and `policy` are
  // options for the sockets of new clients. If one is negative, that option isn't set.
  static int32_t init(int32_t priority, int32_t policy);
  static int32_t term();

  // Looks up a host name, and stores its IPv4 address as text. Blocks until there is an answer, or
  // until `cancel` is cancelled.
  static int32_t getIpAddress(const orustring& host, const OruCancel& cancel, orustring& address);

  static int32_t getDefaultPriority();
  static int32_t getDefaultPolicy();
};

// The credentials, time-outs and socket options that requests share. A client never changes, so any
// number of transactions may use it at the same time. It has to outlive them.
class OruHttpClient : public OruHeapObj {
 public:
  struct CreateParam {
    explicit CreateParam(std::string_view agent) : user_agent(agent) {}

    orustring user_agent;
    // If a user name and a password are set, requests answer a server's Basic challenge with them.
    orustring user_name;
    orustring password;
    uint32_t resolve_timeout_us = 0;  // 0: four seconds, with two retries
    uint32_t resolve_retries = 0;     // ignored if resolve_timeout_us is 0
    uint32_t connect_timeout_s = 0;   // 0: thirty seconds
    uint32_t send_timeout_s = 0;      // 0: thirty seconds
    uint32_t receive_timeout_s = 0;   // 0: thirty seconds
    int32_t priority = OruHttp::getDefaultPriority();
    int32_t policy = OruHttp::getDefaultPolicy();
  };

  // If this fails, requests that use the client return the error.
  explicit OruHttpClient(const CreateParam& param);
  ~OruHttpClient();
  OruHttpClient(const OruHttpClient&) = delete;
  OruHttpClient& operator=(const OruHttpClient&) = delete;

  // The client for requests that don't need one of their own. Null unless OruHttp is started.
  static inline OruHttpClient* m_shared = nullptr;

  const CreateParam& param() const { return param_; }
  int32_t template_id() const { return template_id_; }

 private:
  const CreateParam param_;
  const int32_t template_id_;
};

}  // namespace oru
