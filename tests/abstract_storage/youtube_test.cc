#include "abstract_storage/web_fixture.h"
#include "support/bytes.h"

namespace AbstractStorage {
namespace {

class YoutubeTest : public WebTest {
 protected:
  // Begins an upload and suspends it. Returns when the server has seen that the connection is
  // closed.
  std::shared_ptr<Content> Suspended(std::string_view start, int64_t size) {
    auto video = NewUpload("youtube:", {{"content_type", "video/mp4"}, {"filesize", size}});
    AnswerWithLocation();
    int32_t result = -1;
    EXPECT_EQ(CapturedOutput([&] { result = Upload(*video, start); }),
              "[YOUTUBE UPLOAD] SUSPEND(" + std::to_string(start.size()) + "/" +
                  std::to_string(size) + ")\n");
    EXPECT_EQ(result, 0);
    EXPECT_TRUE(Eventually([&] { return services_.AllClosed(); }));
    return video;
  }

  const std::shared_ptr<Storage> storage_ = StorageOf("youtube:");
  int64_t position_ = 7;
};

TEST_F(YoutubeTest, AVideoIsAnnouncedAndThenPut) {
  const auto video = NewUpload("youtube:", {{"content_type", "video/x"},
                                            {"title", "é/t"},
                                            {"yt:categoryid", "20"},
                                            {"yt:keyword", "k"}});
  AnswerWithLocation();
  services_.Answer(200, R"({"id":"v1"})");
  ASSERT_EQ(Upload(*video), 0);
  EXPECT_EQ(video->GetPathName(), "youtube:/me/v1");
  EXPECT_EQ(Described(*video),
            "title=é/t description=hi yt:categoryid=20 yt:keyword=k content_url= create_time= ");

  const auto requests = services_.requests();
  ASSERT_THAT(services_.Targets(),
              ElementsAre("POST /upload/youtube/v3/videos?uploadType=resumable&part=snippet",
                          "PUT /up?id=1"));
  EXPECT_EQ(requests[0].body,
            R"({"snippet": {"title": "é/t","description": "hi","tags": ["k"],"categoryId":20}})");
  EXPECT_EQ(requests[0].Header("X-Upload-Content-Type"), "video/x");
  EXPECT_EQ(requests[1].Header("Content-Type"), "video/x");
  EXPECT_EQ(requests[1].body, kPhoto);
  for (const auto& request : requests) EXPECT_EQ(request.Header("Authorization"), "Bearer TOK");
}

TEST_F(YoutubeTest, NoTextAddsAMemberAndALargeSizeHasNoSign) {
  const std::string hostile = "\",\"x\":\"\\\n\x01";
  const auto announced = [&](const std::string& category, const char* filter) {
    services_.Answer(400);
    const auto video = NewUpload("youtube:", {{"title", hostile},
                                              {"description", hostile},
                                              {"yt:keyword", hostile},
                                              {"yt:categoryid", category},
                                              {"filesize", 0xFFFFFFFF}});
    EXPECT_EQ(Code(video->Open(0x201, 0)), 0x809e0202);
    return Judged(filter, LastRequest().body);
  };
  EXPECT_EQ(announced("", "jq -c '.snippet | keys'"), "[\"description\",\"tags\",\"title\"]\n");
  EXPECT_EQ(announced(hostile, "jq -j '.. | strings'"), hostile + hostile + hostile + hostile);
  EXPECT_EQ(LastRequest().Header("X-Upload-Content-Length"), "4294967295");
}

TEST_F(YoutubeTest, ASuspendedUploadGoesOnWhereTheServiceSays) {
  const std::string file = RandomBytes(3'000'000);
  const auto video = Suspended(std::string_view(file).substr(0, 1 << 20), file.size());
  EXPECT_EQ(Code(video->SeekByte(10, SEEK_SET, position_)), 0x809e0203);
  services_.Answer(308, "", "Range: bytes=0-1048575\r\n");
  services_.Answer(200, R"({"id":"v1"})");
  ASSERT_EQ(video->SeekByte(0, SEEK_CUR, position_), 0);
  ASSERT_EQ(position_, 1048576);
  EXPECT_EQ(Write(*video, std::string_view(file).substr(position_)), 0);
  ASSERT_EQ(video->Close(), 0);
  EXPECT_EQ(video->GetPathName(), "youtube:/me/v1");

  const auto requests = services_.requests();
  ASSERT_EQ(requests.size(), 4u);
  EXPECT_EQ(requests[2].Header("Content-Range"), "bytes */3000000");
  EXPECT_EQ(requests[3].Header("Content-Range"), "bytes 1048576-2999999/3000000");
  EXPECT_EQ(requests[3].Header("Content-Length"), "1951424");
  EXPECT_TRUE(requests[1].body + requests[3].body == file);
}

TEST_F(YoutubeTest, AnOffsetOutsideTheVideoEndsTheAttempt) {
  const auto video = Suspended("012", 10);
  for (const auto& [status, range] : {std::pair{308, "0-99999999999"},
                                      {308, "0-4294967295"},
                                      {308, "0-9"},
                                      {308, "0-x"},
                                      {200, "0-2"}}) {
    services_.Answer(status, "", std::string("Range: bytes=") + range + "\r\n");
    EXPECT_EQ(Code(video->SeekByte(0, SEEK_CUR, position_)), 0x809e0003) << range;
    EXPECT_EQ(position_, -1);
    EXPECT_EQ(Code(Write(*video, "3")), 0x809e0202);
  }
  services_.Answer(308);
  EXPECT_EQ(video->SeekByte(0, SEEK_CUR, position_), 0);
  EXPECT_EQ(position_, 0);
}

TEST_F(YoutubeTest, TheTokenGoesToNoLocationWithoutTls) {
  const ScriptedServer plain({Response(200, "{}")});
  services_.Answer(200, "", "Location: " + plain.Url() + "\r\n");
  EXPECT_EQ(Code(Upload(*NewUpload("youtube:"))), 0x809e0202);
  EXPECT_EQ(plain.connections(), 0);
}

TEST_F(YoutubeTest, ARecordKeepsTheUploadButNotTheToken) {
  const auto record = File("record");
  std::shared_ptr<Item> item;
  EXPECT_EQ(storage_->Deserialize(*record, item), -1);
  WriteFile(OnHost("record"), R"({"service":1, "type":3})");
  EXPECT_EQ(Code(storage_->Deserialize(*record, item)), 0x809e0005);
  EXPECT_EQ(Code(storage_->Serialize(*record, *record)), 0x809e0003);
  EXPECT_EQ(Code(storage_->Serialize(*record, *storage_)), 0x809e0005);

  ASSERT_EQ(storage_->Serialize(*record, *Suspended("012", 10)), 0);
  const std::string text = ReadFile(OnHost("record"));
  EXPECT_EQ(
      Judged(R"(jq -c '[.service, .type, (.metadata | has("upload_location", "access_token"))]')",
             text),
      "[2,3,true,false]\n");
  WriteFile(OnHost("record"), text + "\"the end of an older record\"}");
  ASSERT_EQ(storage_->Deserialize(*record, item), 0);
  auto& video = static_cast<Content&>(*item);
  video.SetMetadata(Record({{"access_token", "NEW"}}));
  services_.Answer(308, "", "Range: bytes=0-2\r\n");
  services_.Answer(200, R"({"id":"v1"})");
  ASSERT_EQ(video.SeekByte(0, SEEK_CUR, position_), 0);
  EXPECT_EQ(Write(video, kPhoto.substr(position_)), 0);
  EXPECT_EQ(video.Close(), 0);
  EXPECT_EQ(LastRequest().Header("Authorization"), "Bearer NEW");
  EXPECT_EQ(LastRequest().body, "3456789");
}

TEST_F(YoutubeTest, MemoryMayEndAnywhereBetweenARecordAndItsUpload) {
  const auto record = File("record");
  const auto suspended = Suspended("012", 10);
  WriteFile(OnHost("record"), "");
  for (int i = 0; i < 100; ++i) services_.Answer(308);
  RunOutOfMemory(
      [&] {
        std::shared_ptr<Item> item;
        int32_t result = storage_->Serialize(*record, *suspended);
        if (result == 0) result = storage_->Deserialize(*record, item);
        return result == 0 ? static_cast<Content&>(*item).SeekByte(0, SEEK_CUR, position_) : result;
      },
      {0x809e0202, 0x80848102});
}

}  // namespace
}  // namespace AbstractStorage
