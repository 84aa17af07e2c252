/*
 * Carries OpenSSL's reads and writes to the socket layer without waiting, and records in the
 * SocketLink the end or failure that Session::Explain looks at later.
 */
#include "ssl/socket_bio.h"

#include "net/libnet/socket.h"

namespace ssl {
namespace {

SocketLink& LinkOf(BIO* bio) { return *static_cast<SocketLink*>(BIO_get_data(bio)); }

// Turns a result of the socket layer into what OpenSSL expects. `direction` is BIO_FLAGS_READ or
// BIO_FLAGS_WRITE, in case the call has to be repeated.
int Report(BIO* bio, int32_t result, int direction) {
  // A retry flag left from an earlier blocked call would make SSL_get_error take a hard failure
  // for a wait.
  BIO_clear_retry_flags(bio);
  if (result >= 0) return result;
  if (result == net::kWouldBlock) {
    BIO_set_flags(bio, direction | BIO_FLAGS_SHOULD_RETRY);
  } else {
    LinkOf(bio).error = result;
  }
  return -1;
}

int Read(BIO* bio, char* buffer, int size) {
  SocketLink& link = LinkOf(bio);
  // While muted, the read asks for a retry, so Session::HasPending sees only bytes that OpenSSL
  // already holds.
  const int32_t result =
      link.muted ? net::kWouldBlock : kroNetRecv(link.socket, buffer, size, platform::kDoNotWait);
  if (result == 0) link.ended = true;
  return Report(bio, result, BIO_FLAGS_READ);
}

int Write(BIO* bio, const char* data, int size) {
  const int32_t result = kroNetSend(LinkOf(bio).socket, data, size, platform::kDoNotWait);
  return Report(bio, result, BIO_FLAGS_WRITE);
}

long Control(BIO* bio, int command, long, void*) {
  // Nothing is buffered here, so a flush succeeds at once; 0 would make the handshake fail.
  return command == BIO_CTRL_FLUSH || (command == BIO_CTRL_EOF && LinkOf(bio).ended);
}

const BIO_METHOD* MakeMethod() {
  BIO_METHOD* const method = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "kroNet");
  if (method == nullptr) throw std::bad_alloc();
  BIO_meth_set_read(method, Read);
  BIO_meth_set_write(method, Write);
  BIO_meth_set_ctrl(method, Control);
  return method;
}

}  // namespace

Owned<BIO> MakeSocketBio(SocketLink& link) {
  static const BIO_METHOD* const method = MakeMethod();
  Owned<BIO> bio = OwnNew(BIO_new(method));
  // The BIO only borrows the link: without a destroy callback, freeing it leaves the socket open.
  BIO_set_data(bio.get(), &link);
  BIO_set_init(bio.get(), 1);
  return bio;
}

}  // namespace ssl
