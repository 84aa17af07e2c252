// Reads settings. The network and the updater use the functions in the namespace `net`. Those that
// begin with "kroNet" are for the network's clients, and nothing in this process calls them.
// Results: system/regmgr/regmgr.h.
//
// Every text that is read ends with a zero byte. If a setting fills its buffer, its last character
// is lost.
#pragma once

#include <cstdint>
#include <span>

// Reads the setting SystemLanguage.
int32_t kroNetRegMgrGetSystemLanguage(int32_t* language);
// Reads OnlineEnvironment: which of the online platform's environments the console belongs to.
int32_t kroNetRegMgrGetYnEnv(char environment[17]);
// Reads OnlineTestPatch.
int32_t kroNetRegMgrGetYnTestPatch(int32_t* flag);
// Reads OnlineProxyEnabled.
int32_t kroNetRegMgrGetYnTppsProxyFlag(int32_t* flag);
// Reads OnlineProxyServer.
int32_t kroNetRegMgrGetYnTppsProxySvr(char server[256]);
// Reads OnlineProxyPort.
int32_t kroNetRegMgrGetYnTppsProxyPort(int32_t* port);
// Reads OnlineProxyUser.
int32_t kroNetRegMgrGetYnTppsProxyUser(char user[65]);
// Reads OnlineProxyPassword.
int32_t kroNetRegMgrGetYnTppsProxyPwd(char password[65]);
// Reads FakeFinalized.
int32_t kroNetRegMgrGetFakeFinalized(int32_t* flag);

namespace net {

// Reads several settings, and stops at the first failure.
class SettingsReader {
 public:
  // Returns the value of a setting, or 0 after a failure.
  int32_t Integer(uint32_t id);
  // Reads a setting into `field`. After a failure `field` stays as it is.
  void Text(uint32_t id, std::span<char> field);

  // Returns the first failure, or 0 if every setting could be read.
  int32_t result() const { return result_; }

 private:
  int32_t result_ = 0;
};

// Sets `both` to 1 if neither of the two settings is 0, and otherwise to 0. After a failure, `both`
// is unchanged.
int32_t ReadBothSwitches(uint32_t first_id, uint32_t second_id, int32_t* both);

// Logs that a setting has a wrong value, and returns `error`. The line is, for example, "Network
// control refuses the setting NAME: 0x...", where "Network control" is `who` and "the setting" is
// `whose`. If the value is from the console's settings, the network stays off until somebody has
// corrected it, so the log must show which one is wrong.
int32_t RefuseSetting(const char* who, const char* whose, uint32_t id, int32_t error);

}  // namespace net
