// The disc copy: the service that copies a game from its disc while the game is played.
//
// On this processor nothing is ever copied. Open prepares the copy's bitmap, and then the scheduler
// refuses the disc with kNotSupported (bd_scheduler.h). No title therefore ever owns the copy, and
// every command returns kRefused.
#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "dreb/bdcopy/bd_scheduler.h"
#include "dreb/fennox/bitmap.h"
#include "dreb/package/yn_resolver.h"

namespace oru {

// All calls may be made from any thread.
class OruBdCopy : public OruHeapObj {
 public:
  // Creates the only instance. The engine's start calls this.
  static int32_t Initialize();
  // Deletes the instance. The engine's end calls this.
  static void Terminate();
  // Returns the instance. It isn't null while the engine is started.
  static OruBdCopy* GetInstance();

  // Makes the path of a title's package on its disc.
  static int32_t GetDiscPackagePath(std::string_view title_id, orustring& path);
  // Makes the path of the bitmap of a title's disc copy.
  static int32_t GetBitmapPath(std::string_view title_id, orustring& path);
  // Returns everything that a new bitmap of the package needs, except its path.
  static OruFennoxBitmap::CreateParam DescribeBitmap(std::string_view title_id,
                                                     const OruPkgInformation& package);
  // Creates the copy's bitmap at `path`, with no block marked.
  static int32_t CreateBitmap(std::string_view title_id, const orustring& path,
                              const OruPkgInformation& package);
  // Creates the copy's bitmap at `path`, and marks the blocks that the installed package has.
  static int32_t RestoreBitmap(std::string_view title_id, const orustring& path,
                               const orustring& app_bitmap_path, const OruPkgInformation& package);

  ~OruBdCopy() { Close(); }

  // Prepares the copy of a title's disc, and makes the title the copy's owner.
  int32_t Open(std::string_view title_id);
  // Ends the copy of the title that owns it.
  int32_t Close();
  // Ends the copy if this title owns it. Returns 0 if another title does.
  int32_t Abort(std::string_view title_id);
  // Ends the copy, whichever title owns it.
  int32_t Abort();

  int32_t StartRipping() { return Forward(&Controller::StartRipping); }
  int32_t StartGameCopy() { return Forward(&Controller::StartGameCopy); }
  int32_t Stop() { return Forward(&Controller::Stop); }
  int32_t Request(const OruBdCopyIoRequests& list) { return Forward(&Controller::Request, list); }
  int32_t GetRequestLeft(uint8_t selector, int32_t& count) {
    return Forward(&Controller::GetRequestLeft, selector, count);
  }
  int32_t CancelRequest() { return Forward(&Controller::CancelRequest); }
  int32_t PrioritizedRequest(const OruBdCopyIoRequests& list) {
    return Forward(&Controller::PrioritizedRequest, list);
  }
  int32_t GetPrioritizedRequestLeft(int32_t& count) {
    return Forward(&Controller::GetPrioritizedRequestLeft, count);
  }
  int32_t CancelPrioritizedRequest() { return Forward(&Controller::CancelPrioritizedRequest); }
  int32_t GetState(uint32_t& state) const { return Forward(&Controller::GetState, state); }

 private:
  using Controller = OruBdScheduler::IBdCopyController;

  int32_t Forward(auto command, auto&&... arguments) const {
    return scheduler_.Forward(token_, command, arguments...);
  }

  mutable OruBdScheduler scheduler_;
  std::atomic<OruBdScheduler::Token> token_ = nullptr;
};

}  // namespace oru
