// Checks the pointers that a public function was given.
#pragma once

namespace base {

constexpr bool AnyNull(const auto*... pointers) { return ((pointers == nullptr) || ...); }

}  // namespace base
