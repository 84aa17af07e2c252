// The ids of users and titles, and the name of the service environment, as value types. Results are
// 0 or negative. A malformed text changes nothing, and the result is
// KRO_YN_EXT_ERROR_INVALID_ARGUMENT.
#pragma once

#include <cstdint>

#include "system/user_service/user_service.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/util/ids.h"
#include "yn/ynext/util/settings.h"

namespace kro::yn {

// One of the console's users, or nobody if the id is kNoUser.
class User : public Object {
 public:
  User() = default;
  explicit User(int32_t user_id) : user_id_(user_id) {}

  // Returns KRO_YN_EXT_ERROR_USER_NOT_FOUND unless the user is registered.
  static int32_t GetUser(int32_t user_id, User* user);

  int32_t GetUserId() const { return user_id_; }
  // Reads the account id, which is 0 for a user without an account.
  int32_t GetAccountIdFromRegistory(uint64_t* account_id) const;
  // Fails with KRO_YN_EXT_ERROR_NO_ACCOUNT_ID for a user without an account.
  int32_t GetAccountId(uint64_t* account_id) const;
  int32_t HasAccountId(bool* has) const;

 private:
  int32_t user_id_ = kNoUser;
};

class YnOnlineId : public Object {
 public:
  YnOnlineId() = default;
  YnOnlineId(const KroYnOnlineId& id) : id_(id) {}

  // Gets the user's online id from the account manager.
  static int32_t GetYnOnlineId(const User& user, KroYnOnlineId* id);
  // Gets the user's online id from the account manager.
  static int32_t GetYnOnlineId(const User& user, YnOnlineId* id);

  const KroYnOnlineId& Get() const { return id_; }
  int32_t SetYnOnlineIdStr(const char* text);
  bool IsEmpty() const { return id_.data[0] == '\0'; }
  void Clear() { id_ = {}; }

  // Compares two ids. Either of them may be a KroYnOnlineId, which is converted.
  bool operator==(const YnOnlineId& other) const { return kroYnCmpOnlineId(&id_, &other.id_) == 0; }

 private:
  KroYnOnlineId id_ = {};
};

// A title's communication id. As a text it looks like "ABCD12345_07".
class YnCommId : public Object {
 public:
  YnCommId() = default;
  YnCommId(const KroYnCommunicationId& id) : id_(id) {}

  static int32_t Parse(YnCommId* id, const char* text);
  static int32_t Parse(YnCommId* id, const char* text, uint32_t length);
  // Fills the rest of `text` with zeros.
  static int32_t Build(const YnCommId& id, char* text, uint32_t size);

  const KroYnCommunicationId& Get() const { return id_; }
  bool IsEmpty() const { return *this == YnCommId(); }
  void Clear() { id_ = {}; }

  // Compares two ids. Either of them may be a KroYnCommunicationId, which is converted.
  bool operator==(const YnCommId& other) const;

 private:
  KroYnCommunicationId id_ = {};
};

struct YnEnv {
  static int32_t GetYnEnv(YnEnv* env);

  char name[KRO_YN_ENV_NAME_SIZE] = {};
};

}  // namespace kro::yn
