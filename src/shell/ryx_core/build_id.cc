#include "shell/ryx_core/build_id.h"

#include <link.h>

#include <algorithm>
#include <span>
#include <string_view>

#include "base/byte_reader.h"
#include "base/hex.h"

namespace {

// Returns the id if it is among these notes. A note consists of the sizes of its owner's name and
// of its contents, its type, the name and the contents. The last two are padded to whole words.
std::string FindId(base::ByteReader notes) {
  constexpr std::string_view kLinker("GNU", 4);
  constexpr auto padded = [](uint32_t size) { return (size + 3) & ~3u; };
  while (notes.left() > 0 && notes.ok()) {
    const auto name_size = notes.Little<uint32_t>();
    const auto size = notes.Little<uint32_t>();
    const auto type = notes.Little<uint32_t>();
    const auto name = notes.Block(padded(name_size));
    const auto contents = notes.Block(padded(size));
    if (type == NT_GNU_BUILD_ID && std::ranges::equal(name, kLinker)) return base::ToHex(contents);
  }
  return "";
}

}  // namespace

std::string BuildId() {
  std::string id;
  const auto search = [](dl_phdr_info* object, size_t, void* found) {
    for (const ElfW(Phdr) & part : std::span(object->dlpi_phdr, object->dlpi_phnum)) {
      if (part.p_type != PT_NOTE) continue;
      const auto* notes = reinterpret_cast<const uint8_t*>(object->dlpi_addr + part.p_vaddr);
      *static_cast<std::string*>(found) += FindId(base::ByteReader({notes, part.p_memsz}));
    }
    return 1;  // the first object is the program itself; its libraries come after it
  };
  dl_iterate_phdr(search, &id);
  return id;
}
