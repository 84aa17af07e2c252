// The header lines that a template, a connection or a request adds to what the library sends.
#pragma once

#include <cstdint>
#include <forward_list>
#include <memory_resource>
#include <string>
#include <string_view>

enum KroHttpAddHeaderMode : uint32_t {
  KRO_HTTP_HEADER_OVERWRITE = 0,  // replaces all lines of that name
  KRO_HTTP_HEADER_ADD = 1,
};

namespace http {

// The line that was added last comes first. Names are compared without regard to case. They are cut
// after 4095 characters, and values after 65535. Results are in http/http_error.h; a call that
// fails changes nothing. The list has no lock.
class HeaderList {
 public:
  struct Header {
    std::pmr::string name;
    std::pmr::string value;
  };

  explicit HeaderList(std::pmr::memory_resource* memory) : headers_(memory) {}
  HeaderList(HeaderList&&) = default;

  // Replaces all lines with copies of those in `other`. The copies use this list's memory.
  int32_t CopyFrom(const HeaderList& other);

  // Adds a line. Returns kBadArgument if the name or the value has a line end or a NUL, so that a
  // text from a server can't add lines of its own.
  int32_t Add(std::string_view name, std::string_view value, KroHttpAddHeaderMode mode);

  // Adds the line "name: value". Blanks before the name and before the value are skipped; blanks
  // before the ":" belong to the name. Returns kBadArgument if the name or the value is missing.
  int32_t AddRaw(std::string_view line);

  // Removes all lines of that name. Returns kNotFound if there is none.
  int32_t Remove(std::string_view name);

  // Removes the line of that name that was added last. Returns kNotFound if there is none.
  int32_t RemoveFirst(std::string_view name);

  auto begin() const { return headers_.begin(); }
  auto end() const { return headers_.end(); }

 private:
  Header MakeHeader(std::string_view name, std::string_view value) const;

  std::pmr::forward_list<Header> headers_;
};

}  // namespace http
