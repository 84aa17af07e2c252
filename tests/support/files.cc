#include "support/files.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

std::string ReadFile(const std::filesystem::path& path) {
  std::ostringstream contents;
  contents << std::ifstream(path, std::ios::binary).rdbuf();
  return std::move(contents).str();
}

std::string LabFile(const std::string& path) { return LAB "/" + path; }

void WriteFile(const std::filesystem::path& path, std::string_view contents) {
  std::filesystem::create_directories(path.parent_path());
  std::filesystem::remove(path);  // truncating the old file and writing it again waits for the disk
  EXPECT_TRUE(std::ofstream(path, std::ios::binary) << contents << std::flush) << path;
}
