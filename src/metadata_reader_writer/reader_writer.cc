#include "metadata_reader_writer/reader_writer.h"

#include "common_lib/frame/instance.h"
#include "metadata_reader_writer/log.h"
#include "metadata_reader_writer/parser_manager.h"

namespace kroMetadataReaderWriter {
namespace {

using Instance = frame::Instance<ParserManager, frame::Refusals{.not_initialized = kNotSetUp,
                                                                .already_initialized = 0,
                                                                .null_pointer = kInvalid,
                                                                .no_memory = kNoMemory}>;

int32_t WithParsers(auto work) {
  const auto parsers = Instance::Get();
  if (parsers == nullptr) return MDRW_FAIL(kNotSetUp, "_checkStatus() returned %#x.\n", kNotSetUp);
  return frame::OrNoMemory(kNoMemory, [&] { return work(*parsers); });
}

int32_t WithFile(std::string_view path, auto work) {
  return WithParsers([&](ParserManager& parsers) { return work(parsers, std::string(path)); });
}

// Logs the failure of `call`, and returns its result.
int32_t Passed(const char* call, int32_t result) {
  if (result < 0) MDRW_ERROR("%s() returned %#x.\n", call, result);
  return result;
}

int32_t Passed(const char* call, const std::string& path, int32_t result) {
  if (result < 0) MDRW_ERROR("%s(%s) returned %#x.\n", call, path.c_str(), result);
  return result;
}

bool Waits(uint32_t flags) { return (flags & kNoWait) == 0; }

}  // namespace

int32_t initialize() {
  return Instance::Init([](ParserManager&) { return 0; });
}

int32_t finalize() {
  const auto parsers = Instance::Get();
  Instance::Term();
  return parsers != nullptr ? Passed("_finalize", parsers->Unload()) : 0;
}

int32_t registerParserInfo(const ParserInfoArray& infos) {
  return WithParsers([&](ParserManager& parsers) {
    return Passed("g_parserManager->registerParser", parsers.Register(infos));
  });
}

int32_t unregisterParserInfo() {
  return WithParsers([](ParserManager& parsers) {
    parsers.Unregister();
    return 0;
  });
}

int32_t registerParserInterface(uint32_t parser_id, const ParserInterface& interface) {
  return WithParsers([&](ParserManager& parsers) {
    parsers.SetInterface(parser_id, interface);
    return 0;
  });
}

int32_t getParserInfoList(ParserInfoArray& out) {
  return WithParsers([&](ParserManager& parsers) {
    parsers.AppendInfos(out);
    return 0;
  });
}

int32_t getMimeType(std::string_view path, MimeTypeArray& out) {
  out.clear();
  return WithFile(path, [&](ParserManager& parsers, const std::string& file) {
    return Passed("storage->getMimeType", file, parsers.AppendMimeTypes(file, out));
  });
}

int32_t readMetadata(std::string_view path, const Metadata& request, uint32_t flags,
                     Metadata& output) {
  return WithFile(path, [&](ParserManager& parsers, const std::string& file) {
    output.clear();
    MimeTypeArray types;
    int32_t result = Passed("Storage::getMimeType", parsers.AppendMimeTypes(file, types));
    if (result < 0) return result;
    result = parsers.Use(file, request, Waits(flags), [&](const ParserInterface& parser) {
      return Passed("parserInterface->readMetadata", file,
                    parser.readMetadata(file, request, output));
    });
    if (result < 0) return Passed("storage->readMetadata", result);
    return Passed("outputMetadata.selsectSubset", output._selectSubset(request));
  });
}

int32_t writeMetadata(std::string_view path, const Metadata& input, uint32_t flags,
                      Metadata* rejected) {
  return WithFile(path, [&](ParserManager& parsers, const std::string& file) {
    MimeTypeArray types;
    int32_t result = Passed("Storage::getMimeType", parsers.AppendMimeTypes(file, types));
    if (result < 0) return result;
    if (types.empty()) {
      MDRW_LOG("WARNING", "mimeTypes none\n");
      return kNoMediaType;
    }
    Metadata accepted;
    Metadata unwanted;
    result = input.checkWriteField(types[0], accepted, rejected ? *rejected : unwanted, nullptr);
    if (Passed("Metadata::checkFormat", "inputMetadata", result) == kNoMemory) return result;
    result = parsers.Use(file, input, Waits(flags), [&](const ParserInterface& parser) {
      return Passed("parserInterface->writeMetadata", file, parser.writeMetadata(file, accepted));
    });
    return Passed("storage->writeMetadata", result);
  });
}

int32_t extractThumbnail(std::string_view path, uint32_t flags, Thumbnail& thumbnail) {
  return WithFile(path, [&](ParserManager& parsers, const std::string& file) {
    const auto extract = [&](const ParserInterface& parser) {
      return parser.extractThumbnail(file, thumbnail);
    };
    return Passed("storage->extractThumbnail",
                  parsers.Use(file, Metadata(), Waits(flags), extract));
  });
}

}  // namespace kroMetadataReaderWriter
