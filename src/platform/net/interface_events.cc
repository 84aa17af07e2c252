#include "platform/net/interface_events.h"

#include <linux/netlink.h>
#include <linux/rtnetlink.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <array>
#include <cstring>
#include <new>
#include <optional>
#include <utility>
#include <vector>

#include "base/no_destructor.h"
#include "platform/net/interface_monitor.h"
#include "platform/net/wifi_driver.h"
#include "platform/wait.h"

namespace platform {
namespace {

constexpr std::chrono::milliseconds kPauseAfterFailure(100);

// Opens a socket that gets a message whenever somebody changes an interface.
base::Descriptor OpenChanges() {
  base::Descriptor changes(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_ROUTE));
  sockaddr_nl links = {};
  links.nl_family = AF_NETLINK;
  links.nl_groups = RTMGRP_LINK;
  if (bind(changes.get(), reinterpret_cast<const sockaddr*>(&links), sizeof links) != 0) return {};
  return changes;
}

// Returns the interfaces by their indexes, or nothing if they can't be read now.
std::optional<std::map<int32_t, InterfaceRecord>> ReadInterfaces() try {
  std::array<InterfaceRecord, 32> records;
  const int32_t count = ListInterfaces(records);
  if (count < 0) return std::nullopt;
  std::map<int32_t, InterfaceRecord> interfaces;
  for (int32_t i = 0; i < count; ++i) interfaces.emplace(records[i].index, records[i]);
  return interfaces;
} catch (const std::bad_alloc&) {
  return std::nullopt;
}

// Returns the event for a change of the interface's link, or 0 if there is no event for it. Wi-Fi
// has an event only for the loss of a link.
uint64_t LinkEvent(const InterfaceRecord& interface) {
  if (interface.type == kEthernet) return kEthernetLinkEvent;
  return HasLink(interface) ? 0 : WifiLinkLoss(interface.name);
}

}  // namespace

int32_t InterfaceEvents::Watch(int32_t interface_index) try {
  return InterfaceMonitor::Get().Add(this, interface_index);
} catch (const std::bad_alloc&) {
  return -kNoMemory;
}

void InterfaceEvents::Stop() {
  if (watching()) InterfaceMonitor::Get().Remove(this);
}

uint64_t InterfaceEvents::Take(int32_t* error) { return InterfaceMonitor::Get().Take(this, error); }

void InterfaceEvents::PutBack(uint64_t events) { InterfaceMonitor::Get().PutBack(this, events); }

void AwaitInterfaceEvents(std::span<const InterfaceEvents* const> receivers,
                          std::chrono::microseconds timeout) {
  std::vector<pollfd> watched;
  for (const InterfaceEvents* receiver : receivers) {
    watched.push_back({receiver->descriptor(), POLLIN, 0});
  }
  const auto milliseconds = std::chrono::ceil<std::chrono::milliseconds>(timeout);
  poll(watched.data(), watched.size(), static_cast<int>(milliseconds.count()));
}

InterfaceNews::InterfaceNews(std::function<void()> tell) : tell_(std::move(tell)) {
  InterfaceMonitor::Get().AddListener(this);
}

InterfaceNews::~InterfaceNews() { InterfaceMonitor::Get().RemoveListener(this); }

void PostInterfaceEvents(int32_t interface_index, uint64_t events, int32_t error) {
  InterfaceMonitor::Get().Post(interface_index, events, error);
}

int32_t PostPlugEvent(int32_t interface_index) {
  return InterfaceMonitor::Get().PostPlug(interface_index);
}

InterfaceMonitor& InterfaceMonitor::Get() {
  // Lives as long as the process, since its thread does.
  static base::NoDestructor<InterfaceMonitor> monitor;
  return *monitor;
}

int32_t InterfaceMonitor::Add(InterfaceEvents* receiver, int32_t interface_index) {
  base::Lock hold(lock_);
  if (!changes_) {
    const int32_t result = Start();
    if (result != 0) return result;
  }
  Update();
  if (receiver->watching()) {
    if (receiver->interface_index_ == interface_index) return 0;
  } else {
    base::Descriptor wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    if (!wake) return ResultOf(-1);
    receivers_.push_back(receiver);
    receiver->wake_ = std::move(wake);
  }
  receiver->interface_index_ = interface_index;
  const auto found = interfaces_.find(interface_index);
  receiver->link_ = found != interfaces_.end() && HasLink(found->second);
  return 0;
}

void InterfaceMonitor::Remove(InterfaceEvents* receiver) {
  base::Lock hold(lock_);
  std::erase(receivers_, receiver);
  receiver->wake_ = {};
  receiver->pending_ = 0;
}

