#include "abstract_storage/web_fixture.h"
#include "support/device_settings.h"
#include "system/regmgr/regmgr.h"

namespace AbstractStorage {
namespace {

class FacebookTest : public WebTest {
 protected:
  FacebookTest() {
    storage_->SetMetadata(Photo());
    me_.SetMetadata(Photo());
  }

  const std::shared_ptr<Storage> storage_ = StorageOf("facebook:");
  FacebookFolder me_{"facebook:/me", true};
  std::shared_ptr<Item> item_;
};

TEST_F(FacebookTest, APhotoGoesOutByteForByte) {
  WriteSettings(device_, "SystemSoftwareVersion = 0x01610001\n");
  kroRegMgrModuleStart();
  const auto photo = NewUpload(me_, {{"privacy", R"({"value":"SELF"})"}});
  EXPECT_EQ(Described(*photo), "content_length=0 ");
  services_.Answer(200, R"({"id":"77"})");
  ASSERT_EQ(photo->Open(0x201, 0), 0);
  EXPECT_EQ(Described(*photo), "content_length=224 ");
  EXPECT_EQ(Write(*photo, kPhoto.substr(0, 3)), 0);
  EXPECT_EQ(Write(*photo, kPhoto.substr(3)), 0);
  ASSERT_EQ(photo->Close(), 0);

  const WebRequest request = LastRequest();
  EXPECT_EQ(request.Target(),
            "POST /me/photos?access_token=TOK&privacy=%7B%22value%22%3A%22SELF%22%7D");
  EXPECT_EQ(request.Header("Content-type"), "multipart/form-data, boundary=AaB03x");
  EXPECT_EQ(request.Header("User-Agent"), "AbstractHttp/1.0 libhttp/1.61 (Varnholt)");
  EXPECT_EQ(request.Header("Content-Length"), "224");
  EXPECT_EQ(Sha256(request.body),
            "148c58d60585d401e401621ce42aaa9d707525bd90071c58e71de75332c226ad");
  EXPECT_EQ(photo->GetPathName(), "facebook:/me/77");
  EXPECT_EQ(Code(photo->Open(0x201, 0)), 0x809e0003);
}

TEST_F(FacebookTest, AVideoGoesToTheUserAndNoTextLeavesItsPlace) {
  FacebookFolder album("facebook:/me/9", true);
  const auto video = NewUpload(album, {{"content_type", "video/mp4"},
                                       {"access_token", "1|a&b\r\n"},
                                       {"title", "a b"},
                                       {"filename", "é \"x\"\r\n.mp4"}});
  services_.Answer(200, "{}");
  ASSERT_EQ(Upload(*video), 0);
  EXPECT_EQ(LastRequest().Target(), "POST /me/videos?access_token=1|a%26b%0D%0A&title=a%20b");
  EXPECT_THAT(LastRequest().body, HasSubstr("name=\"description\"\r\n\r\nhi\r\n"));
  EXPECT_THAT(LastRequest().body, HasSubstr("filename=\"é %22x%22%0D%0A.mp4\"\r\n"));
}

TEST_F(FacebookTest, OnlyAnAnswerThatIsReadMakesAnUploadExist) {
  const auto photo = NewUpload(me_);
  services_.Answer(201, R"({"id":"1"})");
  EXPECT_EQ(Code(Upload(*photo)), 0x809e0202);
  EXPECT_EQ(Code(Upload(*photo, "short")), 0x809e0202);
  services_.Answer(200, "<html>");
  EXPECT_EQ(Upload(*photo), 0);
  services_.AnswerAndClose("HTTP/1.1 200 X\r\nContent-Length: 9\r\n\r\n{");
  EXPECT_EQ(Upload(*photo), 0);
  services_.Answer(200, R"({"id":"2"})");
  EXPECT_EQ(Upload(*photo), 0);
  EXPECT_EQ(photo->GetPathName(), "facebook:/me/2");
}

TEST_F(FacebookTest, ANewFolderBecomesAnAlbumThatTakesPhotos) {
  std::shared_ptr<Folder> album;
  ASSERT_EQ(me_.NewFolder("", album), 0);
  album->SetMetadata(
      Photo({{"title", "Tom & Jerry"}, {"description", "a=b&c"}, {"privacy", "a b"}}));
  Metadata output;
  EXPECT_EQ(Code(album->ParseMetadata(nullptr, &output)), 0x809e0004);
  services_.Answer(400);
  EXPECT_EQ(Code(album->Open(ItemType::kAny)), 0x809e0202);
  EXPECT_EQ(Python("import urllib.parse as p; print(p.parse_qs(input()))", LastRequest().body),
            "{'name': ['Tom & Jerry'], 'message': ['a=b&c']}\n");

  services_.Answer(200, R"({"id":"9"})");
  services_.Answer(200, "not JSON, so the listing ends");
  ASSERT_EQ(album->Open(ItemType::kAny), 0);
  const auto photo = NewUpload(*album);
  services_.Answer(200, R"({"id":"77"})");
  ASSERT_EQ(Upload(*photo), 0);
  EXPECT_EQ(photo->GetPathName(), "facebook:/me/9/77");
  const std::string making = "POST /me/albums?access_token=TOK&privacy=a%20b";
  EXPECT_THAT(services_.Targets(), ElementsAre(making, making, "GET /9/albums?access_token=TOK",
                                               "POST /9/photos?access_token=TOK"));
}

TEST_F(FacebookTest, AListingIsMadeOfThreeListsAndDoesWithoutOne) {
  const auto list = [&](int photos_status) {
    services_.Answer(200, R"({"data":[{"id":"11"}]})");
    services_.Answer(photos_status, R"({"data":[{"id":"21"}]})");
    services_.Answer(200, R"({"data":[{"id":"31"}]})");
    me_.Close();
    EXPECT_EQ(me_.Open(ItemType::kContent), 0);
    return Listing(me_, 0x809e0101);
  };
  EXPECT_THAT(list(200), ElementsAre("facebook:/me/11/", "facebook:/me/21", "facebook:/me/31"));
  EXPECT_THAT(services_.Targets(),
              ElementsAre("GET /me/albums?access_token=TOK", "GET /me/photos?access_token=TOK",
                          "GET /me/videos/uploaded?access_token=TOK"));
  EXPECT_THAT(list(500), ElementsAre("facebook:/me/11/", "facebook:/me/31"));
}

TEST_F(FacebookTest, TheMembersOfAnObjectTellItsKind) {
  const struct {
    const char* path;
    const char* object;
    ItemType item;
    bool is_folder;
  } cases[] = {
      {"facebook:/me/", R"({"gender":"x"})", ItemType::kFolder, true},
      {"facebook:/me", "{}", ItemType::kFolder, false},
      {"facebook:/me/9", R"({"can_upload":false})", ItemType::kFolder, true},
      {"facebook:/me/77", R"({"can_upload":null})", ItemType::kContent, false},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.path);
    for (int i = 0; i < 3; ++i) services_.Answer(200, each.object);
    std::shared_ptr<Folder> folder;
    std::shared_ptr<Content> content;
    ASSERT_EQ(storage_->GetItem(each.path, item_), 0);
    EXPECT_EQ(item_->GetType(), each.item);
    EXPECT_EQ(Code(storage_->GetForder(each.path, folder)), each.is_folder ? 0 : 0x809e0101);
    EXPECT_EQ(Code(storage_->GetContent(each.path, content)), each.is_folder ? 0x809e0101 : 0);
  }
  EXPECT_EQ(LastRequest().Target(), "GET /77?access_token=TOK");
  services_.Answer(200, "anything");
  services_.Answer(400, "{}");
  EXPECT_TRUE(storage_->IsExist("facebook:/me/"));
  EXPECT_FALSE(storage_->IsExist("facebook:/me/"));
}

TEST_F(FacebookTest, PropertiesBecomeMetadata) {
  for (int i = 0; i < 5; ++i) {
    services_.Answer(200, R"({"name":"n", "from":{"id":"5"}, "source":"s", "height":3, "width":"4",
        "can_upload":true, "images":[{"height":1, "width":2, "source":"i"}, {"source":"j"}],
        "format":[{"height":1, "width":2, "picture":"f"}]})");
  }
  EXPECT_EQ(Described(me_),
            "title=n description= from/id=5 from/name= create_time= update_time= "
            "cover_photo= privacy= type= can_upload=1 ");
  const Metadata request = Record({{"can_upload", 0}, {"other", 0}, {"title", 0}});
  EXPECT_EQ(Described(me_, &request), "can_upload=1 title=n ");

