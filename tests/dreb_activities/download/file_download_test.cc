#include "dreb_activities/download/file_download.h"

#include "dreb_activities/download/download_fixture.h"
#include "support/bytes.h"
#include "support/unsafe_file.h"

namespace oru {
namespace {

namespace fs = std::filesystem;
using key::OfItem;
using testing::ElementsAre;

class SystemUpdateTest : public DownloadTest {
 protected:
  // Makes a system update. Its items are called "a", "b" and so on, both on the server and in
  // "/user/update".
  StoredTask Update(const std::vector<std::string>& items, const char* suffix = ".net.temp") {
    StoredTask task = StoredSystemUpdate(0);
    uint64_t total = 0;
    for (uint32_t i = 0; i < items.size(); ++i) {
      const std::string name(1, 'a' + i);
      task[OfItem(key::kItemSource, i)] = server_.Put(name, items[i]);
      task[OfItem(key::kItemDestination, i)] = "/user/update/" + name;
      task[OfItem(key::kItemLength, i)] = uint64_t{items[i].size()};
      task[OfItem(key::kItemTransferred, i)] = uint64_t{0};
      WriteFile(Host("update/" + name + suffix), std::string(items[i].size(), '\0'));
      total += items[i].size();
    }
    task[key::kItemCount] = static_cast<uint32_t>(items.size());
    task[key::kTotalLength] = total;
    return task;
  }

  std::set<std::string> Names() const {
    std::set<std::string> names;
    for (const auto& file : fs::directory_iterator(Host("update"))) {
      names.insert(file.path().filename());
    }
    return names;
  }
  bool Holds(const std::string& name, const std::string& bytes) const {
    return ReadFile(Host("update/" + name)) == bytes;
  }

