/*
 * Inflates a body that it pulls from a source. Each round of the loop in Read takes one step:
 * Begin creates the zlib stream, Refill fetches input when none is left, Inflate decodes, and
 * NextMember checks what follows a finished member. The state stays in the object between calls,
 * so a source that would block only interrupts the work. Read frees the stream once the body has
 * ended or failed.
 */
#include "http/transport/gzip_decoder.h"

#include <zlib.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <new>
#include <vector>

#include "http/http_error.h"

namespace http {
namespace {

// Adding 32 makes zlib detect from the header whether the data is gzip or zlib.
constexpr int kWindowBitsOfEitherFormat = 32 + MAX_WBITS;
constexpr Bytef kFirstOfMember = 0x1f;

// A memory resource needs the size of a block to free it, but zlib doesn't provide the size. Each
// block therefore begins with its size, in this many bytes.
constexpr size_t kPrefix = alignof(std::max_align_t);

// Returns null on failure, as zlib expects, because an exception must not pass through its C code.
// The prefix is as long as the strictest alignment, so the address after it is aligned too.
void* alloc4Z(void* memory, uInt count, uInt size) try {
  const size_t total = kPrefix + size_t{count} * size;
  void* const block = static_cast<std::pmr::memory_resource*>(memory)->allocate(total);
  memcpy(block, &total, sizeof total);
  return static_cast<char*>(block) + kPrefix;
} catch (const std::bad_alloc&) {
  return nullptr;
}

void free4Z(void* memory, void* address) {
  void* const block = static_cast<char*>(address) - kPrefix;
  size_t total;
  memcpy(&total, block, sizeof total);
  static_cast<std::pmr::memory_resource*>(memory)->deallocate(block, total);
}

int32_t ResultOfZlib(int status) {
  switch (status) {
    case Z_OK:
    case Z_STREAM_END:
    case Z_BUF_ERROR:  // nothing could be done without more input
      return 0;
    case Z_MEM_ERROR:
      return kNoMemory;
    case Z_STREAM_ERROR:
      return kInternalError;
    // Includes Z_DATA_ERROR, and Z_NEED_DICT, because no dictionary is ever supplied.
    default:
      return kBadResponse;
  }
}

}  // namespace

struct GzipDecoder::Stream {
  Stream(std::pmr::memory_resource* memory, size_t input_size) : input(input_size, memory) {
    zlib.zalloc = alloc4Z;
    zlib.zfree = free4Z;
    zlib.opaque = memory;
  }
  // Runs while `memory` can still take back what zlib has allocated through alloc4Z.
  ~Stream() { inflateEnd(&zlib); }

  std::pmr::vector<char> input;
  z_stream zlib = {};
  // zlib has stopped because the room was full. It may therefore have more output without more
  // input.
  bool cut_off = false;
};

int32_t GzipDecoder::Read(std::span<char> room, const Source& source) {
  room = room.first(std::min<size_t>(room.size(), INT32_MAX));
  std::span<char> rest = room;
  int32_t result = failure_;
  // Goes on with a full room after a member, to find out whether the body has ended.
  while (result >= 0 && (!rest.empty() || between_members_) && !ended_) {
    if (stream_ == nullptr) {
      result = Begin();
    } else if (!HasBufferedBytes()) {
      result = Refill(source);
    } else {
      result = between_members_ ? NextMember() : Inflate(rest);
    }
  }
  if (result < 0 && result != kWouldBlock) failure_ = result;
  if (ended_ || failure_ != 0) Release();
  return rest.size() < room.size() ? static_cast<int32_t>(room.size() - rest.size()) : result;
}

bool GzipDecoder::HasBufferedBytes() const {
  // A failure counts too, since Read returns it without calling the source.
  return failure_ != 0 || (stream_ != nullptr && (stream_->zlib.avail_in > 0 || stream_->cut_off));
}

int32_t GzipDecoder::Begin() try {
  stream_ = std::pmr::polymorphic_allocator<>(memory_).new_object<Stream>(memory_, input_size_);
  return inflateInit2(&stream_->zlib, kWindowBitsOfEitherFormat) == Z_OK ? 0 : kInternalError;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t GzipDecoder::Refill(const Source& source) {
  const int32_t size = source(stream_->input);
  const bool at_start = stream_->zlib.total_in == 0;
  // The source may end between members or before the first byte. An end inside a member is a
  // failure.
  ended_ = size == 0 && (between_members_ || at_start);
  if (size <= 0) return size == 0 && !ended_ ? kBadResponse : size;
  stream_->zlib.next_in = reinterpret_cast<Bytef*>(stream_->input.data());
  stream_->zlib.avail_in = size;
  return 0;
}

int32_t GzipDecoder::NextMember() {
  between_members_ = false;
  // There is at least one byte here, because cut_off is false between members. It is only looked
  // at: inflateReset leaves the input in place, so the next Inflate reads it as part of the
  // header.
  ended_ = *stream_->zlib.next_in != kFirstOfMember;
  return ResultOfZlib(inflateReset(&stream_->zlib));
}

// Decodes into `room`, and then lets `room` begin after the decoded bytes.
int32_t GzipDecoder::Inflate(std::span<char>& room) {
  z_stream& zlib = stream_->zlib;
  zlib.next_out = reinterpret_cast<Bytef*>(room.data());
  zlib.avail_out = static_cast<uInt>(room.size());
  const int status = inflate(&zlib, Z_SYNC_FLUSH);
  room = room.last(zlib.avail_out);
  between_members_ = status == Z_STREAM_END;
  // If the output fits exactly, the next Inflate may find nothing to do. That gives Z_BUF_ERROR,
  // which counts as success, and clears cut_off, so Refill follows.
  stream_->cut_off = room.empty() && !between_members_;
  return ResultOfZlib(status);
}

void GzipDecoder::Release() {
  // The destructor of Stream calls inflateEnd before the block itself is freed.
  if (stream_ != nullptr) std::pmr::polymorphic_allocator<>(memory_).delete_object(stream_);
  stream_ = nullptr;
}

}  // namespace http
