#include "dreb_activities/upload/act_up_savedata.h"

#include <algorithm>

#include "base/scope_exit.h"
#include "common_lib/qam/file/local_file.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb_activities/upload/upload_error.h"
#include "platform/file.h"
#include "platform/log.h"
#include "yn/savedata/savedata_upload.h"
#include "yn_manager/service/yn_manager_hul.h"

namespace oru {
namespace {

constexpr KroDrebTaskRunState kSaveDataUploaded = 4;

uint64_t SizeOf(const orustring& path) {
  if (!qam::LocalFile::IsFile(path.c_str())) return 0;
  return std::max<int64_t>(qam::LocalFile::GetFileSize(path.c_str()), 0);
}

void Abort(void* request) { kroNetHttpXmlAbortTransaction(*static_cast<int32_t*>(request)); }

}  // namespace

int32_t OruActUpSavedata::run() {
  const KroDrebTaskRunState run_state = task_.getRunStatus();
  if (run_state != kNotBegun && run_state != kUploading) {
    platform::Log("[DREB] ERROR [1023][59]\n");
    return kFailed;
  }
  setRunState(kUploading);
  Order order;
  int32_t result = readOrder(order);
  if (result >= 0) result = prepare(order);
  if (result >= 0) result = upload(order);
  if (result >= 0) setRunState(kSaveDataUploaded);
  return result;
}

// This is a separate function because this thread can't store anything while `values` exists.
int32_t OruActUpSavedata::readOrder(Order& order) const {
  const StoredValues values(task_.id());
  if (values.result() < 0) return kParamNotOpen;
  int32_t sub_type = 0;  // not used, but has to exist
  int32_t result = values.Read(key::kSubType, sub_type);
  if (result >= 0) result = values.Read(key::kUserId, order.user_id);
  if (result >= 0) result = values.Read(key::kItemSource, order.data.path);
  if (result >= 0) result = values.Read(key::kIconPath, order.icon.path);
  return result < 0 ? result : values.Read(key::kUploadParamFile, order.param_file);
}

int32_t OruActUpSavedata::prepare(Order& order) {
  if (cancel_.IsCanceled()) return kCanceled;
  KroYnId account;  // not used, but the user must still have one
  int32_t result = waitForNetwork();
  if (result >= 0) result = kroYnManagerHulGetYnId(order.user_id, &account);
  if (result >= 0) result = getMetadata(order.param_file, {0, kBadArgument}, order.attributes);
  if (result < 0) return result;
  if (order.attributes.getType() == kro::Json::ValueType::kNull) return kBadArgument;

  if (!qam::LocalFile::IsFile(order.data.path.c_str())) return kNoFileToUpload;
  order.data.size = SizeOf(order.data.path);
  order.icon.size = SizeOf(order.icon.path);
  return order.data.size == 0 ? kSourceEndedEarly : 0;
}

int32_t OruActUpSavedata::upload(const Order& order) {
  startTransfer(order.icon.size + order.data.size);
  int32_t request = kroNetHttpXmlCreateTransaction();
  if (request < 0) return request;
  // A cancel aborts the request. Otherwise it would take two minutes if the service doesn't answer.
  cancel_.AttachCancelCall(Abort, &request);
  const base::ScopeExit end_request([&] {
    cancel_.DetachCancelCall(Abort, &request);
    if (cancel_.IsCanceled()) Abort(&request);
    kroNetHttpXmlDeleteTransaction(request);
  });
  // If the cancel came before the call was attached, nothing was aborted.
  if (cancel_.IsCanceled()) return kCanceled;
  if (const int32_t error = exchange(request, order); error < 0) return error;
  // The service has the save data now, even if the counts can't be stored.
  finishTransfer(KRO_DREB_TASK_SUB_TYPE_SAVE_DATA, KRO_DREB_UPLOAD_SERVICE_NONE);
  return 0;
}

int32_t OruActUpSavedata::exchange(int32_t request, const Order& order) {
  const auto send = [&](const Source& source, auto send_piece) {
    OruFileEx file;
    if (file.Open(source.path.c_str(), platform::kReadOnlyFile) < 0) return kSourceEndedEarly;
    return sendFile(file, source.size, [&](const void* data, uint32_t size) {
      return send_piece(request, data, size);
    });
  };
  int32_t status = 0;
  int32_t result = kroNetHttpXmlPyxSetSaveDataBySignedRequest(
      request, order.attributes["request_xml"].getString().c_str(),
      order.attributes["signature"].getString().c_str(), order.icon.size, order.data.size);
  if (result >= 0 && order.icon.size != 0) result = send(order.icon, kroNetHttpXmlPyxSendIconData);
  if (result >= 0) result = send(order.data, kroNetHttpXmlPyxSendSaveData);
  if (result >= 0) result = kroNetHttpXmlGetStatusCode(request, &status);
  if (result < 0) return result;
  return status / 100 == 2 ? 0 : kBadHttpStatus;
}

}  // namespace oru