  const auto photo = NewUpload(me_);
  ASSERT_EQ(Upload(*photo), 0);
  EXPECT_EQ(Described(*photo),
            "title=n from/id=5 from/name= create_time= update_time= content_url=s fb:picture= "
            "fb:source=s height=3 width=0 fb:icon= images_url/null/null=j images_url/1/2=f ");
  Metadata output;
  EXPECT_EQ(Code(photo->ParseMetadata(&request, &output)), 0x809e0002);
  EXPECT_EQ(Code(photo->ParseMetadata(nullptr, nullptr)), 0x809e0203);
}

TEST_F(FacebookTest, HostileAnswersAreCodes) {
  services_.Answer(200, std::string(5'000'000, 'x'));
  services_.Answer(200, "{}" + std::string(5'000'000, '\0'));
  services_.Answer(200, std::string(100'000, '['));
  services_.Answer(200, "{}");
  EXPECT_EQ(Code(storage_->GetItem("facebook:/me/", item_)), 0x809e0202);
  EXPECT_EQ(Code(storage_->GetItem("facebook:/me/", item_)), 0x809e0202);
  EXPECT_EQ(Code(storage_->GetItem("facebook:/me/", item_)), 0x80848101);
  EXPECT_EQ(storage_->GetItem("facebook:/me/", item_), 0);
}

TEST_F(FacebookTest, TheTokenGoesToNoServerThatIsNotProven) {
  for (const auto& credential :
       {WebServices::Certificate("localhost", false), WebServices::Certificate("other.lab")}) {
    services_.Present(credential);
    services_.Answer(200, "{}");
    EXPECT_EQ(Code(storage_->GetItem("facebook:/me/", item_)), 0x809e0202);
  }
  EXPECT_TRUE(Eventually([&] { return services_.connections() == 2 && services_.AllClosed(); }));
  EXPECT_THAT(services_.Targets(), ElementsAre());
}

}  // namespace
}  // namespace AbstractStorage