  const std::string small_ = RandomBytes(300'000);
};

TEST_F(SystemUpdateTest, GoesOnWhereItWasStoppedAndRenamesAtTheEnd) {
  const std::string large = RandomBytes(3'000'000);
  Store(Update({small_, large, ""}));
  server_.Put("b", large, 20 << 16);
  EXPECT_EQ(RunUntil(small_.size() + (20 << 16)), kInterrupted);
  EXPECT_THAT(Names(), ElementsAre("a.net.temp", "b.net.temp", "c.net.temp"));
  EXPECT_EQ(Stored(key::kTotalTransferred), small_.size() + (20 << 16));
  EXPECT_THAT(server_.TakeRequests(), ElementsAre("a@0", "b@0", "c@0",  // to learn their versions
                                                  "a@0", "b@0"));

  engine_->Restart();
  server_.Put("b", large);
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_THAT(server_.TakeRequests(), ElementsAre("b@1310720",            // the rest
                                                  "a@0", "b@0", "c@0"));  // to confirm the versions
  EXPECT_THAT(Names(), ElementsAre("a", "b", "c"));
  EXPECT_TRUE(Holds("a", small_) && Holds("b", large));
  EXPECT_EQ(Stored(key::kTotalTransferred), small_.size() + large.size());
  EXPECT_EQ(CountInLog("averageRate : "), 2u);

  EXPECT_EQ(Run(), kTransferred);
  EXPECT_THAT(server_.TakeRequests(), ElementsAre());
}

// The service replaces both files during the transfer. Its first two answers only show the
// versions, the next two are read to their end, and the last ones confirm the versions.
TEST_F(SystemUpdateTest, AllItemsAreOfOneVersion) {
  const std::string next(small_.size(), 'n');
  const struct {
    int last_old_a;  // the last answer before "a" is replaced
    int last_old_b;
    const std::string& arrives;
    int first_odd = -1;    // this answer is an error, and the next one a login page
    bool mirrors = false;  // two servers with tags of their own take turns
  } cases[] = {{2, 2, next}, {2, 0, next}, {2, 0, next, 4}, {2, 0, next, -1, true}, {3, 3, small_}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.last_old_b);
    fs::remove_all(Host("update"));
    Store(Update({small_, small_}));
    server_.Misbehave([&](auto& answer) {
      if (answer.turn == each.last_old_a) server_.Put("a", next);
      if (answer.turn == each.last_old_b) server_.Put("b", next);
      if (each.mirrors) answer.lines.insert(strlen("ETag: \""), answer.turn % 2 == 0 ? "0" : "1");
      if (each.first_odd < 0) return;
      if (answer.turn == each.first_odd) answer.status = 404;
      if (answer.turn == each.first_odd + 1) answer.lines = "Content-Length: 9\r\n";
    });
    EXPECT_EQ(Run(), kTransferred);
    server_.Misbehave(nullptr);  // it may still be using `next`
    EXPECT_TRUE(Holds("a", each.arrives) && Holds("b", each.arrives));
    EXPECT_EQ(Stored(key::kTotalTransferred), 2 * next.size());
  }
}

// By then, everything has arrived.
TEST_F(SystemUpdateTest, AServiceThatCannotBeAskedAtTheEndDoesNoHarm) {
  const SkippedPauses skipped;
  const struct {
    const char* name;
    FileServer::Fault fault;
  } cases[] = {
      {"an outage", [](auto& answer) { answer.status = 503; }},
      {"the files are gone", [](auto& answer) { answer.status = 404; }},
      {"a gateway removes the tags",
       [](auto& answer) { answer.lines.erase(0, answer.lines.find('\n') + 1); }},
      {"a login page", [](auto& answer) { answer.lines = "Content-Length: 9\r\n"; }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    fs::remove_all(Host("update"));
    Store(Update({small_, small_}));
    server_.Misbehave([&](auto& answer) {
      if (answer.turn > 3) each.fault(answer);
    });
    EXPECT_EQ(Run(), kTransferred);
    EXPECT_TRUE(Holds("a", small_) && Holds("b", small_));
    EXPECT_EQ(CountInLog("try again"), 0u);
  }
}

// An older version of this program has stored each file's validator with that file's item.
TEST_F(SystemUpdateTest, GoesOnWhereAnOlderProgramWasStopped) {
  for (const bool replaced : {false, true}) {
    StoredTask task = Update({small_, small_});
    task[key::kRunState] = 2;
    task[key::kCurrentItem] = 1;
    task[key::kItemTransferred] = uint64_t{small_.size()};
    task[OfItem(key::kItemTransferred, 1)] = uint64_t{1 << 16};
    const std::string tag = '"' + std::to_string(std::hash<std::string>()(small_)) + '"';
    task[key::kItemValidators] = task[OfItem(key::kItemValidators, 1)] = tag;
    WriteFile(Host("update/a.net.temp"), small_);
    WriteFile(Host("update/b.net.temp"), small_);
    const std::string second = replaced ? std::string(small_.size(), 'n') : small_;
    server_.Put("b", second);
    Store(task);
    EXPECT_EQ(Run(), kTransferred);
    EXPECT_TRUE(Holds("a", small_) && Holds("b", second));
    EXPECT_EQ(server_.TakeRequests().size(), replaced ? 26u : 3u);
  }
}

// If the service sends no tags, there are no versions to ask for.
TEST_F(SystemUpdateTest, ArrivesThoughEachThirdRequestFails) {
  const SkippedPauses skipped;
  const std::pair<bool, const char*> cases[] = {{true, "abccabbcaabcc"}, {false, "aabbc"}};
  for (const auto& [named, requests] : cases) {
    fs::remove_all(Host("update"));
    Store(Update({small_, small_, small_}));
    server_.Misbehave([named = named](auto& answer) {
      if (answer.turn % 3 == 2) answer.status = 503;
      if (!named) answer.lines.erase(0, answer.lines.find('\n') + 1);
    });
    EXPECT_EQ(Run(), kTransferred) << named;
    std::string files;
    for (const std::string& request : server_.TakeRequests()) files += request[0];
    EXPECT_EQ(files, requests);
  }
}

TEST_F(SystemUpdateTest, ArrivesAfterAnOutageOfAMinute) {
  const SkippedPauses skipped;
  Store(Update({small_, small_}));
  platform::Deadline end = platform::kNever;
  server_.Misbehave([&](auto& answer) {
    if (answer.turn == 0) end = platform::After(std::chrono::minutes(1));
    if (platform::Now() < end) answer.status = 503;
  });
  EXPECT_EQ(Run(), kTransferred);
}

TEST_F(SystemUpdateTest, AServerThatFailsSlowlyIsAskedTwicePerAttempt) {
  const SkippedPauses skipped;
  Store(Update({small_}));
  server_.Misbehave([](auto& answer) {
    platform::PassTime(std::chrono::seconds(30));
    answer.status = 503;
  });
  EXPECT_NE(Run(), kTransferred);
  EXPECT_EQ(server_.TakeRequests().size(), 6u);
}

TEST_F(SystemUpdateTest, AMissingFileIsAskedForOncePerAttempt) {
  const SkippedPauses skipped;
  Store(Update({small_, small_}));
  server_.Misbehave([](auto& answer) { answer.status = 404; });
  EXPECT_EQ(Run(), "state 0, run state 2, error 80990027");
  EXPECT_THAT(server_.TakeRequests(), ElementsAre("a@0", "a@0", "a@0"));
}

TEST_F(SystemUpdateTest, AnEmptyOneIsAskedForToo) {
  Store(Update({""}));
  server_.Put("a", small_);
  EXPECT_EQ(Run(), "state 0, run state 2, error 80990050");
  server_.Put("a", "");
  EXPECT_EQ(Run(), kTransferred);
}

TEST_F(SystemUpdateTest, AFileThatHasVanishedEndsTheTask) {
  const SkippedPauses skipped;
  Store(Update({small_, small_}));
  server_.Misbehave([&](auto& answer) {
    if (answer.turn == 3) fs::remove(Host("update/a.net.temp"));
  });
  EXPECT_EQ(Run(), "state 0, run state 2, error 80020002");
  EXPECT_THAT(Names(), ElementsAre("b.net.temp"));
}

TEST_F(SystemUpdateTest, ASourceThatEndsEarlyIsNeverHandedOver) {
  Store(Update({small_}));
  server_.Put("a", small_.substr(0, 200'000));
  EXPECT_EQ(Run(), "state 0, run state 2, error 8099003a");
  EXPECT_EQ(server_.TakeRequests().size(), 3u);
  EXPECT_THAT(Names(), ElementsAre("a.net.temp"));

  server_.Put("a", small_);
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_TRUE(Holds("a", small_));
}

TEST_F(SystemUpdateTest, WhicheverSyncFailsACompleteUpdateIsOnTheDisk) {
  const SkippedPauses skipped;
  const std::string large = RandomBytes(2'500'000);
  bool failed = true;
  for (int failing = 0; failed; ++failing) {
    fs::remove_all(Host("update"));
    Store(Update({large}));
    UnsafeFile update(Host("update/a.net.temp"));
    failed = update.Run(failing, [&] { EXPECT_EQ(Run(), kTransferred); });
    EXPECT_TRUE(update.safe() == large && Holds("a", large)) << failing;
  }
}

TEST_F(SystemUpdateTest, EndsWithoutTheServerAfterAStopAmongTheRenames) {
  for (const std::string renamed : {"", "a", "ab"}) {
    fs::remove_all(Host("update"));
    StoredTask task = Update({"first", "second"});
    task[key::kRunState] = 2;
    task[key::kCurrentItem] = 1;
    task[OfItem(key::kItemTransferred, 1)] = uint64_t{6};
    WriteFile(Host("update/a.net.temp"), "first");
    WriteFile(Host("update/b.net.temp"), "second");
    WriteFile(Host("update/b"), "an older update");
    for (const char name : renamed) {
      const std::string path = Host("update/").string() + name;
      fs::rename(path + ".net.temp", path);
    }
    Store(task);
    EXPECT_EQ(Run(), kTransferred) << renamed;
    EXPECT_EQ(CountInLog("try again"), 0u);
    EXPECT_THAT(server_.TakeRequests(), ElementsAre());
    EXPECT_THAT(Names(), ElementsAre("a", "b"));
    EXPECT_TRUE(Holds("a", "first") && Holds("b", "second"));
  }
}

TEST_F(SystemUpdateTest, ComesFromALocalFileToo) {
  StoredTask task = Update({small_}, ".bd.temp");
  task[key::kSourceType] = KRO_DREB_DOWNLOAD_SOURCE_USB;
  task[key::kItemSource] = "/user/stick";
  WriteFile(Host("stick"), small_);
  Store(task);
  EXPECT_EQ(Run(), kTransferred);
  EXPECT_TRUE(Holds("a", small_));
  EXPECT_EQ(CountInLog("averageRate"), 0u);
}

TEST_F(SystemUpdateTest, OtherRunStatesTransferNothing) {
  for (const auto& [run_state, outcome] : {std::pair(7, "state 0, run state 7, error 0"),
                                           std::pair(4, "state 1, run state 4, error 0")}) {
    StoredTask task = Update({small_});
    task[key::kRunState] = run_state;
    Store(task);
    EXPECT_EQ(Run(), outcome);
    EXPECT_THAT(server_.TakeRequests(), ElementsAre());
  }
}

TEST_F(SystemUpdateTest, ThePlainDownloadWritesToItsDestinationsAndFinishes) {
  Store(Update({small_}, ""));
  engine_->manager().SetActivityFactory(
      [](OruTask& task) { return std::make_unique<OruActDlBasic>(task); });
  EXPECT_EQ(Run(), "state 3, run state 4, error 0");
  EXPECT_TRUE(Holds("a", small_));
}

}  // namespace
}  // namespace oru
