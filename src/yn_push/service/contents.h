// Reads a received packet into the plain records that callbacks get.
#pragma once

#include <cstdint>

#include "yn_push/channel/packet.h"

namespace kro::yn::push {

// One object reads one packet, with the function for its kind. Reading fails at the first member
// that is wrong, and at the first required member that is missing. Without an optional member, the
// field below keeps its initial value.
struct Contents {
  int32_t ParseNotificationPacket(const PushPacket& packet);
  int32_t ParseCommunicationPacket(const PushPacket& packet);
  int32_t ParseQueryRequestPacket(const PushPacket& packet);
  int32_t ParseQueryResponsePacket(const PushPacket& packet);

  // Returns the title that the packet is for, or null if it isn't for a title.
  const KroYnCommunicationId* to_communication_id() const {
    return has_communication_id ? &communication_id : nullptr;
  }

  KroYnPushAddress to = {};
  KroYnPushAddress from = {};
  bool has_communication_id = false;
  KroYnCommunicationId communication_id = {};
  KroYnPushDataType data_type = {};
  // The payload's text, or null if there is no payload. Reading fails if the text has more than
  // 16383 characters.
  Buffer data;
  uint32_t data_length = 0;

  KroYnPushAddressYnId from_id = {};                            // only in queries and responses
  KroYnPushQueryType query_type = KRO_YN_PUSH_QUERY_TYPE_NONE;  // only in queries and responses
  TranId tran_id;                                               // only in queries
  KroYnPushErrorSource error_source = KRO_YN_PUSH_ERROR_SOURCE_NONE;  // only in responses
  int32_t return_code = -1;                                           // only in responses

 private:
  int32_t ParseAddresses(const PushPacket& packet);
  int32_t ParseQuery(const PushPacket& packet);
  int32_t ParsePayload(const PushPacket& packet);
};

}  // namespace kro::yn::push
