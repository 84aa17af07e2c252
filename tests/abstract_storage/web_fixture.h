// The storages with a server in place of the three web services.
#pragma once

#include "abstract_storage/facebook/facebook_folder.h"
#include "abstract_storage/storage_fixture.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/web_services.h"

namespace AbstractStorage {

using testing::HasSubstr;

inline constexpr std::string_view kPhoto = "0123456789";

// A base class of its own, because the server must exist before the device whose settings name it.
struct WithServices {
  WebServices services_;
};

class WebTest : protected WithServices, public StorageTest {
 protected:
  WebTest() : StorageTest(services_.DeviceConf()) { lab::InstallCaList(device_.folder()); }

  // Returns the metadata of a photo "a.jpg" of ten bytes, with the credentials for all services and
  // the fields `more`.
  static Metadata Photo(const std::vector<Field>& more = {}) {
    std::vector<Field> fields = {{"access_token", "TOK"},
                                 {"oauth10_consumer_key", "ck"},
                                 {"oauth10_consumer_secret", "a+b/c"},
                                 {"oauth10_token", "tok"},
                                 {"oauth10_token_secret", "d=&e"},
                                 {"content_type", "image/jpeg"},
                                 {"filename", "a.jpg"},
                                 {"filesize", 10},
                                 {"description", "hi"}};
    fields.insert(fields.end(), more.begin(), more.end());
    return Record(fields);
  }

  std::shared_ptr<Content> NewUpload(Folder& folder, const std::vector<Field>& more = {}) {
    std::shared_ptr<Content> content;
    EXPECT_EQ(folder.NewContent("", content), 0);
    EXPECT_EQ(content->SetMetadata(Photo(more)), 0);
    return content;
  }
  // Makes an upload in the user's folder of a storage. It sends no request.
  std::shared_ptr<Content> NewUpload(const std::string& name, const std::vector<Field>& more = {}) {
    if (name == "facebook:")
      return NewUpload(*std::make_unique<FacebookFolder>(name + "/me", true), more);
    std::shared_ptr<Folder> folder;
    EXPECT_EQ(StorageOf(name)->GetForder(name + "/me", folder), 0);
    return NewUpload(*folder, more);
  }

  static int32_t Upload(Content& content, std::string_view bytes = kPhoto) {
    int32_t result = content.Open(0x201, 0);
    if (result == 0 && !bytes.empty()) result = Write(content, bytes);
    return result == 0 ? content.Close() : result;
  }
  void AnswerWithLocation() {
    services_.Answer(200, "", "Location: https://" + services_.Host() + "/up?id=1\r\n");
  }
  WebRequest LastRequest() const { return services_.requests().back(); }

  // Returns what another program prints when it reads `input`.
  std::string Judged(const std::string& command, std::string_view input) const {
    WriteFile(device_.folder() / "in", input);
    const std::string in_folder = "cd " + device_.folder().string() + " && ";
    EXPECT_EQ(system((in_folder + command + " <in >out").c_str()), 0) << command;
    return ReadFile(device_.folder() / "out");
  }
  std::string Python(std::string_view program, std::string_view input) const {
    WriteFile(device_.folder() / "judge.py", program);
    return Judged("/usr/bin/python3 judge.py", input);
  }
  std::string Sha256(std::string_view bytes) const {
    return Judged("sha256sum", bytes).substr(0, 64);
  }
};

}  // namespace AbstractStorage
