// The header lines that a template, a connection or a request adds to what the library sends.
#pragma once

#include <cstdint>
#include <forward_list>
#include <memory_resource>
#include <string>
#include <string_view>

enum KroHttpAddHeaderMode : uint32_t {
  KRO_HTTP_HEADER_OVERWRITE = 0,  // in place of all lines of that name
  KRO_HTTP_HEADER_ADD = 1,
};

namespace http {

// The newest header comes first. Names are compared without regard to case; they are cut after 4095
// characters, values after 65535. Results: http/http_error.h; after a failure the list is as it
// was. It has no lock.
class HeaderList {
 public:
  struct Header {
    std::pmr::string name;
    std::pmr::string value;
  };

  explicit HeaderList(std::pmr::memory_resource* memory) : headers_(memory) {}
  HeaderList(HeaderList&&) = default;

  // A copy of `other` in place of what the list held, in its own memory.
  int32_t CopyFrom(const HeaderList& other);

  // kBadArgument for a text that would end the line: callers pass on what servers have told them.
  int32_t Add(std::string_view name, std::string_view value, KroHttpAddHeaderMode mode);
  // Adds a line "name: value". Blanks before the name and the value are skipped, those before the
  // ":" belong to the name. Refuses a line without a name or a value.
  int32_t AddRaw(std::string_view line);

  // All headers of that name, or the newest one. kNotFound when there is none.
  int32_t Remove(std::string_view name);
  int32_t RemoveFirst(std::string_view name);

  auto begin() const { return headers_.begin(); }
  auto end() const { return headers_.end(); }

 private:
  Header MakeHeader(std::string_view name, std::string_view value) const;

  std::pmr::forward_list<Header> headers_;
};

}  // namespace http
