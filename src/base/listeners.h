// Calls each listener in a set or a map. A listener may add or remove listeners while it runs,
// including itself.
#pragma once

namespace base {

// Calls `visit` with each element of a set, or with each value of a map, in order.
template <typename Listeners>
void VisitEach(const Listeners& listeners, auto visit) {
  for (auto at = listeners.begin(); at != listeners.end();) {
    const auto listener = *at;
    if constexpr (requires { typename Listeners::mapped_type; }) {
      visit(listener.second);
      at = listeners.upper_bound(listener.first);
    } else {
      visit(listener);
      at = listeners.upper_bound(listener);
    }
  }
}

// Calls the method `notice` of each listener in a set or a map of pointers.
void TellEach(const auto& listeners, auto notice, const auto&... arguments) {
  VisitEach(listeners, [&](auto* listener) { (listener->*notice)(arguments...); });
}

}  // namespace base
