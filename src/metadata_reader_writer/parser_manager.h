// The registered parsers, and the one of them that is loaded.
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

  int32_t Register(const ParserInfoArray& infos);
  // A parser that is in use stays loaded until its callers are done.
  void Unregister();
  void SetInterface(uint32_t parser_id, const ParserInterface& interface);
  void AppendInfos(ParserInfoArray& out);

  int32_t AppendMimeTypes(const std::string& path, MimeTypeArray& out);

  // Gives `work` the parser for `path` and `request`, loaded. Its failure counts before that of the
  // unloading.
  int32_t Use(const std::string& path, const Metadata& request, bool wait, const Work& work);

  // Once more, for a parser that has refused it. kBusy for one in use.
  int32_t Unload();
  // The last user of a parser unloads it, so the end has nothing to wait for.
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

  // Held through a whole Use, so a storage serves one caller at a time. Taken before `lock_`.
  base::Mutex app_lock_;
  base::Mutex host_app_lock_;

  base::Mutex lock_;
  platform::Condition released_;
  std::vector<Parser> parsers_ GUARDED_BY(lock_);
  std::optional<Loaded> loaded_ GUARDED_BY(lock_);
};

}  // namespace kroMetadataReaderWriter
