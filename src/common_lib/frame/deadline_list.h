// A list of armed timers, sorted by their deadlines, the earliest first. The list has no thread and
// no lock: whoever owns it guards it, waits for the first deadline, and then does the timer's work.
//
// The timers themselves are linked to each other, so arming one needs no memory and can't fail.
#pragma once

namespace frame {

// Which of several timers with the same deadline comes first in the list.
enum class Ties { kFirstArmedFirst, kLastArmedFirst };

// A `Timer` is any type with the members `deadline` and `next`. `next` is a pointer to a Timer, and
// only the list uses it. A timer must not be destroyed while it is in the list.
template <typename Timer, Ties kTies>
class DeadlineList {
 public:
  // Returns the timer that is due next, or null if no timer is armed.
  Timer* first() const { return first_; }

  bool Contains(const Timer& timer) { return *PlaceOf(timer) != nullptr; }

  // Arms `timer`, which must not be in the list yet.
  void Insert(Timer& timer) {
    Timer** place = &first_;
    while (*place != nullptr && StaysBefore(**place, timer)) place = &(*place)->next;
    timer.next = *place;
    *place = &timer;
  }

  // Disarms `timer`. Returns false if it wasn't in the list.
  bool Remove(const Timer& timer) {
    Timer** place = PlaceOf(timer);
    if (*place == nullptr) return false;
    *place = timer.next;
    return true;
  }

  void Clear() { first_ = nullptr; }

 private:
  static bool StaysBefore(const Timer& armed, const Timer& timer) {
    return armed.deadline == timer.deadline ? kTies == Ties::kFirstArmedFirst
                                            : armed.deadline < timer.deadline;
  }

  Timer** PlaceOf(const Timer& timer) {
    Timer** place = &first_;
    while (*place != nullptr && *place != &timer) place = &(*place)->next;
    return place;
  }

  Timer* first_ = nullptr;
};

}  // namespace frame
