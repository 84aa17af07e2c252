// What the platform keeps about each id that the network headers give out. Only the files of this
// folder use it.
//
// The host's sockets never block. A call that has to wait does so here, where another thread can
// end the wait; a call that doesn't have to wait never comes by, so this costs the traffic nothing.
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

// As GetSocketInfo numbers them.
enum class SocketKind : uint8_t {
  kTcp = 1,
  kUdp = 2,
  kRaw = 3,
  kArp = 7,
  kPackets = 9,
  kEventSet = 11,
  kResolver = 12
};

// An event set or a resolver id. It hears of every socket and looks itself whether it watches that.
// All is called under the table's lock.
class SocketWatcher {
 public:
  virtual ~SocketWatcher() = default;
  virtual void OnClose(int32_t socket) = 0;
  // Whether it watches the socket.
  virtual bool OnAbort(int32_t socket) = 0;
  virtual void OnAbortWithdrawn(int32_t) {}
  // A TCP socket that was idle until now. Returns a failure to watch it.
  virtual int32_t OnActive(int32_t socket) = 0;
};

struct Socket {
  // A call that waits: on the stack of its thread.
  struct Waiter {
    int wake;
    bool sends;
    int32_t result = 0;
  };

  SocketKind kind;
  std::string name;
  int32_t non_blocking = 0;
  int32_t send_timeout = 0;  // microseconds
  int32_t receive_timeout = 0;
  int32_t policy = -1;
  int32_t priority = 0;
  // A TCP socket before Connect and Listen. Linux calls that hung up, which nobody wants to hear.
  bool idle = false;
  bool closing = false;
  bool aborted_for_good = false;
  std::vector<Waiter*> waiters = {};
  bool abort_owed[2] = {};  // by SocketWait::Direction

  bool capture_began = false;                        // of packets: the file header has been read
  bool abort_pending = false;                        // likewise: ends the next read
  std::unique_ptr<SocketWatcher> watcher = nullptr;  // of an event set or resolver id
  base::Descriptor ordinary_socket = {};             // of a DHCP client, for what isn't broadcast
};

class SocketTable {
 public:
  static SocketTable& Get();

  base::Mutex lock;

  // Takes over the host's descriptor and makes it an id, or passes on the failure to open it: for
  // use right after the opening call.
  int32_t Add(base::Descriptor descriptor, Socket socket) EXCLUDES(lock);
  // Null for what is no id, or is being closed.
  Socket* Find(int32_t id) REQUIRES(lock);
  const std::map<int32_t, Socket>& all() const REQUIRES(lock) { return sockets_; }

  int32_t Close(int32_t id) EXCLUDES(lock);
  int32_t Abort(int32_t id, bool for_good) EXCLUDES(lock);
  void WithdrawAbort(int32_t id) EXCLUDES(lock);
  // Says that a TCP socket isn't idle any more. A failure means that someone who waits for it would
  // hear nothing.
  int32_t Activate(int32_t id) EXCLUDES(lock);
  // Takes a call off the socket's waiters. Close waits for the last.
  void Leave(Socket* socket, Socket::Waiter* waiter) REQUIRES(lock);

 private:
  friend class SocketWait;

  std::map<int32_t, Socket> sockets_ GUARDED_BY(lock);
  std::condition_variable_any waiter_left_;
  std::atomic<int32_t> aborts_owed_ = 0;  // by all sockets: spares the traffic the lock
};

// The waiting of one call for one socket.
class SocketWait {
 public:
  enum Direction { kToSend, kToReceive };
  SocketWait(int32_t id, Direction direction) : id_(id), direction_(direction) {}

  // 0 when the call is worth another try. -kWouldBlock in non-blocking mode, or when the socket's
  // time-out is over, which counts from the first Wait; -kTimedOut when the thread's WaitLimit has
  // passed; -kAborted; -kBadDescriptor.
  int32_t Wait();

  // A call that was aborted after it had moved some bytes must tell their number. It owes the abort
  // to the socket's next call in the same direction, which takes it before it moves any.
  void OweAbort();
  bool TakeOwedAbort();

 private:
  using Clock = std::chrono::steady_clock;

  const int32_t id_;
  const Direction direction_;
  Clock::time_point deadline_ = {};  // not set until the first Wait
};

}  // namespace platform
