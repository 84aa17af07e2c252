// write_settings [--plain] <TEXT >FILE: makes the settings file that the process reads, scrambled
// like the console's own, or plain. settings_writer.h describes the text.

#include <cerrno>
#include <cstring>
#include <exception>
#include <iostream>
#include <string_view>

#include "lab/settings_writer.h"

int main(int argc, char** argv) {
  const bool plain = argc == 2 && std::string_view(argv[1]) == "--plain";
  if (argc != 1 && !plain) {
    std::cerr << "Usage: write_settings [--plain] <TEXT >FILE\n";
    return 2;
  }
  try {
    const std::vector<uint8_t> file = lab::MakeSettingsFile(
        std::cin, plain ? lab::SettingsForm::kPlain : lab::SettingsForm::kScrambled);
    std::cout.write(reinterpret_cast<const char*>(file.data()), file.size()).flush();
    if (std::cout) return 0;
    std::cerr << "The settings can't be written: " << strerror(errno) << "\n";
    return 1;
  } catch (const std::exception& error) {
    std::cerr << "Wrong settings: " << error.what() << "\n";
    return 1;
  }
}
