// A program that a test starts, talks to and stops.
#pragma once

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <functional>
#include <string>

// How many times longer than in a release build a program may take. The sanitizers slow it down.
#ifdef NDEBUG
constexpr int kSlowdown = 1;
#else
constexpr int kSlowdown = 30;
#endif

class ChildProcess {
 public:
  // Starts the program. Type writes to its standard input, and output() has what it writes on
  // standard output and standard error. `in_child` runs in the new process just before the program
  // starts, and may redirect these streams.
  explicit ChildProcess(
      const char* program, const std::function<void()>& in_child = [] {}) {
    int in[2];
    int out[2];
    if (pipe2(in, O_CLOEXEC) != 0 || pipe2(out, O_CLOEXEC) != 0) abort();
    pid_ = fork();
    if (pid_ == 0) {
      dup2(in[0], 0);
      dup2(out[1], 1);
      dup2(out[1], 2);
      in_child();
      execl(program, program, nullptr);
      _exit(127);
    }
    close(in[0]);
    close(out[1]);
    input_ = in[1];
    output_descriptor_ = out[0];
  }
  ~ChildProcess() {
    if (pid_ > 0) {
      kill(pid_, SIGKILL);
      waitpid(pid_, nullptr, 0);
    }
    close(input_);
    close(output_descriptor_);
  }
  ChildProcess(const ChildProcess&) = delete;
  ChildProcess& operator=(const ChildProcess&) = delete;

  pid_t pid() const { return pid_; }
  void Signal(int signal) { kill(pid_, signal); }
  void Type(const std::string& text) {
    if (write(input_, text.data(), text.size()) < 0) abort();
  }

  // Reads the output until it contains `text` at least `times` times. Returns false if the program
  // ends or half a minute passes before that.
  bool WaitFor(const std::string& text, size_t times = 1) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    while (Count(text) < times) {
      if (std::chrono::steady_clock::now() > deadline || !Read()) return false;
    }
    return true;
  }

  // Reads the output to its end and waits for the program to end. Returns its exit status or, if a
  // signal has ended it, the signal's number with a minus sign.
  int Wait() {
    while (Read()) {
    }
    int status;
    waitpid(pid_, &status, 0);
    pid_ = -1;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
  }

  // Returns what WaitFor and Wait have read so far.
  const std::string& output() const { return output_; }

  // Returns how many times `text` is in output().
  size_t Count(const std::string& text) const {
    size_t count = 0;
    for (size_t at = 0; (at = output_.find(text, at)) != output_.npos; at += text.size()) ++count;
    return count;
  }

  // Returns how much processor time the program has used so far.
  std::chrono::milliseconds ProcessorTime() const {
    std::ifstream stat("/proc/" + std::to_string(pid_) + "/stat");
    std::string word;
    for (int field = 1; field < 14; ++field) stat >> word;
    int64_t user;
    int64_t system;
    stat >> user >> system;
    return std::chrono::milliseconds((user + system) * 1000 / sysconf(_SC_CLK_TCK));
  }

 private:
  bool Read() {
    pollfd readable = {output_descriptor_, POLLIN, 0};
    if (poll(&readable, 1, 30'000) <= 0) return false;
    char buffer[4096];
    const ssize_t size = read(output_descriptor_, buffer, sizeof buffer);
    if (size <= 0) return false;
    output_.append(buffer, size);
    return true;
  }

  pid_t pid_;
  int input_;
  int output_descriptor_;
  std::string output_;
};
