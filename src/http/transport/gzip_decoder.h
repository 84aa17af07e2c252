// Decodes a body in the gzip or the zlib format. A gzip body may consist of several members, each
// with its own checksum; anything else after a member is ignored. Some servers announce an encoded
// body but send no byte at all, which counts as an empty body. Results are in http/http_error.h.
#pragma once

#include <cstdint>
#include <functional>
#include <memory_resource>
#include <span>

namespace http {

// Decodes one body. It allocates memory on the first Read, and frees it when the body ends or
// fails.
class GzipDecoder {
 public:
  // Writes encoded bytes to `room`. Returns how many, 0 at the end of the body, or a negative code.
  using Source = std::function<int32_t(std::span<char> room)>;

  // All memory comes from `memory`: about 40 KB, and `input_size` bytes for data that hasn't been
  // decoded yet.
  GzipDecoder(std::pmr::memory_resource* memory, size_t input_size)
      : memory_(memory), input_size_(input_size) {}
  ~GzipDecoder() { Release(); }
  GzipDecoder(const GzipDecoder&) = delete;
  GzipDecoder& operator=(const GzipDecoder&) = delete;

  // Writes decoded bytes to `room`, and returns their number. It stops when `room` is full, when
  // the body ends, or when the source would block or fails. kWouldBlock or the failure is returned
  // only if no byte was written; otherwise the next call returns it. Once the body has ended, a
  // call returns 0.
  //
  // A failure other than kWouldBlock is returned by all later calls too. It is kBadResponse if the
  // data is damaged or the source ends too early.
  int32_t Read(std::span<char> room, const Source& source);

  // Returns true after a member with a correct checksum, until it is known whether another one
  // follows.
  bool between_members() const { return between_members_; }

  // Returns whether the whole body has been decoded. The source may have more bytes, which don't
  // belong to the body.
  bool ended() const { return ended_; }

  // Returns the failure that has ended the decoding, or 0.
  int32_t failure() const { return failure_; }

  // Returns whether the next Read may return something without calling the source.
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
