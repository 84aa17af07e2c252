#include "system/user_service/user_info.h"

#include <cstddef>
#include <cstring>

#include "base/text.h"

namespace {

enum class Kind {
  kUnknown,
  kNotAvailable,  // a 32-bit number that callers can't read or change
  kText,
  kInt32,
  kUnsigned,  // an unsigned number of any size, which callers get as 64 bits
  kSigned,    // a signed number of any size, which callers get as 64 bits
};

// Items of the same kind, with successive numbers, that are stored in one array.
struct Items {
  int32_t first, last;  // the numbers of the first and the last item
  Kind kind;
  size_t offset, size;  // where the array begins in the record, and how many bytes it has
};

#define FIELD(name) offsetof(KroUserServiceUserInfo, name), sizeof(KroUserServiceUserInfo::name)

constexpr Items kItems[] = {
    {0, 0, Kind::kText, FIELD(user_name)},
    {1, 1, Kind::kText, FIELD(passcode)},
    {2, 2, Kind::kNotAvailable, FIELD(auto_login_enabled)},
    {3, 3, Kind::kUnsigned, FIELD(item_3)},
    {4, 4, Kind::kUnsigned, FIELD(item_4)},
    {5, 5, Kind::kUnsigned, FIELD(item_5)},
    {6, 6, Kind::kInt32, FIELD(item_6)},
    {7, 7, Kind::kText, FIELD(account_remarks)},
    {8, 8, Kind::kUnsigned, FIELD(item_8)},
    {9, 9, Kind::kUnsigned, FIELD(item_9)},
    {256, 256, Kind::kUnsigned, FIELD(account_id)},
    {257, 257, Kind::kText, FIELD(login_id)},
    {258, 258, Kind::kInt32, FIELD(neighbourhood)},
    {259, 259, Kind::kInt32, FIELD(item_259)},
    {512, 512, Kind::kInt32, FIELD(item_512)},
    {513, 513, Kind::kSigned, FIELD(item_513)},
    {514, 516, Kind::kInt32, FIELD(items_514)},
    {517, 517, Kind::kInt32, FIELD(item_517)},
    {768, 790, Kind::kInt32, FIELD(items_768)},
    {1024, 1027, Kind::kInt32, FIELD(items_1024)},
    {1280, 1284, Kind::kInt32, FIELD(items_1280)},
    {1536, 1541, Kind::kInt32, FIELD(items_1536)},
    {1542, 1542, Kind::kText, FIELD(item_1542)},
    {1543, 1545, Kind::kInt32, FIELD(items_1543)},
    {1546, 1546, Kind::kText, FIELD(item_1546)},
    {1547, 1547, Kind::kText, FIELD(item_1547)},
    {1548, 1548, Kind::kInt32, FIELD(item_1548)},
};

#undef FIELD

struct Item {
  Kind kind;
  size_t offset, size;

  std::span<const char> In(const KroUserServiceUserInfo& user) const {
    return {reinterpret_cast<const char*>(&user) + offset, size};
  }
  std::span<char> In(KroUserServiceUserInfo& user) const {
    return {reinterpret_cast<char*>(&user) + offset, size};
  }
};

Item FindItem(int32_t type) {
  for (const Items& items : kItems) {
    if (type < items.first || type > items.last) continue;
    const size_t size = items.size / (items.last - items.first + 1);
    return {items.kind, items.offset + (type - items.first) * size, size};
  }
  return {Kind::kUnknown, 0, 0};
}

int32_t CheckInt32(const Item& item) {
  if (item.kind == Kind::kNotAvailable) return KRO_USER_SERVICE_ERROR_NOT_AVAILABLE;
  return item.kind == Kind::kInt32 ? 0 : KRO_USER_SERVICE_ERROR_ARGUMENT;
}

int32_t CheckInt64(const Item& item) {
  return item.kind == Kind::kUnsigned || item.kind == Kind::kSigned
             ? 0
             : KRO_USER_SERVICE_ERROR_ARGUMENT;
}

}  // namespace

int32_t GetText(const KroUserServiceUserInfo& user, KroUserServiceInfoType type,
                std::span<char> buffer) {
  const Item item = FindItem(type);
  if (item.kind != Kind::kText) return KRO_USER_SERVICE_ERROR_ARGUMENT;
  // A login id has at most 64 characters. The record has room for a zero byte after them, but the
  // caller's buffer need not have it.
  const size_t needed = type == KRO_USER_SERVICE_YN_LOGIN_ID ? 64 : item.size;
  if (buffer.size() < needed) return KRO_USER_SERVICE_ERROR_BUFFER_TOO_SMALL;
  base::CopyPadded(buffer, base::FieldText(item.In(user)));
  return 0;
}

int32_t SetText(KroUserServiceUserInfo& user, KroUserServiceInfoType type, const char* text) {
  const Item item = FindItem(type);
  if (item.kind != Kind::kText) return KRO_USER_SERVICE_ERROR_ARGUMENT;
  base::CopyPadded(item.In(user), text);
  return 0;
}

int32_t GetInt32(const KroUserServiceUserInfo& user, KroUserServiceInfoType type, int32_t* value) {
  const Item item = FindItem(type);
  if (int32_t result = CheckInt32(item); result != 0) return result;
  memcpy(value, item.In(user).data(), sizeof *value);
  return 0;
}

int32_t SetInt32(KroUserServiceUserInfo& user, KroUserServiceInfoType type, int32_t value) {
  const Item item = FindItem(type);
  if (int32_t result = CheckInt32(item); result != 0) return result;
  memcpy(item.In(user).data(), &value, sizeof value);
  return 0;
}

int32_t GetUInt64(const KroUserServiceUserInfo& user, KroUserServiceInfoType type,
                  uint64_t* value) {
  const Item item = FindItem(type);
  if (int32_t result = CheckInt64(item); result != 0) return result;
  // The low-order bytes of a number come first, so copying 4 bytes fills the lower half of
  // `*value`.
  *value = 0;
  memcpy(value, item.In(user).data(), item.size);
  if (item.kind == Kind::kSigned) *value = static_cast<int32_t>(*value);
  return 0;
}

int32_t SetUInt64(KroUserServiceUserInfo& user, KroUserServiceInfoType type, uint64_t value) {
  const Item item = FindItem(type);
  if (int32_t result = CheckInt64(item); result != 0) return result;
  memcpy(item.In(user).data(), &value, item.size);
  return 0;
}
