// Reads and writes what media files say about themselves. It knows no format: the work is done by
// the parsers that are registered.
//
// A parser is chosen among those of the path's storage: by the record's parser id, else by its
// media type, else by the path's extension. One parser is loaded at a time, and only while it is
// used; who needs another, or one that is not shared, waits.
//
// Any thread may call. Before `initialize` all calls give kNotSetUp.
#pragma once

#include <cstdint>
#include <string_view>

#include "metadata_reader_writer/parser_info.h"

namespace kroMetadataReaderWriter {

// In `flags`: kBusy in place of the wait for a parser.
constexpr uint32_t kNoWait = 1;

// Both may be repeated. The parsers are forgotten at the end.
int32_t initialize();
int32_t finalize();

// All parsers at once: kAlreadyRegistered while there are some.
int32_t registerParserInfo(const ParserInfoArray& infos);
int32_t unregisterParserInfo();
// An id that no parser has is ignored.
int32_t registerParserInterface(uint32_t parser_id, const ParserInterface& interface);
// Appends.
int32_t getParserInfoList(ParserInfoArray& out);

// What the parsers take the extension for, in their order. kInvalid for a path without one.
int32_t getMimeType(std::string_view path, MimeTypeArray& out);

// The fields whose keys `request` has; all of them if it has never had any.
int32_t readMetadata(std::string_view path, const Metadata& request, uint32_t flags,
                     Metadata& output);
// Fields that the file's type does not take go to `rejected`, unless that is null.
int32_t writeMetadata(std::string_view path, const Metadata& input, uint32_t flags,
                      Metadata* rejected = nullptr);
int32_t extractThumbnail(std::string_view path, uint32_t flags, Thumbnail& thumbnail);

}  // namespace kroMetadataReaderWriter
