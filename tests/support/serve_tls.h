// Speaks TLS on a connection of a ScriptedServer.
#pragma once

#include <string>

#include "lab/tls_peer.h"
#include "support/scripted_server.h"

// Answers each request with what `answer(request)` returns. A request must come in a single record.
// The server's certificate is in the file STEM.pem and its key in STEM.key.
void ServeTls(Peer& peer, const std::string& stem, auto answer) {
  lab::TlsEnd tls(lab::ReadCredential(stem));
  tls.Attach(base::Descriptor(dup(peer.socket())));
  if (!tls.Handshake()) return;
  for (std::string request; !(request = tls.ReceiveRecord()).empty();) tls.Send(answer(request));
}
