// The request that an operation sends to its server.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>

namespace kro::yn::auth {

constexpr char kTokenPath[] = "/2.0/oauth/token";

// A field of a query or a form. It is left out if it has no value.
struct Field {
  const char* name;
  std::optional<std::string_view> value;
};

inline std::optional<std::string_view> IfGiven(const char* text) {
  if (text == nullptr) return std::nullopt;
  return text;
}

// A line of the header. It isn't sent if its value is null.
struct HeaderLine {
  const char* name;
  const char* value;
};

// The request. It is a POST if it has a form, and otherwise a GET.
struct Message {
  // Writes the URL and the form as terminated texts.
  int32_t Write(std::span<char> url, std::span<char> body) const;

  int32_t (*host)(char* name, uint32_t size);  // a function of hosts.h
  const char* path;
  std::initializer_list<Field> query = {};
  std::initializer_list<HeaderLine> headers = {};
  std::initializer_list<Field> form = {};
  bool own_issuers_only = false;  // trust only the system's own authorities

  size_t room = 2048;        // the longest URL, and the longest body, with its NUL
  size_t value_room = 2048;  // the longest value when it is escaped, with its NUL
};

}  // namespace kro::yn::auth
