// What the platform keeps about each id that the functions of this folder return. Only the files of
// this folder use it.
//
// Linux's own calls never wait here, because all sockets are in its non-blocking mode. A call that
// has to wait uses a SocketWait, which another thread can end. A call that doesn't have to wait
// needs neither that nor the table's lock, so the table doesn't slow down the traffic.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/descriptor.h"
#include "base/mutex.h"

namespace platform {

// The numbers are those that GetSocketInfo shows.
enum class SocketKind : uint8_t {
  kTcp = 1,
  kUdp = 2,
  kRaw = 3,
  kArp = 7,
  kPackets = 9,
  kEventSet = 11,
  kResolver = 12
};

// An event set or a resolver id: it watches other sockets. The table calls every watcher for every
// socket, and the watcher ignores those that it doesn't watch. All functions are called under the
// table's lock.
class SocketWatcher {
 public:
  virtual ~SocketWatcher() = default;
  virtual void OnClose(int32_t socket) = 0;
  // Returns whether this watcher watches the aborted socket.
  virtual bool OnAbort(int32_t socket) = 0;
  virtual void OnAbortWithdrawn(int32_t) {}
  // Called when a TCP socket has begun to connect or to listen. Until then it can't be watched
  // (Socket::idle). Returns 0, or a negative error number if it can't be watched now.
  virtual int32_t OnActive(int32_t socket) = 0;
};

struct Socket {
  // A call that waits for the socket. It is on the stack of the waiting thread.
  struct Waiter {
    int wake;            // the descriptor that ends the wait when it becomes readable
    bool sends;          // otherwise it receives
    int32_t result = 0;  // why another thread has ended the wait, or 0
  };

  SocketKind kind;
  std::string name;
  int32_t non_blocking = 0;
  int32_t send_timeout = 0;  // microseconds
  int32_t receive_timeout = 0;
  int32_t policy = -1;
  int32_t priority = 0;
  // Set for a TCP socket before Connect or Listen. Linux reports such a socket as hung up, so event
  // sets begin to watch it only when this is false.
  bool idle = false;
  bool closing = false;
  bool aborted_for_good = false;
  std::vector<Waiter*> waiters = {};
  // For each SocketWait::Direction: whether the next call returns -kAborted (SocketWait::OweAbort).
  bool abort_owed[2] = {};

  // Only for kPackets: whether the file header has been read.
  bool capture_began = false;
  // Only for kPackets: whether the next read returns -kAborted.
  bool abort_pending = false;
  // Only for kEventSet and kResolver.
  std::unique_ptr<SocketWatcher> watcher = nullptr;
  // Only for a DHCP client's socket: sends what isn't broadcast.
  base::Descriptor ordinary_socket = {};
};

class SocketTable {
 public:
  static SocketTable& Get();

  base::Mutex lock;

  // Adds a descriptor that the caller has just opened, and returns it as an id. If `descriptor` is
  // empty because opening it has failed, returns the error that `errno` stands for.
  int32_t Add(base::Descriptor descriptor, Socket socket) EXCLUDES(lock);
  // Returns null if there is no such id, or if it is being closed.
  Socket* Find(int32_t id) REQUIRES(lock);
  const std::map<int32_t, Socket>& all() const REQUIRES(lock) { return sockets_; }

  int32_t Close(int32_t id) EXCLUDES(lock);
  int32_t Abort(int32_t id, bool for_good) EXCLUDES(lock);
  void WithdrawAbort(int32_t id) EXCLUDES(lock);
  // Tells the watchers that a TCP socket isn't idle any more. Returns an error if one of them can't
  // watch it: its events would be missing there.
  int32_t Activate(int32_t id) EXCLUDES(lock);
  // Removes a call from the socket's waiters. Close continues when the last one has been removed.
  void Leave(Socket* socket, Socket::Waiter* waiter) REQUIRES(lock);

 private:
  friend class SocketWait;

  std::map<int32_t, Socket> sockets_ GUARDED_BY(lock);
  std::condition_variable_any waiter_left_;
  // How many `abort_owed` are set in all sockets. While there are none, which is nearly always the
  // case, a call doesn't have to take the lock to find that out.
  std::atomic<int32_t> aborts_owed_ = 0;
};

// Lets one call wait for one socket, as often as it needs to.
class SocketWait {
 public:
  enum Direction { kToSend, kToReceive };
  SocketWait(int32_t id, Direction direction) : id_(id), direction_(direction) {}

  // Waits until the socket is ready, and returns 0. The call then tries again. Otherwise returns
  //
  //   -kWouldBlock      the socket is in non-blocking mode, or its time-out has passed, which
  //                     begins with the first Wait
  //   -kTimedOut        the thread's WaitLimit has passed
  //   -kAborted         another thread has aborted the socket
  //   -kBadDescriptor   another thread has closed it
  //   -kNoBuffers       the process can open no descriptor with which the wait could be ended
  int32_t Wait();

  // Makes the socket's next call in the same direction return -kAborted. A call does this if it was
  // aborted when it had already moved some bytes, because then it must return their number.
  void OweAbort();
  // Returns whether an earlier call has left an abort to this one, and forgets it. Every call asks
  // this before it moves any bytes.
  bool TakeOwedAbort();

 private:
  using Clock = std::chrono::steady_clock;

  const int32_t id_;
  const Direction direction_;
  Clock::time_point deadline_ = {};  // the first Wait sets it
};

}  // namespace platform
