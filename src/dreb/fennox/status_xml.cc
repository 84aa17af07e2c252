#include "dreb/fennox/status_xml.h"

#include <algorithm>
#include <string>

#include "dreb/base/file/file_ex.h"

namespace oru {

using kro::Xml::String;
using std::to_string;

auto OruFennoxStatusXmlDocBuilder::Add(Node parent, const char* name, const char* text) -> Node {
  const String tag(name), content(text != nullptr ? text : "");
  const Node element = addElementChild(parent, &tag, nullptr, content.empty() ? nullptr : &content);
  if (failure_ == 0) failure_ = std::min(getStatus(), 0);
  return element;
}

void OruFennoxStatusXmlDocBuilder::Set(Node element, const char* name, const char* value) {
  const String key(name), text(value);
  if (failure_ == 0) failure_ = std::min(setAttribute(element, &key, &text), 0);
}

int32_t OruFennoxStatusXmlDocBuilder::build(const char* path, const OruFennoxLocusList& status,
                                            const OruFennoxToDoList& to_do,
                                            uint64_t language_mask) {
  const Node project = Add(getDocRoot(), "ztproject");
  Set(project, "fmt", "fennox-status");
  Set(project, "version", "1000");
  const Node title = Add(project, "chunk_status");
  Set(title, "chunk_count", to_string(status.size()).c_str());
  const Node chunks = Add(title, "chunks");
  Set(chunks, "language_mask", to_string(language_mask).c_str());
  for (size_t id = 0; id < status.size(); ++id) {
    const Node chunk = Add(chunks, "chunk");
    Set(chunk, "id", to_string(id).c_str());
    Set(chunk, "locus", to_string(status[id]).c_str());
    const auto wanted = std::ranges::find(to_do, id, &KroFennoxToDo::chunk_id);
    if (wanted != to_do.end()) Set(chunk, "req_locus", to_string(wanted->locus).c_str());
  }
  orustring order;
  for (const KroFennoxToDo& entry : to_do) {
    order.append(order.empty() ? "" : " ").append(to_string(entry.chunk_id));
  }
  Add(Add(title, "scenarios"), "scenario", order.c_str());

  String text;
  OruFileEx file;
  int32_t result = failure_ < 0 ? failure_ : serialize(text);
  if (result >= 0) result = file.Create(path);
  if (result >= 0) result = file.WriteAllAt(text.view().data(), text.view().size(), 0);
  return result < 0 ? result : file.Close();
}

}  // namespace oru
