#include "platform/net/netlink.h"

#include <exception>
#include <memory>

#include "platform/net/own_network.h"

namespace platform {

int32_t NetlinkRequest::Change(uint16_t flags) {
  if (!OwnsNetwork()) return -kNotPermitted;
  return Send(NLM_F_ACK | flags, [](const nlmsghdr&) {});
}

int32_t NetlinkRequest::Dump(const std::function<void()>& restart,
                             const std::function<void(const nlmsghdr&)>& entry) {
  int32_t result;
  do {
    restart();
    result = Send(NLM_F_DUMP, entry);
  } while (result == -kInterrupted);
  return result;
}

int32_t NetlinkRequest::Send(uint16_t flags, const std::function<void(const nlmsghdr&)>& entry) {
  const std::unique_ptr<mnl_socket, int (*)(mnl_socket*)> socket(
      mnl_socket_open2(NETLINK_ROUTE, SOCK_CLOEXEC), mnl_socket_close);
  if (!socket) return ResultOf(-1);
  message()->nlmsg_flags = NLM_F_REQUEST | flags;
  if (mnl_socket_sendto(socket.get(), message(), message()->nlmsg_len) < 0) return ResultOf(-1);

  // An exception can't pass through libmnl: on ARM, it would end the process there.
  struct Receiver {
    const std::function<void(const nlmsghdr&)>& entry;
    std::exception_ptr failure;
  } receiver = {entry, nullptr};
  const auto call_entry = [](const nlmsghdr* message, void* data) {
    auto& self = *static_cast<Receiver*>(data);
    try {
      self.entry(*message);
      return MNL_CB_OK;
    } catch (...) {
      self.failure = std::current_exception();
      return MNL_CB_STOP;
    }
  };
  alignas(nlmsghdr) std::array<char, 32768> answer;
  int state;
  do {
    const ssize_t size = mnl_socket_recvfrom(socket.get(), answer.data(), answer.size());
    if (size < 0) return ResultOf(-1);
    state = mnl_cb_run(answer.data(), size, 0, 0, call_entry, &receiver);
    if (receiver.failure) std::rethrow_exception(receiver.failure);
  } while (state > MNL_CB_STOP);
  return state < 0 ? ResultOf(-1) : 0;
}

const void* FindAttribute(const nlmsghdr& message, size_t header_size, uint16_t type, size_t size) {
  const char* const end = static_cast<const char*>(mnl_nlmsg_get_payload_tail(&message));
  const auto* attribute =
      static_cast<const nlattr*>(mnl_nlmsg_get_payload_offset(&message, header_size));
  for (; mnl_attr_ok(attribute, end - reinterpret_cast<const char*>(attribute));
       attribute = mnl_attr_next(attribute)) {
    if (mnl_attr_get_type(attribute) != type) continue;
    return mnl_attr_get_payload_len(attribute) < size ? nullptr : mnl_attr_get_payload(attribute);
  }
  return nullptr;
}

}  // namespace platform
