// Requests to the host's network configuration. Only the files of this folder use them.
#pragma once

#include <libmnl/libmnl.h>
#include <linux/rtnetlink.h>

#include <array>
#include <cstdint>
#include <functional>

#include "platform/errors.h"

namespace platform {

class NetlinkRequest {
 public:
  // `header` is the fixed part that the type of request begins with: ifinfomsg, rtmsg and so on.
  template <typename Header>
  NetlinkRequest(uint16_t type, const Header& header) {
    mnl_nlmsg_put_header(buffer_.data())->nlmsg_type = type;
    *static_cast<Header*>(mnl_nlmsg_put_extra_header(message(), sizeof header)) = header;
  }

  void Put(uint16_t attribute, uint32_t value) { mnl_attr_put_u32(message(), attribute, value); }
  void Put(uint16_t attribute, const void* data, size_t size) {
    mnl_attr_put(message(), attribute, size, data);
  }

  // Makes a change. `flags` are NLM_F_CREATE and the like. -kNotPermitted in a network that isn't
  // the process's own.
  int32_t Change(uint16_t flags = 0);

  // Asks for a whole table and calls `entry` with each of its messages. If the table changes
  // meanwhile, all begins anew with `restart`.
  int32_t Dump(const std::function<void()>& restart,
               const std::function<void(const nlmsghdr&)>& entry);

 private:
  nlmsghdr* message() { return reinterpret_cast<nlmsghdr*>(buffer_.data()); }
  int32_t Send(uint16_t flags, const std::function<void(const nlmsghdr&)>& entry);

  alignas(nlmsghdr) std::array<char, 512> buffer_ = {};
};

// The fixed part of a message.
template <typename Header>
const Header& NetlinkHeader(const nlmsghdr& message) {
  return *static_cast<const Header*>(mnl_nlmsg_get_payload(&message));
}

// An attribute behind a fixed part of `header_size` bytes; null if the message has none of this
// type or it holds less than `size` bytes.
const void* FindAttribute(const nlmsghdr& message, size_t header_size, uint16_t type, size_t size);

// The same for a number, which is 0 if there is none.
template <typename Header, typename Number = uint32_t>
Number NumberAttribute(const nlmsghdr& message, uint16_t type) {
  const void* const found = FindAttribute(message, sizeof(Header), type, sizeof(Number));
  return found == nullptr ? 0 : *static_cast<const Number*>(found);
}

}  // namespace platform
