// For the first line of a public call.
#pragma once

namespace base {

constexpr bool AnyNull(const auto*... pointers) { return ((pointers == nullptr) || ...); }

}  // namespace base
