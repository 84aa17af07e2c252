#include "common_lib/json/input_stream.h"

namespace kro::Json {

void InputStream::Provide() {
  provided_ = '\0';
  if (provider_) result_ = provider_(provided_, user_data_);
  if (result_ < 0) provided_ = '\0';
  next_ = &provided_;
  end_ = next_ + 1;
}

bool InputStream::match(std::string_view word) {
  for (char c : word) {
    if (getChar() == c) continue;
    unGetChar();
    return false;
  }
  return true;
}

}  // namespace kro::Json
