// The check of its pointers with which a public function begins.
#pragma once

namespace base {

constexpr bool AnyNull(const auto*... pointers) { return ((pointers == nullptr) || ...); }

}  // namespace base
