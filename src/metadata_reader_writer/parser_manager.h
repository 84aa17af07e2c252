// Keeps the registered parsers, and loads the one that is needed. At most one parser is loaded at a
// time.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/mutex.h"
#include "metadata_reader_writer/parser_info.h"
#include "platform/wait.h"

namespace kroMetadataReaderWriter {

class ParserManager {
 public:
  using Work = std::function<int32_t(const ParserInterface&)>;

  // Registers all parsers. Returns kAlreadyRegistered if parsers are already registered.
  int32_t Register(const ParserInfoArray& infos);
  // Forgets all parsers. One that is in use stays loaded until its callers are done.
  void Unregister();
  // Sets the functions of a parser. An id that no parser has is ignored.
  void SetInterface(uint32_t parser_id, const ParserInterface& interface);
  void AppendInfos(ParserInfoArray& out);

  // Adds the media types that the parsers assign to the path's extension. Returns kInvalid if it
  // has no extension.
  int32_t AppendMimeTypes(const std::string& path, MimeTypeArray& out);

  // Loads the parser for `path` and `request`, calls `work` with it, and unloads it if nobody else
  // uses it. If both `work` and the unloading fail, the result is that of `work`.
  //
  // While a different parser, or one that can't be shared, is in use for a file in the other
  // storage, this waits if `wait` is true, and otherwise returns kBusy. It always waits for a
  // caller who uses a file in the same storage.
  int32_t Use(const std::string& path, const Metadata& request, bool wait, const Work& work);

  // Tries again to unload a parser whose unloading has failed. Returns kBusy if it is in use.
  int32_t Unload();
  // Does nothing: the last user of a parser has unloaded it.
  void Terminate() {}

 private:
  struct Parser {
    ParserInfo info;
    std::optional<ParserInterface> interface;
  };
  struct Loaded {
    uint32_t id;
    bool shared;
    ParserInterface interface;
    int32_t users;
  };

  const Parser* Choose(const std::string& path, const Metadata& request) REQUIRES(lock_);
  int32_t Acquire(const std::string& path, const Metadata& request, bool wait,
                  ParserInterface& interface);
  int32_t Release();
  int32_t Load(const Parser& parser) REQUIRES(lock_);
  int32_t UnloadIdle() REQUIRES(lock_);

  // Lets only one caller at a time work with files of kAppStorage. It is taken before `lock_`.
  base::Mutex app_lock_;
  // Lets only one caller at a time work with files of kHostAppStorage. It is taken before `lock_`.
  base::Mutex host_app_lock_;

  base::Mutex lock_;
  platform::Condition released_;
  std::vector<Parser> parsers_ GUARDED_BY(lock_);
  std::optional<Loaded> loaded_ GUARDED_BY(lock_);
};

}  // namespace kroMetadataReaderWriter
