// The fixture of the storages' tests: the storage manager with all its services, on a device whose
// "/user" can be written.
#pragma once

#include <climits>
#include <variant>

#include "abstract_storage/module/storage_module.h"
#include "abstract_storage/storage_manager.h"
#include "metadata_reader_writer/fields.h"
#include "support/code.h"
#include "support/device.h"

namespace AbstractStorage {

using testing::ElementsAre;
using Field = std::pair<const char*, std::variant<std::string, int64_t>>;

inline Metadata Record(const std::vector<Field>& fields) {
  using kroMetadataReaderWriter::Value;
  Metadata record;
  for (const auto& [key, value] : fields) {
    const auto* text = std::get_if<std::string>(&value);
    record.setField(key, text ? Value::Text(*text) : Value::Integer(std::get<int64_t>(value)));
  }
  return record;
}

// Gives memory to the storages and the JSON library. After `left` more allocations it has none. It
// never gives a block of more than 1 MiB.
class CountedMemory final : public MemAllocator, public kro::Json::MemAllocator {
 public:
  void* allocate(uint32_t size, void*) override {
    if (size > 1 << 20 || left-- <= 0) return nullptr;
    ++held;
    return malloc(size);
  }
  void deallocate(void* block, void*) override {
    --held;
    free(block);
  }

  std::atomic<int> left = INT_MAX;
  std::atomic<int> held = 0;
};

class StorageTest : public testing::Test {
 protected:
  explicit StorageTest(const std::string& conf = {}) : device_(conf) {
    platform::Unmount("/user", 0);
    EXPECT_EQ(platform::Mount("/user", "/dev/da0x13.crypt", 0), 0);
    const kro::Json::InitParameter parameter = {.allocator = &memory_};
    json_.initialize(&parameter);
    manager_.SetServiceFactory(MakeService);
    EXPECT_EQ(manager_.Initialize(), 0);
    for (int type = 0; type < 4; ++type) EXPECT_EQ(manager_.Load(ServiceType{type}), 0);
  }
  ~StorageTest() override {
    manager_.Terminate();
    StorageManager::ReleaseInstance();
    EXPECT_EQ(memory_.held, 0);
  }

  std::shared_ptr<Storage> StorageOf(std::string_view path) {
    std::shared_ptr<Storage> storage;
    EXPECT_EQ(manager_.GetStorage(path, storage), 0);
    return storage;
  }
  // Returns the object for a file in "/user", which need not exist.
  std::shared_ptr<Content> File(std::string_view name) {
    std::shared_ptr<Folder> root;
    std::shared_ptr<Content> file;
    StorageOf("/user")->GetRootFolder(root);
    EXPECT_EQ(root->NewContent(name, file), 0);
    return file;
  }
  std::filesystem::path OnHost(const char* name) const { return device_.user_partition() / name; }

  static int32_t Write(Content& content, std::string_view bytes) {
    int32_t done;
    const int32_t result = content.Write(bytes.data(), bytes.size(), done);
    EXPECT_TRUE(result < 0 || done == std::ssize(bytes));
    return result;
  }
  static std::string Described(Item& item, const Metadata* request = nullptr) {
    Metadata output;
    EXPECT_EQ(item.ParseMetadata(request, &output), 0);
    return Fields(output);
  }
  // Returns the paths of all items in an open folder. After the last item NextItem must return
  // `end`.
  static std::vector<std::string> Listing(Folder& folder, uint32_t end) {
    std::vector<std::string> paths;
    std::shared_ptr<Item> item;
    int32_t result;
    while ((result = folder.NextItem(item)) == 0) {
      paths.emplace_back(item->GetPathName());
      EXPECT_EQ(item->GetType() == ItemType::kFolder, paths.back().ends_with('/'));
    }
    EXPECT_EQ(Code(result), end);
    return paths;
  }

  // Repeats `work`, and lets the first allocation fail, then the second, and so on until `work`
  // succeeds. Returns how many allocations it makes.
  int RunOutOfMemory(const std::function<int32_t()>& work, std::vector<uint32_t> codes = {}) {
    codes.push_back(0x809e0006);
    for (int allowed = 0;; ++allowed) {
      memory_.left = allowed;
      const int32_t result = work();
      if (memory_.left.exchange(INT_MAX) >= 0) {
        EXPECT_EQ(result, 0);
        return allowed;
      }
      EXPECT_THAT(codes, testing::Contains(Code(result))) << "after " << allowed;
    }
  }

  TestDevice device_;
  CountedMemory memory_;
  kro::Json::Initializer json_;
  StorageManager& manager_ = *StorageManager::GetInstance(memory_, nullptr);
};

// Keeps a list of the events that it receives.
struct Listener final : StorageEventListener, ItemEventListener {
  void OnStorageAttached(std::string_view name) override { Note("attached ", name); }
  void OnStorageDetached(std::string_view name) override { Note("detached ", name); }
  void OnCreate(std::string_view path, bool all) override { Note(all ? "++" : "+", path); }
  void OnRemove(std::string_view path, bool all) override { Note(all ? "--" : "-", path); }
  void OnWriteClose(std::string_view path) override { Note("written ", path); }
  void OnSetMetadata(std::string_view path) override { Note("described ", path); }

  void Note(const char* event, std::string_view what) {
    heard.push_back(event + std::string(what));
  }
  std::vector<std::string> heard;
};

}  // namespace AbstractStorage
