// Armed timers, the earliest first. The list is linked through them, so arming needs no memory. Its
// owner's lock guards it, and its owner decides when a timer is due and what it does then.
#pragma once

namespace frame {

// Where a timer goes among those of the same deadline.
enum class Ties { kFirstArmedFirst, kLastArmedFirst };

// A `Timer` has the members `next`, a pointer that is the list's, and `deadline`.
template <typename Timer, Ties kTies>
class DeadlineList {
 public:
  // Null if there is none.
  Timer* first() const { return first_; }

  bool Contains(const Timer& timer) { return *PlaceOf(timer) != nullptr; }

  // `timer` is not in the list.
  void Insert(Timer& timer) {
    Timer** place = &first_;
    while (*place != nullptr && StaysBefore(**place, timer)) place = &(*place)->next;
    timer.next = *place;
    *place = &timer;
  }

  // Whether it was in the list.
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
