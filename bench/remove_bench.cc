// Removing a tree of 100,000 files, beside rm -r. The trees are made in the folder for temporary
// files, or in the one that is given.
#include <stdlib.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "common_lib/qam/file/dir.h"

namespace {

namespace fs = std::filesystem;

void MakeTree(const fs::path& tree) {
  for (int i = 0; i < 100; ++i) {
    const fs::path folder = tree / std::to_string(i / 10) / std::to_string(i);
    fs::create_directories(folder);
    for (int k = 0; k < 1000; ++k) std::ofstream(folder / ("file" + std::to_string(k)));
  }
}

template <typename Remove>
double SecondsFor(Remove remove) {
  const auto start = std::chrono::steady_clock::now();
  const int result = remove();
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  if (result != 0) abort();
  return time.count();
}

}  // namespace

int main(int argc, char** argv) {
  const fs::path parent = argc > 1 ? fs::path(argv[1]) : fs::temp_directory_path();
  std::string device = (parent / "remove_bench.XXXXXX").string();
  if (mkdtemp(device.data()) == nullptr) return 1;
  setenv("RYX_DEVICE", device.c_str(), 1);
  const fs::path tree = fs::path(device) / "root/tree";

  double ours = 1e9;
  double peer = 1e9;
  for (int i = 0; i < 5; ++i) {
    MakeTree(tree);
    ours = std::min(ours, SecondsFor([] { return qam::Dir::RemoveRecursive("/tree"); }));
    MakeTree(tree);
    peer = std::min(peer, SecondsFor([&] { return system(("rm -r " + tree.string()).c_str()); }));
  }
  printf("%.3f s, rm -r %.3f s\nremove 100,000 files: %.2f times the peer's time\n", ours, peer,
         ours / peer);
  fs::remove_all(device);
}
