// Uploads a game's save data. The request consists of the "request_xml" and the "signature" from
// the parameter file, then the icon if there is one, then the save file.
//
// The program that runs the executors has to start the client for these requests
// (yn/savedata/savedata_upload.h).
//
// The task's run state is 5 from the start, even after a failure. When the service has accepted the
// data, it changes to 4, and the task is finished.
#pragma once

#include <cstdint>

#include "dreb_activities/upload/act_up.h"

namespace oru {

class OruActUpSavedata final : public OruActUp {
 public:
  using OruActUp::OruActUp;

 private:
  struct Source {
    orustring path;
    uint64_t size = 0;  // 0 if there is no such file
  };
  struct Order {
    int32_t user_id = 0;
    Source data;
    Source icon;
    orustring param_file;
    kro::Json::Value attributes;
  };

  int32_t run() override;

  int32_t readOrder(Order& order) const;
  int32_t prepare(Order& order);
  int32_t upload(const Order& order);
  int32_t exchange(int32_t request, const Order& order);
};

}  // namespace oru
