// The transfer engine runs upload tasks against a server that stands in for the services.
#include <future>

#include "abstract_storage/module/storage_module.h"
#include "abstract_storage/storage_manager.h"
#include "common_lib/json/json_error.h"
#include "dreb/engine/registration.h"
#include "dreb/package/yn_util.h"
#include "dreb_activities/activities.h"
#include "lab/network_lab.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/netctl/netctl.h"
#include "support/bytes.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/first_addresses.h"
#include "support/other_router.h"
#include "support/output.h"
#include "support/running_engine.h"
#include "support/running_manager.h"
#include "support/stored_task.h"
#include "support/system_calls.h"
#include "support/web_services.h"
#include "yn/savedata/savedata_upload.h"

namespace oru {
namespace {

using namespace std::chrono_literals;
using AbstractStorage::ServiceType;
using AbstractStorage::StorageManager;
using std::string;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// The values in which a task differs from the usual one. A key without a value is removed.
using Changes = std::map<uint32_t, std::optional<StoredValue>>;

// How a task has ended: its state, its run state and its error.
using End = std::tuple<int, int, uint32_t>;
End Stopped(uint32_t error) { return {0, 5, error}; }

bool HasAddress() {
  int32_t state;
  return kroNetCtlGetStateHul(&state) == 0 && state == KRO_NET_CTL_STATE_IPOBTAINED;
}

class UploadTest : public testing::Test {
 protected:
  void SetUp() override {
    MakeSignedInDevice(device_, {Anna()}, StaticEthernet("10.7.0.50"));
    StartBelowManager();
    ASSERT_EQ(kroNetCtlInitHul(0x8000, 20, 0x8000, 20, nullptr), 0);
    ASSERT_EQ(kroNetCtlConnectHul(), 0);
    engine_.emplace(CreateActivity);
    ASSERT_TRUE(Eventually(HasAddress));
  }
  void TearDown() override {
    engine_.reset();
    kroNetCtlTermHul();
  }

  // Adds a task. The calls below are about the one that was added last.
  void Add(StoredTask task, const Changes& changes, const string& param_file) {
    task.merge(StoredTask{{key::kType, KRO_DREB_TASK_TYPE_UPLOAD},
                          {key::kRunState, 0},
                          {key::kUserId, int64_t{kFirstUserId}},  // or in 4 bytes
                          {key::kUploadParamFile, "upload_param.json"},
                          {key::kTotalTransferred, uint64_t{0}},
                          {key::kTotalLength, uint64_t{data_.size()}},
                          {key::kItemCount, 1},
                          {key::kItemLength, uint64_t{data_.size()}},
                          {key::kItemTransferred, uint64_t{0}}});
    for (const auto& [key, value] : changes) {
      task.erase(key);
      if (value) task[key] = *value;
    }
    WriteStoredTask(device_, ++id_, task);
    WriteFile(StoredTaskFolder(device_, id_) / "upload_param.json", param_file);
    engine_->Restart();
  }
  End RunTask() {
    const RunningEngine::Status status = engine_->Run(id_);
    return {status.state, status.run_state, Code(status.error)};
  }
  uint64_t Count(OruParamKey key) const { return RunningEngine::Stored<uint64_t>(id_, key); }
  void Put(const char* path, std::string_view bytes) const {
    WriteFile(device_.user_partition() / path, bytes);
  }

  const string data_ = RandomBytes(65537);
  WebServices services_;
  TestDevice device_{services_.DeviceConf() + "save_data_host = " + services_.Host() +
                     "\naccount_file_key = " + string(32, '1') + "\n" + lab::OwnNetwork()};
  std::optional<RunningEngine> engine_;
  KroDrebTaskId id_ = 0;
};

constexpr auto kFacebook = KRO_DREB_UPLOAD_SERVICE_FACEBOOK;
constexpr auto kTwitter = KRO_DREB_UPLOAD_SERVICE_TWITTER;
constexpr char kTwoElements[] = R"({"meta": [
    {"title": "T", "description": "first", "privacy": "a b", "album_id": "9"},
    {"description": "second"}]})";

class MediaUploadTest : public UploadTest, public IOruYnCredentials {
 protected:
  void SetUp() override {
    UploadTest::SetUp();
    ASSERT_EQ(abstractStorageInit(), 0);
    OruYnUtil::setCredentials(this);
    Put("av_contents/a.jpg", data_);
  }

