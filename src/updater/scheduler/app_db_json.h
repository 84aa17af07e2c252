// Reads the list of titles that were played, which the main system writes. It is a JSON array of
//
//   {"TITLE_ID": "KXTA00001", "CONTENT_ID": ..., "TITLE": ..., "APP_VER": "01.01",
//    "LAST_ACCESS_TIME": "2014-06-01 21:05:09.123"}
//
// The time is UTC. A member that is missing or isn't a string is read as an empty text. Only one
// thread at a time may use the object.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kro::Updater::Scheduler {

// A title from the list. Texts that don't fit are cut.
struct AppInfo {
  char title_id[13];
  char content_id[48];
  char title[128];
  char app_version[6];
  char last_access_time[32];
};

class AppDbJson {
 public:
  // Reads the file. Once that has succeeded, further calls do nothing, so later changes to the file
  // are not seen.
  int32_t Open();

  // Lists the ids of the titles that were played in the last three months, in the file's order. A
  // title whose time can't be read is left out.
  int32_t GetRecentTitle(std::vector<std::string>* title_ids) const;
  // Returns the first title with this id, or null.
  const AppInfo* GetAppInfo(std::string_view title_id) const;

  // Writes the titles of the last three months to a file in the same format. Missing folders are
  // created. Nothing in this process calls it, because only the main system writes such a file.
  int32_t Save(const std::string& path) const;

 private:
  std::vector<AppInfo> records_;
  bool opened_ = false;
};

}  // namespace kro::Updater::Scheduler
