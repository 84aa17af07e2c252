// Every kind of download against a table of faults of servers and connections. After each fault,
// either the device has the server's file, or the task has failed, and succeeds once the fault is
// gone.
#include "dreb/base/http/http_client.h"
#include "dreb/fennox/bitmap.h"
#include "dreb_activities/download/download_fixture.h"
#include "lab/sample_package.h"

namespace oru {
namespace {

using Answer = FileServer::Answer;

constexpr size_t kCut = 300'000;  // in the middle of a block

void Replace(Answer& answer, std::string body, std::string lines) {
  answer.status = 200;
  answer.body = std::move(body);
  answer.lines = std::move(lines);
}

void GiveLoginPage(Answer& answer, size_t size) {
  Replace(answer, std::string(size, 'x'), "Content-Length: " + std::to_string(size) + "\r\n");
}

// Returns the line with the "ETag".
std::string TagOf(const Answer& answer) {
  return answer.lines.substr(0, answer.lines.find('\n') + 1);
}

// Answers a request for a range with status 200 and the whole file.
void IgnoreRange(Answer& answer, const std::string& file) {
  Replace(answer, file, TagOf(answer) + "Content-Length: " + std::to_string(file.size()) + "\r\n");
}

// Each answer comes from another mirror, which has its own tag for the file.
void ChangeMirror(Answer& answer) {
  answer.lines.replace(0, TagOf(answer).size(),
                       "ETag: \"" + std::to_string(answer.turn) + "\"\r\n" +
                           "Last-Modified: Mon, 01 Jan 2024 00:00:00 GMT\r\n");
}

enum Transfer { kUpdate, kPackage, kPlay };

class FaultyServerTest : public DownloadTest, public testing::WithParamInterface<Transfer> {
 protected:
  StoredTask Update() {
    StoredTask task = StoredSystemUpdate(0);
    task[key::kItemDestination] = "/user/update/app.pkg";
    WriteFile(Host("update/app.pkg.net.temp"), std::string(package_.size(), '\0'));
    std::filesystem::remove(Host("update/app.pkg"));
    return task;
  }
  StoredTask Package() {
    StoredTask task = StoredDownload(KRO_DREB_TASK_SUB_TYPE_GAME);
    task[key::kContentId] = kSampleContentId;
    task[key::kSequentialOnly] = task[key::kItemVerified] = 1;
    SetFile(task, "download");
    return task;
  }
  StoredTask Play() {
    StoredTask task = {{key::kType, KRO_DREB_TASK_TYPE_FENNOX},
                       {key::kRunState, 0},
                       {key::kItemCount, 1},
                       {key::kFennoxType, ORU_FENNOX_TYPE_NETWORK},
                       {key::kFennoxScenario, ""},
                       {key::kFennoxLanguageMask, UINT64_MAX},
                       {key::kFennoxAppStatus, std::string(4, '\0')}};
    SetFile(task, "app/KXTA00001");
    return task;
  }
  // Creates the package's file with its full length, but with only the block that contains the
  // chunk table.
  void SetFile(StoredTask& task, const std::string& folder) {
    std::string file = package_.substr(0, kPackageBlock);
    file.resize(package_.size());
    WriteFile(Host(folder + "/app.pkg"), file);
    const std::string user = "/user/" + folder;
    task[key::kTitleId] = "KXTA00001";
    task[key::kItemDestination] = user + "/app.pkg";
    task[key::kItemManifest] = R"({"numberOfSplitFiles":1,"pieces":[{"url":")" +
                               server_.Url("app.pkg") + R"(","fileOffset":0,"fileSize":)" +
                               std::to_string(package_.size()) + "}]}";
    const orustring bitmap(user + "/app.fbm");
    EXPECT_EQ(OruFennoxBitmap::Create({.path = bitmap, .package_size = package_.size()}), 0);
  }

  void Begin() {
    server_.Misbehave(nullptr);
    server_.Put("app.pkg", package_);
    StoredTask task = GetParam() == kUpdate    ? Update()
                      : GetParam() == kPackage ? Package()
                                               : Play();
    task[key::kItemSource] = server_.Url("app.pkg");
    task[key::kTotalLength] = task[key::kItemLength] = uint64_t{package_.size()};
    Store(task);
    server_.TakeRequests();
  }
  // Returns whether the task has ended without an error.
  bool Succeeds() {
    const SkippedPauses skipped;
    return Run().ends_with("error 0");
  }

  std::string Arrived() const {
    constexpr const char* kFiles[] = {"update/app.pkg", "download/app.pkg",
                                      "app/KXTA00001/app.pkg"};
    return ReadFile(Host(kFiles[GetParam()]));
  }

  const std::string package_ = SamplePackage();
  const std::string next_version_ = [this] {
    std::string next = package_;
    for (size_t at = 0x5000; at < next.size(); at += 100) next[at] ^= 1;
    return next;
  }();
};