  int32_t getFbToken(int32_t user_id, orustring& token, const OruCancel*) override {
    token = "TOK";
    return Asked(user_id);
  }
  int32_t getTwToken(int32_t user_id, OruYnTwAuthInfo& info, const OruCancel*) override {
    info = {"ck", "cs", "tok", "ts"};
    return Asked(user_id);
  }
  int32_t Asked(int32_t user_id) {
    EXPECT_EQ(user_id, kFirstUserId);
    before_sending_();
    return 0;
  }

  void Add(KroDrebUploadService service, const Changes& changes = {},
           const string& param_file = kTwoElements) {
    UploadTest::Add({{key::kSubType, KRO_DREB_TASK_SUB_TYPE_MEDIA_3},
                     {key::kUploadService, service},
                     {key::kUploadMimeType, "image/jpeg"},
                     {key::kItemSource, "/av_contents/a.jpg"}},
                    changes, param_file);
  }
  void AnswerLookUp(KroDrebUploadService service) {
    if (service == kFacebook) services_.Answer(200, "{}");
  }
  void Answer(KroDrebUploadService service, int status) {
    AnswerLookUp(service);
    services_.Answer(status, R"({"id": "77", "id_str": "77"})");
  }
  string ObjectId() const {
    return RunningEngine::Stored<orustring>(id_, key::kUploadedObjectId).c_str();
  }
  static uint32_t LookForStorage(const char* name) {
    std::shared_ptr<AbstractStorage::Storage> storage;
    return Code(StorageManager::GetInstance()->GetStorage(name, storage));
  }

  std::function<void()> before_sending_ = [] {};
};

TEST_F(MediaUploadTest, WithoutCredentialsEachCheckHasItsCodeAndNothingIsSent) {
  OruYnUtil::setCredentials(nullptr);
  Put("settings/x", "secret");
  const auto source = [](const char* path) { return Changes{{key::kItemSource, path}}; };
  const struct {
    Changes changes;
    uint32_t error;
    string param_file = kTwoElements;
  } cases[] = {
      {source("/photo/a.jpg"), 0x80990050},
      {source("av_contents/a.jpg"), 0x80990050},
      {source("/av_contents/../settings/x"), 0x80990050},
      {source("/user/av_contents/../settings/x"), 0x80990050},
      {source("/av_contents/b.jpg"), 0x80990059},
      {source("/av_contents/"), 0x80990059},
      {{{key::kUploadMimeType, std::nullopt}}, 0x80990020},
      {{{key::kUserId, std::nullopt}}, 0x80990020},
      {{{key::kUploadParamFile, "missing.json"}}, 0x8099003b},
      {{}, 0x8099003b, ""},
      {{}, 0x80990058, "{}"},
      {{}, 0x80990058, R"({"meta": [{}, null]})"},
      {{}, 0x80990008, string(70000, ' ') + R"({"meta": []})"},
      {source("/user/av_contents/x/../a.jpg"), 0x80990008},
  };
  for (const auto service : {kFacebook, kTwitter}) {
    for (const auto& each : cases) {
      Add(service, each.changes, each.param_file);
      EXPECT_EQ(RunTask(), Stopped(each.error)) << "case " << &each - cases << " of " << service;
    }
    Add(service, {}, "<xml/>");
    EXPECT_EQ(RunTask(), Stopped(service == kTwitter ? 0x80990058 : kro::Json::kSyntaxError));
  }
  EXPECT_EQ(services_.connections(), 0);
  EXPECT_EQ(LookForStorage("facebook:"), 0x809e0004);
  EXPECT_EQ(LookForStorage("twitter:"), 0x809e0004);
}

TEST_F(MediaUploadTest, AnUnknownRunStateIsLogged) {
  for (const auto& [service, line] : {std::pair{kFacebook, "[DREB] ERROR [1024][242]\n"},
                                      std::pair{kTwitter, "[DREB] ERROR [1025][78]\n"}}) {
    Add(service, {{key::kRunState, 3}});
    End end;
    EXPECT_THAT(CapturedOutput([&] { end = RunTask(); }), HasSubstr(line));
    EXPECT_EQ(end, End(0, 3, 0x80990008));
  }
}

