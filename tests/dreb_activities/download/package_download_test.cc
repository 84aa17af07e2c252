#include "base/bytes.h"
#include "base/hex.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/engine/jobs/job_manager.h"
#include "dreb/fennox/bitmap.h"
#include "dreb_activities/download/download_fixture.h"
#include "dreb_activities/download/package_jobs.h"
#include "dreb_activities/download/package_kinds.h"
#include "lab/sample_package.h"
#include "support/system_calls.h"
#include "support/unsafe_file.h"

namespace oru {
namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

constexpr uint64_t kBlock = kPackageBlock;
constexpr char kOutput[] = "/user/dreb/task/0000002a/app.pkg";
constexpr size_t kInitialCount = 0x41f4;  // where a package says how many chunks a game starts with

// Changes in a package's header: 32-bit words and their offsets.
using Changes = std::vector<std::pair<size_t, uint32_t>>;

std::string Changed(std::string package, const Changes& changes) {
  for (const auto& [offset, word] : changes) WriterAt(package, offset).Big<uint32_t>(word);
  return package;
}

class PackageDownloadTest : public DownloadTest {
 protected:
  StoredTask NewTask(KroDrebTaskSubType sub_type, const std::string& url) {
    StoredTask task = StoredDownload(sub_type);
    task[key::kContentId] = kSampleContentId;
    task[key::kTitleId] = "KXTA00001";
    task[key::kTotalLength] = uint64_t{0};
    task[key::kFennoxLanguageMask] = uint64_t{1} << 63;
    task[key::kItemSource] = url;
    return task;
  }

  // Returns a manifest that splits `package_` into three pieces.
  std::string Manifest() {
    std::ostringstream text;
    text << R"({"numberOfSplitFiles":3,"pieces":[)";
    const size_t borders[] = {0, 400'000, 800'000, package_.size()};
    for (int i = 0; i < 3; ++i) {
      const size_t size = borders[i + 1] - borders[i];
      const std::string url = server_.Put(std::to_string(i), package_.substr(borders[i], size));
      text << (i ? "," : "") << R"({"url":")" << url << R"(","fileOffset":)" << borders[i]
           << R"(,"fileSize":)" << size << "}";
    }
    return text.str() + "]}";
  }

  // Makes the task of a game whose header has been checked, with its file and an empty bitmap.
  StoredTask Prepared(bool sequential_only) {
    StoredTask task = NewTask(KRO_DREB_TASK_SUB_TYPE_GAME, server_.Put("m.json", ""));
    task[key::kSequentialOnly] = int64_t{sequential_only};  // or in 4 bytes
    task[key::kItemManifest] = Manifest();
    task[key::kItemVerified] = 1;
    task[key::kItemDestination] = kOutput;
    task[key::kItemLength] = uint64_t{package_.size()};
    task[key::kItemChunkOrderOffset] = uint64_t{0x4400};
    WriteFile(InTask("app.pkg"), "");
    fs::resize_file(InTask("app.pkg"), package_.size());
    EXPECT_EQ(OruFennoxBitmap::Create(
                  {.path = "/user/dreb/task/0000002a/app.fbm", .package_size = package_.size()}),
              0);
    return task;
  }
  static std::string ToDo(std::initializer_list<char> chunks) {
    std::string list;
    for (const char id : chunks) list += {id, 0, 3, 0};
    return list;
  }

  template <typename Activity>
  void RunWith() {
    engine_->manager().SetActivityFactory(
        [](OruTask& task) { return std::make_unique<Activity>(task); });
  }

  fs::path InTask(const char* name) const { return StoredTaskFolder(device_, kTask) / name; }
  std::string Bits() const { return ReadFile(InTask("app.fbm")).substr(256, 2); }
  bool Arrived() const { return ReadFile(InTask("app.pkg")) == package_; }
  static std::string Text(OruParamKey key) { return std::string(Stored<orustring>(key)); }
  static bool IsMissing(OruParamKey key) {
    orustring value;
    return OruParamExtraction::get(kTask, key, value) == kParamNotFound;
  }

