// Reads and writes whole files of the host.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// Returns the contents of a file, or an empty string if there is no such file.
std::string ReadFile(const std::filesystem::path& path);

// Returns the path of a file in lab/: LabFile("sample_device/settings").
std::string LabFile(const std::string& path);

// Writes a file, and makes the folders that it needs.
void WriteFile(const std::filesystem::path& path, std::string_view contents);
