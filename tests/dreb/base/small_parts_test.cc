// The heap, buffers, tokens, locks, texts, settings, digests, JSON, XML and URLs.
#include <gmock/gmock.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "base/hex.h"
#include "dreb/base/base_fixture.h"
#include "dreb/base/buffer.h"
#include "dreb/base/clock.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/json_ut.h"
#include "dreb/base/rw_lock.h"
#include "dreb/base/sha256.h"
#include "dreb/base/ut.h"
#include "dreb/base/xml.h"
#include "platform/clock.h"
#include "support/device_settings.h"
#include "support/eventually.h"
#include "support/resting_thread.h"
#include "system/regmgr/regmgr.h"

namespace oru {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

using SmallPartsTest = EngineBaseTest;

TEST_F(SmallPartsTest, AFullHeapIsReportedAndChangesNothing) {
  struct Object : OruHeapObj {
    int member = 1;
  };
  OruBuffer buffer;
  buffer.format("%s", "abc");
  EXPECT_THROW(orustring(5'000'000, 'x'), std::bad_alloc);
  // SIZE_MAX / 2 + 9 is 2^63 + 8. Its low 32 bits are 8, so a size cut to 32 bits would ask for
  // eight bytes and succeed.
  EXPECT_EQ(Code(buffer.resize(SIZE_MAX / 2 + 9)), 0x80990011) << "not cut to 32 bits";

  const FullHeap full;
  EXPECT_EQ(new Object, nullptr);
  EXPECT_THROW(orulist<int>(1), std::bad_alloc);
  EXPECT_THROW(OruUT::formatString("%d", 1), std::bad_alloc);
  for (const int32_t result : {buffer.resize(99), buffer.append("d", 1), buffer.format("%d", 1)}) {
    EXPECT_EQ(Code(result), 0x80990011);
  }
  // A constructor has no result to return, so a copy that gets no memory is left empty. The source
  // keeps its four bytes, the final zero included, through the failed calls above.
  EXPECT_TRUE(OruBuffer(buffer).empty());
  EXPECT_THAT(std::vector(buffer.begin(), buffer.end()), ElementsAre('a', 'b', 'c', 0));
}

TEST(OruHeapTest, AHeapWithoutABlockIsNone) {
  EXPECT_EQ(Code(OruHeap::init(16, "tiny")), 0x80990003);
  EXPECT_EQ(OruHeap::malloc(1), nullptr);
}

// The source may lie in memory that the call moves or overwrites: append doubles "ab" to "abab",
// and format reads its argument from the buffer it writes to. The one byte appended from "" is the
// zero that ends the text for %s.
TEST_F(SmallPartsTest, ABufferMayBeItsOwnSource) {
  OruBuffer buffer;
  buffer.assign("ab", 2);
  buffer.append(buffer.begin(), buffer.end());
  buffer.append("", 1);
  buffer.format("<%s>", buffer.c_str());
  EXPECT_STREQ(buffer.c_str(), "<abab>");
  EXPECT_EQ(buffer.assign(buffer.begin(), buffer.begin()), 0);
  EXPECT_EQ(buffer.data(), nullptr);
}

TEST(OruCancelTest, ACancelEndsAWait) {
  TestCancel token;
  EXPECT_FALSE(token.AwaitCancel(platform::Now()));
  const std::jthread canceller([&] {
    AwaitTimedWait(59min);
    token.Cancel();
  });
  EXPECT_TRUE(token.AwaitCancel(platform::After(1h)));
}

// There is room for one callback, so the second attach changes nothing. Detaching compares the
// function and not the argument: the empty lambda leaves count in place despite the matching
// &first, and count is removed although &second was not attached. Two cancels therefore count
// once.
TEST(OruCancelTest, TheFirstCallbackStaysUntilItsFunctionIsDetached) {
  OruCancel token;
  int first = 0;
  int second = 0;
  const OruCancel::Callback count = [](void* counter) { ++*static_cast<int*>(counter); };
  token.AttachCancelCall(count, &first);
  token.AttachCancelCall(count, &second);
  token.DetachCancelCall([](void*) {}, &first);
  token.Cancel();
  token.DetachCancelCall(count, &second);
  token.Cancel();
  EXPECT_EQ(std::pair(first, second), std::pair(1, 0));
}

// Each reader holds the lock until all of them have it.
TEST(OruRWLockTest, ReadersThatWaitTogetherReadTogether) {
  constexpr int kReaders = 16;
  OruRWLock lock;
  std::atomic<int> inside = 0;
  std::vector<std::jthread> readers;
  lock.writerLock();
  for (int i = 0; i < kReaders; ++i) {
    // The thread writes to this local through a reference, so the loop must see the ID set before
    // the variable goes out of scope. ComesToRest then makes sure that the reader is blocked
    // behind the writer before the next one starts.
    std::atomic<pid_t> id = 0;
    readers.emplace_back([&] {
      id = gettid();
      lock.readerLock();
      ++inside;
      EXPECT_TRUE(Eventually([&] { return inside == kReaders; }));
      lock.readerUnlock();
    });
    EXPECT_TRUE(Eventually([&] { return id != 0; }));
    EXPECT_TRUE(ComesToRest(id));
  }
  lock.writerUnlock();
}

TEST_F(SmallPartsTest, PathsAndTexts) {
  // A leading slash is added, a trailing one is kept and "..." is an ordinary name. A ".." may
  // lead back to the root but not above it: "/a/../../a" is at "/" after the first "..", so the
  // second fails the call and empties the path.
  const std::pair<const char*, const char*> normal[] = {{"a/./b/../c/", "/a/c/"},
                                                        {"/x/..", "/"},
                                                        {"//a//b", "/a/b"},
                                                        {"/a/b/.", "/a/b/"},
                                                        {"/", "/"},
                                                        {"a/.../b", "/a/.../b"},
                                                        {"", ""},
                                                        {"..", nullptr},
                                                        {"/a/../../a", nullptr}};
  for (const auto& [given, expected] : normal) {
    orustring path = given;
    EXPECT_EQ(OruUT::normalize(path), expected != nullptr ? 0 : -1) << given;
    EXPECT_EQ(path, expected != nullptr ? expected : "");
  }

  // Each call adds to the same list. Empty pieces are dropped, the number is where the search
  // begins, and each character of the last argument splits: "ab,c;d" from index 2 gives "c" and
  // "d". Without separators the text stays whole.
  orulist<orustring> tokens;
  OruUT::tokenize(tokens, ",a,,b,", 0, ',');
  OruUT::tokenize(tokens, "ab,c;d", 2, ",;");
  OruUT::tokenize(tokens, "ab", 9, ',');
  OruUT::tokenize(tokens, "e,f", 0, "");
  EXPECT_THAT(tokens, ElementsAre("a", "b", "c", "d", "e,f"));

  EXPECT_STREQ(OruUT::getFileBaseName("/a/b\\c"), "b\\c");
  EXPECT_STREQ(OruUT::getFileBaseName("C:\\x\\f:g"), "f:g");
  EXPECT_STREQ(OruUT::getFileSuffix("a.tar.gz"), "gz");
  EXPECT_EQ(OruUT::getDirName("/a/b") + OruUT::getDirName(nullptr) + OruUT::getDirName("c"), "/ac");
  // Receives the position of the first character after the number, 3 for "-12x", or ~0u when the
  // whole text was used.
  uint32_t index;
  EXPECT_TRUE(OruUT::toInteger("-12x", &index) == -12 && index == 3);
  EXPECT_TRUE(OruUT::toUInteger64("18446744073709551615", &index) == UINT64_MAX && index == ~0u);
}

TEST_F(SmallPartsTest, SettingsAndWhatStandsInForThem) {
  orustring code = "old";
  EXPECT_TRUE(OruUT::getProductCode(code) < 0 && code == "old");
  EXPECT_LT(OruUT::getSystemLanguage(), 0);
  EXPECT_EQ(OruUT::getYnEnv(), "");
  WriteSettings(device_,
                "ProductCode = 26\nSystemLanguage = 4\nOnlineEnvironment = test\n"
                "FakeFinalized = 2\nDiscCopyMode = 3\n");
  kroRegMgrModuleStart();
  EXPECT_TRUE(OruUT::getProductCode(code) == 0 && code == "001A");
  EXPECT_EQ(OruUT::getSystemLanguage(), 4);
  EXPECT_EQ(OruUT::getYnEnv(), "test");
  EXPECT_FALSE(OruUT::isFakeFinalized());
  EXPECT_EQ(OruUT::getBdCopyMode(), 3);
}

TEST_F(SmallPartsTest, ATimerCountsOnAfterItsStop) {
  OruTimer timer;
  timer.start();
  EXPECT_TRUE(timer.isRunning());
  timer.stop();
  // These 1000 seconds pass after the stop and still count. The accepted range is 1000 to 1060.
  platform::PassTime(1000s);
  EXPECT_FALSE(timer.isRunning());
  EXPECT_NEAR(timer.getElapsedSec(), 1030, 30);
}

TEST_F(SmallPartsTest, ADigestGoesOnFromItsStoredState) {
  const std::string piece(997, 'a');
  OruBuffer state;
  OruSha256 first;
  first.Init();
  first.Store(state);
  uint8_t digest[32];
  // Each round knows only the stored state. A piece of 997 bytes is 15 blocks of 64 and 37 bytes
  // more, so the state has to carry a partly filled block too; the last of the 1004 rounds adds 9
  // bytes. Store comes before Result, so that finishing a digest can't alter what the next round
  // restores.
  for (int left = 1'000'000; left > 0; left -= 997) {
    OruSha256 next;
    ASSERT_EQ(next.Restore(state), 0);
    next.Update(piece.data(), std::min(left, 997));
    next.Store(state);
    next.Result(digest);
  }
  EXPECT_EQ(base::ToHex(digest),
            "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
  state.resize(143);
  EXPECT_EQ(Code(first.Restore(state)), 0x80990004);
}

TEST(OruJsonTest, NumbersAreCutAndAllElseIsZero) {
  using kro::Json::Value;
  // 70000 - 65536 is 4464. The value 1.0 is a real number and not an integer, so it gives 0 and
  // not 1.
  EXPECT_EQ(OruJsonUT::ToUInteger16(Value(70000)), 4464);
  EXPECT_EQ(OruJsonUT::ToInteger32(Value(uint64_t{0xffffffff})), -1);
  EXPECT_EQ(OruJsonUT::ToUInteger8(Value(-1)), 255);
  EXPECT_EQ(OruJsonUT::ToInteger64(Value(1.0)), 0);
}

TEST_F(SmallPartsTest, XmlLivesOnTheEnginesHeap) {
  EXPECT_EQ(Code(OruXmlDocBuilder().getStatus()), 0x80850002);
  OruXml::init();
  OruXml::init();
  {
    // Taken before the builder exists, so that the drop below shows its memory coming from this
    // heap. The inner scope destroys the builder before term() ends the library.
    const uint32_t free = OruHeap::getFreeSize();
    OruXmlDocBuilder builder;
    const kro::Xml::String name = "a";
    const kro::Xml::String value = "1";
    builder.setAttribute(builder.addElementChild(builder.getDocRoot(), &name, nullptr, &value),
                         &name, &value);
    kro::Xml::String text;
    EXPECT_EQ(builder.serialize(text), 0);
    EXPECT_EQ(text.view(), "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<a a=\"1\">1</a>");
    EXPECT_LT(OruHeap::getFreeSize(), free);
  }
  OruXml::term();
}

TEST_F(SmallPartsTest, UrlsAreEscapedAndRebuilt) {
  EXPECT_EQ(OruHttpUrl::encode("a b/c~-._+\xc3\xa9"), "a%20b%2Fc~-._%2B%C3%A9");
  EXPECT_EQ(OruHttpUrl::decode("%41%6b+%zz%4"), "Ak+%zz%4");
  EXPECT_EQ(OruHttpUrl::decode("%"), "%");
  for (const char* url : {"http://h:8080/a/m.json?x=1#f", "https://u:p@h/", "http://h/a"}) {
    OruHttpUriElement parts;
    orustring rebuilt;
    EXPECT_EQ(OruHttpUri::Parse(url, parts), 0);
    EXPECT_EQ(parts.host, "h");
    EXPECT_EQ(OruHttpUri::Build(rebuilt, parts), 0);
    EXPECT_EQ(rebuilt, url);
  }
}

}  // namespace
}  // namespace oru
