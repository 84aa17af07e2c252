#include "system/user_service/user_service.h"

#include "system/user_service/users.h"

namespace {

using User = KroUserServiceUserInfo;

// Does the work of a public function that reads or changes one user: checks that the service is
// started and that none of the `pointers` is null, finds the user, and returns what `access(user,
// slot)` returns.
int32_t WithUser(std::initializer_list<const void*> pointers, int32_t user_id, auto access) {
  return TheUserService::With(
      pointers, [&](KroUserService& service) { return service.WithUser(user_id, access); });
}

int32_t WriteDirectory(auto get, int32_t user_id, char* buffer, uint32_t size) {
  return TheUserService::With({buffer}, [&](KroUserService&) {
    get(user_id, {buffer, size});
    return 0;
  });
}

}  // namespace

int32_t kroUserServiceInitialize(const void*) {
  return TheUserService::Init([](KroUserService&) { return 0; });
}

int32_t kroUserServiceTerminate() {
  return TheUserService::Term(KRO_USER_SERVICE_ERROR_NOT_INITIALIZED);
}

int32_t kroUserServiceGetUserInfoString(int32_t user_id, KroUserServiceInfoType type, char* buffer,
                                        uint32_t size) {
  return WithUser({buffer}, user_id, [&](User& user, size_t) {
    return GetText(user, type, {buffer, size});
  });
}

int32_t kroUserServiceSetUserInfoString(int32_t user_id, KroUserServiceInfoType type,
                                        const char* text) {
  return WithUser({text}, user_id, [&](User& user, size_t) { return SetText(user, type, text); });
}

int32_t kroUserServiceGetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t* value) {
  return WithUser({value}, user_id, [&](User& user, size_t slot) {
    KroUserService::UpdateNeighborhoodRegistry(user, slot);
    return GetInt32(user, type, value);
  });
}

int32_t kroUserServiceSetUserInfoInt32(int32_t user_id, KroUserServiceInfoType type,
                                       int32_t value) {
  return WithUser({}, user_id, [&](User& user, size_t) { return SetInt32(user, type, value); });
}

int32_t kroUserServiceGetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t* value) {
  return WithUser({value}, user_id,
                  [&](User& user, size_t) { return GetUInt64(user, type, value); });
}

int32_t kroUserServiceSetUserInfoUInt64(int32_t user_id, KroUserServiceInfoType type,
                                        uint64_t value) {
  return WithUser({}, user_id, [&](User& user, size_t) { return SetUInt64(user, type, value); });
}

int32_t kroUserServiceGetUserName(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_USER_NAME, buffer, size);
}

int32_t kroUserServiceSetUserName(int32_t user_id, const char* name) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_USER_NAME, name);
}

int32_t kroUserServiceGetPasscode(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_PASSCODE, buffer, size);
}

int32_t kroUserServiceSetPasscode(int32_t user_id, const char* passcode) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_PASSCODE, passcode);
}

int32_t kroUserServiceGetAccountRemarks(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_ACCOUNT_REMARKS, buffer, size);
}

int32_t kroUserServiceSetAccountRemarks(int32_t user_id, const char* remarks) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_ACCOUNT_REMARKS, remarks);
}

int32_t kroUserServiceGetYnLoginId(int32_t user_id, char* buffer, uint32_t size) {
  return kroUserServiceGetUserInfoString(user_id, KRO_USER_SERVICE_YN_LOGIN_ID, buffer, size);
}

int32_t kroUserServiceSetYnLoginId(int32_t user_id, const char* login_id) {
  return kroUserServiceSetUserInfoString(user_id, KRO_USER_SERVICE_YN_LOGIN_ID, login_id);
}

int32_t kroUserServiceGetAutoLoginEnabled(int32_t user_id, int32_t* enabled) {
  return kroUserServiceGetUserInfoInt32(user_id, KRO_USER_SERVICE_AUTO_LOGIN, enabled);
}

int32_t kroUserServiceSetAutoLoginEnabled(int32_t user_id, int32_t enabled) {
  return kroUserServiceSetUserInfoInt32(user_id, KRO_USER_SERVICE_AUTO_LOGIN, enabled);
}

int32_t kroUserServiceGetYnAccountId(int32_t user_id, uint64_t* account_id) {
  return kroUserServiceGetUserInfoUInt64(user_id, KRO_USER_SERVICE_YN_ACCOUNT_ID, account_id);
}

int32_t kroUserServiceSetYnAccountId(int32_t user_id, uint64_t account_id) {
  return kroUserServiceSetUserInfoUInt64(user_id, KRO_USER_SERVICE_YN_ACCOUNT_ID, account_id);
}

int32_t kroUserServiceGetUserIdByYnAccountId(uint64_t account_id, int32_t* user_id) {
  return TheUserService::With({user_id}, [&](KroUserService& service) {
    return service.FindByAccountId(account_id, user_id);
  });
}

int32_t kroUserServiceGetRegisteredUserIdList(KroUserServiceRegisteredUserIdList* list) {
  return TheUserService::With({list}, [&](KroUserService& service) {
    service.ListUsers(*list);
    return 0;
  });
}

int32_t kroUserServiceGetHomeDirectory(int32_t user_id, char* buffer, uint32_t size) {
  return WriteDirectory(KroUserService::GetHomeDirectory, user_id, buffer, size);
}

int32_t kroUserServiceGetSecureHomeDirectory(int32_t user_id, char* buffer, uint32_t size) {
  return WriteDirectory(KroUserService::GetSecureHomeDirectory, user_id, buffer, size);
}

int32_t kroUserServiceIsGuestUser(int32_t user_id) { return IsGuestUser(user_id) ? 1 : 0; }
