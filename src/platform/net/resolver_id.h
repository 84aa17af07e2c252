// What event sets need to know about resolver ids. The calls for everybody else are in event_set.h.
#pragma once

#include <cstdint>

namespace platform {

// Returns the events that a resolver id has to report, and removes those that are reported only
// once. An event set calls this when it finds the id ready. The result is 0 if another thread that
// waits for the same id was faster.
uint32_t TakeResolverEvents(int32_t resolver);

}  // namespace platform
