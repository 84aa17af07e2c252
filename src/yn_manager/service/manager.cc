#include "yn_manager/service/manager.h"

#include "platform/log.h"
#include "yn_manager/requests/core.h"

namespace KroYnManager {
namespace {

constexpr uint32_t kHeapSize = 0x2c000;
constexpr int32_t kSslPoolSize = 0x60000;

}  // namespace

int32_t Manager::Start() {
  constexpr char kFunction[] = "kroYnManagerHulInit";
  int32_t result = _kroYnManagerCreateMemoryFromKernel(0, kHeapSize, "KroYnManagerHul");
  if (result < 0) {
    platform::Log("[%s\t] %s() memory initialization failed. ret = 0x%08x\n", kHulTag, kFunction,
                  result);
    return result;
  }
  has_memory_ = true;
  if ((result = network_.Open(kSslPoolSize, kHulTag, "_kroYnManagerHulNetworkInit")) < 0) {
    platform::Log("[%s\t] %s() network initialization failed. ret = 0x%08x\n", kHulTag, kFunction,
                  result);
    return result;
  }
  if ((result = kroYnManagerCoreInit()) < 0) return result;
  has_core_ = true;
  if ((result = login.Start()) < 0) return result;
  return workers_.Start(network_);
}

// Each step frees what it has in the heap, and ends everything that uses what the next step ends.
void Manager::Terminate() {
  callbacks.Term();
  requests.Term();
  workers_.Stop();
  login.Term();
  {
    base::Lock hold(restrictions_mutex_);
    restrictions_.reset();
  }
  if (has_core_) kroYnManagerCoreTerm();
  network_.Close();
  if (has_memory_) _kroYnManagerDestroyMemory(0);
}

int32_t Manager::SetContentRestriction(std::span<const KroYnAgeRestriction> list) {
  base::Lock hold(restrictions_mutex_);
  if (!restrictions_) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  restrictions_.emplace(Memory());
  restrictions_->assign(list.begin(), list.end());
  return 0;
}

std::shared_ptr<LoginSvc> LoginSvc::GetInstance() {
  const std::shared_ptr<Manager> manager = TheManager::Get();
  return {manager, manager == nullptr ? nullptr : &manager->login};
}

}  // namespace KroYnManager
