#include "lab/ca_list.h"

#include "ssl/ca_directory.h"

namespace lab {

std::filesystem::path InstallCaList(const std::filesystem::path& device) {
  const std::filesystem::path file = (device / "root").concat(ssl::kCaListPath);
  std::filesystem::create_directories(file.parent_path());
  std::filesystem::copy_file(CA_LIST, file, std::filesystem::copy_options::overwrite_existing);
  return file;
}

Credential ListedAuthority(int position) {
  return ReadCredential(std::filesystem::path(AUTHORITIES) / std::to_string(position));
}

}  // namespace lab
