// make_certificate ISSUER STEM HOST...: makes STEM.pem and STEM.key for a server of these hosts,
// signed with ISSUER.key.
#include <cstdio>
#include <stdexcept>

#include "lab/certificates.h"

int main(int argc, char** argv) try {
  if (argc < 4) throw std::runtime_error("Usage: make_certificate ISSUER STEM HOST...");
  const lab::Credential issuer = lab::ReadCredential(argv[1]);
  lab::WriteCredential(
      lab::MakeCertificate(
          {.name = argv[3], .issuer = &issuer, .host_names = {argv + 3, argv + argc}}),
      argv[2]);
  return 0;
} catch (const std::exception& failure) {
  fprintf(stderr, "%s\n", failure.what());
  return 1;
}
