// Lets an independent XML program, xmllint, read what our library writes.
#pragma once

#include <gtest/gtest.h>
#include <stdio.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

// Returns the document in a file in its canonical form: two documents with the same meaning have
// the same canonical form. White space between elements is left out. Returns an empty text if
// xmllint finds an error.
inline std::string CanonicalFile(const std::filesystem::path& path) {
  FILE* output = popen(("xmllint --noblanks --c14n '" + path.string() + "'").c_str(), "r");
  std::string canonical;
  char chunk[4096];
  for (size_t size; (size = fread(chunk, 1, sizeof(chunk), output)) > 0;) {
    canonical.append(chunk, size);
  }
  return pclose(output) == 0 ? canonical : std::string();
}

// Returns the canonical form of the document in `text`.
inline std::string Canonical(std::string_view text) {
  std::string path = (std::filesystem::temp_directory_path() / "document.XXXXXX").string();
  close(mkstemp(path.data()));
  std::ofstream(path, std::ios::binary) << text;
  const std::string canonical = CanonicalFile(path);
  std::filesystem::remove(path);
  return canonical;
}