TEST_F(MediaUploadTest, ARefusedFileIsSentAgainAndAnAcceptedOneNever) {
  for (const auto service : {kFacebook, kTwitter}) {
    Add(service);
    Answer(service, 500);
    EXPECT_EQ(RunTask(), Stopped(0x809e0202));
    EXPECT_EQ(Count(key::kTotalTransferred), 0u);

    Answer(service, 200);
    End end;
    EXPECT_THAT(CapturedOutput([&] { end = RunTask(); }), HasSubstr("averageRate : "));
    EXPECT_EQ(end, End(0, 6, 0));
    EXPECT_THAT(services_.requests().back().body,
                AllOf(HasSubstr("\r\n\r\n" + data_ + "\r\n--"), HasSubstr("\r\n\r\nfirst\r\n"),
                      HasSubstr("filename=\"a.jpg\""), Not(HasSubstr("second"))));
    EXPECT_EQ(ObjectId(), "77");
    EXPECT_EQ(Count(key::kItemTransferred), data_.size());
    EXPECT_EQ(Count(key::kTotalTransferred), data_.size());

    const int connections = services_.connections();
    engine_->Restart();
    EXPECT_EQ(RunTask(), End(0, 6, 0));
    EXPECT_EQ(services_.connections(), connections);
  }
  const string look_up = "GET /me?access_token=TOK";
  const string photo = "POST /me/photos?access_token=TOK&privacy=a%20b";
  const string post = "POST /1.1/statuses/update_with_media.json";
  EXPECT_THAT(services_.Targets(), ElementsAre(look_up, photo, look_up, photo, post, post));
  EXPECT_THAT(services_.requests().back().Header("Authorization"),
              AllOf(HasSubstr("oauth_consumer_key=\"ck\""), HasSubstr("oauth_token=\"tok\"")));
}

TEST_F(MediaUploadTest, TheNextUploadAvoidsAServerThatHasFailed) {
  const OtherRouter router("10.7.0.50",
                           "--address=/mirrors.lab/127.0.0.1 --address=/mirrors.lab/127.0.0.2");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  const KroNetInAddr own = net::Ipv4(127, 0, 0, 1), other = net::Ipv4(127, 0, 0, 2);
  const auto first_addresses = [&] {
    EXPECT_EQ(RunTask(), Stopped(0x809e0202));
    return FirstAddresses("mirrors.lab");
  };
  Add(kFacebook);
  services_.Answer(503);
  EXPECT_THAT(first_addresses(), ElementsAre(other));
  services_.Answer(400);
  EXPECT_THAT(first_addresses(), ElementsAre(own, other)) << "it works, but refuses the user";
  services_.AnswerAndClose("");
  EXPECT_THAT(first_addresses(), ElementsAre(other));
}

TEST_F(MediaUploadTest, TheFirstSubTypeGoesIntoAnAlbumIfItIsOne) {
  Add(kFacebook, {{key::kSubType, KRO_DREB_TASK_SUB_TYPE_MEDIA_1}});
  services_.Answer(200, R"({"id": "9", "picture": "of a photo"})");
  EXPECT_EQ(RunTask(), Stopped(0x809e0101));

  services_.Answer(200, R"({"id": "9", "can_upload": true})");
  services_.Answer(200, R"({"id": "77"})");
  EXPECT_EQ(RunTask(), End(0, 6, 0));
  EXPECT_EQ(services_.Targets().back(), "POST /9/photos?access_token=TOK&privacy=a%20b");
  EXPECT_EQ(ObjectId(), "77");
}

TEST_F(MediaUploadTest, AnUploadThatBreaksOffIsNotDoneAndKeepsItsCheckpoint) {
  Put("av_contents/short.jpg", string(0x180000, 'x'));
  for (const auto service : {kFacebook, kTwitter}) {
    Add(service, {{key::kUploadMimeType, ""}});
    AnswerLookUp(service);
    EXPECT_EQ(RunTask(), Stopped(service == kFacebook ? 0x80990050 : 0x80990008));

    Add(service,
        {{key::kItemSource, "/av_contents/short.jpg"}, {key::kItemLength, uint64_t{0x180001}}});
    AnswerLookUp(service);
    EXPECT_EQ(RunTask(), Stopped(0x8099003a));
    EXPECT_EQ(Count(key::kItemTransferred), 0x100000u);
  }
}

TEST_F(MediaUploadTest, NothingMoreIsReadForAServiceThatHasRefusedTheFile) {
  const uint64_t size = 64 << 20;
  Put("av_contents/long.jpg", string(size, 'x'));
  services_.RefuseUploads(403);
  for (const auto service : {kFacebook, kTwitter}) {
    Add(service, {{key::kItemSource, "/av_contents/long.jpg"}, {key::kItemLength, size}});
    AnswerLookUp(service);
    EXPECT_EQ(RunTask(), Stopped(0x809e0202));
    EXPECT_LT(Count(key::kItemTransferred), size / 2);
  }
}

