#include "http/header/header_list.h"

#include <iterator>
#include <new>

#include "base/text.h"
#include "http/http_error.h"
#include "http/record_texts.h"

namespace http {
namespace {

constexpr size_t kLongestName = 4095;
constexpr size_t kLongestValue = 65535;

auto HasName(std::string_view name) {
  return [name = name.substr(0, kLongestName)](const HeaderList::Header& header) {
    return base::EqualIgnoringCase(header.name, name);
  };
}

}  // namespace

// Makes a line in the list's own memory. A plain copy of a string would take its memory from the
// process's heap.
HeaderList::Header HeaderList::MakeHeader(std::string_view name, std::string_view value) const {
  const auto memory = headers_.get_allocator().resource();
  return {std::pmr::string(name.substr(0, kLongestName), memory),
          std::pmr::string(value.substr(0, kLongestValue), memory)};
}

int32_t HeaderList::CopyFrom(const HeaderList& other) try {
  std::pmr::forward_list<Header> copy(headers_.get_allocator());
  auto last = copy.before_begin();
  for (const Header& header : other) {
    last = copy.insert_after(last, MakeHeader(header.name, header.value));
  }
  headers_.swap(copy);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t HeaderList::Add(std::string_view name, std::string_view value,
                        KroHttpAddHeaderMode mode) try {
  if (!StaysInLine(name) || !StaysInLine(value)) return kBadArgument;
  std::pmr::forward_list<Header> added(headers_.get_allocator());
  added.push_front(MakeHeader(name, value));
  if (mode == KRO_HTTP_HEADER_OVERWRITE) Remove(name);
  headers_.splice_after(headers_.before_begin(), added);
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t HeaderList::AddRaw(std::string_view line) {
  line = base::SkipWhiteSpace(line);
  line = line.substr(0, line.find_first_of("\r\n"));
  const size_t colon = line.find(':');
  if (colon == 0 || colon == line.npos) return kBadArgument;
  const std::string_view value = base::SkipWhiteSpace(line.substr(colon + 1));
  if (value.empty()) return kBadArgument;
  return Add(line.substr(0, colon), value, KRO_HTTP_HEADER_ADD);
}

int32_t HeaderList::Remove(std::string_view name) {
  return headers_.remove_if(HasName(name)) > 0 ? 0 : kNotFound;
}

int32_t HeaderList::RemoveFirst(std::string_view name) {
  const auto has_name = HasName(name);
  for (auto before = headers_.before_begin(); std::next(before) != headers_.end(); ++before) {
    if (!has_name(*std::next(before))) continue;
    headers_.erase_after(before);
    return 0;
  }
  return kNotFound;
}

}  // namespace http
