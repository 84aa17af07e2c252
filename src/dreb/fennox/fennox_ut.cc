#include "dreb/fennox/fennox_ut.h"

#include <algorithm>

#include "dreb/base/file/file_reader.h"
#include "dreb/package/yn_resolver.h"
#include "dreb/task_types/task_path_util.h"
#include "dreb/task_types/task_value_cnv.h"
#include "platform/log.h"

namespace oru {
namespace {

using Paths = OruTaskPathUtil;

orustring PackagePath(std::string_view title_id, bool patch) {
  orustring path;
  (patch ? Paths::GetPatchDirectoryName : Paths::GetAppDirectoryName)(title_id, path);
  Paths::CombinePath(path, patch ? Paths::GetGamePatchPkgFileName() : Paths::GetAppPkgFileName(),
                     path);
  return path;
}

int32_t OpenPackage(const orustring& path, OruFileReader& reader, OruPkgInformation& info) {
  const int32_t result = reader.open(path.c_str(), 0);
  return result < 0 ? result : OruYnResolver::GetPkgInfo(reader, info);
}

int32_t LoadTable(OruReader& reader, const OruPkgInformation::Table& table, int32_t if_missing,
                  OruFennoxChunkResolver& resolver) {
  return table.present ? resolver.Load(reader, table.offset, table.size) : if_missing;
}

int32_t OpenBitmapOf(orustring path, OruFennoxBitmap& bitmap) {
  Paths::ChangeExtensionForFennoxBitmap(path, path);
  return bitmap.open(path.c_str());
}

}  // namespace

int32_t OruFennoxUT::ReflectProgress(const OruFennoxIdList& ids,
                                     const OruFennoxChunkResolver& resolver,
                                     const OruFennoxBitmap& bitmap, uint64_t& installed,
                                     uint64_t& total) {
  uint32_t block_size = 0;
  uint64_t package_size = 0, bytes = 0;
  int32_t result = bitmap.GetBlockSize(block_size);
  if (result == 0) result = bitmap.GetPackageSize(package_size);
  if (result == 0) result = OruFennoxBitmapBlock::CalcBitmapSize(package_size, block_size, bytes);
  if (result < 0) return result;

  oruvector<uint8_t> bits(bytes);
  OruFennoxBitmapBlock wanted;
  wanted.Attach(bits.data(), block_size, package_size);
  OruFennoxMChunkList mchunks;
  for (const uint16_t id : ids) {
    mchunks.clear();
    if (const int32_t error = resolver.getMchunkList(id, mchunks); error < 0) return error;
    for (const OruFennoxMchunk& mchunk : mchunks) wanted.SetBits(mchunk.offset, mchunk.length);
  }
  uint64_t needed = 0, present = 0;
  result = wanted.GetBits(needed);
  if (result == 0) result = bitmap.GetIntersectedBits(wanted, present);
  if (result < 0) return result;
  installed = present * block_size;
  total = needed * block_size;
  return 0;
}

int32_t OruFennoxUT::ReflectProgress(const OruFennoxToDoList& to_do,
                                     const OruFennoxChunkResolver& resolver,
                                     const OruFennoxBitmap& bitmap, uint64_t& installed,
                                     uint64_t& total) {
  OruFennoxIdList ids(to_do.size());
  std::ranges::transform(to_do, ids.begin(), &KroFennoxToDo::chunk_id);
  return ReflectProgress(ids, resolver, bitmap, installed, total);
}

int32_t OruFennoxUT::ReflectProgress(const OruFennoxIdList& ids, const OruFennoxToDoList& to_do,
                                     const OruFennoxChunkResolver& resolver,
                                     const OruFennoxBitmap& bitmap, uint64_t& installed,
                                     uint64_t& total) {
  OruFennoxIdList wanted = ids;
  std::erase_if(wanted, [&](uint16_t id) {
    return std::ranges::find(to_do, id, &KroFennoxToDo::chunk_id) == to_do.end();
  });
  return ReflectProgress(wanted, resolver, bitmap, installed, total);
}

uint64_t OruFennoxUT::SumLength(const OruFennoxMChunkList& list) {
  uint64_t sum = 0;
  for (const OruFennoxMchunk& mchunk : list) sum += mchunk.length;
  return sum;
}

int32_t OruFennoxUT::MergeChunkStatus(const OruFennoxLocusList& app,
                                      const OruFennoxLocusList& patch, OruFennoxLocusList& merged) {
  if (app.empty()) {
    platform::Log("Invalid chunk count (app_chunk_cuunt=0)\n");
    return kBadArgument;
  }
  if (!patch.empty() && patch.size() < app.size()) {
    platform::Log(
        "Invalid chunk count (patch_chunk_count < app_chunk_count) : app_chunk_cuunt=%zu, "
        "patch_chunk_count=%zu\n",
        app.size(), patch.size());
    return kBadArgument;
  }
  OruFennoxLocusList lower = patch.empty() ? app : patch;
  for (size_t id = 0; id < app.size(); ++id) lower[id] = std::min(lower[id], app[id]);
  merged.swap(lower);
  return 0;
}

int32_t OruFennoxUT::GenerateChunkStatusFromBitmap(const OruFennoxBitmap& bitmap,
                                                   const OruFennoxChunkResolver& resolver,
                                                   int8_t initial, OruFennoxLocusList& status) {
  const auto is_there = [&](const OruFennoxMchunk& mchunk) {
    return bitmap.IsBlockEnabled(mchunk.offset, mchunk.length);
  };
  status.assign(resolver.getChunkCount(), initial);
  for (uint16_t id = 0; id < status.size(); ++id) {
    OruFennoxMChunkList mchunks;
    if (resolver.getMchunkList(id, mchunks) == 0 && std::ranges::all_of(mchunks, is_there)) {
      status[id] = ORU_FENNOX_LOCUS_LOCAL_FAST;
    }
  }
  return 0;
}

uint64_t OruFennoxUT::getLanguageBit(int32_t language) {
  return language >= 0 && language < 64 ? uint64_t{1} << (63 - language) : 0;
}

uint64_t OruFennoxUT::getSystemLanguageBit() { return getLanguageBit(OruUT::getSystemLanguage()); }

int32_t OruFennoxUT::GetScenarioId(const orustring& label, const OruFennoxChunkResolver& resolver,
                                   uint16_t& id) {
  if (label.empty()) return resolver.getDefaultScenarioId(id);
  id = static_cast<uint16_t>(OruTaskValueCnv::cnvString2Val(label));
  return 0;
}

int32_t OruFennoxUT::LoadPackage(const orustring& path, OruPkgInformation& info,
                                 OruFennoxChunkResolver& resolver, const OruCancel* cancel) {
  OruFileReader reader(cancel);
  const int32_t result = OpenPackage(path, reader, info);
  return result < 0 ? result : LoadTable(reader, info.chunk_table, kNoChunkTable, resolver);
}

int32_t OruFennoxUT::LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                       const OruCancel* cancel) {
  OruPkgInformation info;
  return LoadPackage(PackagePath(title_id, false), info, resolver, cancel);
}

int32_t OruFennoxUT::LoadChunkResolver(std::string_view title_id, OruFennoxChunkResolver& resolver,
                                       OruFennoxChunkResolver& second, const OruCancel* cancel) {
  OruFileReader reader(cancel);
  OruPkgInformation info;
  int32_t result = OpenPackage(PackagePath(title_id, true), reader, info);
  if (result == 0) result = LoadTable(reader, info.chunk_table, kNoPatchChunkTable, resolver);
  return result < 0 ? result : LoadTable(reader, info.second_table, kNoSecondChunkTable, second);
}

int32_t OruFennoxUT::LoadAppFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                         const OruCancel*) {
  return OpenBitmapOf(PackagePath(title_id, false), bitmap);
}

int32_t OruFennoxUT::LoadPatchFennoxBitmap(std::string_view title_id, OruFennoxBitmap& bitmap,
                                           const OruCancel*) {
  return OpenBitmapOf(PackagePath(title_id, true), bitmap);
}

}  // namespace oru
