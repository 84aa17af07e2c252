// What all uploads share: reading the parameter file, and sending files in pieces. Every run begins
// with the first byte. The count that is stored on the way is only there to be shown.
//
// The parameter file lies in the task's folder. Only its first element is used:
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

  // The codes that getMetadata returns for a parameter file that it can read but not use.
  struct ParamFileErrors {
    int32_t not_json;  // it isn't JSON. 0 stands for the parser's own code
    int32_t no_meta;   // it has no "meta", or an element there is null
  };
  // Sends a piece of a file to the service.
  using Sender = std::function<int32_t(const void* data, uint32_t size)>;

  int32_t preProcess() override;
  // Calls `run`. A failure never sends the task back to its queue.
  int32_t mainProcess() final;
  // Makes the upload. May throw what the containers and the JSON library throw without memory.
  virtual int32_t run() = 0;

  // Waits up to a minute until the console has an address.
  int32_t waitForNetwork();
  // Reads the parameter file and gives the first element of "meta". That is null if the list is
  // empty.
  int32_t getMetadata(const orustring& file_name, ParamFileErrors errors, kro::Json::Value& first);

  // Begins to count. `total` is the size of all files of the upload.
  void startTransfer(uint64_t total);
  // Sends the next `size` bytes of `file`. The progress that is shown starts at 0 for each file.
  int32_t sendFile(OruFileEx& file, uint64_t size, const Sender& send);
  // Reports the rate and stores the total. Call it when the service has taken all files.
  int32_t finishTransfer(KroDrebTaskSubType sub_type, KroDrebUploadService service);
  // Returns the sample that says that `sent` bytes of the upload are sent.
  OruTaskProgressEx sample(uint64_t sent) const { return {total_, sent, total_, sent, 0, 1}; }

 private:
  OruBuffer piece_;
  OruSystemLogger::Bandwidth bandwidth_;
  uint64_t total_ = 0;
};

}  // namespace oru
