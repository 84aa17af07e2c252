// The titles that have been played, as the main system writes them down: a JSON array of
//
//   {"TITLE_ID": "KXTA00001", "CONTENT_ID": ..., "TITLE": ..., "APP_VER": "01.01",
//    "LAST_ACCESS_TIME": "2014-06-01 21:05:09.123"}
//
// The time is UTC. A member that is missing or no string reads as empty. For one thread at a time.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kro::Updater::Scheduler {

// Texts that don't fit are cut.
struct AppInfo {
  char title_id[13];
  char content_id[48];
  char title[128];
  char app_version[6];
  char last_access_time[32];
};

class AppDbJson {
 public:
  // Reads the file, unless an earlier call has succeeded. Later changes to it are not seen.
  int32_t Open();

  // Those played in the last three months, in the file's order. One without a proper time is not.
  int32_t GetRecentTitle(std::vector<std::string>* title_ids) const;
  // The first record with this id, or null.
  const AppInfo* GetAppInfo(std::string_view title_id) const;

  // Writes a file of the recent titles, and the folders on its way.
  int32_t Save(const std::string& path) const;

 private:
  std::vector<AppInfo> records_;
  bool opened_ = false;
};

}  // namespace kro::Updater::Scheduler
