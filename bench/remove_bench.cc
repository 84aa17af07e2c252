// Removing a tree of 100,000 files, compared with rm -r. The trees are made in the folder for
// temporary files, or in the folder given as an argument.
#include <stdlib.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>

#include "common_lib/qam/file/dir.h"
#include "peer_ratio.h"

namespace {

namespace fs = std::filesystem;

// Times the removal of a tree with 100 folders of 1,000 empty files each. The folders are spread
// over ten parents, so number 37 is at 3/37. ComparePairs calls the two sides in turn, and each
// builds the tree again before its clock starts.
void MakeTree(const fs::path& tree) {
  for (int i = 0; i < 100; ++i) {
    const fs::path folder = tree / std::to_string(i / 10) / std::to_string(i);
    fs::create_directories(folder);
    for (int k = 0; k < 1000; ++k) std::ofstream(folder / ("file" + std::to_string(k)));
  }
}

}  // namespace

int main(int argc, char** argv) {
  const fs::path parent = argc > 1 ? fs::path(argv[1]) : fs::temp_directory_path();
  std::string device = (parent / "remove_bench.XXXXXX").string();
  // Replaces the X's in place, so every path below must be derived after this call.
  if (mkdtemp(device.data()) == nullptr) return 1;
  for (const char* partition : {"da0x13.crypt", "da0x14.crypt"}) {
    fs::create_directories(fs::path(device) / "root/dev" / partition);
  }
  std::ofstream(fs::path(device) / "device.conf");
  // Names the folder for our library, under which /tree is the same folder that rm gets as
  // root/tree.
  setenv("RYX_DEVICE", device.c_str(), 1);
  const fs::path tree = fs::path(device) / "root/tree";

  const auto seconds_for = [&](auto remove) {
    MakeTree(tree);
    const auto start = std::chrono::steady_clock::now();
    // Stops at a failed removal, whose time would be meaningless.
    if (remove() != 0) abort();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  ComparePairs(
      "remove 100,000 files", "rm -r",
      [&] { return seconds_for([] { return qam::Dir::RemoveRecursive("/tree"); }); },
      [&] { return seconds_for([&] { return system(("rm -r " + tree.string()).c_str()); }); });
  fs::remove_all(device);
}
