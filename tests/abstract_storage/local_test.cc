#include "abstract_storage/local/local_storage.h"
#include "abstract_storage/storage_fixture.h"
#include "metadata_reader_writer/reader_writer.h"

namespace AbstractStorage {
namespace {

using enum ItemType;
using testing::UnorderedElementsAre;

class LocalTest : public StorageTest {
 protected:
  LocalTest() { manager_.RegisterListener(static_cast<ItemEventListener*>(&listener_)); }

  Listener listener_;
  const std::shared_ptr<Storage> storage_ = StorageOf("/user");
  std::shared_ptr<Item> item_;
  std::shared_ptr<Folder> folder_;
};

// A Content that fails after its text was read, and that writes one byte too little.
struct FaultyContent final : Content {
  explicit FaultyContent(std::string_view held) : Content(ServiceType::kLocal, ""), text(held) {}

  int32_t Open(int32_t, uint16_t) override { return open = true, 0; }
  int32_t Close() override { return open = false, 0; }
  int32_t Read(void* buffer, int32_t size, int32_t& done) override {
    done = std::exchange(text, "").copy(static_cast<char*>(buffer), size);
    return done > 0 ? 0 : -5;
  }
  int32_t Write(const void*, int32_t size, int32_t& done) override { return done = size - 1, 0; }

