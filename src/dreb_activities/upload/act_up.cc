#include "dreb_activities/upload/act_up.h"

#include <algorithm>

#include "common_lib/json/no_memory.h"
#include "common_lib/json/parser.h"
#include "dreb/base/http/net_check.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb_activities/upload/upload_error.h"
#include "platform/file.h"
#include "platform/log.h"

namespace oru {
namespace {

using kro::Json::Value;

constexpr uint32_t kPieceSize = 65536;
constexpr int32_t kNetworkWaitSeconds = 60;

// Returns the number of bytes after which the progress is stored again: a hundredth of the upload,
// but at least 1 MiB and at most 8 MiB. Storing it more often would be slow, because it is forced
// to the disk each time.
uint64_t CheckpointStep(uint64_t total) {
  return std::clamp<uint64_t>(total / 100, 1 << 20, 8 << 20);
}

bool Fill(OruFileEx& file, void* data, uint64_t size) {
  uint64_t count = 0;
  return file.Read(data, size, &count) >= 0 && count == size;
}

int32_t ReadParamFile(const orustring& path, OruBuffer& text) {
  OruFileEx file;
  uint64_t size = 0;
  if (file.Open(path.c_str(), platform::kReadOnlyFile) < 0 || file.GetLength(size) < 0 ||
      size == 0) {
    return kParamFileUnreadable;
  }
  if (const int32_t error = text.resize(size); error < 0) return error;
  return Fill(file, text.data(), size) ? 0 : kParamFileUnreadable;
}

bool IsNull(const Value& value) { return value.getType() == kro::Json::ValueType::kNull; }

}  // namespace

int32_t OruActUp::preProcess() { return piece_.resize(kPieceSize); }

int32_t OruActUp::mainProcess() {
  return noRequeue(kro::Json::OrNoMemory(kNoMemory, [&] { return run(); }));
}

int32_t OruActUp::waitForNetwork() {
  return util::OruNetCheck::waitIpObtained(&cancel_, kNetworkWaitSeconds);
}

int32_t OruActUp::getMetadata(const orustring& file_name, ParamFileErrors errors, Value& first) {
  orustring path;
  if (OruTaskPathUtil::GetFullPath(task_.id(), file_name, path) < 0) return kParamFileUnreadable;
  OruBuffer text;
  if (const int32_t error = ReadParamFile(path, text); error < 0) return error;

  Value document;
  const int32_t parsed = kro::Json::Parser::parse(
      document, reinterpret_cast<const char*>(text.data()), static_cast<uint32_t>(text.size()));
  if (parsed < 0) return errors.not_json != 0 ? errors.not_json : parsed;
  const kro::Json::Array& elements = document["meta"].getArray();
  if (IsNull(document["meta"]) || std::ranges::any_of(elements, IsNull)) return errors.no_meta;
  first = elements.empty() ? Value() : elements.front();
  return 0;
}

void OruActUp::startTransfer(uint64_t total) {
  total_ = total;
  transferStarted(sample(0));
  bandwidth_.StartLog();
}

int32_t OruActUp::sendFile(OruFileEx& file, uint64_t size, const Sender& send) {
  const uint64_t step = CheckpointStep(total_);
  for (uint64_t sent = 0; sent < size;) {
    if (cancel_.IsCanceled()) return kCanceled;
    const auto count = static_cast<uint32_t>(std::min<uint64_t>(size - sent, kPieceSize));
    if (!Fill(file, piece_.data(), count)) return kSourceEndedEarly;
    // After a refusal there is nothing left to do here: the caller reads the service's answer.
    if (const int32_t result = send(piece_.data(), count); result != 0) return std::min(result, 0);
    sent += count;
    transferProgressed(sample(sent));
    if (sent / step > (sent - count) / step) setValue(key::kItemTransferred, sent);
    bandwidth_.TransferLog(count);
  }
  return 0;
}

int32_t OruActUp::finishTransfer(KroDrebTaskSubType sub_type, KroDrebUploadService service) {
  bandwidth_.EndLog();
  const int32_t kbps = bandwidth_.GetKbps();
  OruSystemLogger::ReportBandwidthUploadData(kbps, sub_type, service);
  platform::Log("averageRate : %d Kbps\n", kbps);
  const int32_t result = setValue(key::kItemTransferred, total_);
  return result < 0 ? result : setValue(key::kTotalTransferred, total_);
}

}  // namespace oru
