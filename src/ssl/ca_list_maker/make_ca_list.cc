// make_ca_list AUTHORITIES LIST DIRECTORY
//
// Makes the device's CA list file LIST, and DIRECTORY, the source of the table by which the SSL
// library reads that file (ssl/ca_directory.h).
//
// The certificate at position N of the file is AUTHORITIES/N.pem. If that is missing, an authority
// is made up and left there with its key, N.key, for the lab's servers. Positions 0 to 4 are the
// system's own authorities.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

#include "ssl/ca_directory.h"
#include "ssl/ca_list_maker/certificates.h"
#include "ssl/x509.h"
#include "system/digest/sha1.h"

namespace {

struct Place {
  size_t offset;
  size_t length;
};

// The certificates that have a fixed place in the file. Those that are made up here fill their
// place exactly. A deployment's own certificate may be longer, and then moves those after it.
const std::map<int32_t, Place> kFixedPlaces = {
    {0, {18, 1410}},     {1, {1448, 1410}},   {2, {2878, 1410}},
    {3, {4308, 1410}},   {4, {5738, 1410}},   {36, {53058, 1282}},
    {48, {68844, 1372}}, {50, {71452, 1376}}, {51, {72856, 1250}},
};

// Returns a PEM text as the file has it: each line ends with CR LF.
std::string EntryText(const std::string& pem) {
  std::string text;
  for (const char c : pem) {
    if (c == '\n') text += '\r';
    if (c != '\r') text += c;
  }
  return text;
}

ssl::Credential MakeUpAuthority(int32_t position) {
  ssl::CertificateOrder order = {.name = "Lab Root " + std::to_string(position),
                                 .is_authority = true};
  const auto fixed = kFixedPlaces.find(position);
  if (fixed == kFixedPlaces.end()) {
    order.key = ssl::MakeEllipticKey();
    return ssl::MakeCertificate(order);
  }
  // A comment makes the certificate longer, until it fills its place. Nothing else changes the
  // size, because all signatures with an RSA key have one length.
  for (;;) {
    const ssl::Credential authority = ssl::MakeCertificate(order);
    const size_t length = EntryText(authority.certificate).size();
    if (length >= fixed->second.length) return authority;
    order.key = authority.key;
    order.comment.append(std::max<size_t>((fixed->second.length - length) / 4, 1), '.');
  }
}

std::string CertificateAt(const std::filesystem::path& authorities, int32_t position) {
  const std::filesystem::path stem = authorities / std::to_string(position);
  ssl::Credential authority = ssl::ReadCredential(stem);
  if (authority.certificate.empty()) {
    authority = MakeUpAuthority(position);
    ssl::WriteCredential(authority, stem);
  }
  if (!ssl::CertificateFromPem(authority.certificate)) {
    throw std::runtime_error(stem.string() + ".pem is no certificate in PEM form");
  }
  return authority.certificate;
}

std::string DirectoryRow(size_t offset, const std::string& entry) {
  uint8_t digest[20];
  kroSha1Digest(entry.data(), static_cast<uint32_t>(entry.size()), digest);
  std::string row = "    {" + std::to_string(offset) + ", " + std::to_string(entry.size()) + ", {";
  for (const uint8_t byte : digest) row += std::to_string(byte) + ",";
  return row + "}},\n";
}

// Writes a file, unless it already has this text. Otherwise, the build would rebuild everything
// that depends on it.
void Write(const std::string& path, const std::string& text) {
  std::ostringstream old;
  if (std::ifstream file(path); file && old << file.rdbuf() && old.str() == text) return;
  if (!(std::ofstream(path) << text << std::flush)) throw std::runtime_error("Can't write " + path);
}

}  // namespace

int main(int argc, char** argv) try {
  if (argc != 4) throw std::runtime_error("Usage: make_ca_list AUTHORITIES LIST DIRECTORY");
  std::filesystem::create_directories(argv[1]);
  std::string list;
  std::string rows;
  for (int32_t position = 0; position < ssl::kCaPositions; ++position) {
    list += "# position " + std::to_string(position) + "\r\n";
    if (const auto fixed = kFixedPlaces.find(position); fixed != kFixedPlaces.end()) {
      list.resize(std::max(list.size(), fixed->second.offset), '\n');
    }
    const std::string entry = EntryText(CertificateAt(argv[1], position));
    rows += DirectoryRow(list.size(), entry);
    list += entry;
  }
  Write(argv[2], list);
  Write(argv[3],
        "// Made by make_ca_list.\n"
        "#include \"ssl/ca_directory.h\"\n\n"
        "const std::array<ssl::CaEntry, ssl::kCaPositions> ssl::kCaDirectory = {{\n" +
            rows + "}};\n");
  return 0;
} catch (const std::exception& failure) {
  fprintf(stderr, "%s\n", failure.what());
  return 1;
}
