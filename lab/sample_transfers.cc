#include "lab/sample_transfers.h"

#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <utility>

#include "dreb/base/file/file_reader.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/ut.h"
#include "dreb/engine/registration.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/fennox/bitmap.h"
#include "dreb/task_types/keys.h"
#include "lab/sample_package.h"

namespace lab {
namespace {

using namespace oru;

const std::filesystem::path kServiceFolder = "/run/online_files";
constexpr uint64_t kSystemSize = 1 << 20;
constexpr uint64_t kRecoverySize = 16 << 20;
// The blocks that have arrived are recorded every 32 MiB, so a smaller package would always start
// from the beginning again.
constexpr uint64_t kPackageBlocks = 1056;

constexpr char kSystem[] = "/user/update/system.vog";
constexpr char kRecovery[] = "/user/update/recovery.vog";
constexpr char kDownloadedGame[] = "/user/download/app.pkg";
constexpr char kInstalledGame[] = "/user/app/KXTA00001/app.pkg";
constexpr char kPhoto[] = "/user/av_contents/photo/photo.jpg";

std::string Noise(size_t size) {
  std::string bytes(size, '\0');
  std::mt19937_64 random(size);
  for (base::ByteWriter out = WriterAt(bytes, 0); size >= 8; size -= 8) {
    out.Little<uint64_t>(random());
  }
  return bytes;
}

// Doesn't touch a file that already exists. A new date would make it a new version, and the
// transfer would start from the beginning again.
void Publish(const char* name, std::string_view bytes) {
  const std::filesystem::path file = kServiceFolder / name;
  if (exists(file)) return;
  const std::filesystem::path unfinished = kServiceFolder / "new";
  std::ofstream(unfinished) << bytes;
  rename(unfinished, file);
}

int32_t WriteOnDevice(const char* path, std::string_view bytes) {
  OruFileEx file;
  int32_t result = OruFileUT::CreateDirectory(OruUT::getDirName(path).c_str());
  if (result >= 0) result = file.Create(path);
  return result < 0 ? result : file.WriteAllAt(bytes.data(), bytes.size(), 0);
}

void PublishUpdate() {
  Publish("system.vog", Noise(kSystemSize));
  Publish("recovery.vog", Noise(kRecoverySize));
}

int32_t AddUpdate(KroDrebTaskId& id) {
  const KroDrebDownloadItemParam items[] = {
      {"http://files.online.lab/files/system.vog", kSystem, kSystemSize, 0, 0},
      {"http://files.online.lab/files/recovery.vog", kRecovery, kRecoverySize, 0, 0}};
  KroDrebDownloadVogParam param = {};
  param.sub_type = KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE;
  param.items = items;
  param.item_count = std::size(items);
  const int32_t result = OruFileUT::CreateDirectory("/user/update");
  return result < 0 ? result : OruTaskFactory::RegisterSystemUpdate(param, id);
}

// Does for a package what only the main system can do: makes its file at full length, and its
// bitmap. The file has the package's first block, because the chunk table is in it. The bitmap
// doesn't contain that block yet, so it is fetched like the others.
int32_t PreparePackage(const char* path, uint64_t size, OruParamTransaction& values) {
  const std::string url = "http://files.online.lab/files/app.pkg";
  values.set(key::kSourceType, KRO_DREB_DOWNLOAD_SOURCE_NETWORK);
  values.set(key::kContentId, kSampleContentId);
  values.set(key::kTitleId, "KXTA00001");
  values.set(key::kTotalLength, size);
  values.set(key::kItemCount, 1);
  values.set(key::kItemSource, url);
  values.set(key::kItemDestination, path);
  values.set(key::kItemLength, size);
  values.set(key::kItemTransferred, uint64_t{0});
  values.set(key::kItemManifest, R"({"numberOfSplitFiles":1,"pieces":[{"url":")" + url +
                                     R"(","fileOffset":0,"fileSize":)" + std::to_string(size) +
                                     "}]}");
  int32_t result = WriteOnDevice(path, SamplePackage().substr(0, kPackageBlock));
  if (result >= 0) result = OruFileUT::truncate(path, size);
  const orustring bitmap = OruUT::getDirName(path) + "/app.fbm";
  return result < 0 ? result : OruFennoxBitmap::Create({.path = bitmap, .package_size = size});
}

