// What an operation sends.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

namespace kro::yn::auth {

constexpr char kTokenPath[] = "/2.0/oauth/token";

// Of a query or a form. Left out without a value.
struct Field {
  const char* name;
  std::optional<std::string_view> value;
};

inline std::optional<std::string_view> IfGiven(const char* text) {
  if (text == nullptr) return std::nullopt;
  return text;
}

// A line with a null value isn't sent.
struct HeaderLine {
  const char* name;
  const char* value;
};

// A message with a form is sent as a POST, and one without as a GET.
struct Message {
  // Writes the URL and the form as terminated texts.
  int32_t Write(std::span<char> url, std::span<char> body) const;

  int32_t (*host)(char* name, uint32_t size);  // one of hosts.h
  const char* path;
  std::initializer_list<Field> query = {};
  std::initializer_list<HeaderLine> headers = {};
  std::initializer_list<Field> form = {};
  bool own_issuers_only = false;

  size_t room = 2048;        // for the URL and for the body, each with its NUL
  size_t value_room = 2048;  // for one escaped value with its NUL
};

}  // namespace kro::yn::auth
