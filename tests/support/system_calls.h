// Watches the system calls of a piece of work and makes some of them fail. Tests can thus cause
// errors that no disk produces on demand, or do something at the moment when a call is made.
#pragma once

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstddef>
#include <filesystem>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "base/descriptor.h"

struct SystemCall {
  // Returns the path of the file, for a call whose first argument is a descriptor.
  std::filesystem::path File() const {
    return std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(data.args[0]));
  }

  seccomp_data data;
};

// Runs `work` on a thread of its own. `numbers` are the calls to watch, for example SYS_fsync. Each
// time that thread, or one that it has started, is about to make such a call, `judge` runs on the
// caller's thread. It returns 0 to let the call happen, or the `errno` with which the call fails.
inline void InterceptCalls(std::initializer_list<uint32_t> numbers,
                           const std::function<int(const SystemCall&)>& judge,
                           const std::function<void()>& work) {
  std::vector<sock_filter> filter = {
      BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr))};
  for (const uint32_t number : numbers) {
    filter.push_back(BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 1));
    filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_USER_NOTIF));
  }
  filter.push_back(BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW));

  // This isn't a std::promise, because setting one makes system calls under a sanitizer. They would
  // be intercepted before anybody could answer them.
  std::atomic<int> installed = -1;
  std::atomic<bool> done = false;
  const std::jthread worker([&] {
    const sock_fprog program = {static_cast<uint16_t>(filter.size()), filter.data()};
    prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0);
    const int listener =
        syscall(SYS_seccomp, SECCOMP_SET_MODE_FILTER, SECCOMP_FILTER_FLAG_NEW_LISTENER, &program);
    if (listener < 0) perror("seccomp"), abort();
    installed = listener;
    installed.notify_one();
    work();
    done = true;
  });
  installed.wait(-1);
  const base::Descriptor listener(installed);
  for (pollfd ready = {listener.get(), POLLIN, 0}; !done;) {
    seccomp_notif call = {};
    if (poll(&ready, 1, 5) <= 0 || ready.revents != POLLIN) continue;
    if (ioctl(listener.get(), SECCOMP_IOCTL_NOTIF_RECV, &call) != 0) continue;
    seccomp_notif_resp answer = {call.id, 0, -judge({call.data}), 0};
    if (answer.error == 0) answer.flags = SECCOMP_USER_NOTIF_FLAG_CONTINUE;
    ioctl(listener.get(), SECCOMP_IOCTL_NOTIF_SEND, &answer);
  }
}