  std::string package_ = SamplePackage();
};

TEST_F(PackageDownloadTest, AnAutomaticOneBecomesAGameAndStopsAtThePreallocation) {
  const std::string url = server_.Put("p.pkg", package_);
  Store(NewTask(KRO_DREB_TASK_SUB_TYPE_AUTOMATIC, url));
  EXPECT_EQ(Run(), "state 0, run state 2, error 80990006");
  EXPECT_EQ(CountInLog("rebooted"), 1u);
  EXPECT_EQ(CountInLog("try again"), 2u);
  EXPECT_THAT(server_.TakeRequests(), testing::Each("p.pkg?@0"));
  EXPECT_EQ(Stored(key::kSubType), 6u);
  EXPECT_EQ(Stored(key::kItemChunkOrderOffset), 17408u);
  EXPECT_TRUE(IsMissing(key::kItemPrepromoteOffset));
  EXPECT_EQ(Stored(key::kTotalLength), 0u);
  std::string manifest = Text(key::kItemManifest);
  std::erase(manifest, '\\');
  EXPECT_EQ(manifest, R"({"numberOfSplitFiles":1,"pieces":[{"fileOffset":0,"fileSize":1048576,)"
                      R"("url":")" +
                          url + R"("}]})");
}

TEST_F(PackageDownloadTest, RefusesWhatIsNotTheTasksPackage) {
  const SkippedPauses skipped;
  const struct {
    int32_t sub_type;
    const char* name;
    std::string bytes;
    const char* error;
    int32_t sub_type_after = sub_type;
  } cases[] = {
      {6, "p.zip", package_, "80990006"},
      {6, "p.pkg", Changed(package_, {{0x60, 0x39393939}}), "80990038"},
      {6, "m.json", R"({"packageDigest":")" + std::string(64, '0') + "\"," + Manifest().substr(1),
       "80990065"},
      {6, "m.json", std::string(5 << 20, ' '), "80990011"},
      {12, "p.PKG", Changed(package_, {{0x74, 27}}), "80990006", 7},
  };
  for (const auto& each : cases) {
    Store(NewTask(KroDrebTaskSubType{each.sub_type}, server_.Put(each.name, each.bytes)));
    EXPECT_EQ(Run(), "state 0, run state 2, error "s + each.error) << each.name;
    EXPECT_EQ(engine_->task(kTask).getSubType(), each.sub_type_after);
  }
  Store(NewTask(KRO_DREB_TASK_SUB_TYPE_GAME,
                server_.Put("p.pkg", Changed(package_, {{0x430, 0x7fff0000}}))));
  server_.Misbehave([](auto& answer) {
    answer.lines = "Content-Length: " + std::to_string((0x7fff0000ull << 32) + (1 << 20)) + "\r\n";
  });
  EXPECT_EQ(Run(), "state 0, run state 2, error 80990039");
  server_.Misbehave(nullptr);
  for (const auto sub_type : {KRO_DREB_TASK_SUB_TYPE_ADD_ON, KRO_DREB_TASK_SUB_TYPE_PATCH}) {
    fs::remove_all(InTask(""));
    Store(NewTask(sub_type, server_.Put("p.pkg", package_)));
    EXPECT_EQ(Run(), "state 0, run state 2, error 80990006");
    EXPECT_FALSE(fs::exists(InTask("ac.pkg")) || fs::exists(InTask("patch.pkg")));
  }
}

