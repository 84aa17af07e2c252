// The inside of resolver ids, whose calls stand in event_set.h.
#pragma once

#include <cstdint>

namespace platform {

// What a resolver id has to report to the event set that found it ready; 0 if another wait was
// faster. The time-out is reported once.
uint32_t TakeResolverEvents(int32_t resolver);

}  // namespace platform
