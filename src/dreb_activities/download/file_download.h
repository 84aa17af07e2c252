// Downloads of a list of items into files that already exist.
//
// The activity stores its progress after each MiB, at an item's end and after a failure, and forces
// the bytes to the disk before that. The next run continues from there. The items belong together:
// if the service replaces one of them with another version, the run starts again with the first
// item.
//
// A failure of the transfer uses up a retry. That includes a source that is shorter or longer than
// its item (dreb/base/source_identity.h).
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "dreb/base/file/file_ex.h"
#include "dreb/base/reader.h"
#include "dreb/engine/act.h"
#include "dreb/package/multipackage_reader.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/system_logger.h"

namespace oru {

// Downloads from the network, directly into the items' destinations.
class OruActDlBasic : public OruAct {
 public:
  using OruAct::OruAct;

 protected:
  int32_t preProcess() override { return createReader(reader_); }
  int32_t mainProcess() override;
  void postProcess() override;

  virtual int32_t createReader(std::shared_ptr<OruReader>& reader);
  virtual orustring getDstUri(StoredValues& values, uint32_t item);

  // Transfers all items that aren't complete. Returns kBadData if, according to the task's run
  // state, the transfer is already over.
  int32_t transferFiles();

 private:
  int32_t transferItems();
  int32_t transferRest();
  int32_t forgetProgress();
  int32_t loadProgress();
  int32_t transferItem();
  int32_t copyBlocks(OruFileEx& file, bool network);
  int32_t copyUntilSave(OruFileEx& file, OruBuffer& block, OruSystemLogger::Bandwidth& bandwidth);
  int32_t saveProgress(OruFileEx& file);
  int32_t enterNextItem();

  std::shared_ptr<OruReader> reader_;
  // Reads all items as one source, so that their versions belong together.
  std::optional<OruMultipackageReader> sources_;
  OruTaskProgressEx progress_;
};

// Downloads a system update, from the network or from a local file. ("Vog" is a package of system
// software.) The items have temporary names until all of them are complete. After that, the task
// stops, and the updater continues with the files.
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
  int32_t renameItem(uint32_t item);
};

}  // namespace oru