TEST_P(FaultyServerTest, AFileArrivesWholeOrTheTaskSaysThatItFailed) {
  const struct {
    const char* name;
    FileServer::Fault fault;
    bool arrives = false;  // in spite of the fault
  } cases[] = {
      {"breaks every 300,000 bytes", [](Answer& a) { a.cut = kCut; }, true},
      {"breaks, and comes from two servers in turns, with tags and dates of their own",
       [](Answer& a) {
         a.cut = kCut;
         a.lines.replace(0, TagOf(a).size(),
                         a.turn % 2 == 0 ? "ETag: \"a\"\r\nLast-Modified: yesterday\r\n"
                                         : "ETag: \"b\"\r\nLast-Modified: today\r\n");
       },
       true},
      {"breaks, and then ignores ranges",
       [&](Answer& a) { a.turn == 0 ? void(a.cut = kCut) : IgnoreRange(a, package_); }, true},
      {"breaks, and then gives the file's beginning as a range",
       [&](Answer& a) {
         if (a.turn == 0) return void(a.cut = kCut);
         a.body = package_.substr(0, a.body.size());
         a.lines = "Content-Length: " + std::to_string(a.body.size()) + "\r\n";
       }},
      {"breaks, and then gives parts without a total",
       [](Answer& a) {
         if (a.turn == 0) return void(a.cut = kCut);
         if (a.status != 206) return;
         a.body.resize(std::min<size_t>(a.body.size(), 200'000));
         a.lines = TagOf(a) + "Content-Length: " + std::to_string(a.body.size()) +
                   "\r\nContent-Range: bytes " + std::to_string(a.start) + "-" +
                   std::to_string(a.start + a.body.size() - 1) + "/*\r\n";
       },
       true},
      {"breaks, and then gives errors until it has restarted",
       [](Answer& a) {
         if (a.turn == 0) a.cut = kCut;
         if (a.turn > 0 && a.turn < 6) a.status = 503;
       },
       true},
      {"a login page", [](Answer& a) { GiveLoginPage(a, 78'000); }},
      {"a login page of unknown length",
       [](Answer& a) { Replace(a, std::string(78'000, 'x'), ""); }},
      {"a longer file",
       [&](Answer& a) { Replace(a, package_ + "x", "Content-Length: 1048577\r\n"); }},
      {"half a file",
       [&](Answer& a) { Replace(a, package_.substr(1 << 19), "Content-Length: 524288\r\n"); }},
      {"an error", [](Answer& a) { a.status = 503; }},
      {"no answer after the first", [](Answer& a) { a.cut = a.turn == 0 ? kCut : 0; }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    Begin();
    server_.Misbehave(each.fault);
    EXPECT_EQ(Succeeds(), each.arrives) << log_;
    server_.Misbehave(nullptr);
    EXPECT_TRUE(each.arrives || Succeeds()) << log_;
    EXPECT_TRUE(Arrived() == package_);
  }
}

TEST_P(FaultyServerTest, WhatHasArrivedIsNotFetchedAgain) {
  const std::string name = GetParam() == kUpdate ? "app.pkg@" : "app.pkg?@";
  for (const bool mirrors : {false, true}) {
    Begin();
    server_.Misbehave([mirrors](Answer& a) {
      a.cut = kCut;
      if (mirrors) ChangeMirror(a);
    });
    EXPECT_TRUE(Succeeds()) << log_;
    EXPECT_THAT(server_.TakeRequests(), testing::ElementsAre(name + "0", name + "262144",
                                                             name + "524288", name + "786432"));
  }
  for (const size_t page_size : {0, 78'000, 500'000}) {
    Begin();
    server_.Misbehave(
        [page_size](Answer& a) { a.turn == 0 ? void(a.cut = kCut) : GiveLoginPage(a, page_size); });
    EXPECT_FALSE(Succeeds());
    engine_->Restart();
    server_.Misbehave(nullptr);
    server_.TakeRequests();
    EXPECT_TRUE(Succeeds()) << log_;
    EXPECT_THAT(server_.TakeRequests(), testing::ElementsAre(name + "262144"));
  }
}

TEST_P(FaultyServerTest, ASilentServerIsGivenUpAndAskedLater) {
  Begin();
  server_.Put("app.pkg", package_, kCut);
  OruHttpClient::CreateParam param("");
  param.receive_timeout_s = 1;
  OruHttpClient impatient(param);
  OruHttpClient* const usual = std::exchange(OruHttpClient::m_shared, &impatient);
  EXPECT_FALSE(Succeeds());
  OruHttpClient::m_shared = usual;
  server_.Put("app.pkg", package_);
  EXPECT_TRUE(Succeeds()) << log_;
  EXPECT_TRUE(Arrived() == package_);
}

TEST_P(FaultyServerTest, TwoVersionsNeverMix) {
  enum { kWithinARun, kAfterARestart, kAfterARestartAndAnAnswerWithoutATag };
  for (const int when : {kWithinARun, kAfterARestart, kAfterARestartAndAnAnswerWithoutATag}) {
    SCOPED_TRACE(when);
    Begin();
    if (when != kWithinARun) {
      server_.Misbehave([when](Answer& a) {
        a.cut = a.turn == 0 ? kCut : 0;
        if (a.turn == 0 && when != kAfterARestart) a.lines.erase(0, TagOf(a).size());
      });
      EXPECT_FALSE(Succeeds());
      engine_->Restart();
      server_.Misbehave(nullptr);
      server_.Put("app.pkg", next_version_);
    } else {
      server_.Misbehave([this](Answer& a) {
        if (a.turn > 0) return;
        a.cut = kCut;
        server_.Put("app.pkg", next_version_);
      });
    }
    // A game that is played keeps the version that it was installed from, so its task fails.
    const bool replaces = GetParam() != kPlay;
    EXPECT_EQ(Succeeds(), replaces) << log_;
    server_.Misbehave(nullptr);
    if (!replaces) {
      server_.Put("app.pkg", package_);
      EXPECT_TRUE(Succeeds()) << log_;
    }
    EXPECT_TRUE(Arrived() == (replaces ? next_version_ : package_));
  }
}

std::string NameOf(const testing::TestParamInfo<Transfer>& test) {
  constexpr const char* kNames[] = {"Update", "Package", "Play"};
  return kNames[test.param];
}

INSTANTIATE_TEST_SUITE_P(Transfers, FaultyServerTest, testing::Values(kUpdate, kPackage, kPlay),
                         NameOf);

}  // namespace
}  // namespace oru
