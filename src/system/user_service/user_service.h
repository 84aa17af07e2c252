// The console's local users: what the settings tell of them at the start, and what this process
// changes afterwards, which lasts only as long as the process.
//
// A user id tells what it is: 0x1....... a registered user, 0x2....... a guest. Safe from any
// thread.
//
// Results: 0, or one of the codes below. Without the service every call but
// kroUserServiceIsGuestUser answers KRO_USER_SERVICE_ERROR_NOT_INITIALIZED.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_USER_SERVICE_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80960002);
constexpr int32_t KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED = base::ErrorCode(0x80960003);
constexpr int32_t KRO_USER_SERVICE_ERROR_CREATE = base::ErrorCode(0x80960004);
// A null pointer, or an item that calls of this kind do not serve.
constexpr int32_t KRO_USER_SERVICE_ERROR_ARGUMENT = base::ErrorCode(0x80960005);
constexpr int32_t KRO_USER_SERVICE_ERROR_NOT_AVAILABLE = base::ErrorCode(0x80960006);
constexpr int32_t KRO_USER_SERVICE_ERROR_BUFFER_TOO_SMALL = base::ErrorCode(0x8096000a);
constexpr int32_t KRO_USER_SERVICE_ERROR_NO_SLOT = base::ErrorCode(0x80960102);
constexpr int32_t KRO_USER_SERVICE_ERROR_NO_USER = base::ErrorCode(0x80960105);

int32_t kroUserServiceInitialize(const void*);
int32_t kroUserServiceTerminate();

// The items of a user's record. There are more, which have numbers only: user_info.cc.
enum KroUserServiceInfoType : int32_t {
  KRO_USER_SERVICE_USER_NAME = 0,
  KRO_USER_SERVICE_PASSCODE = 1,
  KRO_USER_SERVICE_AUTO_LOGIN = 2,  // never available
  KRO_USER_SERVICE_ACCOUNT_REMARKS = 7,
  KRO_USER_SERVICE_YN_ACCOUNT_ID = 256,
  KRO_USER_SERVICE_YN_LOGIN_ID = 257,
  KRO_USER_SERVICE_NEIGHBOURHOOD = 258,
};

// Texts. A buffer has room for the longest one: 17 bytes for a name, 16 for a passcode, 32 for
// remarks, 64 for a login id. What the text leaves of it is filled with zeros; a text that fills it
// is not terminated.
int32_t kroUserServiceGetUserInfoString(int32_t user_id, KroUserServiceInfoType type, char* buffer,
                                        uint32_t size);
int32_t kroUserServiceSetUserInfoString(int32_t user_id, KroUserServiceInfoType type,
                                        const char* text);
int32_t kroUserServiceGetUserName(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetUserName(int32_t user_id, const char* name);
int32_t kroUserServiceGetPasscode(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetPasscode(int32_t user_id, const char* passcode);
int32_t kroUserServiceGetAccountRemarks(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetAccountRemarks(int32_t user_id, const char* remarks);
int32_t kroUserServiceGetYnLoginId(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetYnLoginId(int32_t user_id, const char* login_id);

// Numbers. A registered user's neighbourhood is always that of the settings.
int32_t kroUserServiceGetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t* value);
int32_t kroUserServiceSetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type, int32_t value);
int32_t kroUserServiceGetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t* value);
int32_t kroUserServiceSetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t value);
int32_t kroUserServiceGetAutoLoginEnabled(int32_t user_id, int32_t* enabled);
int32_t kroUserServiceSetAutoLoginEnabled(int32_t user_id, int32_t enabled);
int32_t kroUserServiceGetYnAccountId(int32_t user_id, uint64_t* account_id);
int32_t kroUserServiceSetYnAccountId(int32_t user_id, uint64_t account_id);

// The first user who has this account id.
int32_t kroUserServiceGetUserIdByYnAccountId(uint64_t account_id, int32_t* user_id);

// Ascending; -1 in the entries that are left.
struct KroUserServiceRegisteredUserIdList {
  int32_t user_ids[20];
};
int32_t kroUserServiceGetRegisteredUserIdList(KroUserServiceRegisteredUserIdList* list);

// Where a user's files lie, whether or not there is such a user. The path is cut to the buffer.
int32_t kroUserServiceGetHomeDirectory(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceGetSecureHomeDirectory(int32_t user_id, char* buffer, uint32_t size);

// 1 or 0, also without the service.
int32_t kroUserServiceIsGuestUser(int32_t user_id);
