// Reads the tickets that the ticket server issues, in the versions 2.1, 3.0 and 4.0. ticket.cc
// describes their format. Nothing in this process reads tickets.
//
// A ticket may contain any bytes, and any thread may call these functions. They allocate nothing,
// and check no signature.
//
// The functions return KRO_YN_ERROR_INVALID_ARGUMENT for a ticket of less than 4 bytes, for an
// entitlement's id that is too long, and for a null pointer where no comment allows one. All other
// failures have one of the codes KRO_YN_TICKET_ERROR_*.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"
#include "yn/auth/account_info.h"
#include "yn/auth/auth_error.h"

// A parameter of a ticket. Its type determines which member holds it; all other bytes are zeros.
union KroYnTicketParam {
  char data[256];  // a text, or bytes; cut at 255
  uint32_t u32;
  uint64_t u64;  // a number, or a time in milliseconds since 1970
  KroYnDate date;
};

// The id of an entitlement. It ends with a NUL unless it fills the field.
struct KroYnEntitlementId {
  char text[32];
};

// Something that the user may use.
struct KroYnEntitlement {
  KroYnEntitlementId id;
  uint64_t time1;
  uint64_t time2;
  uint32_t kind;
  uint32_t value1;  // only with kind 1
  uint32_t value2;  // only with kind 1
};

// Reads the parameter with the number `param`. The numbers are 0 to 10. From version 3.0 on there
// is also 11, and in version 4.0 there are also 13 and 14.
int32_t kroYnTicketParserGetParam(const void* ticket, uint32_t size, int32_t param,
                                  KroYnTicketParam* value);
int32_t kroYnTicketParserGetIssuedTime(const void* ticket, uint32_t size, KroRtcTick* time);
int32_t kroYnTicketParserGetExpireTime(const void* ticket, uint32_t size, KroRtcTick* time);
int32_t kroYnTicketParserGetOnlineId(const void* ticket, uint32_t size, KroYnOnlineId* online_id);
// Converts milliseconds since 1970 to a tick, and returns `tick`.
KroRtcTick* kroYnTicketParserYnTime2KroRtcTick(KroRtcTick* tick, uint64_t milliseconds);

// Returns how many entitlements the ticket has, and stores the first `max_count` of their ids
// unless `ids` is null.
int32_t kroYnTicketParserGetEntitlementIdList(const void* ticket, uint32_t size,
                                              KroYnEntitlementId* ids, uint32_t max_count);
// Finds the entitlement with that id. `entitlement` may be null.
int32_t kroYnTicketParserGetEntitlementById(const void* ticket, uint32_t size, const char* id,
                                            KroYnEntitlement* entitlement);
// Finds the first entitlement whose id begins with `prefix`. `entitlement` may be null. From
// version 3.0 on, the id in the record is only the prefix that was asked for.
int32_t kroYnTicketParserGetEntitlementByIdPrefix(const void* ticket, uint32_t size,
                                                  const char* prefix,
                                                  KroYnEntitlement* entitlement);

// Copies the mini ticket that a ticket contains. Only tickets from version 4.0 on have one.
// `buffer` must have room for 65,535 bytes or for the whole ticket.
int32_t kroYnTicketParserGetMiniTicket(const void* ticket, uint32_t size, uint8_t* buffer,
                                       uint32_t* length);
