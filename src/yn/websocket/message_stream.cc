#include "yn/websocket/message_stream.h"

#include <cstring>
#include <utility>

#include "yn/websocket/websocket_error.h"

namespace KroYnWebSocket {

std::span<uint8_t> MessageStream::Room() {
  if (next_ != joined_) {
    memmove(buffer_.data() + joined_, buffer_.data() + next_, end_ - next_);
    end_ -= next_ - joined_;
    next_ = joined_;
  }
  return std::span(buffer_).subspan(end_);
}

int32_t MessageStream::Take(size_t most, Message* message) {
  for (;;) {
    const size_t space = buffer_.size() - joined_;
    const auto unread = std::span(buffer_).subspan(next_, end_ - next_);
    FrameHeader header;
    const int32_t header_size = ReadFrameHeader(unread, &header);
    if (header_size < 0) return header_size;
    if (header_size == 0) return unread.size() < space ? 0 : KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY;

    const bool control = IsControl(header.opcode);
    if (!control && (header.opcode == Opcode::kContinuation) != unfinished_.has_value()) {
      return KRO_YN_WEBSOCKET_ERROR_PROTOCOL;
    }
    if (header.payload_size > space - header_size ||
        (!control && joined_ + header.payload_size > most)) {
      return KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY;
    }
    if (header.payload_size > unread.size() - header_size) return 0;
    const std::span<uint8_t> payload = unread.subspan(header_size, header.payload_size);
    next_ += header_size + payload.size();

    if (control || (header.last && !unfinished_)) {
      if (header.mask != Mask()) CopyMasked(payload, payload.data(), header.mask);
      *message = {header.opcode, payload};
      return 1;
    }
    if (!unfinished_) unfinished_ = header.opcode;
    CopyMasked(payload, buffer_.data() + joined_, header.mask);
    joined_ += payload.size();
    if (header.last) {
      *message = {*std::exchange(unfinished_, std::nullopt),
                  std::span(buffer_).first(std::exchange(joined_, 0))};
      return 1;
    }
  }
}

}  // namespace KroYnWebSocket
