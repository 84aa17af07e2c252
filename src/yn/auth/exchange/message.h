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

// Left out when the value is null.
struct HeaderLine {
  const char* name;
  const char* value;
};

// With a form it is a POST, else a GET.
struct Message {
  // Both are terminated texts afterwards.
  int32_t Write(std::span<char> url, std::span<char> body) const;

  int32_t (*host)(char* name, uint32_t size);  // one of hosts.h
  const char* path;
  std::initializer_list<Field> query = {};
  std::initializer_list<HeaderLine> headers = {};
  std::initializer_list<Field> form = {};
  bool own_issuers_only = false;

  // With the NUL: of the URL and of the body; of one value when it is escaped.
  size_t room = 2048;
  size_t value_room = 2048;
};

}  // namespace kro::yn::auth
