#include "net/porting/registry.h"

#include <algorithm>

#include "platform/log.h"
#include "system/regmgr/regmgr.h"

namespace {

int32_t GetText(uint32_t id, char* buffer, size_t size) {
  const int32_t result = kroRegMgrGetStr(id, buffer, static_cast<uint32_t>(size));
  if (result == 0) buffer[size - 1] = '\0';
  return result;
}

}  // namespace

int32_t kroNetRegMgrGetSystemLanguage(int32_t* language) {
  return kroRegMgrGetInt(setting::kSystemLanguage, language);
}

int32_t kroNetRegMgrGetYnEnv(char environment[17]) {
  return GetText(setting::kOnlineEnvironment, environment, 17);
}

int32_t kroNetRegMgrGetYnTestPatch(int32_t* flag) {
  return kroRegMgrGetInt(setting::kOnlineTestPatch, flag);
}

int32_t kroNetRegMgrGetYnTppsProxyFlag(int32_t* flag) {
  return kroRegMgrGetInt(setting::kOnlineProxyEnabled, flag);
}

int32_t kroNetRegMgrGetYnTppsProxySvr(char server[256]) {
  return GetText(setting::kOnlineProxyServer, server, 256);
}

int32_t kroNetRegMgrGetYnTppsProxyPort(int32_t* port) {
  return kroRegMgrGetInt(setting::kOnlineProxyPort, port);
}

int32_t kroNetRegMgrGetYnTppsProxyUser(char user[65]) {
  return GetText(setting::kOnlineProxyUser, user, 65);
}

int32_t kroNetRegMgrGetYnTppsProxyPwd(char password[65]) {
  return GetText(setting::kOnlineProxyPassword, password, 65);
}

int32_t kroNetRegMgrGetFakeFinalized(int32_t* flag) {
  return kroRegMgrGetInt(setting::kFakeFinalized, flag);
}

namespace net {

int32_t SettingsReader::Integer(uint32_t id) {
  int32_t value = 0;
  if (result_ == 0) result_ = kroRegMgrGetInt(id, &value);
  return value;
}

void SettingsReader::Text(uint32_t id, std::span<char> field) {
  if (result_ == 0) result_ = GetText(id, field.data(), field.size());
}

int32_t ReadBothSwitches(uint32_t first_id, uint32_t second_id, int32_t* both) {
  SettingsReader read;
  const int32_t first = read.Integer(first_id);
  const int32_t second = read.Integer(second_id);
  if (read.result() == 0) *both = first != 0 && second != 0;
  return read.result();
}

int32_t RefuseSetting(const char* who, const char* whose, uint32_t id, int32_t error) {
  const auto setting = std::ranges::find(kSettings, id, &Setting::id);
  platform::Log("%s refuses %s %s: 0x%x\n", who, whose, setting->name, error);
  return error;
}

}  // namespace net
