// Downloads of a list of items into files that are there already.
//
// A count is stored after each MiB, at a failure and at an item's end, when its bytes are on the
// disk; the next run goes on from there, or from the item's first byte if the service has published
// it anew. All failures of a transfer count against the retry budget, among them those for a source
// that is shorter or longer than its item (dreb/base/source_identity.h).
#pragma once

#include <cstdint>
#include <memory>

#include "dreb/base/file/file_ex.h"
#include "dreb/base/reader.h"
#include "dreb/engine/act.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/system_logger.h"

namespace oru {

// From the network, straight into the items' destinations.
class OruActDlBasic : public OruAct {
 public:
  using OruAct::OruAct;

 protected:
  int32_t preProcess() override { return createReader(reader_); }
  int32_t mainProcess() override;
  void postProcess() override { reader_.reset(); }

  virtual int32_t createReader(std::shared_ptr<OruReader>& reader);
  virtual orustring getDstUri(StoredValues& values, uint32_t item);

  // Enters the run state of a transfer, unless the task is in it; kBadData for a task beyond it.
  int32_t transferFiles();

 private:
  int32_t TransferItems();
  int32_t LoadProgress();
  int32_t TransferItem();
  int32_t OpenSource(const orustring& source);
  int32_t CopyBlocks(OruFileEx& file, bool network);
  int32_t CopyUntilSave(OruFileEx& file, OruBuffer& block, OruSystemLogger::Bandwidth& bandwidth);
  int32_t SaveProgress(OruFileEx& file);
  void SetProgress(OruParamTransaction& values) const;
  int32_t EnterNextItem();

  std::shared_ptr<OruReader> reader_;
  OruTaskProgressEx progress_;
};

// A system update, from the network or a local file. Its items have temporary names until all are
// complete; then the task stops, for the updater to take them over.
class OruActDlVog : public OruActDlBasic {
 public:
  using OruActDlBasic::OruActDlBasic;

  int32_t getRetryCount() override { return task_.getExtParam() == 0 ? 2 : 0; }

 protected:
  int32_t mainProcess() override;
  int32_t createReader(std::shared_ptr<OruReader>& reader) override;
  orustring getDstUri(StoredValues& values, uint32_t item) override;

 private:
  int32_t renameFiles();
  int32_t RenameItem(uint32_t item);
};

}  // namespace oru
