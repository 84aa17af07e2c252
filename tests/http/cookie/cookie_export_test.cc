#include <algorithm>
#include <chrono>
#include <vector>

#include "http/cookie/jar_fixture.h"
#include "http/http_error.h"
#include "platform/clock.h"
#include "system/digest/md5.h"

namespace http {
namespace {

using namespace std::string_literals;
using Bytes = std::vector<uint8_t>;

std::string Record(int tag, const std::string& content) {
  return std::string{static_cast<char>(tag), static_cast<char>(content.size()), 0} + content;
}

// Returns an export with this body, which must be shorter than 256 bytes.
Bytes Sealed(const std::string& body) {
  Bytes data(20 + body.size());
  data[0] = static_cast<uint8_t>(body.size());
  kroMd5Digest(body.data(), static_cast<uint32_t>(body.size()), &data[4]);
  std::ranges::copy(body, data.begin() + 20);
  return data;
}

Bytes Exported(const CookieJar& jar) {
  size_t size = 0;
  EXPECT_EQ(jar.Export({}, size), 0);
  Bytes data(size);
  EXPECT_EQ(jar.Export(data, size), 0);
  EXPECT_EQ(size, data.size());
  return data;
}

const std::string kStart = Record(1, "\1\2\3\4\5\6\7\10") + Record(2, ".example.com");
const std::string kEnd = Record(0xff, "");
const std::string kPlain = kStart + Record(3, "a") + Record(4, "b") + Record(5, "/") + kEnd;
const std::string kFull = kStart + Record(3, "word") + Record(5, "/") + Record(6, "x") +
                          Record(7, "") + Record(8, "P\0Q\0"s) + Record(9, "\2\0\0\0"s) + kEnd;

TEST_F(JarTest, ExportsWhatItImportedByteForByte) {
  Set(jar_, "before=1; max-age=600");
  jar_.Import(Sealed(kPlain + Record(42, "unknown") + kFull));
  EXPECT_EQ(Get(jar_), "word; a=b");
  EXPECT_EQ(Exported(jar_), Sealed(kPlain + kFull));
}

TEST_F(JarTest, CarriesOnlyCookiesWithAFuture) {
  Set(jar_, "session=1");
  Set(jar_, "dead=1; max-age=0");
  EXPECT_EQ(Exported(jar_), Sealed(""));
  Set(jar_, "soon=1; max-age=600");
  Set(jar_, "late=1; max-age=6000");
  const Bytes data = Exported(jar_);
  platform::PassTime(std::chrono::seconds(600));
  jar_.Import(data);
  EXPECT_EQ(Get(jar_), "late=1");
  EXPECT_EQ(jar_.stats().number, 1);
}

TEST_F(JarTest, ExportsWholeCookiesIntoEveryBuffer) {
  jar_.Import(Sealed(kPlain + kFull));
  for (size_t room = 1; room < 20 + kPlain.size() + kFull.size(); room++) {
    Bytes buffer(room);
    size_t size = 0;
    ASSERT_EQ(jar_.Export(buffer, size), room < 20 ? kBufferTooSmall : 0);
    buffer.resize(size);
    if (room < 20) continue;
    EXPECT_EQ(buffer, Sealed(room < 20 + kPlain.size() ? "" : kPlain)) << room;
  }
}

TEST_F(JarTest, ImportsNothingOfDamagedData) {
  const Bytes data = Sealed(kPlain + kFull);
  for (size_t i = 0; i < data.size(); i++) {
    jar_.Import(Bytes(data.begin(), data.begin() + i));
    EXPECT_EQ(jar_.stats().number, 0) << i;
    Bytes changed = data;
    changed[i] ^= 1;
    jar_.Import(changed);
    EXPECT_EQ(jar_.stats().number, 0) << i;
  }
  Bytes wrapping = data;  // with the header's 20 bytes the length is 4 in 32 bits
  std::ranges::copy(Bytes{0xf0, 0xff, 0xff, 0xff}, wrapping.begin());
  jar_.Import(wrapping);
  EXPECT_EQ(jar_.stats().number, 0);
}

TEST_F(JarTest, ImportEndsAtTheFirstBadRecord) {
  for (size_t size = 0; size < kFull.size(); size++) {
    jar_.Import(Sealed(kPlain + kFull.substr(0, size)));
    EXPECT_EQ(Get(jar_), "a=b") << size;
  }
  for (const std::string& bad : {Record(1, "short"), Record(9, "x")}) {
    jar_.Import(Sealed(kPlain + bad + kFull));
    EXPECT_EQ(Get(jar_), "a=b");
  }
  // Cookies without a domain, or without name and value, are only left out.
  jar_.Import(Sealed(kStart.substr(0, 11) + Record(3, "x") + kEnd + kStart + kEnd + kPlain));
  EXPECT_EQ(jar_.stats().number, 1);
}

TEST_F(JarTest, ImportKeepsWhatThereWasMemoryFor) {
  std::vector<int> numbers;
  for (int allocations = 0; jar_.stats().number < 2; allocations++) {
    memory_.SetLeft(allocations);
    jar_.Import(Sealed(kPlain + kFull));
    numbers.push_back(jar_.stats().number);
  }
  EXPECT_TRUE(std::ranges::is_sorted(numbers));
  EXPECT_GT(std::ranges::count(numbers, 1), 0);
}

}  // namespace
}  // namespace http