TEST_F(MediaUploadTest, ACancelJustBeforeTheFirstRequestKeepsItFromLeaving) {
  before_sending_ = [&] { engine_->task(id_).Cancel(); };
  for (const auto service : {kFacebook, kTwitter}) {
    Add(service);
    AnswerLookUp(service);
    EXPECT_EQ(RunTask(), Stopped(0));
  }
  EXPECT_EQ(services_.connections(), 0);
}

TEST_F(MediaUploadTest, ACancelOrTheEnginesEndBreaksOffASilentService) {
  for (const auto service : {kFacebook, kTwitter}) {
    for (const bool answers_look_up : {false, true}) {
      Add(service);
      if (answers_look_up) AnswerLookUp(service);
      services_.KeepSilent();
      const size_t before = services_.requests().size() + (answers_look_up && service == kFacebook);
      auto end = std::async(std::launch::async, [&] { return RunTask(); });
      EXPECT_TRUE(Eventually([&] { return services_.requests().size() > before; }));
      answers_look_up ? engine_->task(id_).Interrupt() : void(engine_->task(id_).Cancel());
      EXPECT_EQ(end.wait_for(20s), std::future_status::ready);
      EXPECT_EQ(end.get(), End(answers_look_up, 5, 0));
    }
  }
}

TEST_F(MediaUploadTest, APhotoThatHasGrownIsNotPosted) {
  for (const auto service : {kFacebook, kTwitter}) {
    Add(service, {{key::kItemLength, uint64_t{data_.size() - 1}}});
    AnswerLookUp(service);
    EXPECT_EQ(RunTask(), Stopped(0x80990050));
  }
  EXPECT_THAT(services_.Targets(), ElementsAre("GET /me?access_token=TOK"));
}

TEST_F(MediaUploadTest, APostedPhotoIsNeverPostedAgainAlsoWhenItsIdCannotBeStored) {
  Add(kTwitter);
  Answer(kTwitter, 200);
  int stored = 0;
  const auto allow_one_commit = [&](const SystemCall& call) {
    const bool counts = !services_.requests().empty() && call.File().extension() == ".pdb";
    return counts && ++stored > 1 ? EIO : 0;
  };
  End end;
  InterceptCalls({SYS_fsync}, allow_one_commit, [&] { end = RunTask(); });
  EXPECT_EQ(end, End(0, 6, 0x80020005));
  engine_->Restart();
  EXPECT_EQ(RunTask(), End(0, 6, 0));
  EXPECT_EQ(services_.requests().size(), 1u);
}

TEST_F(MediaUploadTest, OnlyWhatTheUploadHasStartedIsEnded) {
  StorageManager& storages = *StorageManager::GetInstance();
  ASSERT_EQ(storages.Load(ServiceType::kTwitter), 0);
  for (const bool started : {true, false}) {
    Add(kTwitter);
    Answer(kTwitter, 200);
    EXPECT_EQ(RunTask(), End(0, 6, 0));
    EXPECT_EQ(LookForStorage("twitter:"), started ? 0 : 0x809e0004);
    EXPECT_EQ(Code(storages.Terminate()), started ? 0 : 0x809e0003);
  }
}

TEST_F(MediaUploadTest, WithoutANetworkTheTaskStops) {
  Add(kTwitter);
  kroNetCtlDisconnectHul();
  ASSERT_TRUE(Eventually([] { return !HasAddress(); }));
  const SkippedPauses no_pauses;
  EXPECT_EQ(RunTask(), Stopped(0x80990045));
}

constexpr char kSigned[] = R"({"meta": [{"request_xml": "<a/>", "signature": "c2ln"}]})";

class SaveDataUploadTest : public UploadTest {
 protected:
  void SetUp() override {
    UploadTest::SetUp();
    accounts_.emplace();
    ASSERT_EQ(kroNetHttpXmlAppInit(), 0);
    Put("save/data", data_);
    Put("save/icon", "ico");
    Put("save/empty", "");
  }
  void TearDown() override {
    kroNetHttpXmlAppTerm();
    accounts_.reset();
    UploadTest::TearDown();
  }

  void Add(const Changes& changes = {}, const string& param_file = kSigned) {
    UploadTest::Add({{key::kSubType, KRO_DREB_TASK_SUB_TYPE_SAVE_DATA},
                     {key::kItemSource, "/user/save/data"},
                     {key::kIconPath, "/user/save/icon"}},
                    changes, param_file);
  }

  std::optional<RunningManager> accounts_;
};