int32_t AddPackage(KroDrebTaskId& id) {
  const auto describe = [](KroDrebTaskId, OruParamTransaction& values) {
    values.set(key::kSubType, KRO_DREB_TASK_SUB_TYPE_GAME);
    values.set(key::kSequentialOnly, true);
    values.set(key::kItemVerified, true);
    return PreparePackage(kDownloadedGame, kPackageBlocks * kPackageBlock, values);
  };
  return OruTaskManager::GetInstance()->AddTask(KRO_DREB_TASK_TYPE_DOWNLOAD, describe, id);
}

int32_t AddPlay(KroDrebTaskId& id) {
  const auto describe = [](KroDrebTaskId, OruParamTransaction& values) {
    values.set(key::kFennoxType, ORU_FENNOX_TYPE_NETWORK);
    values.set(key::kFennoxScenario, "");
    values.set(key::kFennoxLanguageMask, UINT64_MAX);
    values.set(key::kFennoxAppStatus, OruFennoxLocusList(4));
    return PreparePackage(kInstalledGame, SamplePackage().size(), values);
  };
  return OruTaskManager::GetInstance()->AddTask(KRO_DREB_TASK_TYPE_FENNOX, describe, id);
}

int32_t AddPhoto(KroDrebTaskId& id) {
  const OruUploadParam param = {.sub_type = KRO_DREB_TASK_SUB_TYPE_MEDIA_1,
                                .service = KRO_DREB_UPLOAD_SERVICE_FACEBOOK,
                                .user_id = 0x10000001,
                                .path = kPhoto,
                                .param_file = "/user/av_contents/photo/photo.json",
                                .mime_type = "image/jpeg"};
  int32_t result = WriteOnDevice(kPhoto, Noise(3 << 20));
  if (result >= 0) result = WriteOnDevice(param.param_file, R"({"meta":[{"description":"Hi"}]})");
  return result < 0 ? result : OruTaskFactory::RegisterUpload(param, id);
}

}  // namespace

std::span<const SampleTransfer> SampleTransfers() {
  static const SampleTransfer kTransfers[] = {
      {"update",
       KRO_DREB_TASK_TYPE_DOWNLOAD,
       PublishUpdate,
       AddUpdate,
       {{kSystem, "system.vog"}, {kRecovery, "recovery.vog"}}},
      {"package",
       KRO_DREB_TASK_TYPE_DOWNLOAD,
       [] { Publish("app.pkg", LargeSamplePackage(kPackageBlocks)); },
       AddPackage,
       {{kDownloadedGame, "app.pkg"}}},
      {"play",
       KRO_DREB_TASK_TYPE_FENNOX,
       [] { Publish("app.pkg", SamplePackage()); },
       AddPlay,
       {{kInstalledGame, "app.pkg"}}},
      {"photo", KRO_DREB_TASK_TYPE_UPLOAD, [] {}, AddPhoto, {{kPhoto, "photo.jpg"}}},
  };
  return kTransfers;
}

bool IsEqual(const SampleTransfer::Copy& copy) {
  std::ifstream theirs(kServiceFolder / copy.at_service);
  OruFileReader ours(copy.on_device, nullptr);
  std::string their_block(kPackageBlock, '\0'), our_block = their_block;
  for (uint64_t count = 1; count > 0;) {
    theirs.read(their_block.data(), kPackageBlock);
    if (ours.read(our_block.data(), kPackageBlock, &count) < 0) return false;
    if (std::cmp_not_equal(count, theirs.gcount()) || our_block != their_block) return false;
  }
  return true;
}

}  // namespace lab
