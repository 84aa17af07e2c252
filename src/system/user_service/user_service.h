// The console's users: who they are, and what is known about them.
//
// The service reads the registered users from the settings when it starts. Its functions can change
// what it knows about them, but the changes are not stored: they are gone when the process ends.
//
// The ids of registered users begin with 0x1 (0x10000001), those of guests with 0x2 (0x20000001).
//
// The functions may be called from any thread. They return 0 or one of the codes below.
#pragma once

#include <cstdint>

#include "base/result.h"

// The user id that stands for "no user".
constexpr int32_t kNoUser = -1;

// The service isn't started. Until it is, only kroUserServiceInitialize and
// kroUserServiceIsGuestUser work.
constexpr int32_t KRO_USER_SERVICE_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80960002);
constexpr int32_t KRO_USER_SERVICE_ERROR_ALREADY_INITIALIZED = base::ErrorCode(0x80960003);
// There is not enough memory for the service.
constexpr int32_t KRO_USER_SERVICE_ERROR_CREATE = base::ErrorCode(0x80960004);
// A pointer is null, or the function doesn't handle items of this type. For example, a text can't
// be read as a number.
constexpr int32_t KRO_USER_SERVICE_ERROR_ARGUMENT = base::ErrorCode(0x80960005);
// Nobody can read or change this item (KRO_USER_SERVICE_AUTO_LOGIN).
constexpr int32_t KRO_USER_SERVICE_ERROR_NOT_AVAILABLE = base::ErrorCode(0x80960006);
constexpr int32_t KRO_USER_SERVICE_ERROR_BUFFER_TOO_SMALL = base::ErrorCode(0x8096000a);
// All slots for registered users are taken.
constexpr int32_t KRO_USER_SERVICE_ERROR_NO_SLOT = base::ErrorCode(0x80960102);
// There is no user with this id or this account. The ids 0 and kNoUser don't always cause this
// error: they may find an empty slot, which has no name and no account.
constexpr int32_t KRO_USER_SERVICE_ERROR_NO_USER = base::ErrorCode(0x80960105);

// Starts the service and reads the users from the settings. The argument isn't used.
int32_t kroUserServiceInitialize(const void*);
int32_t kroUserServiceTerminate();

// What can be known about a user. There are more items, which have numbers but no names: they are
// in the table in user_info.cc.
enum KroUserServiceInfoType : int32_t {
  KRO_USER_SERVICE_USER_NAME = 0,
  KRO_USER_SERVICE_PASSCODE = 1,
  KRO_USER_SERVICE_AUTO_LOGIN = 2,  // nobody can read or change it
  KRO_USER_SERVICE_ACCOUNT_REMARKS = 7,
  KRO_USER_SERVICE_YN_ACCOUNT_ID = 256,
  KRO_USER_SERVICE_YN_LOGIN_ID = 257,
  KRO_USER_SERVICE_NEIGHBOURHOOD = 258,
};

// Reads an item that is a text. `buffer` must have room for the longest text of its type: 17 bytes
// for a name, 16 for a passcode, 32 for remarks, 64 for a login id. The rest of the buffer is
// filled with zeros. A text that fills the whole buffer has no zero byte at its end.
int32_t kroUserServiceGetUserInfoString(int32_t user_id, KroUserServiceInfoType type, char* buffer,
                                        uint32_t size);
// Changes an item that is a text. A text that is too long is cut.
int32_t kroUserServiceSetUserInfoString(int32_t user_id, KroUserServiceInfoType type,
                                        const char* text);

// `buffer` must have room for 17 bytes.
int32_t kroUserServiceGetUserName(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetUserName(int32_t user_id, const char* name);
// `buffer` must have room for 16 bytes.
int32_t kroUserServiceGetPasscode(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetPasscode(int32_t user_id, const char* passcode);
// `buffer` must have room for 32 bytes.
int32_t kroUserServiceGetAccountRemarks(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetAccountRemarks(int32_t user_id, const char* remarks);
// Reads the name with which the user signs in to the online service. `buffer` must have room for 64
// bytes.
int32_t kroUserServiceGetYnLoginId(int32_t user_id, char* buffer, uint32_t size);
int32_t kroUserServiceSetYnLoginId(int32_t user_id, const char* login_id);

// Reads an item that is a 32-bit number. The neighbourhood of a registered user always comes from
// the settings.
int32_t kroUserServiceGetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t* value);
// Changes an item that is a 32-bit number. A change of the neighbourhood of a registered user has
// no effect, because it is read from the settings again.
int32_t kroUserServiceSetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type, int32_t value);
int32_t kroUserServiceGetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t* value);
int32_t kroUserServiceSetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t value);
// Always fails: KRO_USER_SERVICE_ERROR_NOT_AVAILABLE for a user of this console.
int32_t kroUserServiceGetAutoLoginEnabled(int32_t user_id, int32_t* enabled);
// Always fails: KRO_USER_SERVICE_ERROR_NOT_AVAILABLE for a user of this console.
int32_t kroUserServiceSetAutoLoginEnabled(int32_t user_id, int32_t enabled);
// Reads the number of the user's account at the online service. It is 0 if the user has none.
int32_t kroUserServiceGetYnAccountId(int32_t user_id, uint64_t* account_id);
int32_t kroUserServiceSetYnAccountId(int32_t user_id, uint64_t account_id);

// Finds the user of an account at the online service. If several users have it, the first of them
// is returned.
int32_t kroUserServiceGetUserIdByYnAccountId(uint64_t account_id, int32_t* user_id);

// The ids of all users, in ascending order. The entries after the last user are kNoUser.
struct KroUserServiceRegisteredUserIdList {
  int32_t user_ids[20];
};
int32_t kroUserServiceGetRegisteredUserIdList(KroUserServiceRegisteredUserIdList* list);

// Stores the path of the folder for the user's files, "/user/home/10000001". There need not be such
// a user. A path that is too long for the buffer is cut.
int32_t kroUserServiceGetHomeDirectory(int32_t user_id, char* buffer, uint32_t size);
// Stores the path of the user's folder for secrets, "/system_data/priv/home/10000001". There need
// not be such a user. A path that is too long for the buffer is cut.
int32_t kroUserServiceGetSecureHomeDirectory(int32_t user_id, char* buffer, uint32_t size);

// Returns 1 if the id is that of a guest, otherwise 0. Works even if the service isn't started.
int32_t kroUserServiceIsGuestUser(int32_t user_id);