uint64_t InterfaceMonitor::Take(InterfaceEvents* receiver, int32_t* error) {
  base::Lock hold(lock_);
  *error = std::exchange(receiver->error_, 0);
  const uint64_t events = std::exchange(receiver->pending_, 0);
  eventfd_t unused;
  if (events != 0) eventfd_read(receiver->wake_.get(), &unused);
  return events;
}

void InterfaceMonitor::PutBack(InterfaceEvents* receiver, uint64_t events) {
  base::Lock hold(lock_);
  if (receiver->watching()) MakePending(receiver, events);
}

void InterfaceMonitor::AddListener(const InterfaceNews* listener) {
  base::Lock hold(lock_);
  listeners_.push_back(listener);
}

void InterfaceMonitor::RemoveListener(const InterfaceNews* listener) {
  base::Lock hold(lock_);
  std::erase(listeners_, listener);
}

void InterfaceMonitor::OnSwitched(int32_t interface_index, bool up) {
  base::Lock hold(lock_);
  PostLocked(interface_index, up ? kInterfaceUp : kInterfaceDown, 0);
  Update();
}

void InterfaceMonitor::Post(int32_t interface_index, uint64_t events, int32_t error) {
  base::Lock hold(lock_);
  PostLocked(interface_index, events, error);
}

int32_t InterfaceMonitor::PostPlug(int32_t interface_index) {
  base::Lock hold(lock_);
  Update();
  const auto found = interfaces_.find(interface_index);
  if (found == interfaces_.end() || found->second.type != kEthernet) return -kInvalid;
  PostLocked(interface_index, kEthernetLinkEvent, 0);
  return 0;
}

int32_t InterfaceMonitor::Start() {
  base::Descriptor changes = OpenChanges();
  if (!changes) return ResultOf(-1);
  const int32_t error =
      thread_.Start("InterfaceEvents", [this, socket = changes.get()] { Run(socket); });
  if (error == 0) changes_ = std::move(changes);
  return -error;
}

void InterfaceMonitor::Run(int changes) {
  std::array<char, 65536> unread;
  for (;;) {
    // The messages only show that something has changed. Their contents may be out of date by now.
    recv(changes, unread.data(), unread.size(), 0);
    while (recv(changes, unread.data(), unread.size(), MSG_DONTWAIT) > 0) {
    }
    // If the interfaces can't be read now, try again: there may be no other message.
    while (!LockAndUpdate()) Sleep(kPauseAfterFailure);
  }
}

bool InterfaceMonitor::LockAndUpdate() {
  base::Lock hold(lock_);
  return Update();
}

bool InterfaceMonitor::Update() {
  auto now = ReadInterfaces();
  if (!now) return false;
  const auto before = std::exchange(interfaces_, std::move(*now));

  for (const auto& [index, unused] : before) {
    if (!interfaces_.contains(index)) PostLocked(kAllInterfaces, kInterfaceGone, 0);
  }
  for (const auto& [index, interface] : interfaces_) {
    // Services know interfaces by their names, so a new name means a new interface.
    const auto earlier = before.find(index);
    if (earlier == before.end() || strcmp(earlier->second.name, interface.name) != 0) {
      PostLocked(kAllInterfaces, kInterfaceAppeared, 0);
    }
    // An interface that is brought down causes an event even if it had no link: its receiver may be
    // waiting for a cable, and would now wait in vain.
    const bool set_down = interface.type == kEthernet && before.contains(index) &&
                          (before.at(index).flags & ~interface.flags & kUpFlag) != 0;
    for (InterfaceEvents* receiver : receivers_) {
      if (receiver->interface_index_ != index) continue;
      if (receiver->link_ == HasLink(interface) && !set_down) continue;
      receiver->link_ = HasLink(interface);
      Give(receiver, LinkEvent(interface));
    }
  }
  return true;
}

void InterfaceMonitor::PostLocked(int32_t interface_index, uint64_t events, int32_t error) {
  for (InterfaceEvents* receiver : receivers_) {
    if (receiver->interface_index_ != interface_index) continue;
    if ((events & kInterfaceError) != 0) receiver->error_ = error;
    Give(receiver, events);
  }
}

void InterfaceMonitor::Give(InterfaceEvents* receiver, uint64_t events) {
  MakePending(receiver, events);
  if (events == 0) return;
  for (const InterfaceNews* listener : listeners_) listener->tell_();
}

void InterfaceMonitor::MakePending(InterfaceEvents* receiver, uint64_t events) {
  if (receiver->pending_ == 0 && events != 0) eventfd_write(receiver->wake_.get(), 1);
  receiver->pending_ |= events;
}

}  // namespace platform
