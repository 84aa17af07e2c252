// Certificates for the lab's servers and clients, made when they are needed.
#pragma once

#include "ssl/ca_list_maker/certificates.h"

namespace lab {

using ssl::CertificateOrder, ssl::Credential;
using ssl::MakeCertificate, ssl::MakeEllipticKey, ssl::ReadCredential, ssl::WriteCredential;

}  // namespace lab
