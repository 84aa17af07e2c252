// TLS on a scripted server's connection.
#pragma once

#include <string>

#include "lab/tls_peer.h"
#include "support/scripted_server.h"

// Sends what `answer(request)` returns for each request, which has to come in one record. The
// server's certificate and key are STEM.pem and STEM.key.
void ServeTls(Peer& peer, const std::string& stem, auto answer) {
  lab::TlsEnd tls(lab::ReadCredential(stem));
  tls.Attach(base::Descriptor(dup(peer.socket())));
  if (!tls.Handshake()) return;
  for (std::string request; !(request = tls.ReceiveRecord()).empty();) tls.Send(answer(request));
}
