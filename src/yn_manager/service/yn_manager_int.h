// The names that other libraries use for the account manager's functions. Each is the function in
// yn_manager_hul.h with the same name after the prefix.
#pragma once

#include <cstdint>

#include "yn_manager/service/yn_manager_hul.h"

inline constexpr auto& kroYnManagerIntGetOnlineId = kroYnManagerHulGetOnlineId;
inline constexpr auto& kroYnManagerIntGetYnId = kroYnManagerHulGetYnId;
inline constexpr auto& kroYnManagerIntGetAccountCountry = kroYnManagerHulGetAccountCountry;
inline constexpr auto& kroYnManagerIntGetAccountDateOfBirth = kroYnManagerHulGetAccountDateOfBirth;
inline constexpr auto& kroYnManagerIntIsSubAccount = kroYnManagerHulIsSubAccount;
inline constexpr auto& kroYnManagerIntIsSubAccountByUserId = kroYnManagerHulIsSubAccountByUserId;
inline constexpr auto& kroYnManagerIntOnlineId2YnId = kroYnManagerHulOnlineId2YnId;
inline constexpr auto& kroYnManagerIntGetUserInfo = kroYnManagerHulGetUserInfo;
inline constexpr auto& kroYnManagerIntGetUserState = kroYnManagerHulGetUserState;
inline constexpr auto& kroYnManagerIntGetUserNum = kroYnManagerHulGetUserNum;
inline constexpr auto& kroYnManagerIntGetUserList = kroYnManagerHulGetUserList;
inline constexpr auto& kroYnManagerIntGetAccountId = kroYnManagerHulGetAccountId;
inline constexpr auto& kroYnManagerIntGetMAccountId = kroYnManagerHulGetMAccountId;
inline constexpr auto& kroYnManagerIntGetHulTokenNB = kroYnManagerHulGetHulTokenNB;
inline constexpr auto& kroYnManagerIntReportHulToken = kroYnManagerHulReportHulToken;
inline constexpr auto& kroYnManagerIntGetTicketNB = kroYnManagerHulGetTicketNB;
inline constexpr auto& kroYnManagerIntOnlineId2UserId = kroYnManagerHulOnlineId2UserId;
inline constexpr auto& kroYnManagerIntYnId2UserId = kroYnManagerHulYnId2UserId;
inline constexpr auto& kroYnManagerIntAccountId2UserId = kroYnManagerHulAccountId2UserId;
inline constexpr auto& kroYnManagerIntMAccountId2UserId = kroYnManagerHulMAccountId2UserId;
inline constexpr auto& kroYnManagerIntGetSigninState = kroYnManagerHulGetSigninState;
inline constexpr auto& kroYnManagerIntGetActiveSigninState = kroYnManagerHulGetActiveSigninState;
inline constexpr auto& kroYnManagerIntGetYnEnv = kroYnManagerHulGetYnEnv;
inline constexpr auto& kroYnManagerIntGetAccountYnEnv = kroYnManagerHulGetAccountYnEnv;
inline constexpr auto& kroYnManagerIntSignout = kroYnManagerHulSignout;
inline constexpr auto& kroYnManagerIntCreateRequest = kroYnManagerHulCreateRequest;
inline constexpr auto& kroYnManagerIntDeleteRequest = kroYnManagerHulDeleteRequest;
inline constexpr auto& kroYnManagerIntAbortRequest = kroYnManagerHulAbortRequest;
inline constexpr auto& kroYnManagerIntGetServerError = kroYnManagerHulGetServerError;
inline constexpr auto& kroYnManagerIntClearUsedFlag = kroYnManagerHulClearUsedFlag;
inline constexpr auto& kroYnManagerIntSetTimeout = kroYnManagerHulSetTimeout;
inline constexpr auto& kroYnManagerIntGetHulToken = kroYnManagerHulGetHulToken;
inline constexpr auto& kroYnManagerIntUpdateHulToken = kroYnManagerHulUpdateHulToken;
inline constexpr auto& kroYnManagerIntGetWebAppToken = kroYnManagerHulGetWebAppToken;
inline constexpr auto& kroYnManagerIntGetTicket = kroYnManagerHulGetTicket;
inline constexpr auto& kroYnManagerIntGetAuthorizationCode = kroYnManagerHulGetAuthorizationCode;
inline constexpr auto& kroYnManagerIntGetAccountLanguage = kroYnManagerHulGetAccountLanguage;
inline constexpr auto& kroYnManagerIntGetParentalControlInfo =
    kroYnManagerHulGetParentalControlInfo;

// Does nothing, since this process is always in system mode.
inline void* kroYnManagerIntStartSystemMode(void* argument) { return argument; }
inline int32_t kroYnManagerIntIsSystem() { return 1; }

// Replaces the stored list with a copy of this one, or with no list if memory is short. It
// restricts nothing on the coprocessor.
int32_t _kroYnManagerIntSetContentRestriction(int8_t default_age, int32_t count,
                                              const KroYnAgeRestriction* list);
