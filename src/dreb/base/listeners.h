#pragma once

namespace oru {

// Calls the method `notice` of each listener in a set. A listener may add and remove listeners
// meanwhile, also itself.
void TellEach(const auto& listeners, auto notice, const auto&... arguments) {
  for (auto next = listeners.begin(); next != listeners.end();) {
    auto* const listener = *next;
    (listener->*notice)(arguments...);
    next = listeners.upper_bound(listener);
  }
}

}  // namespace oru