TEST_F(PackageDownloadTest, APreparedOneArrivesInOrderAlsoAfterAStop) {
  Store(Prepared(true));
  server_.Put("1", package_.substr(400'000, 400'000), 9 * kBlock - 400'000);
  EXPECT_EQ(RunUntil(9 * kBlock), kInterrupted);
  EXPECT_EQ(Bits(), "\xff\x80");

  Manifest();
  server_.TakeRequests();
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_THAT(server_.TakeRequests(),
              ElementsAre("1?@189824", "2?@0",       // the rest
                          "0?@0", "1?@0", "2?@0"));  // to confirm the versions
  EXPECT_TRUE(Arrived());
  EXPECT_EQ(Bits(), "\xff\xff");
  EXPECT_THAT(log_, HasSubstr("chunk #0 enable\nchunk #1 enable\nchunk #3 enable\n"));
  EXPECT_EQ(Text(key::kFennoxAppStatus), "\3\3\0\3"s);
  EXPECT_EQ(Stored(key::kItemTransferred), package_.size());

  EXPECT_EQ(Run(), kTransferred);
  EXPECT_THAT(server_.TakeRequests(), ElementsAre());
}

TEST_F(PackageDownloadTest, InChunkOrderItEndsWithTheChunksThatTheGameStartsWith) {
  Store(Prepared(false));
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_THAT(server_.TakeRequests(),
              ElementsAre("0?@0", "1?@0", "2?@0",    // for their versions
                          "0?@0",                    // to read it
                          "0?@0", "1?@0", "2?@0"));  // to confirm the versions
  EXPECT_EQ(Bits(), "\xf0\0"s);
  EXPECT_TRUE(ReadFile(InTask("app.pkg")).starts_with(package_.substr(0, 4 * kBlock)));
  EXPECT_EQ(Text(key::kFennoxToDoList), ToDo({0}));
  EXPECT_EQ(Text(key::kFennoxAppStatus), "\3\0\0\0"s);
  EXPECT_EQ(Text(key::kFennoxEngineStatus), "\3\0\0\0"s);
  EXPECT_THAT(log_, HasSubstr(" size : 196608\n"));
}

TEST_F(PackageDownloadTest, InChunkOrderANewVersionIsFetchedWholeToo) {
  package_[kInitialCount] = 2;
  Store(Prepared(false));
  server_.Misbehave([](auto& answer) { answer.cut = answer.turn < 4 ? SIZE_MAX : 0; });
  EXPECT_NE(Run(), kTransferred);
  EXPECT_EQ(Text(key::kFennoxAppStatus), "\3\0\0\0"s);

  server_.Misbehave(nullptr);
  package_ = Changed(package_, {{0x20000, 1}});
  package_[kInitialCount] = 3;
  server_.Put("m.json", Manifest());
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_TRUE(Arrived());
  EXPECT_EQ(Text(key::kFennoxAppStatus), "\3\3\0\3"s);
  EXPECT_EQ(Stored(key::kTotalLength), package_.size());
}

// While the first file is being sent, the service replaces all three, or only that one because it
// has already replaced the others.
TEST_F(PackageDownloadTest, AllItsFilesAreOfOneVersion) {
  for (const int others_replaced : {3, 0}) {  // the first three requests only ask for the versions
    SCOPED_TRACE(others_replaced);
    Store(Prepared(true));
    const std::string old_first = package_.substr(0, 400'000);
    server_.Misbehave([&](auto& answer) {
      if (answer.turn == others_replaced) {
        for (size_t at = 0x5000; at < package_.size(); at += 1000) package_[at] ^= 1;
        server_.Put("m.json", Manifest());
        server_.Put("0", old_first);
      }
      if (answer.turn == 3) server_.Put("0", package_.substr(0, 400'000));
    });
    EXPECT_EQ(Run(), kTransferred);
    server_.Misbehave(nullptr);  // it may still be using `package_`
    EXPECT_EQ(CountInLog("try again (error=0x8099006d"), 1u);
    EXPECT_TRUE(Arrived());
  }
}

TEST_F(PackageDownloadTest, AManifestThatIsOlderThanThePackageIsFetchedAnew) {
  const SkippedPauses skipped;
  const auto manifest = [&](const std::string& digest) {
    return R"({"packageDigest":")" + digest + "\"," + Manifest().substr(1);
  };
  StoredTask task = Prepared(true);
  task[key::kItemVerified] = 0;
  task[key::kItemManifest] = manifest(std::string(64, '0'));
  const auto digest = base::AsBytes(package_).subspan(0xfe0, 32);
  server_.Put("m.json", manifest(base::ToHex(digest)));
  Store(task);
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_TRUE(Arrived());
}

TEST_F(PackageDownloadTest, StoredCountsAreBelievedOnlyAsFarAsTheBitmapGoes) {
  for (const bool sequential_only : {true, false}) {
    StoredTask task = Prepared(sequential_only);
    task[key::kRunState] = 2;
    task[key::kItemLength] = task[key::kItemTransferred] = 4 * kBlock;
    task[key::kFennoxToDoList] = ToDo({3, 0, 1});
    task[key::kFennoxAppStatus] = "\0"s;  // shorter than the table
    Store(task);
    EXPECT_EQ(Run(), kTransferred);
    EXPECT_TRUE(Arrived()) << sequential_only;
    EXPECT_EQ(Text(key::kFennoxAppStatus), "\3\3\0\3"s);
  }
}

// After a kill the kernel still writes what was in its cache. Only the order of the system calls
// therefore shows what would remain after a power cut.
class PowerCutTest : public PackageDownloadTest {
 protected:
  std::string RunWatched(int sync_error = 0) {
    // Removes the validators from the answers. They would be stored before a sync too, but that is
    // harmless, since they mark no block.
    server_.Misbehave([](auto& answer) { answer.lines.erase(0, answer.lines.find('\n') + 1); });
    std::string outcome;
    bool dirty = false;
    const auto judge = [&](const SystemCall& call) {
      const std::string name = call.File().filename();
      const bool sync = call.data.nr == SYS_fsync || call.data.nr == SYS_fdatasync;
      if (name == "app.pkg") {
        syncs_ += sync;
        dirty = !sync || sync_error != 0;
        return sync ? sync_error : 0;
      }
      if (name.starts_with("app.fbm") || name.ends_with(".pdb")) early_writes_ += dirty;
      return 0;
    };
    InterceptCalls({SYS_write, SYS_pwrite64, SYS_fsync, SYS_fdatasync}, judge,
                   [&] { outcome = Run(); });
    return outcome;
  }

  int syncs_ = 0;
  int early_writes_ = 0;
};

TEST_F(PowerCutTest, InOrderNothingNamesABlockBeforeItsSync) {
  package_ = LargeSamplePackage(600);
  StoredTask task = Prepared(true);
  task[key::kItemPrepromoteOffset] = 2 * kBlock;
  Store(task);
  EXPECT_EQ(RunWatched(), kTransferred);
  EXPECT_TRUE(Arrived());
  EXPECT_EQ(early_writes_, 0);
  EXPECT_EQ(syncs_, 3) << "for the installer, after 32 MiB, and at the end";
}

TEST_F(PowerCutTest, NorInChunkOrder) {
  package_ = LargeSamplePackage(600);
  StoredTask task = Prepared(false);
  task[key::kFennoxToDoList] = ToDo({0, 1, 3});
  Store(task);
  EXPECT_EQ(RunWatched(), kTransferred);
  EXPECT_TRUE(Arrived());
  EXPECT_EQ(early_writes_, 0);
  EXPECT_EQ(syncs_, 5) << "for the table, after each chunk, and after 32 MiB";
}

TEST_F(PowerCutTest, AfterASyncThatFailsNoBlockCounts) {
  Store(Prepared(true));
  EXPECT_EQ(RunWatched(EIO), "state 0, run state 2, error 80020005");
  EXPECT_EQ(Bits(), "\0\0"s);
  EXPECT_EQ(Stored(key::kItemTransferred), 0u);
}

TEST_F(PackageDownloadTest, WhicheverSyncFailsACompletePackageIsOnTheDisk) {
  const SkippedPauses skipped;
  for (const bool sequential_only : {true, false}) {
    bool failed = true;
    for (int failing = 0; failed; ++failing) {
      StoredTask task = Prepared(sequential_only);
      task[key::kFennoxToDoList] = ToDo({0, 1, 3});
      Store(task);
      UnsafeFile package(InTask("app.pkg"));
      failed = package.Run(failing, [&] { EXPECT_EQ(Run(), kTransferred); });
      EXPECT_TRUE(package.safe() == package_) << failing;
    }
  }
}

// Downloads a game as on the main system, which has an installer and can reserve a file's blocks.
class InstalledGame : public OruActDlPkgGame {
 public:
  using OruActDlPkgGame::OruActDlPkgGame;

 private:
  int32_t preallocate(const orustring& path, uint64_t size) override {
    return OruFileUT::truncate(path.c_str(), size);
  }
  int32_t install(const orustring&, const orustring&) override {
    return task_.Cancel() == kRefused ? 0 : kFailed;
  }
};

// The first requests come while the server restarts.
void Restart(FileServer::Answer& answer) {
  if (answer.turn < 4) answer.status = 503;
}

TEST_F(PackageDownloadTest, WithAnInstallerAGameGoesFromItsManifestToItsFollowUpTask) {
  Store(NewTask(KRO_DREB_TASK_SUB_TYPE_GAME, server_.Put("m.json", Manifest() + "\0junk"s)));
  WriteFile(Host("app/KXTA00001/app.fbm.backup"), "of an older install");
  RunWith<InstalledGame>();
  const SkippedPauses skipped;
  server_.Misbehave(Restart);
  UnsafeFile copied_bitmap(Host("app/KXTA00001/app.fbm"));
  copied_bitmap.Run(-1, [&] { EXPECT_EQ(Run(), "state 3, run state 4, error 0"); });
  EXPECT_EQ(server_.TakeRequests().at(0), "m.json@0");
  EXPECT_EQ(Text(key::kItemManifest), Manifest());
  EXPECT_EQ(Text(key::kItemDestination), kOutput);
  EXPECT_EQ(Bits(), "\xf0\0"s);
  const std::string bitmap = copied_bitmap.safe();
  EXPECT_EQ(bitmap, ReadFile(InTask("app.fbm")));
  EXPECT_EQ(bitmap.substr(4, 9), "KXTA00001");
  EXPECT_EQ(bitmap.substr(0x60, 32), package_.substr(0xfe0, 32));
  EXPECT_FALSE(fs::exists(Host("app/KXTA00001/app.fbm.backup")));
  EXPECT_NE(engine_->manager().FindFennox("KXTA00001"), nullptr);
}

TEST_F(PackageDownloadTest, ItsUrlMayHaveAQueryWithAnyCharacters) {
  const SkippedPauses skipped;
  fs::create_directories(Host("app/KXTA00001"));
  for (const char* url : {"p.pkg?signature=a/b.c+d==", "get?file=p.pkg", "get.php?file=p.pkg"}) {
    fs::remove_all(InTask(""));
    server_.Put("get", package_);
    server_.Put("get.php", package_);
    server_.Put("p.pkg", package_);
    Store(NewTask(KRO_DREB_TASK_SUB_TYPE_GAME, server_.Url(url)));
    RunWith<InstalledGame>();
    server_.Misbehave(Restart);
    EXPECT_EQ(Run(), "state 3, run state 4, error 0") << url;
  }
}

TEST_F(PackageDownloadTest, AManifestMayComeInAnyFormAndIsStoredOnlyWhole) {
  const std::string manifest = Manifest();
  const std::string length = "Content-Length: " + std::to_string(manifest.size()) + "\r\n";
  std::ostringstream chunked;
  chunked << std::hex << manifest.size() << "\r\n" << manifest << "\r\n0\r\n\r\n";
  const struct {
    const char* name;
    std::string lines;
    std::string body;
    const char* error = nullptr;  // null: it arrives
  } cases[] = {
      {"chunked", "Transfer-Encoding: chunked\r\n", chunked.str()},
      {"without a length", "", manifest},
      {"chunked, half", "Transfer-Encoding: chunked\r\n", chunked.str().substr(0, 200), "80431064"},
      {"half", length, manifest.substr(0, 200), "80431064"},
      {"half, without a length", "", manifest.substr(0, 200), "80848101"},
      {"a login page", "", "<html>", "80848101"},
      {"an empty answer", length, "", "80431064"},
      {"without pieces", "", R"({"numberOfSplitFiles":1})", "80990050"},
      {"too long", "", manifest + std::string(1 << 20, ' '), "80990011"},
  };
  const SkippedPauses skipped;
  fs::create_directories(Host("app/KXTA00001"));
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    fs::remove_all(InTask(""));
    StoredTask task = NewTask(KRO_DREB_TASK_SUB_TYPE_GAME, server_.Put("m.json", manifest));
    // As if an older version of the engine had stored half a manifest, because its connection
    // broke.
    if (each.error != nullptr) task[key::kItemManifest] = manifest.substr(0, 100);
    Store(task);
    RunWith<InstalledGame>();
    server_.Misbehave([&](FileServer::Answer& answer) {
      if (answer.body != manifest) return;
      answer.lines = each.lines;
      answer.body = each.body;
      answer.cut = each.body.size();
    });
    server_.TakeRequests();
    if (each.error != nullptr) {
      EXPECT_EQ(Run(), std::string("state 0, run state 2, error ") + each.error);
      EXPECT_EQ(server_.TakeRequests().size(), 3u);
      server_.Misbehave(nullptr);
    }
    EXPECT_EQ(Run(), "state 3, run state 4, error 0");
    server_.Misbehave(nullptr);
  }
}

// Calls the steps that would follow if the installer could prohibit the game's launch.
class UnlockedPatch : public OruActDlPkgGamePatch {
 public:
  using OruActDlPkgGamePatch::OruActDlPkgGamePatch;

 private:
  int32_t install(const orustring& title_id, const orustring& path) override {
    return preInstallForGameDownload(title_id, path);
  }
};

TEST_F(PackageDownloadTest, APatchThatIsNotAppliedComesBackFromItsStage) {
  const std::string both = Changed(package_, {{0x10, 3},
                                              {0x2020, 0x80},
                                              {0x2030, 0x3000},
                                              {0x2034, 0x180},
                                              {0x2040, 0x1008},
                                              {0x2050, 0x4000},
                                              {0x2054, 0x400},
                                              {0x3000, 0xd2560100}});
  const std::string patch = Changed(both, {{0x78, 1 << 30}, {0x301c, 0x402}, {0x3140, 7}});
  WriteFile(Host("app/KXTA00001/app.pkg"), Changed(both, {{0x301c, 2}, {0x3020, 7}}));
  WriteFile(Host("patch/KXTA00001/patch.fbm.backup"), "of an older patch");
  WriteFile(InTask("patch.pkg"), patch);
  WriteFile(InTask("patch.fbm"), "bits");
  StoredTask game = NewTask(KRO_DREB_TASK_SUB_TYPE_GAME, "");
  game[key::kType] = KRO_DREB_TASK_TYPE_FENNOX;
  game[key::kFennoxType] = 2;
  WriteStoredTask(device_, 1, game);
  StoredTask task = NewTask(KRO_DREB_TASK_SUB_TYPE_PATCH, "");
  task[key::kRunState] = 3;
  task[key::kItemDestination] = "/user/dreb/task/0000002a/patch.pkg";
  Store(task);
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_FALSE(fs::exists(Host("patch/KXTA00001/patch.fbm.new")));

  RunWith<UnlockedPatch>();
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_EQ(ReadFile(Host("patch/KXTA00001/patch.fbm.new")), "bits");
  EXPECT_FALSE(fs::exists(Host("patch/KXTA00001/patch.fbm.backup")));
  EXPECT_TRUE(ReadFile(InTask("patch.pkg")) == patch);
  EXPECT_FALSE(RunningEngine::Stored<bool>(1, key::kFennoxPatchStaged));
  EXPECT_EQ(engine_->manager().taskFetchUnlock(1), kRefused) << "it is still locked";
}

TEST_F(PackageDownloadTest, ACancelEndsTheWaitForAPreallocationThatHasNotBegun) {
  struct Blocker : OruJob {
    Blocker() : OruJob("") {}
    int32_t Run() override {
      return Eventually([&] { return IsCanceled(); });
    }
  };
  ASSERT_EQ(OruJobManager::Enqueue(MakeShared<Blocker>()), 0);
  OruActCancel cancel;
  const std::jthread canceller([&] {
    AwaitTimedWait(std::chrono::milliseconds(1), std::chrono::milliseconds(200));
    cancel.cancel();
  });
  EXPECT_EQ(RequestUfsTruncate("/user/file", 1, &cancel), kCanceled);
  EXPECT_FALSE(fs::exists(Host("file")));
}

}  // namespace
}  // namespace oru
