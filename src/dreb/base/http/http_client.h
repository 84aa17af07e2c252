// The engine's own contexts in the HTTP library, and the clients that requests are made on. Results
// of the libraries pass through.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

// Started and ended while no client is in use.
class OruHttp {
 public:
  // Also makes the shared client, and logs a failure. Priority and policy are options for the
  // sockets of new clients; negative: none.
  static int32_t init(int32_t priority, int32_t policy);
  static int32_t term();

  // Dotted IPv4. Blocks while the name is looked up.
  static int32_t getIpAddress(const orustring& host, orustring& address);

  static int32_t getDefaultPriority();
  static int32_t getDefaultPolicy();
};

// Never changes, so any number of transactions may use it at once. It outlives them.
class OruHttpClient : public OruHeapObj {
 public:
  struct CreateParam {
    explicit CreateParam(std::string_view agent) : user_agent(agent) {}

    orustring user_agent;
    // With both, a server's Basic challenge is answered.
    orustring user_name;
    orustring password;
    // 0 means 4 s with 2 retries, and 30 s for the others.
    uint32_t resolve_timeout_us = 0;
    uint32_t resolve_retries = 0;
    uint32_t connect_timeout_s = 0;
    uint32_t send_timeout_s = 0;
    uint32_t receive_timeout_s = 0;
    int32_t priority = OruHttp::getDefaultPriority();
    int32_t policy = OruHttp::getDefaultPolicy();
  };

  // A failure shows when a request is made.
  explicit OruHttpClient(const CreateParam& param);
  ~OruHttpClient();
  OruHttpClient(const OruHttpClient&) = delete;
  OruHttpClient& operator=(const OruHttpClient&) = delete;

  // For all who need no client of their own. Null unless OruHttp is started.
  static inline OruHttpClient* m_shared = nullptr;

  const CreateParam& param() const { return param_; }
  int32_t template_id() const { return template_id_; }

 private:
  const CreateParam param_;
  const int32_t template_id_;
};

}  // namespace oru
