// Decides which title may drive the disc copy, and passes that title's commands to a controller.
//
// This processor can't copy. InsertedDisc refuses every disc, and the controller refuses every
// command, even the one to stop. If a title became the owner, it would therefore stay the owner
// forever.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

#include "base/mutex.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/heap.h"

namespace oru {

struct OruBdCopyIoRequest {};
using OruBdCopyIoRequests = oruvector<OruBdCopyIoRequest>;

struct OruBdCopyConfiguration {
  orustring app_package_path;
  uint64_t value_420 = 0;  // at 0x420 in the package's header
  uint64_t package_size = 0;
  orustring bitmap_path;
  uint64_t bitmap_offset = 0;
  uint64_t bitmap_file_length = 0;
  orustring disc_package_path;
};

// All calls may be made from any thread.
class OruBdScheduler {
 public:
  // Proves that the caller acts for the owner. It comes from AcquireOwnership.
  using Token = const void*;

  class IBdCopyController {
   public:
    virtual ~IBdCopyController() = default;
    virtual int32_t StartRipping() = 0;
    virtual int32_t StartGameCopy() = 0;
    virtual int32_t Stop() = 0;
    virtual int32_t Request(const OruBdCopyIoRequests& requests) = 0;
    virtual int32_t GetRequestLeft(uint8_t selector, int32_t& count) = 0;
    virtual int32_t CancelRequest() = 0;
    virtual int32_t PrioritizedRequest(const OruBdCopyIoRequests& requests) = 0;
    virtual int32_t GetPrioritizedRequestLeft(int32_t& count) = 0;
    virtual int32_t CancelPrioritizedRequest() = 0;
    virtual int32_t GetState(uint32_t& state) const = 0;
  };

  // A controller that answers each command with the same code.
  template <int32_t kAnswer>
  class FixedController : public IBdCopyController {
   public:
    int32_t StartRipping() override { return kAnswer; }
    int32_t StartGameCopy() override { return kAnswer; }
    int32_t Stop() override { return kAnswer; }
    int32_t Request(const OruBdCopyIoRequests&) override { return kAnswer; }
    int32_t GetRequestLeft(uint8_t, int32_t&) override { return kAnswer; }
    int32_t CancelRequest() override { return kAnswer; }
    int32_t PrioritizedRequest(const OruBdCopyIoRequests&) override { return kAnswer; }
    int32_t GetPrioritizedRequestLeft(int32_t&) override { return kAnswer; }
    int32_t CancelPrioritizedRequest() override { return kAnswer; }
    int32_t GetState(uint32_t&) const override { return kAnswer; }
  };
  using BdCopyController = FixedController<kNotSupported>;
  using NullController = FixedController<kRefused>;

  // Logs the copy mode from the settings, which has no other effect.
  OruBdScheduler();

  int32_t InsertedDisc(const OruBdCopyConfiguration&) { return kNotSupported; }
  int32_t EjectedDisc() { return kNotSupported; }

  // Makes a title the owner. Returns kRefused if there already is an owner.
  int32_t AcquireOwnership(std::string_view title_id, Token& token);
  // Stops the controller and ends the ownership. Returns kRefused unless `token` is the owner's. If
  // the controller can't be stopped, the owner remains.
  int32_t ReleaseOwnership(Token token);
  // Reads the owner's title. Returns kRefused unless `token` is the owner's.
  int32_t GetTitleId(Token token, orustring& title_id) const;

  // Passes a command to the controller: `Forward(token, &IBdCopyController::Request, requests)`.
  // Only one command runs at a time. Returns kRefused unless `token` is the owner's.
  int32_t Forward(Token token, auto command, auto&&... arguments) {
    base::Lock hold(mutex_);
    return IsOwner(token) ? (controller_.*command)(arguments...) : kRefused;
  }

 private:
  bool IsOwner(Token token) const REQUIRES(mutex_) {
    return token != nullptr && token == owner_.get();
  }

  mutable base::Mutex mutex_;
  NullController controller_ GUARDED_BY(mutex_);
  std::shared_ptr<orustring> owner_ GUARDED_BY(mutex_);  // its address is the token
};

}  // namespace oru
