// Writes down what an event parser reports, as one line for each event. Pieces of one text are
// joined, so the lines don't depend on where the chunks end.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/event_parser.h"
#include "common_lib/xml/core/processor.h"

class EventRecorder : public zHroXMLProcessor {
 public:
  int32_t startDocument(void*) override { return Add("document"); }
  int32_t startElement(void*, const char* name, int32_t length, zHroAttrList& attributes) override {
    std::string line = "<" + std::string(name, length);
    for (const zHroAttr* attr = attributes.first(); attr; attr = attr->next()) {
      line += " " + std::string(attr->name()) + "=" + std::string(attr->value());
    }
    return Add(line);
  }
  int32_t characters(void*, const char* text, int32_t length) override {
    text_.append(text, length);
    return Answer();
  }
  int32_t endElement(void*, const char* name, int32_t length) override {
    return Add(">" + std::string(name, length));
  }
  int32_t endDocument(void*) override { return Add("end"); }
  int32_t skippedText(void*, int32_t kind, const char* text, int32_t length) override {
    skipped_.append(text, length);
    const bool last_piece = kind % 2 != 0;
    if (!last_piece) return Answer();
    return Add(std::to_string(kind) + " " + std::exchange(skipped_, {}));
  }
  int32_t entityData(void*, int32_t kind, const char* text, int32_t length) override {
    return Add("entity " + std::to_string(kind) + " " + std::string(text, length));
  }
  int32_t fatalError(void*, int32_t code) override {
    errors.push_back(code);
    return 0;
  }

  std::vector<std::string> events;
  std::vector<int32_t> errors;
  int calls_left = -1;  // when this is 0, the next call ends the parse

 private:
  int32_t Add(const std::string& line) {
    if (!text_.empty()) events.push_back("text " + std::exchange(text_, {}));
    events.push_back(line);
    return Answer();
  }
  int32_t Answer() { return calls_left-- == 0 ? 1 : 0; }

  std::string text_;
  std::string skipped_;
};

// Gives `text` to the parser in chunks of `size` bytes. Each chunk has a block of its own, so the
// address sanitizer notices if the parser reads past its end. Returns the first result that isn't
// kMoreInput.
inline zHResult ParseInChunks(zHroXMLParser& parser, std::string_view text, size_t size) {
  zHResult result = 0;
  do {
    const std::vector<char> chunk(text.begin(), text.begin() + std::min(size, text.size()));
    text.remove_prefix(chunk.size());
    result = parser.Parse({chunk.data(), chunk.size()}, text.empty());
  } while (result == zhro::kMoreInput && !text.empty());
  return result;
}
