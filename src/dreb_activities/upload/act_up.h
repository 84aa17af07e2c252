// What all uploads share: the parameter file, and files that go out in pieces. No upload resumes;
// the count that it stores on the way is only there to be shown.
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

  // What an activity makes of a parameter file that it can read but not use.
  struct ParamFileErrors {
    int32_t not_json;  // 0: the parser's own
    int32_t no_meta;   // also for a null element
  };
  using Sender = std::function<int32_t(const void* data, uint32_t size)>;

  int32_t preProcess() override;
  // No failure sends the task back to its queue.
  int32_t mainProcess() final;
  // May throw for lack of memory, also as the JSON library does.
  virtual int32_t Run() = 0;

  int32_t WaitForNetwork();
  // `first` is null when the list is empty.
  int32_t getMetadata(const orustring& file_name, ParamFileErrors errors, kro::Json::Value& first);

  // `total` counts all the files of the upload.
  void StartTransfer(uint64_t total);
  // The next `size` bytes of `file`. The progress starts at 0 for each file.
  int32_t SendFile(OruFileEx& file, uint64_t size, const Sender& send);
  // Once the service has taken it all: reports the rate and stores the total.
  int32_t FinishTransfer(KroDrebTaskSubType sub_type, KroDrebUploadService service);
  OruTaskProgressEx Sample(uint64_t sent) const { return {total_, sent, total_, sent, 0, 1}; }

 private:
  OruBuffer piece_;
  OruSystemLogger::Bandwidth bandwidth_;
  uint64_t total_ = 0;
};

}  // namespace oru
