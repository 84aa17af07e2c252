// Reads the tickets of the ticket server, versions 2.1, 3.0 and 4.0; ticket.cc has their format.
// Safe for any bytes and on any thread; nothing is allocated, and no signature is checked.
//
// KRO_YN_ERROR_INVALID_ARGUMENT for a null ticket, one of less than 4 bytes, and a null output
// unless one is allowed; else KRO_YN_TICKET_ERROR_*.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"
#include "yn/auth/account_info.h"
#include "yn/auth/auth_error.h"

// One parameter, as the member that goes with its type. The rest is zeros.
union KroYnTicketParam {
  char data[256];  // a text or bytes, cut to 255
  uint32_t u32;
  uint64_t u64;  // also a time, in milliseconds since 1970
  KroYnDate date;
};

// Terminated when it is shorter than its field.
struct KroYnEntitlementId {
  char text[32];
};

struct KroYnEntitlement {
  KroYnEntitlementId id;
  uint64_t time1;
  uint64_t time2;
  uint32_t kind;
  uint32_t value1;  // both only with kind 1
  uint32_t value2;
};

// 0 to 10; from version 3.0 on also 11; with 4.0 also 13 and 14.
int32_t kroYnTicketParserGetParam(const void* ticket, uint32_t size, int32_t param,
                                  KroYnTicketParam* value);
int32_t kroYnTicketParserGetIssuedTime(const void* ticket, uint32_t size, KroRtcTick* time);
int32_t kroYnTicketParserGetExpireTime(const void* ticket, uint32_t size, KroRtcTick* time);
int32_t kroYnTicketParserGetOnlineId(const void* ticket, uint32_t size, KroYnOnlineId* online_id);
// Returns `tick`.
KroRtcTick* kroYnTicketParserYnTime2KroRtcTick(KroRtcTick* tick, uint64_t milliseconds);

// Returns how many entitlements the ticket has, and stores the first `max_count` of their ids
// unless `ids` is null.
int32_t kroYnTicketParserGetEntitlementIdList(const void* ticket, uint32_t size,
                                              KroYnEntitlementId* ids, uint32_t max_count);
// Finds the first entitlement that matches. `entitlement` may be null. From version 3.0 on the id
// in the record is the one that was asked for, even if that is only a prefix.
int32_t kroYnTicketParserGetEntitlementById(const void* ticket, uint32_t size, const char* id,
                                            KroYnEntitlement* entitlement);
int32_t kroYnTicketParserGetEntitlementByIdPrefix(const void* ticket, uint32_t size,
                                                  const char* prefix,
                                                  KroYnEntitlement* entitlement);

// Only tickets from version 4.0 on have a mini ticket. `buffer` must have room for 65,535 bytes or
// for the whole ticket.
int32_t kroYnTicketParserGetMiniTicket(const void* ticket, uint32_t size, uint8_t* buffer,
                                       uint32_t* length);
