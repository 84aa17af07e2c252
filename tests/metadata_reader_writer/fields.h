// Shows a record as a short text.
#pragma once

#include <string>

#include "metadata_reader_writer/metadata.h"

// Returns a record's fields as a text: "title=a size=10 ".
inline std::string Fields(const kroMetadataReaderWriter::Metadata& record) {
  std::string text;
  std::string_view key;
  kroMetadataReaderWriter::Value value;
  for (int index = 0; record.getField(index, key, value) == 0; ++index) {
    text += std::string(key) + "=";
    text += value.type == value.kText ? value.text() : std::to_string(value.data.integer);
    text += " ";
  }
  return text;
}