TEST_F(SaveDataUploadTest, OnlyTheServicesConsentFinishesTheTask) {
  Add();
  services_.Answer(403);
  EXPECT_EQ(RunTask(), Stopped(0x80990027));
  services_.AnswerAndClose("");
  EXPECT_THAT(RunTask(), testing::FieldsAre(0, 5, Not(0u)));
  services_.Answer(204);
  EXPECT_EQ(RunTask(), End(3, 4, 0));

  const WebRequest request = services_.requests().back();
  EXPECT_EQ(request.Header("Content-Length"), "65552");
  EXPECT_EQ(request.Header("Kro-Yn-Server-Signature"), "c2ln");
  EXPECT_TRUE(request.body == "<a/>\r\n\r\nico\r\n\r\n" + data_);
  EXPECT_EQ(Count(key::kItemTransferred), 65540u);
  EXPECT_EQ(Count(key::kTotalTransferred), 65540u);
}

TEST_F(SaveDataUploadTest, WhatTheServiceHasAcceptedIsNoFailureOnAFullDisk) {
  Add();
  services_.Answer(200);
  End end;
  const auto judge = [&](const SystemCall& call) {
    return call.File().extension() == ".pdb" ? ENOSPC : 0;
  };
  InterceptCalls({SYS_pwrite64}, judge, [&] { end = RunTask(); });
  EXPECT_EQ(end, End(3, 0, 0));
}

TEST_F(SaveDataUploadTest, AnIconWithoutBytesIsLeftOut) {
  for (const char* icon : {"", "/user/save/empty", "/user/save"}) {
    Add({{key::kIconPath, icon}});
    services_.Answer(200);
    ASSERT_EQ(RunTask(), End(3, 4, 0)) << icon;
    EXPECT_TRUE(services_.requests().back().body == "<a/>\r\n\r\n" + data_) << icon;
  }
}

TEST_F(SaveDataUploadTest, ARegisteredUploadHasAllThatItsRunNeeds) {
  Put("save/param.json", kSigned);
  const OruUploadParam param = {.sub_type = KRO_DREB_TASK_SUB_TYPE_SAVE_DATA,
                                .user_id = kFirstUserId,
                                .path = "/user/save/data",
                                .param_file = "/user/save/param.json",
                                .move_files = true};
  ASSERT_EQ(OruTaskFactory::RegisterUpload(param, id_), 0);
  services_.Answer(200);
  EXPECT_EQ(RunTask(), End(3, 4, 0));
}

TEST_F(SaveDataUploadTest, EachCheckHasItsCodeAndNothingIsSent) {
  KroYnId none;
  const struct {
    Changes changes;
    uint32_t error;
    string param_file = kSigned;
  } cases[] = {
      {{{key::kIconPath, std::nullopt}}, 0x80990020},
      {{{key::kUserId, kFirstUserId + 1}}, Code(kroYnManagerHulGetYnId(kFirstUserId + 1, &none))},
      {{}, 0x8099003b, ""},
      {{}, Code(kro::Json::kSyntaxError), "<xml/>"},
      {{}, 0x80990004, "{}"},
      {{}, 0x80990004, R"({"meta": []})"},
      {{{key::kItemSource, "/user/save"}}, 0x80990059},
      {{{key::kItemSource, "/user/save/empty"}}, 0x8099003a},
  };
  for (const auto& each : cases) {
    Add(each.changes, each.param_file);
    EXPECT_EQ(RunTask(), Stopped(each.error)) << "case " << &each - cases;
  }

  Add({{key::kRunState, 4}});
  End end;
  EXPECT_THAT(CapturedOutput([&] { end = RunTask(); }), HasSubstr("[DREB] ERROR [1023][59]\n"));
  EXPECT_EQ(end, End(0, 4, 0x80990008));

  kroNetHttpXmlAppTerm();
  Add();
  EXPECT_EQ(RunTask(), Stopped(0x80431100));
  EXPECT_THAT(services_.requests(), IsEmpty());
}

TEST_F(SaveDataUploadTest, ACancelEndsTheWaitForTheAnswer) {
  Add();
  services_.KeepSilent();
  auto end = std::async(std::launch::async, [&] { return RunTask(); });
  EXPECT_TRUE(Eventually([&] { return !services_.requests().empty(); }));
  engine_->task(id_).Cancel();
  EXPECT_EQ(end.wait_for(30s), std::future_status::ready);
  EXPECT_EQ(end.get(), Stopped(0));
}

}  // namespace
}  // namespace oru
