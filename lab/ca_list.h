// The list of trusted authorities (CA list), for tests. The build makes it together with the SSL
// library, which accepts no other.
#pragma once

#include <filesystem>

#include "lab/certificates.h"

namespace lab {

// Puts the list on a device, and returns the path of the file. `device` is the device's folder.
std::filesystem::path InstallCaList(const std::filesystem::path& device);

// Returns an authority of the list, by its position. By default, clients trust the certificates
// that it issues. Positions 0 to 4 are in issuer group 1 (KroSslIssuerGroup), and 5 to 11 in group
// 2.
Credential ListedAuthority(int position);

}  // namespace lab
