// What a received packet holds, as the plain records that callbacks get.
#pragma once

#include <cstdint>

#include "yn_push/channel/packet.h"

namespace kro::yn::push {

// What a packet may leave out stays as it is here. Each call reads into a new object, and stops at
// the first member that is missing or wrong.
struct Contents {
  int32_t ParseNotificationPacket(const PushPacket& packet);
  int32_t ParseCommunicationPacket(const PushPacket& packet);
  int32_t ParseQueryRequestPacket(const PushPacket& packet);
  int32_t ParseQueryResponsePacket(const PushPacket& packet);

  // Null if there is none.
  const KroYnCommunicationId* to_communication_id() const {
    return has_communication_id ? &communication_id : nullptr;
  }

  KroYnPushAddress to = {};
  KroYnPushAddress from = {};
  bool has_communication_id = false;
  KroYnCommunicationId communication_id = {};
  KroYnPushDataType data_type = {};
  Buffer data;  // the payload's text, if there is one; 16383 characters at most
  uint32_t data_length = 0;

  // Of queries.
  KroYnPushAddressYnId from_id = {};
  KroYnPushQueryType query_type = KRO_YN_PUSH_QUERY_TYPE_NONE;
  TranId tran_id;
  KroYnPushErrorSource error_source = KRO_YN_PUSH_ERROR_SOURCE_NONE;
  int32_t return_code = -1;

 private:
  int32_t ParseAddresses(const PushPacket& packet);
  int32_t ParseQuery(const PushPacket& packet);
  int32_t ParsePayload(const PushPacket& packet);
};

}  // namespace kro::yn::push
