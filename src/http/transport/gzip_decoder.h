// Decodes a body in the gzip or the zlib format. A gzip body may have several members; what
// else follows the first is ignored. Results: http/http_error.h.
#pragma once

#include <cstdint>
#include <functional>
#include <memory_resource>
#include <span>

namespace http {

// One for each body. It has memory only from the first Read to the stream's end or a failure.
class GzipDecoder {
 public:
  // Writes encoded bytes into the room and returns how many; 0 at the body's end; or a failure.
  using Source = std::function<int32_t(std::span<char> room)>;

  // All memory comes from `memory`: about 40 KB, and `input_size` for encoded bytes.
  GzipDecoder(std::pmr::memory_resource* memory, size_t input_size)
      : memory_(memory), input_size_(input_size) {}
  ~GzipDecoder() { Release(); }
  GzipDecoder(const GzipDecoder&) = delete;
  GzipDecoder& operator=(const GzipDecoder&) = delete;

  // Returns how many bytes it has written: it stops when `room` is full, the stream has ended or
  // the source would block or fails. kWouldBlock and every failure is only returned by a call that
  // has written nothing, and a failure stays. 0 after the end.
  //
  // kBadResponse for damaged data, and when the source ends before the stream does.
  int32_t Read(std::span<char> room, const Source& source);

  // A member has ended with the right checksum, and it is not yet known whether another follows.
  bool between_members() const { return between_members_; }
  // None does. The source may have more.
  bool ended() const { return ended_; }
  // The one that stays, or 0.
  int32_t failure() const { return failure_; }
  // The next Read may have a result without asking the source.
  bool HasBufferedBytes() const;

 private:
  struct Stream;

  int32_t Begin();
  int32_t Refill(const Source& source);
  int32_t NextMember();
  int32_t Inflate(std::span<char>& room);
  void Release();

  std::pmr::memory_resource* const memory_;
  const size_t input_size_;
  Stream* stream_ = nullptr;  // in `memory_`
  bool between_members_ = false;
  bool ended_ = false;
  int32_t failure_ = 0;
};

}  // namespace http
