// Makes certificates for the lab's servers and clients while a test runs. The functions are those
// of the SSL library's own tool.
#pragma once

#include "ssl/ca_list_maker/certificates.h"

namespace lab {

using ssl::CertificateOrder, ssl::Credential;
using ssl::MakeCertificate, ssl::MakeEllipticKey, ssl::ReadCredential, ssl::WriteCredential;

}  // namespace lab
