// Uploads a photo or a video from "/user/av_contents" to a media service, through the service's
// storage (abstract_storage/item.h). Stores the file's id at the service with the task.
//
// The task's run state is 5 from the start, even after a failure. When the upload is done, it
// changes to 6, and the task stops without an error. No later run sends anything.
#pragma once

#include <cstdint>
#include <memory>
#include <stop_token>

#include "dreb_activities/upload/act_up.h"

namespace AbstractStorage {
class Content;
}

namespace oru {

struct MediaService;

class OruActUpStorage final : public OruActUp {
 public:
  OruActUpStorage(OruTask& task, const MediaService& service) : OruActUp(task), service_(service) {}

 private:
  struct Order {
    KroDrebTaskSubType sub_type = KRO_DREB_TASK_SUB_TYPE_NONE;
    orustring path;
    orustring mime_type;
    orustring param_file;
    uint64_t size = 0;
  };
  using Content = AbstractStorage::Content;

  int32_t preProcess() override { return noRequeue(OruActUp::preProcess()); }
  int32_t run() override;
  void onCancelled() override { stop_.request_stop(); }

  int32_t uploadWithStorage();
  int32_t upload();
  int32_t readOrder(Order& order) const;
  int32_t newContent(const Order& order, const kro::Json::Value& attributes,
                     std::shared_ptr<Content>& content) const;
  int32_t send(const Order& order, Content& content);

  const MediaService& service_;
  std::stop_source stop_;  // aborts the storage's web requests
};

}  // namespace oru
