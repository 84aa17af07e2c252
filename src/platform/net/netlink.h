// Requests to the host's kernel about interfaces, addresses and routes, in its netlink protocol.
// Only the files of this folder use them.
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
  // `header` is the fixed part with which every request of this type begins, for example an
  // ifinfomsg or an rtmsg.
  template <typename Header>
  NetlinkRequest(uint16_t type, const Header& header) {
    mnl_nlmsg_put_header(buffer_.data())->nlmsg_type = type;
    *static_cast<Header*>(mnl_nlmsg_put_extra_header(message(), sizeof header)) = header;
  }

  // Adds an attribute that is a number.
  void Put(uint16_t attribute, uint32_t value) { mnl_attr_put_u32(message(), attribute, value); }
  // Adds an attribute that consists of bytes.
  void Put(uint16_t attribute, const void* data, size_t size) {
    mnl_attr_put(message(), attribute, size, data);
  }

  // Sends the request as a change. `flags` are NLM_F_CREATE and the like. Returns -kNotPermitted if
  // the process doesn't own its network (own_network.h).
  int32_t Change(uint16_t flags = 0);

  // Sends the request as a question for a whole table, and calls `entry` with each message of the
  // answer. `restart` is called before the first one. If the table changes during the answer, the
  // question is repeated, beginning with `restart`, which therefore has to discard the entries so
  // far.
  int32_t Dump(const std::function<void()>& restart,
               const std::function<void(const nlmsghdr&)>& entry);

 private:
  nlmsghdr* message() { return reinterpret_cast<nlmsghdr*>(buffer_.data()); }
  int32_t Send(uint16_t flags, const std::function<void(const nlmsghdr&)>& entry);

  alignas(nlmsghdr) std::array<char, 512> buffer_ = {};
};

// Returns the fixed part of a message.
template <typename Header>
const Header& NetlinkHeader(const nlmsghdr& message) {
  return *static_cast<const Header*>(mnl_nlmsg_get_payload(&message));
}

// Returns the contents of an attribute. `header_size` is the size of the message's fixed part.
// Returns null if the message has no attribute of this type, or if it holds less than `size` bytes.
const void* FindAttribute(const nlmsghdr& message, size_t header_size, uint16_t type, size_t size);

// Returns the number in an attribute, or 0 if the message has no attribute of this type.
template <typename Header, typename Number = uint32_t>
Number NumberAttribute(const nlmsghdr& message, uint16_t type) {
  const void* const found = FindAttribute(message, sizeof(Header), type, sizeof(Number));
  return found == nullptr ? 0 : *static_cast<const Number*>(found);
}

}  // namespace platform
