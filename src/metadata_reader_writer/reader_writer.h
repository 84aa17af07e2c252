// Reads and writes the metadata inside media files. The library itself knows no file format:
// registered parsers do the work. In this process no parser is registered, so reading and writing
// always fail.
//
// Only parsers for the storage that contains the file are considered. Among them, the record's
// `parserId` decides. If that is not set, its `mimeType` decides, and if neither is set, the file's
// extension. A parser is loaded only while somebody uses it, and only one is loaded at a time. A
// caller who needs another one, or one that is not shared, has to wait.
//
// Any thread may call these functions. They return kNotSetUp before `initialize`.
#pragma once

#include <cstdint>
#include <string_view>

#include "metadata_reader_writer/parser_info.h"

namespace kroMetadataReaderWriter {

// A flag for readMetadata, writeMetadata and extractThumbnail. If it is set, they return kBusy
// instead of waiting for a parser that is in use for a file in the other storage. They always wait
// for a caller who uses a file in the same storage.
constexpr uint32_t kNoWait = 1;

// Starts the reader/writer. A second call does nothing.
int32_t initialize();
// Ends the reader/writer and forgets the parsers. A second call does nothing.
int32_t finalize();

// Registers all parsers in one call. Returns kAlreadyRegistered if parsers are already registered.
int32_t registerParserInfo(const ParserInfoArray& infos);
// Forgets all parsers.
int32_t unregisterParserInfo();
// Sets the functions of a registered parser. An id that no parser has is ignored.
int32_t registerParserInterface(uint32_t parser_id, const ParserInterface& interface);
// Adds what the registered parsers say about themselves to `out`.
int32_t getParserInfoList(ParserInfoArray& out);

// Lists the media types that the parsers assign to the file's extension, in the order of the
// parsers. Returns kInvalid for a path without an extension.
int32_t getMimeType(std::string_view path, MimeTypeArray& out);

// Reads the fields whose keys are in `request`. If `request` has never had a field, it reads all.
int32_t readMetadata(std::string_view path, const Metadata& request, uint32_t flags,
                     Metadata& output);
// Writes fields into a file. Fields that its type can't hold go to `rejected`, which may be null.
int32_t writeMetadata(std::string_view path, const Metadata& input, uint32_t flags,
                      Metadata* rejected = nullptr);
int32_t extractThumbnail(std::string_view path, uint32_t flags, Thumbnail& thumbnail);

}  // namespace kroMetadataReaderWriter
