#include "http/auth/auth_cache.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "http/auth/auth_entry_fields.h"
#include "http/auth/digest_check.h"
#include "http/http_error.h"
#include "support/device.h"
#include "support/limited_memory.h"

namespace http {
namespace {

using namespace std::string_literals;
using Hold = AuthCache::Hold;

AuthPlace At(std::string_view path) { return {"http", "example.com", 8080, path}; }

// Returns a Digest challenge. Its answer has the user name in the clear, which shows whose entry
// was used.
Challenge Asking(std::string_view realm = "realm", std::string_view nonce = "nonce",
                 KroHttpAuthType type = KRO_HTTP_AUTH_DIGEST) {
  Challenge challenge;
  challenge.type = type;
  challenge.realm = realm;
  challenge.nonce = nonce;
  return challenge;
}

// Returns an item of the header value that an entry creates, or an empty text if there is no entry.
std::string ItemOf(const Hold& entry, const std::string& item = "username") {
  if (!entry) return "";
  std::pmr::string value(std::pmr::new_delete_resource());
  EXPECT_EQ(entry.CreateValue({}, value), 0);
  return DigestItem(std::string(value), item);
}

class AuthCacheTest : public DeviceTest {
 protected:
  Hold Add(std::string_view path, std::string_view user, bool save = false) {
    return cache_.Add(At(path), Asking(), {user, "password"}, save);
  }
  std::string Unasked(const AuthPlace& place) { return ItemOf(cache_.GetPreemptive(place, false)); }
  std::string Asked(std::string_view path) {
    return ItemOf(cache_.GetPrompted(At(path), Asking()));
  }

  std::string Exported() {
    size_t size = 0;
    EXPECT_EQ(cache_.Export({}, size), 0);
    std::vector<uint8_t> data(size);
    EXPECT_EQ(cache_.Export(std::span(data).first(size - 1), size), kBufferTooSmall);
    EXPECT_EQ(cache_.Export(data, size), 0);
    return {data.begin(), data.end()};
  }
  int32_t Import(const std::string& data) {
    return cache_.Import(std::vector<uint8_t>(data.begin(), data.end()));
  }

