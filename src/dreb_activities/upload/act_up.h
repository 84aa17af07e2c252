// What all uploads share: reading the parameter file, and sending files in pieces. Every run begins
// with the first byte. The progress that is stored during a run is only for display.
//
// The parameter file is in the task's folder. Only its first element is used:
//
//   {"meta": [{"NAME": "TEXT", ...}, ...]}
#pragma once

#include <cstdint>
#include <functional>

#include "common_lib/json/value.h"
#include "dreb/base/buffer.h"
#include "dreb/base/file/file_ex.h"
#include "dreb/engine/act.h"
#include "dreb/task_types/system_logger.h"

namespace oru {

class OruActUp : public OruAct {
 public:
  using OruAct::OruAct;

 protected:
  static constexpr KroDrebTaskRunState kNotBegun = 0;
  static constexpr KroDrebTaskRunState kUploading = 5;

  // The codes that getMetadata returns if it can read the parameter file, but not use it.
  struct ParamFileErrors {
    int32_t not_json;  // it isn't JSON; 0 means the parser's own code
    int32_t no_meta;   // it has no "meta", or an element of that is null
  };
  // Sends a piece of a file to the service. Returns a positive number if the service has already
  // refused the file, and wants no more of it.
  using Sender = std::function<int32_t(const void* data, uint32_t size)>;

  int32_t preProcess() override;
  // Calls `run`. A failure never sends the task back to its queue.
  int32_t mainProcess() final;
  // Makes the upload. If memory is short, it may throw whatever the containers and the JSON library
  // throw.
  virtual int32_t run() = 0;

  // Waits until the console has an IP address, but for a minute at most.
  int32_t waitForNetwork();
  // Reads the parameter file, and stores the first element of "meta" in `first`. That is null if
  // the list is empty.
  int32_t getMetadata(const orustring& file_name, ParamFileErrors errors, kro::Json::Value& first);

  // Starts the progress reports. `total` is the total size of the upload's files.
  void startTransfer(uint64_t total);
  // Sends the next `size` bytes of `file`. The reported progress starts at 0 for each file. Also
  // returns 0 if the service refuses the file before its end; its answer then says so.
  int32_t sendFile(OruFileEx& file, uint64_t size, const Sender& send);
  // Reports the average rate, and stores that everything was sent. Call it when the service has
  // accepted all files.
  int32_t finishTransfer(KroDrebTaskSubType sub_type, KroDrebUploadService service);
  // Returns the progress sample for `sent` bytes of the upload.
  OruTaskProgressEx sample(uint64_t sent) const { return {total_, sent, total_, sent, 0, 1}; }

 private:
  OruBuffer piece_;
  OruSystemLogger::Bandwidth bandwidth_;
  uint64_t total_ = 0;
};

}  // namespace oru
