#include "yn_manager/data/util.h"

#include <string_view>

#include "base/text.h"
#include "yn/ynext/util/jid.h"
#include "yn_manager/data/memory.h"
#include "yn_manager/data/yn_manager_error.h"

namespace {

constexpr char kSystemScopes[] =
    "vandel:account_link_user_link_account,"
    "vandel:activity_feed_get_feed_privacy,"
    "vandel:activity_feed_submit_feed_story,"
    "vandel:account_link_user_get_account_id_by_socialnetwork_id,"
    "vandel:account_link_user_get_access_token,"
    "tavrik:user_update_account,"
    "vandel:activity_feed_set_feed_privacy,"
    "tavrik:user_lookup_account,"
    "vandel:activity_feed_get_news_feed,"
    "tavrik:user_get_addresses,"
    "vandel:commerce_native,"
    "tavrik:user_update_tosua,"
    "tavrik:user_get_account,"
    "openid,"
    "tavrik:user_update_addresses,"
    "vandel:commerce_container,"
    "tavrik:user_get_devices,"
    "tavrik:user_get_communicationPreferences,"
    "tavrik:user_update_communicationPreferences";

// Splits `source` into the parts of a JID, and calls `use` with them. `split` is called twice:
// first to measure, then to write.
int32_t WithJid(auto split, auto source, auto use) {
  uint32_t size = 0;
  if (split(nullptr, source, nullptr, 0, &size) < 0) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  const kro::yn::Buffer scratch = kro::yn::AllocateBuffer(&KroYnManager::Allocator(), size);
  if (scratch == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  KroYnJid jid;
  if (split(&jid, source, scratch.get(), size, nullptr) < 0 || use(&jid) < 0) {
    return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  return 0;
}

int32_t CopyScopes(char* buffer, uint32_t size, std::string_view scopes) {
  if (buffer == nullptr || size == 0) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  base::CopyTerminated({buffer, size}, scopes);
  return 0;
}

}  // namespace

int32_t kroYnManagerUtilConvertYnIdToJid(const KroYnId* id, char* buffer, uint32_t size) {
  if (id == nullptr || buffer == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithJid(kroYnUtilYnIdToJid, id, [&](const KroYnJid* jid) {
    uint32_t needed = 0;
    kroYnUtilSerializeJid(jid, nullptr, 0, &needed);
    return needed > size ? KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT
                         : kroYnUtilSerializeJid(jid, buffer, size, nullptr);
  });
}

int32_t kroYnManagerUtilConvertJidToYnId(const char* text, KroYnId* id) {
  if (text == nullptr || id == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return WithJid(kroYnUtilParseJid, text,
                 [&](const KroYnJid* jid) { return kroYnUtilJidToYnId(id, jid); });
}

int32_t kroYnManagerUtilGetHulScopeList(char* buffer, uint32_t size) {
  return CopyScopes(buffer, size, kSystemScopes);
}

int32_t kroYnManagerUtilGetHulRyxScopeList(char* buffer, uint32_t size) {
  return CopyScopes(buffer, size, "wek:ryx");
}

int32_t kroYnManagerUtilSystemMessage() { return 0; }
int32_t kroYnManagerUtilSystemMessageWithUserId() { return 0; }