  LimitedMemory memory_;
  AuthCache cache_{&memory_};
};

TEST_F(AuthCacheTest, SendsUnaskedOnlyWhatHasWorkedThere) {
  Hold trial = Add("/a/page", "outer");
  EXPECT_EQ(Unasked(At("/a/page")), "");
  trial.Qualify();
  Add("/a/b/", "inner").Qualify();
  EXPECT_EQ(Unasked(At("/a/other")), "outer");
  EXPECT_EQ(Unasked(At("/a/b/c/d")), "inner");
  EXPECT_EQ(Unasked(At("/a")), "");
  EXPECT_EQ(Unasked({"https", "example.com", 8080, "/a/"}), "");
  EXPECT_EQ(Unasked({"http", "example.org", 8080, "/a/"}), "");
  EXPECT_EQ(Unasked({"http", "example.com", 80, "/a/"}), "");
}

TEST_F(AuthCacheTest, KeepsProxyAndServerApart) {
  cache_.Add(At(""), Asking("r", "n", KRO_HTTP_AUTH_PROXY_DIGEST), {"proxy", "p"}, false).Qualify();
  EXPECT_EQ(Unasked(At("/")), "");
  Add("/", "server").Qualify();
  EXPECT_EQ(ItemOf(cache_.GetPreemptive(At(""), true)), "proxy");
}

TEST_F(AuthCacheTest, AnswersItsOwnRealmAndTypeWithTheNewNonce) {
  Add("/", "user");
  EXPECT_FALSE(cache_.GetPrompted(At("/"), Asking("other")));
  EXPECT_FALSE(cache_.GetPrompted(At("/"), Asking("realm", "n", KRO_HTTP_AUTH_BASIC)));
  Hold entry = cache_.GetPrompted(At("/x"), Asking("realm", "a nonce that is gone soon"s));
  EXPECT_EQ(ItemOf(entry, "nonce"), "a nonce that is gone soon");
}

TEST_F(AuthCacheTest, HeldEntriesOutliveFailureAndFlush) {
  Hold first = Add("/", "user");
  Hold second = cache_.GetPrompted(At("/"), Asking());
  first.Discard();
  cache_.Flush();
  EXPECT_EQ(ItemOf(second), "user");
  second.Discard();
  EXPECT_EQ(Asked("/"), "");

  Add("/", "released");
  cache_.Flush();
  EXPECT_EQ(memory_.in_use(), 0u);
}

TEST_F(AuthCacheTest, WhatOneHolderChangesTheOthersSee) {
  Hold first = Add("/", "old");
  Challenge stale = Asking();
  stale.stale = true;
  const Hold second = cache_.GetPrompted(At("/"), stale);
  AuthEntryFields fields(first);
  EXPECT_TRUE(fields.stale());

  EXPECT_TRUE(fields.SetCredentials({"new", "secret"}));
  EXPECT_FALSE(fields.SetCredentials({"cut", std::string(256, 'p')}));
  fields.SetMarks({AuthMarks::kQualified, true});
  std::pmr::string username(&memory_);
  std::pmr::string password(&memory_);
  AuthEntryFields(second).CopyCredentials(username, password);
  EXPECT_EQ(password, "secret");
  EXPECT_TRUE(AuthEntryFields(second).marks().save);
  EXPECT_EQ(Unasked(At("/")), "new");
}

TEST_F(AuthCacheTest, FullCacheLosesItsNewestFreeEntryAndStoresNothing) {
  for (const char* name : {"1", "2", "3"}) Add("/"s + name + "/", name);
  const Hold held = Add("/4/", "4");
  EXPECT_FALSE(Add("/5/", "5"));
  std::string kept;
  for (const char* path : {"/1/", "/2/", "/3/", "/4/", "/5/"}) kept += Asked(path);
  EXPECT_EQ(kept, "124");

  EXPECT_FALSE(Add("/5/", std::string(256, 'u')));
  EXPECT_TRUE(Add("/5/", std::string(255, 'u')));
  cache_.Flush();
  cache_.SetEntryMax(-1);
  EXPECT_FALSE(Add("/6/", "6"));
}

TEST_F(AuthCacheTest, LeavesNothingHalfMadeWhenMemoryEnds) {
  const std::string user(40, 'u');
  for (int allocations = 0; Asked("/") != user; allocations++) {
    ASSERT_EQ(memory_.in_use(), 0u);
    memory_.SetLeft(allocations);
    try {
      Add("/", user);
    } catch (const std::bad_alloc&) {
    }
    memory_.SetLeft(100);
  }
}

std::string Number(char low) { return {low, 0, 0, 0}; }
std::string Field(std::string text) { return text.append(256 - text.size(), '\0'); }
std::string Header(char count) { return "\1" + Number(4) + Number(count); }
std::string SavedEntry(const std::string& user, const std::string& path) {
  return "\2" + Md5Bytes("realm") + "\3" + Field(user) + "\4" + Field("password") + "\5\0"s +
         Number(1) + Number(5) + Number(0) + Number(5) + Number(0) + Number(0) + Number(0) +
         "realmnonce\6http://example.com:8080" + path + "\0\xff"s;
}

TEST_F(AuthCacheTest, ExportsSavedEntriesAndImportsThemOnTrial) {
  Add("/a/page", "first", true).Qualify();
  Add("/b/", "unsaved");
  Add("/c/", "second", true);
  const std::string entries = SavedEntry("first", "/a/") + SavedEntry("second", "/c/");
  EXPECT_EQ(Exported(), Header(3) + entries);

  EXPECT_EQ(Import(Header(1)), kBufferTooSmall);
  cache_.Flush();
  EXPECT_EQ(Import(Header(3) + entries), 0);
  EXPECT_EQ(Exported(), Header(2) + entries);
  EXPECT_EQ(Unasked(At("/a/")), "");
  EXPECT_EQ(Asked("/a/"), "first");

  // More entries than the header announces.
  EXPECT_EQ(Import(Header(0) + entries + entries), kBufferTooSmall);
  EXPECT_EQ(Exported().substr(0, 9), Header(4));
}

TEST_F(AuthCacheTest, ImportsNothingOfAnEntryThatIsCutOrMalformed) {
  const std::string data = Header(1) + SavedEntry("user", "/");
  for (size_t size = 1; size < data.size(); size++) {
    EXPECT_EQ(Import(data.substr(0, size)), size == 9 ? 0 : kBufferTooSmall) << size;
  }
  const auto with = [&data](size_t at, const std::string& bytes) {
    return std::string(data).replace(at, bytes.size(), bytes);
  };
  for (const size_t at : {0, 9, 9 + 17, 9 + 274, 9 + 531, 9 + 533, 9 + 571}) {
    EXPECT_EQ(Import(with(at, "\7")), kBadArgument) << at;
  }
  EXPECT_EQ(Import(with(data.size() - 1, "\7")), kBadArgument);
  EXPECT_EQ(Import(with(9 + 18, std::string(256, 'u'))), kBadArgument);
  EXPECT_EQ(Import(with(data.find("8080"), "80x0")), kBadUri);
  // Lengths and a count whose sum becomes small again if it is calculated with 32 bits.
  EXPECT_EQ(Import(with(9 + 537, "\xff\xff\xff\xff\6\0\0\0"s)), kBufferTooSmall);
  EXPECT_EQ(Import(with(5, "\xff\xff\xff\xff")), kBufferTooSmall);
  EXPECT_EQ(Import(std::string(9, '\7')), kBufferTooSmall);  // the count is checked before the tag
  EXPECT_EQ(memory_.in_use(), 0u);
}

TEST_F(AuthCacheTest, ServesThreadsThatAddRenewDiscardAndFlush) {
  AuthCache cache(std::pmr::new_delete_resource());
  std::vector<std::jthread> threads;
  for (int t = 0; t < 4; t++) {
    threads.emplace_back([&cache, t] {
      for (int i = 0; i < 1000; i++) {
        const std::string name = std::to_string((t + i) % 3);
        Hold entry = cache.GetPrompted(At("/"), Asking(name, std::to_string(i)));
        if (!entry) entry = cache.Add(At("/"), Asking(name), {name, "password"}, false);
        if (i % 50 == 0) cache.Flush();
        EXPECT_EQ(ItemOf(entry), entry ? name : "");
        i % 3 == 0 ? entry.Discard() : entry.Qualify();
      }
    });
  }
  threads.clear();
  cache.Flush();
  EXPECT_FALSE(cache.GetPreemptive(At("/"), false));
}

}  // namespace
}  // namespace http
