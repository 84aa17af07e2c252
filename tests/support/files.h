// Whole files of the host.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// Empty if there is none.
std::string ReadFile(const std::filesystem::path& path);

// A file of lab/, as LabFile("sample_device/settings").
std::string LabFile(const std::string& path);

// Makes the folders on the way.
void WriteFile(const std::filesystem::path& path, std::string_view contents);
