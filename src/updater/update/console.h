// What the updater needs to know about the console: its version, its region, and whether it is a
// retail console.
#pragma once

#include <cstdint>
#include <string>

#include "system/regmgr/regmgr.h"

namespace kro::Updater {

// The name under which the updater holds the disk (DiskHold).
constexpr char kModuleName[] = "Updater";

// Reads the version of the installed system software, without the bits that a package's version
// doesn't have, so that the two can be compared.
int32_t GetCurrentSdkVersion(uint32_t* version);

// Returns the number of the system's language as two digits.
std::string LanguageCode();

// Returns whether this is a development console, or false for an unknown product code.
bool IsDevelopmentConsole();
// Finds out whether this is a retail console ("Cex"). `*retail` is false for an unknown product
// code.
int32_t IsCex(bool* retail);

// Returns the `id` of the region whose part of the update list this console reads.
std::string ListRegionId();

// Stores "http://HOST/update/kx9/SECTION/REGION/FILE" in `url`, with the update server of the
// console's region. Returns kNoListAddress if device.conf names no such server.
int32_t GetUpdateServerUrl(const std::string& section, const std::string& file, std::string* url);

}  // namespace kro::Updater
