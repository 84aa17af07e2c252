/*
 * Reads standard input on a thread of its own, echoes what arrives and turns recognised commands
 * into calls of the callback. The thread alternates between bymRlRead and bymParseCmd until it is
 * asked to stop. It looks at the stop request only between reads, so every wait has to be short.
 */
#include "shell/ryx_core/libbym/libbym_input.h"

#include <poll.h>
#include <unistd.h>

#include <cctype>
#include <chrono>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>

#include "platform/log.h"
#include "shell/ryx_core/libbym/libbym_debug.h"
#include "shell/ryx_core/libbym/libbym_thread.h"

namespace {

struct Client {
  KroBymCallback callback;
  void* user_data;
};

// Limits both the wait for input and the pause after a failed read, and so also how long
// bymInputTerm waits for an idle thread.
constexpr std::chrono::milliseconds kTimeout{500};
constexpr size_t kCommandSize = 32;

std::jthread input_thread;

// Reads what is there, which may be a part of a line or several lines. Returns an empty text if
// nothing has come for half a second.
std::string_view bymRlRead(std::span<char> buffer) {
  pollfd input = {STDIN_FILENO, POLLIN, 0};
  const int ready = poll(&input, 1, kTimeout.count());
  if (ready == 0) return {};
  const ssize_t length = ready > 0 ? read(STDIN_FILENO, buffer.data(), buffer.size()) : 0;
  if (length > 0) return {buffer.data(), static_cast<size_t>(length)};
  // At its end, the input stays readable for ever, so `poll` would return at once each time.
  std::this_thread::sleep_for(kTimeout);
  return {};
}

// A line break appears both as its code and as a real break: "stop\n" is shown as "stop<0A>" and
// ends the line.
void Echo(std::string_view command) {
  std::string text;
  for (const char c : command) {
    const auto byte = static_cast<unsigned char>(c);
    if (isprint(byte)) {
      text += c;
    } else {
      char hex[sizeof("<FF>")];
      snprintf(hex, sizeof(hex), "<%02X>", byte);
      text += hex;
    }
    if (c == '\n') text += '\n';
  }
  platform::Log("%s", text.c_str());
}

void _cmdUpdate(const Client& client) {
  static constexpr struct {
    KroBymCmdType type;
    const char* name;
  } kQuestions[] = {
      {GET_RYX_CORE_STATE, "GET_RYX_CORE_STATE"},
      {HDD_STATE, "HDD_STATE"},
      {DREB_DL_TASK_LIST, "DREB_DL_TASK_LIST"},
      {DREB_UL_TASK_LIST, "DREB_UL_TASK_LIST"},
  };
  // A failed question is logged and the next one is still asked.
  for (const auto& question : kQuestions) {
    const int32_t result = client.callback(question.type, 0, client.user_data);
    if (result < 0) BYM_ERROR("ryxCoreCallback(%08x) type[%s]\n", result, question.name);
  }
}

int32_t bymParseCmd(std::string_view text, const Client& client) {
  if (text.starts_with("start") || text.starts_with("update")) {
    _cmdUpdate(client);
    return 0;
  }
  return text.starts_with("stop") ? 0 : KRO_BYM_ERROR_FAILED;
}

void _inputThread(std::stop_token stop, const Client& client) {
  char buffer[2047];
  while (!stop.stop_requested()) {
    std::string_view rest = bymRlRead(buffer);
    while (!rest.empty()) {
      // A read of 70 bytes gives pieces of 32, 32 and 6 bytes. The pieces are views into `buffer`,
      // so they must be used up before the next read overwrites it.
      const std::string_view command = rest.substr(0, kCommandSize);
      rest.remove_prefix(command.size());
      Echo(command);
      const int32_t result = bymParseCmd(command, client);
      if (result < 0) BYM_ERROR("bymInput(%08x)\n", result);
    }
  }
}

}  // namespace

int32_t bymInputInit(KroBymCallback callback, void* user_data) {
  // The thread gets its own copy, since this variable is gone once the function returns.
  const Client client = {callback, user_data};
  return bymCreateThread(input_thread,
                         [client](std::stop_token stop) { _inputThread(stop, client); });
}

// Must not be called from the callback: the assignment joins the input thread, which would then
// wait for itself.
void bymInputTerm() { input_thread = std::jthread(); }
