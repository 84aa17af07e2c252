// The names of the online service's servers. They come from device.conf and depend on the console's
// service environment.
#pragma once

#include <cstdint>

#include "yn/auth/auth_error.h"

// Stores the name of the authorisation server ("auth_host") in `name`, and returns its length.
int32_t kroYnAuthTokenGetFqdn(char* name, uint32_t size);
// Stores the name of the ticket server ("ticket_host") in `name`, and returns its length.
int32_t kroYnAuthTokenGetTicketFqdn(char* name, uint32_t size);
// Stores the name of the server for user information ("user_info_host") in `name`, and returns its
// length.
int32_t kroYnAuthTokenGetUserInfoFqdn(char* name, uint32_t size);

// Does nothing and returns 0, despite its name. The request's certificate checks stay on in every
// environment, because these servers receive passwords and secrets. To use a test server, add its
// authority to the CA list.
inline int32_t kroYnAuthTokenDisableSslCertIfNecessary(int32_t /*http_request*/) { return 0; }

// Returns 1 in the environment "rc", where the authorisation server also has the user information.
// Returns 0 in every other environment.
int32_t kroYnAuthTokenIsRcHulUserInfo();
// Stores in `name` the server that has the user information in the environment "rc", and returns 0.
// A request to it needs "user_info_rc_address" of device.conf as its "Host". In any other
// environment the result is KRO_YN_AUTH_ERROR_OTHER_ENVIRONMENT.
int32_t kroYnAuthTokenGetRcHulUserInfoFqdn(char* name, uint32_t size);
