#include "platform/log.h"

#include <fcntl.h>
#include <limits.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cinttypes>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <new>
#include <string>
#include <string_view>

#include "base/descriptor.h"
#include "base/mutex.h"
#include "base/no_destructor.h"

namespace platform {
namespace {

// One of the process's standard streams, written to without waiting for its reader.
class Stream {
 public:
  explicit Stream(int descriptor) : descriptor_(descriptor) {}

  // Waits at most `patience` milliseconds for the reader.
  void Write(std::string_view text, int patience) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    const Opening opening(descriptor_, patience);
    // If the last text got through only in part, its rest goes out first.
    rest_.erase(0, opening.Write(rest_));
    if (!rest_.empty() || !TellLoss(opening) || !Send(text, opening)) ++lost_;
  }
  void CountLoss() EXCLUDES(lock_) {
    base::Lock hold(lock_);
    ++lost_;
  }

 private:
  // The stream, opened for a single text. The mode of the stream itself can't be changed, because
  // other programs may share it. A pipe or a terminal is therefore opened a second time, in a mode
  // that never blocks.
  class Opening {
   public:
    Opening(int stream, int patience) : stream_(stream), patience_(patience) {
      struct stat file = {};
      fstat(stream, &file);
      is_socket_ = S_ISSOCK(file.st_mode);
      if (!S_ISFIFO(file.st_mode) && !S_ISCHR(file.st_mode)) return;
      char path[32];
      snprintf(path, sizeof path, "/proc/self/fd/%d", stream);
      own_ = base::Descriptor(open(path, O_WRONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    }

    // Returns how many bytes the reader had room for.
    size_t Write(std::string_view text) const {
      size_t sent = 0;
      while (sent < text.size()) {
        const ssize_t size = WriteOnce(text.substr(sent));
        if (size >= 0) {
          sent += size;
        } else if (errno != EINTR && (errno != EAGAIN || !AwaitRoom(patience_))) {
          break;
        }
      }
      return sent;
    }

   private:
    ssize_t WriteOnce(std::string_view text) const {
      if (own_) return write(own_.get(), text.data(), text.size());
      if (is_socket_) {
        return send(stream_, text.data(), text.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
      }
      // A file always has room. A pipe that can't be opened again takes up to PIPE_BUF bytes
      // without blocking if it has any room.
      if (!AwaitRoom(0)) {
        errno = EAGAIN;
        return -1;
      }
      return write(stream_, text.data(), std::min<size_t>(text.size(), PIPE_BUF));
    }

    bool AwaitRoom(int patience) const {
      pollfd room = {stream_, POLLOUT, 0};
      return poll(&room, 1, patience) > 0;
    }

    const int stream_;
    const int patience_;
    bool is_socket_;
    base::Descriptor own_;
  };

  bool TellLoss(const Opening& opening) REQUIRES(lock_) {
    if (lost_ == 0) return true;
    char notice[64];
    const int size = snprintf(notice, sizeof notice, "[log] %" PRIu64 " texts were lost\n", lost_);
    if (!Send({notice, static_cast<size_t>(size)}, opening)) return false;
    lost_ = 0;
    return true;
  }

  // Sends the whole text or nothing. If there isn't enough room, the end of the text goes out
  // before the next one.
  bool Send(std::string_view text, const Opening& opening) REQUIRES(lock_) {
    const size_t sent = opening.Write(text);
    if (sent > 0) rest_ = text.substr(sent);
    return sent > 0 || text.empty();
  }

  const int descriptor_;
  base::Mutex lock_;
  std::string rest_ GUARDED_BY(lock_);
  uint64_t lost_ GUARDED_BY(lock_) = 0;
};

Stream& Output() {
  static base::NoDestructor<Stream> stream(STDOUT_FILENO);
  return *stream;
}

Stream& Errors() {
  static base::NoDestructor<Stream> stream(STDERR_FILENO);
  return *stream;
}

void Write(Stream& stream, int patience, const char* format, va_list arguments) try {
  va_list again;
  va_copy(again, arguments);
  char buffer[1024];
  const int size = vsnprintf(buffer, sizeof buffer, format, arguments);
  if (size < static_cast<int>(sizeof buffer)) {
    stream.Write({buffer, static_cast<size_t>(std::max(size, 0))}, patience);
  } else {
    std::string text(size, '\0');
    vsnprintf(text.data(), text.size() + 1, format, again);
    stream.Write(text, patience);
  }
  va_end(again);
} catch (const std::bad_alloc&) {
  stream.CountLoss();
}

}  // namespace

void Log(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(Output(), 0, format, arguments);
  va_end(arguments);
}

void LogError(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  Write(Errors(), 0, format, arguments);
  va_end(arguments);
}

void LogLastWords(const char* format, ...) {
  constexpr int kOneSecond = 1000;
  va_list arguments;
  va_start(arguments, format);
  Write(Output(), kOneSecond, format, arguments);
  va_end(arguments);
}

}  // namespace platform
