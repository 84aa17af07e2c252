#include "metadata_reader_writer/parser_manager.h"

#include <algorithm>

#include "common_lib/frame/no_memory.h"
#include "metadata_reader_writer/log.h"

namespace kroMetadataReaderWriter {
namespace {

StorageId StorageOf(std::string_view path) {
  return path.starts_with("/hostapp") ? kHostAppStorage : kAppStorage;
}

bool Has(const std::vector<uint32_t>& list, uint32_t number) {
  return std::ranges::find(list, number) != list.end();
}

// Returns the path's extension without the dot, or null if it has none.
const char* ExtensionOf(const std::string& path) {
  const size_t dot = path.rfind('.');
  if (dot != std::string::npos) return path.c_str() + dot + 1;
  MDRW_ERROR("%s has no extension and MDRW can't guess mimeType.\n", path.c_str());
  return nullptr;
}

}  // namespace

int32_t ParserManager::Register(const ParserInfoArray& infos) {
  std::vector<Parser> parsers;
  for (const ParserInfo& info : infos) parsers.push_back({info, std::nullopt});
  const base::Lock hold(lock_);
  if (!parsers_.empty()) {
    return MDRW_FAIL(kAlreadyRegistered, "g_parserInfoTable has already been set up.\n");
  }
  parsers_ = std::move(parsers);
  return 0;
}

void ParserManager::Unregister() {
  const base::Lock hold(lock_);
  parsers_.clear();
}

void ParserManager::SetInterface(uint32_t parser_id, const ParserInterface& interface) {
  const base::Lock hold(lock_);
  const auto parser = std::ranges::find_if(
      parsers_, [&](const Parser& each) { return each.info.parserId == parser_id; });
  if (parser != parsers_.end()) parser->interface = interface;
}

void ParserManager::AppendInfos(ParserInfoArray& out) {
  const base::Lock hold(lock_);
  for (const Parser& parser : parsers_) out.push_back(parser.info);
}

int32_t ParserManager::AppendMimeTypes(const std::string& path, MimeTypeArray& out) {
  const char* const extension = ExtensionOf(path);
  if (extension == nullptr) return kInvalid;
  const base::Lock hold(lock_);
  for (const Parser& parser : parsers_) {
    if (!Has(parser.info.storageIds, StorageOf(path))) continue;
    for (const SupportedExtension& supported : parser.info.extensions) {
      if (supported.extension == extension) out.push_back(supported.mimeType);
    }
  }
  return 0;
}

const ParserManager::Parser* ParserManager::Choose(const std::string& path,
                                                   const Metadata& request) {
  const std::span<const Parser> parsers = parsers_;
  const auto first = [&](auto fits) -> const Parser* {
    const auto parser = std::ranges::find_if(parsers, [&](const Parser& each) {
      return each.info.parserId != Metadata::kNotSet &&
             Has(each.info.storageIds, StorageOf(path)) && fits(each.info);
    });
    return parser != parsers.end() ? &*parser : nullptr;
  };
  const Parser* parser = nullptr;
  if (request.parserId != Metadata::kNotSet) {
    parser = first([&](const ParserInfo& info) { return info.parserId == request.parserId; });
    if (parser == nullptr) MDRW_ERROR("specified parserId(%#x) is invalid.\n", request.parserId);
  } else if (request.mimeType != Metadata::kNotSet) {
    parser = first([&](const ParserInfo& info) { return Has(info.mimeTypes, request.mimeType); });
    if (parser == nullptr) MDRW_ERROR("specified mimeType(%#x) is invalid.\n", request.mimeType);
  } else if (const char* const extension = ExtensionOf(path)) {
    parser = first([&](const ParserInfo& info) {
      return std::ranges::count(info.extensions, extension, &SupportedExtension::extension) > 0;
    });
    if (parser == nullptr) MDRW_ERROR("specified extension(%s) is not registered.\n", extension);
  }
  return parser;
}

int32_t ParserManager::Use(const std::string& path, const Metadata& request, bool wait,
                           const Work& work) {
  const base::Lock one_caller(StorageOf(path) == kAppStorage ? app_lock_ : host_app_lock_);
  ParserInterface interface;
  if (const int32_t result = Acquire(path, request, wait, interface); result < 0) {
    return MDRW_FAIL(result, "g_parserManager->acquireParser() returned %#x.\n", result);
  }
  const int32_t result = frame::OrNoMemory(kNoMemory, [&] { return work(interface); });
  const int32_t released = Release();
  if (released < 0) MDRW_ERROR("g_parserManager->releaseparser() returned %#x.\n", released);
  return result < 0 ? result : released;
}

int32_t ParserManager::Acquire(const std::string& path, const Metadata& request, bool wait,
                               ParserInterface& interface) {
  const base::Lock hold(lock_);
  // Parsers may be registered or forgotten during a wait, so the parser is chosen again after each.
  for (;; released_.Wait(lock_)) {
    const Parser* const parser = Choose(path, request);
    if (parser == nullptr) return kInvalid;
    const bool is_loaded = loaded_ && loaded_->id == parser->info.parserId;
    if (loaded_ && loaded_->users > 0 && !(is_loaded && loaded_->shared)) {
      if (wait) continue;
      return kBusy;
    }
    if (!is_loaded) {
      if (const int32_t result = Load(*parser); result < 0) return result;
    }
    ++loaded_->users;
    interface = loaded_->interface;
    return 0;
  }
}

int32_t ParserManager::Release() {
  const base::Lock hold(lock_);
  released_.NotifyAll();
  return --loaded_->users == 0 ? UnloadIdle() : 0;
}

int32_t ParserManager::Load(const Parser& parser) {
  const uint32_t id = parser.info.parserId;
  if (const int32_t result = UnloadIdle(); result < 0) return result;
  if (!parser.interface) {
    return MDRW_FAIL(kNotSetUp, "parser's interface is not registered yet. parserId=%#x.\n", id);
  }
  if (const int32_t result = parser.interface->initialize(); result < 0) {
    return MDRW_FAIL(result, "parserInterface->initialize() returned %#x. parserId=%#x.\n", result,
                     id);
  }
  loaded_ = Loaded{id, parser.info.shared, *parser.interface, 0};
  return 0;
}

int32_t ParserManager::Unload() {
  const base::Lock hold(lock_);
  return UnloadIdle();
}

int32_t ParserManager::UnloadIdle() {
  if (!loaded_) return 0;
  if (loaded_->users > 0) return kBusy;
  if (const int32_t result = loaded_->interface.finalize(); result < 0) {
    return MDRW_FAIL(result, "parserInterface->finalize() returned %#x. parserId=%#x.\n", result,
                     loaded_->id);
  }
  loaded_.reset();
  return 0;
}

}  // namespace kroMetadataReaderWriter
