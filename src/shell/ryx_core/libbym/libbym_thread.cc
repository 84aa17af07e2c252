/*
 * Turns the exception that std::jthread throws when no thread can be created into an error code.
 * In that case `thread` keeps its previous value.
 */
#include "shell/ryx_core/libbym/libbym_thread.h"

#include <system_error>

#include "platform/errors.h"
#include "shell/ryx_core/libbym/libbym_api.h"
#include "shell/ryx_core/libbym/libbym_debug.h"

int32_t bymCreateThread(std::jthread& thread, std::function<void(std::stop_token)> body) {
  try {
    thread = std::jthread(std::move(body));
    return 0;
  } catch (const std::system_error& error) {
    BYM_ERROR("pthread_create() failed (0x%08x)\n", platform::ErrorFromLinux(error.code().value()));
    return KRO_BYM_ERROR_THREAD;
  }
}
