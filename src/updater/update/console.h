// What the updater has to know of the console that it runs on.
#pragma once

#include <cstdint>
#include <string>

#include "system/regmgr/regmgr.h"

namespace kro::Updater {

// The name in which the updater holds the disk.
constexpr char kModuleName[] = "Updater";

// The system software that runs. A version "a.b.c" is a << 24 | b << 12 | c, each decimal digit
// taken as a hexadecimal one.
constexpr uint32_t kRunningVersion = 0x01610001;

// The version in the settings, without the parts that a package's own doesn't have.
int32_t GetCurrentSdkVersion(uint32_t* version);

// The system's language as two digits.
std::string LanguageCode();

bool IsDevelopmentConsole();
// Whether it is a retail console. One with an unknown product code is neither.
int32_t IsCex(bool* retail);

// The `id` of the console's part in the update list.
std::string ListRegionId();

// "http://HOST/update/kx9/SECTION/REGION/FILE" on the region's update server; kNoListAddress if the
// deployment names none.
int32_t GetUpdateServerUrl(const std::string& section, const std::string& file, std::string* url);

}  // namespace kro::Updater
