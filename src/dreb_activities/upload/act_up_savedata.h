// Sends a save file, and its icon if it has one, behind the "request_xml" and the "signature" of
// the parameter file. Who runs the executors starts the client (yn/savedata/savedata_upload.h).
//
// Run states: 5 from the start, also after a failure; 4 when the service has taken the data. The
// task is then finished.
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
    uint64_t size = 0;  // also when there is no such file
  };
  struct Order {
    int32_t user_id = 0;
    Source data;
    Source icon;
    orustring param_file;
    kro::Json::Value attributes;
  };

  int32_t Run() override;

  int32_t ReadOrder(Order& order) const;
  int32_t Prepare(Order& order);
  int32_t Upload(const Order& order);
  int32_t Exchange(int32_t request, const Order& order);
};

}  // namespace oru
