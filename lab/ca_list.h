// The CA list that was built with the SSL library (make_ca_list.cc), for tests.
#pragma once

#include <filesystem>

#include "lab/certificates.h"

namespace lab {

// Puts the file on the device in that folder, and returns where it lies.
std::filesystem::path InstallCaList(const std::filesystem::path& device);

// The authority at a position of the file. A server whose certificate it has issued is trusted
// without any root being loaded; positions 0 to 4 are issuer group 1, 5 to 11 group 2.
Credential ListedAuthority(int position);

}  // namespace lab
