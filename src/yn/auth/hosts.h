// The servers of the console's service environment, as device.conf names them.
#pragma once

#include <cstdint>

#include "yn/auth/auth_error.h"

// Each of the next three functions gives one server's name ("auth_host", "ticket_host" and
// "user_info_host") and returns the length of that name.
int32_t kroYnAuthTokenGetFqdn(char* name, uint32_t size);
int32_t kroYnAuthTokenGetTicketFqdn(char* name, uint32_t size);
int32_t kroYnAuthTokenGetUserInfoFqdn(char* name, uint32_t size);

// Leaves the request's certificate checks on in every environment: these servers are sent passwords
// and secrets, so the authority of a test server belongs in the CA list. Returns 0.
inline int32_t kroYnAuthTokenDisableSslCertIfNecessary(int32_t /*http_request*/) { return 0; }

// 1 in the environment "rc", whose authorisation server also has the user information; else 0.
int32_t kroYnAuthTokenIsRcHulUserInfo();
// That server, whose requests have "user_info_rc_address" as their "Host". Returns 0, and
// KRO_YN_AUTH_ERROR_OTHER_ENVIRONMENT elsewhere.
int32_t kroYnAuthTokenGetRcHulUserInfoFqdn(char* name, uint32_t size);
