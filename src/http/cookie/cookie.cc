#include "http/cookie/cookie.h"

#include <algorithm>
#include <array>

#include "http/uri/uri_parts.h"

namespace http {
namespace {

constexpr std::array kTexts = {&Cookie::name, &Cookie::value,       &Cookie::domain,
                               &Cookie::path, &Cookie::first_extra, &Cookie::second_extra,
                               &Cookie::ports};

}  // namespace

KroRtcTick CurrentTick() {
  KroRtcTick now = 0;
  kroRtcGetCurrentTick(&now);
  return now;
}

size_t Cookie::Length() const { return LengthOfTexts(*this, kTexts); }

size_t Cookie::Size() const {
  const auto has_nul = [this](auto text) { return text != &Cookie::ports && this->*text; };
  return Length() + static_cast<size_t>(std::ranges::count_if(kTexts, has_nul));
}

StoredCookie::StoredCookie(const Cookie& cookie, std::pmr::memory_resource* memory)
    : cookie_(cookie), texts_(KeepTexts(cookie_, kTexts, memory)), size_(cookie.Size()) {
  char* const path = texts_.data() + (cookie_.path->data() - texts_.data());
  cookie_.path = std::string_view(path, SweepPath(*cookie.path, path));
}

}  // namespace http
