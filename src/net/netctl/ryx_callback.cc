#include "net/netctl/ryx_callback.h"

#include <atomic>
#include <utility>

#include "base/mutex.h"
#include "net/netctl/netctl.h"

namespace {

constexpr int32_t kHandle = 1;

// Written only while _libnetctlCallback is not registered, or with `telling` held.
struct Client {
  void Send(const KroNetCtlRyxCallbackEvent& event) const { callback(event, argument); }
  void SendAddress() const {
    KroNetCtlRyxCallbackEvent event = {KRO_NET_CTL_RYX_EVENT_OBTAINED, 0, {}};
    kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_IP_ADDRESS, event.ipAddress);
    Send(event);
  }

  KroNetCtlRyxCallback callback;
  void* argument;
  int32_t callback_id;
  bool connected;
  // The client already got the address when it registered. Network control may still report the
  // step to that address, which the client must not get a second time.
  bool caught_up;
};

Client client;
std::atomic<bool> has_client = false;
constinit base::Mutex telling;

void _libnetctlCallback(int32_t old_state, int32_t new_state, int32_t cause, int32_t value, int32_t,
                        void*) {
  base::Lock hold(telling);
  const bool obtains = new_state == KRO_NET_CTL_STATE_IPOBTAINED && old_state != new_state;
  if (std::exchange(client.caught_up, false) && obtains) return;
  if (new_state == KRO_NET_CTL_STATE_IPOBTAINED) client.connected = true;

  if (new_state == KRO_NET_CTL_STATE_DISCONNECTED && std::exchange(client.connected, false)) {
    const bool on_request = cause == KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST;
    client.Send({KRO_NET_CTL_RYX_EVENT_DOWN,
                 on_request ? KRO_NET_CTL_ERROR_DISCONNECTED_ON_REQUEST : value,
                 {}});
  } else if (new_state == KRO_NET_CTL_STATE_IPOBTAINING && old_state != new_state) {
    client.Send({KRO_NET_CTL_RYX_EVENT_OBTAINING, 0, {}});
  } else if (cause == KRO_NET_CTL_CAUSE_IP_OBTAINED) {
    client.SendAddress();
  }
}

void CatchUp() {
  base::Lock hold(telling);
  int32_t state;
  if (kroNetCtlGetStateHul(&state) != 0 || state != KRO_NET_CTL_STATE_IPOBTAINED) return;
  if (std::exchange(client.connected, true)) return;
  client.caught_up = true;
  client.SendAddress();
}

}  // namespace

int32_t kroNetCtlRegisterCallbackRyx(KroNetCtlRyxCallback callback, void* argument,
                                     int32_t* handle) {
  if (callback == nullptr || handle == nullptr) return KRO_NET_CTL_ERROR_NULL;
  if (has_client.exchange(true)) return KRO_NET_CTL_ERROR_CLIENT_EXISTS;
  // The client must be complete before the callback is registered, because the state thread may
  // call it immediately.
  client = {callback, argument, 0, false, false};
  const int32_t result =
      kroNetCtlRegisterCallbackHul(_libnetctlCallback, nullptr, &client.callback_id);
  if (result == 0) {
    *handle = kHandle;
    CatchUp();
  } else {
    has_client = false;
  }
  return result;
}

int32_t kroNetCtlUnregisterCallbackRyx(int32_t handle) {
  if (handle != kHandle || !has_client) return KRO_NET_CTL_ERROR_NO_SUCH_CLIENT;
  kroNetCtlUnregisterCallbackHul(client.callback_id);
  has_client = false;
  return 0;
}
