// An XML processor that is not ours, as the judge of what we write.
#pragma once

#include <gtest/gtest.h>
#include <stdio.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

// The canonical form of the document in a file, without white space between elements; empty when it
// is not well formed.
inline std::string CanonicalFile(const std::filesystem::path& path) {
  FILE* output = popen(("xmllint --noblanks --c14n '" + path.string() + "'").c_str(), "r");
  std::string canonical;
  char chunk[4096];
  for (size_t size; (size = fread(chunk, 1, sizeof(chunk), output)) > 0;) {
    canonical.append(chunk, size);
  }
  return pclose(output) == 0 ? canonical : std::string();
}

inline std::string Canonical(std::string_view text) {
  std::string path = (std::filesystem::temp_directory_path() / "document.XXXXXX").string();
  close(mkstemp(path.data()));
  std::ofstream(path, std::ios::binary) << text;
  const std::string canonical = CanonicalFile(path);
  std::filesystem::remove(path);
  return canonical;
}
