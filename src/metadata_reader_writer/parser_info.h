// What a parser of media files tells about itself.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "metadata_reader_writer/metadata.h"

namespace kroMetadataReaderWriter {

// Parsers and their callers agree on it; it is only passed on.
struct Thumbnail;

using MimeTypeArray = std::vector<uint32_t>;

// Paths that begin with "/hostapp" lie on the second, all others on the first.
enum StorageId : uint32_t { kAppStorage = 1, kHostAppStorage = 2 };

struct SupportedExtension {
  std::string extension;  // without the dot; its case counts
  uint32_t mimeType;
};

struct ParserInfo {
  uint32_t parserId = Metadata::kNotSet;
  std::string name;
  MimeTypeArray mimeTypes;
  std::vector<SupportedExtension> extensions;
  std::vector<uint32_t> storageIds;
  bool shared = false;  // several callers may be in it at once
};
using ParserInfoArray = std::vector<ParserInfo>;

// All five are needed, and none may call the reader/writer.
struct ParserInterface {
  int32_t (*initialize)();
  int32_t (*finalize)();
  int32_t (*readMetadata)(const std::string& path, const Metadata& request, Metadata& output);
  int32_t (*writeMetadata)(const std::string& path, const Metadata& metadata);
  int32_t (*extractThumbnail)(const std::string& path, Thumbnail& thumbnail);
};

}  // namespace kroMetadataReaderWriter
