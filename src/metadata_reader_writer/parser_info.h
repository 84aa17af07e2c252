// What a parser of media files says about itself when it is registered.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "metadata_reader_writer/metadata.h"

namespace kroMetadataReaderWriter {

// A picture that a parser takes out of a file. This library only passes it on; only the parsers and
// their callers know its content.
struct Thumbnail;

using MimeTypeArray = std::vector<uint32_t>;

// Where a file is stored. Paths that begin with "/hostapp" belong to kHostAppStorage, and all
// others to kAppStorage.
enum StorageId : uint32_t { kAppStorage = 1, kHostAppStorage = 2 };

struct SupportedExtension {
  std::string extension;  // without the dot; upper and lower case must match
  uint32_t mimeType;
};

struct ParserInfo {
  uint32_t parserId = Metadata::kNotSet;
  std::string name;
  MimeTypeArray mimeTypes;
  std::vector<SupportedExtension> extensions;
  std::vector<uint32_t> storageIds;
  bool shared = false;  // several callers may use the parser at the same time
};
using ParserInfoArray = std::vector<ParserInfo>;

// The functions of a parser. None may be null, and none may call the reader/writer.
struct ParserInterface {
  int32_t (*initialize)();
  int32_t (*finalize)();
  int32_t (*readMetadata)(const std::string& path, const Metadata& request, Metadata& output);
  int32_t (*writeMetadata)(const std::string& path, const Metadata& metadata);
  int32_t (*extractThumbnail)(const std::string& path, Thumbnail& thumbnail);
};

}  // namespace kroMetadataReaderWriter
