// The network's way to the settings. Results: system/regmgr/regmgr.h. Every text comes back
// terminated: one that fills its buffer loses its last character.
#pragma once

#include <cstdint>
#include <span>

// For the updater. A text's buffer has the size that stands beside it.
int32_t kroNetRegMgrGetSystemLanguage(int32_t* language);
int32_t kroNetRegMgrGetYnEnv(char environment[17]);
int32_t kroNetRegMgrGetYnTestPatch(int32_t* flag);
int32_t kroNetRegMgrGetYnTppsProxyFlag(int32_t* flag);
int32_t kroNetRegMgrGetYnTppsProxySvr(char server[256]);
int32_t kroNetRegMgrGetYnTppsProxyPort(int32_t* port);
int32_t kroNetRegMgrGetYnTppsProxyUser(char user[65]);
int32_t kroNetRegMgrGetYnTppsProxyPwd(char password[65]);
int32_t kroNetRegMgrGetFakeFinalized(int32_t* flag);

namespace net {

// Reads settings one after the other, and none after the first that fails.
class SettingsReader {
 public:
  // 0 after a failure.
  int32_t Integer(uint32_t id);
  void Text(uint32_t id, std::span<char> field);

  // The first failure, or 0.
  int32_t result() const { return result_; }

 private:
  int32_t result_ = 0;
};

// 1 if both settings are not 0, else 0. A failure leaves `both` as it was.
int32_t ReadBothSwitches(uint32_t first_id, uint32_t second_id, int32_t* both);

}  // namespace net
