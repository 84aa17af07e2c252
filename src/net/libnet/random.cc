#include "net/libnet/random.h"

#include "system/digest/sfmt19937.h"

namespace net {
namespace {

KroSfmt19937 generator GUARDED_BY(library_lock);

}  // namespace

void libnet_random_initialize(uint32_t seed) { kroSfmt19937InitGenRand(&generator, seed); }

uint32_t libnet_get_random() { return kroSfmt19937GenRand32(&generator); }

}  // namespace net

int32_t kroNetGetRandom(uint32_t* number) {
  return net::Locked([=]() REQUIRES(net::library_lock) {
    if (number == nullptr) return net::kInvalid;
    *number = net::libnet_get_random();
    return 0;
  });
}