  std::string_view text;
  bool open = false;
};

TEST_F(LocalTest, AFileIsWrittenReadMovedAndRemoved) {
  const auto file = File("a.jpg");
  EXPECT_FALSE(storage_->IsExist("/user/a.jpg"));
  for (const char* bytes : {"12345", "AB"}) {
    ASSERT_EQ(file->Open(0x201, 0644), 0);
    EXPECT_EQ(Write(*file, bytes), 0);
    EXPECT_EQ(file->Flush(), 0);
    EXPECT_EQ(file->Close(), 0);
  }
  EXPECT_EQ(ReadFile(OnHost("a.jpg")), "AB345");

  char bytes[8] = {};
  int32_t done;
  int64_t position;
  ASSERT_EQ(file->Open(0, 0), 0);
  EXPECT_EQ(file->SeekByte(-2, SEEK_END, position), 0);
  EXPECT_EQ(position, 3);
  EXPECT_EQ(file->Read(bytes, sizeof bytes, done), 0);
  EXPECT_STREQ(bytes, "45");
  EXPECT_EQ(file->Read(bytes, sizeof bytes, done), 0);
  EXPECT_EQ(done, 0);
  EXPECT_EQ(Write(*file, "x"), -1);
  EXPECT_EQ(file->Close(), 0);

  EXPECT_EQ(file->Rename("/user/none/b.png"), -1);
  EXPECT_EQ(file->Rename("/user/b.png"), 0);
  EXPECT_EQ(static_cast<LocalStorage&>(*storage_).ChMod("/user/b.png", 0600), 0);
  Stat status;
  ASSERT_EQ(file->GetStat(status), 0);
  EXPECT_EQ(status.size, 5);
  EXPECT_EQ(status.mode, 0100600u);
  EXPECT_EQ(file->Remove(), 0);
  EXPECT_EQ(file->GetStat(status), -1);
  EXPECT_THAT(listener_.heard,
              ElementsAre("+/user/a.jpg", "written /user/a.jpg", "+/user/a.jpg",
                          "written /user/a.jpg", "-/user/a.jpg", "+/user/b.png", "-/user/b.png"));
}

TEST_F(LocalTest, FoldersAreMadeAndRemoved) {
  EXPECT_EQ(storage_->CreateRecursive("/user/n1/n2/", kFolder, item_), 0);
  EXPECT_EQ(item_->GetPathName(), "/user/n1/n2/");
  EXPECT_EQ(Code(storage_->CreateRecursive("/user/n1/n2/", kFolder, item_)), 0x809e0003);
  EXPECT_EQ(storage_->CreateRecursive("/user/n1/n3/a.jpg", kContent, item_), 0);
  EXPECT_EQ(Code(storage_->GetItem("/user/n1/n3/a.jpg", item_)), 0x809e0101);
  EXPECT_EQ(item_, nullptr);

  WriteFile(OnHost("n1/n3/a.jpg"), "");
  std::shared_ptr<Content> content;
  EXPECT_EQ(Code(storage_->GetForder("/user/n1/n3/a.jpg", folder_)), 0x809e0101);
  EXPECT_EQ(Code(storage_->GetContent("/user/n1", content)), 0x809e0101);
  ASSERT_EQ(storage_->GetForder("/user/n1", folder_), 0);
  std::shared_ptr<Folder> made;
  EXPECT_EQ(Code(folder_->NewFolder("n2", made)), 0x809e0001);
  EXPECT_EQ(folder_->NewFolder("n4", made), 0);
  EXPECT_EQ(Code(folder_->RemoveFolder("n3", false)), 0x809e0001);
  EXPECT_EQ(folder_->RemoveContent("n3/a.jpg"), 0);
  EXPECT_EQ(made->Remove(false), 0);
  EXPECT_EQ(folder_->Remove(true), 0);
  EXPECT_TRUE(std::filesystem::is_empty(device_.user_partition()));
  EXPECT_THAT(listener_.heard, ElementsAre("++/user/n1/n2/", "++/user/n1/n3", "+/user/n1/n4/",
                                           "-/user/n1/n3/a.jpg", "-/user/n1/n4/", "--/user/n1/"));
}

TEST_F(LocalTest, AListingHasTheEntriesOfItsFilter) {
  WriteFile(OnHost("d/a.jpg"), "");
  std::filesystem::create_directory(OnHost("d/sub"));
  ASSERT_EQ(storage_->GetForder("/user/d", folder_), 0);
  const auto list = [&](ItemType filter) {
    EXPECT_EQ(folder_->Open(filter), 0);
    return Listing(*folder_, 0x80af5902);
  };
  EXPECT_THAT(list(kAny),
              UnorderedElementsAre("/user/d/./", "/user/d/../", "/user/d/sub/", "/user/d/a.jpg"));
  mkfifo(OnHost("d/pipe").c_str(), 0600);
  EXPECT_THAT(list(kFolder), UnorderedElementsAre("/user/d/./", "/user/d/../", "/user/d/sub/"));
  EXPECT_THAT(list(kContent), ElementsAre("/user/d/a.jpg"));
  EXPECT_THAT(list(kStorage), ElementsAre());
  folder_->Open(kAny);
  EXPECT_EQ(Listing(*folder_, 0x809e0001).size() + Listing(*folder_, 0x80af5902).size(), 4u);
}

TEST_F(LocalTest, ARecordKeepsBlanksAndIsRefusedWhenCut) {
  const auto record = File("record");
  const std::string text = "AbstractStorage\n0\n3\n/user/a b/my photo.jpg\njpg\n";
  ASSERT_EQ(storage_->Serialize(*record, *File("a b/my photo.jpg")), 0);
  EXPECT_EQ(ReadFile(OnHost("record")), text);
  ASSERT_EQ(storage_->Deserialize(*record, item_), 0);
  EXPECT_EQ(item_->GetPathName(), "/user/a b/my photo.jpg");
  ASSERT_EQ(item_->writeExternal(*record), 0);
  EXPECT_EQ(ReadFile(OnHost("record")), text);
  for (size_t size = 0; size < text.size(); ++size) {
    WriteFile(OnHost("record"), text.substr(0, size));
    EXPECT_LT(storage_->Deserialize(*record, item_), 0) << size;
  }

  storage_->GetRootFolder(folder_);
  ASSERT_EQ(storage_->Serialize(*record, *folder_), 0);
  EXPECT_EQ(ReadFile(OnHost("record")), "AbstractStorage\n0\n2\n/user/\n");
  ASSERT_EQ(storage_->Deserialize(*record, item_), 0);
  EXPECT_EQ(item_->GetType(), kFolder);
  EXPECT_EQ(Code(File("a.jpg")->readExternal(*record)), 0x809e0001);

  WriteFile(OnHost("record"), "AbstractStorage\n1\n2\n/user/\n");
  EXPECT_EQ(Code(storage_->Deserialize(*record, item_)), 0x809e0005);
  EXPECT_EQ(Code(storage_->Serialize(*record, *storage_)), 0x809e0005);
  EXPECT_EQ(Code(storage_->Serialize(*record, *StorageOf("twitter:"))), 0x809e0001);
  EXPECT_EQ(Code(storage_->Serialize(*record, *File("two\nlines"))), 0x809e0001);
}

TEST_F(LocalTest, AFailedReadOrAShortWriteOfARecordIsAFailure) {
  FaultyContent faulty("AbstractStorage\n0\n3\n/user/b.jpg\njpg\n");
  const auto file = File("a.jpg");
  EXPECT_EQ(file->readExternal(faulty), -5);
  EXPECT_EQ(file->GetPathName(), "/user/a.jpg");
  EXPECT_FALSE(faulty.open);
  EXPECT_EQ(Code(file->writeExternal(faulty)), 0x809e0001);
  EXPECT_FALSE(faulty.open);
}

TEST_F(LocalTest, MediaTypesFollowTheExtension) {
  kroMetadataReaderWriter::registerParserInfo({{1, "", {}, {{"jpg", 1}, {"mp4", 2}}, {1}, false}});
  WriteFile(OnHost("a.jpg"), "");
  const auto file = File("a.jpg");
  EXPECT_THAT(file->GetMimeTypes(), ElementsAre(1));
  EXPECT_EQ(file->Rename("/user/a.mp4"), 0);
  EXPECT_THAT(file->GetMimeTypes(), ElementsAre(2));
}

TEST_F(LocalTest, MemoryMayEndAtAnyAllocation) {
  const auto record = File("record");
  const int allocations = RunOutOfMemory([&] {
    std::shared_ptr<Content> content;
    int32_t result = storage_->CreateRecursive("/user/a folder of photos/a.jpg", kContent, item_);
    if (result == 0) result = storage_->Serialize(*record, *item_);
    if (result == 0) result = storage_->Deserialize(*record, item_);
    if (result == 0) result = storage_->GetForder("/user/a folder of photos", folder_);
    if (result == 0) result = folder_->NewContent("b.jpg", content);
    if (result == 0) result = folder_->Open(kAny);
    if (result == 0) result = folder_->NextItem(item_);
    return result == 0 ? folder_->Remove(true) : result;
  });
  EXPECT_GT(allocations, 10);
}

}  // namespace
}  // namespace AbstractStorage
