// An update list, a version file and a file of played titles, and functions that make variants of
// them.
#pragma once

#include <gtest/gtest.h>
#include <time.h>

#include <chrono>
#include <string>

#include "support/device.h"

inline constexpr char kList[] =
    R"(<update_data_list><region id="us"><force_update><system level0_system_version="01.000.000" )"
    R"(level1_system_version="01.000.000"/></force_update><system_vog version="01.700.000" )"
    R"(label="1.70"><update_data update_type="full"><image size="1000">http://127.0.0.1:1/p.vog)"
    R"(</image></update_data></system_vog></region></update_data_list>)";

inline constexpr char kContentId[] = "XX0000-KXTA00001_00-0000000000000001";

// Returns the text with the first `from` replaced by `to`.
inline std::string With(std::string text, const std::string& from, const std::string& to) {
  const size_t at = text.find(from);
  EXPECT_NE(at, std::string::npos) << from;
  return at == std::string::npos ? text : text.replace(at, from.size(), to);
}

inline std::string Download(const std::string& name, int size) {
  return " size=\"" + std::to_string(size) + "\" digest=\"" + std::string(62, '0') +
         "aB\" manifest_url=\"https://h/" + name + ".json\" content_id=\"" + kContentId + "\"";
}

inline std::string Package(const std::string& version = "01.03",
                           const std::string& inside = "<paramsfo><title>Demo</title></paramsfo>") {
  return "<package version=\"" + version + "\"" + Download(version, 300) +
         " system_ver=\"23134209\" type=\"incremental\">" + inside + "</package>";
}

inline std::string PatchFile(const std::string& packages = Package()) {
  return R"(<titlepatch titleid="KXTA00001"><tag name="t1" mandatory="false">)" + packages +
         "</tag></titlepatch>";
}

inline std::string DaysAgo(int days) {
  const time_t then = time(nullptr) - days * 86400;
  tm date;
  char text[32];
  strftime(text, sizeof text, "%F %T.123", gmtime_r(&then, &date));
  return text;
}

inline std::string Played(const std::string& title_id, const std::string& when = DaysAgo(1)) {
  return R"({"TITLE_ID":")" + title_id + R"(","CONTENT_ID":")" + kContentId +
         R"(","TITLE":"Demo","APP_VER":"01.01","LAST_ACCESS_TIME":")" + when + "\"}";
}

inline void WritePlayedTitles(const TestDevice& device, const std::string& records) {
  WriteFile(device.user_partition() / "system/updater/ryx/appdb.json", "[" + records + "]");
}
