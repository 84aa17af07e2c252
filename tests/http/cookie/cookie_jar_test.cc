/*
 * Stores cookies with Set, reads back the request's cookie line with Get, and compares that line
 * and the jar's counters with values worked out by hand. A cookie costs the bytes of its name,
 * value, domain and path, with a NUL after each. The counters keep their peaks and totals over a
 * test, so the order of its steps matters. The fixture's memory can also be made to refuse
 * allocations.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "http/cookie/jar_fixture.h"
#include "platform/clock.h"
#include "support/output.h"

namespace http {
namespace {

using namespace std::chrono_literals;
using testing::FieldsAre;

std::string Host(int number) { return "host" + std::to_string(number) + ".com"; }

TEST_F(JarTest, SendsByDomainPathSchemeAndTime) {
  Set(jar_, "wide=1; max-age=600");
  Set(jar_, "narrow=2; path=/a/./x/../b", "www.example.com");
  Set(jar_, "secret=3; secure; path=/a");
  EXPECT_EQ(Get(jar_, "example.com", ""), "wide=1");
  // The path "/a/./x/../b" was reduced to "/a/b", and "/A/bc" matches it as a plain prefix without
  // regard to case, although "bc" is another segment.
  EXPECT_EQ(Get(jar_, "WWW.example.com", "/A/bc"), "narrow=2; wide=1");
  EXPECT_EQ(Get(jar_, "www.example.com", "/a/b", true), "narrow=2; secret=3; wide=1");
  EXPECT_EQ(Get(jar_, "example.org", "/a/b", true), "");

  platform::PassTime(600s);
  EXPECT_EQ(Get(jar_), "");
  // Get passes over the expired "wide" but leaves it in the jar, where it still counts.
  EXPECT_EQ(jar_.stats().number, 3);
}

TEST_F(JarTest, OrdersByPathThenDomainAndEqualsAroundTheFirst) {
  for (const char* cookie : {"a=; path=/p", "b=; path=/p", "c=; path=/p",
                             "d=", "e=", "f=; path=/p/q", "g=; path=/p/q"}) {
    Set(jar_, cookie);
  }
  Set(jar_, "h=", "www.example.com");
  EXPECT_EQ(Get(jar_, "www.example.com", "/p/q/r"), "f=; g=; b=; c=; a=; h=; e=; d=");
}

TEST_F(JarTest, ReplacesTheOlderSelfAndCounts) {
  Set(jar_, "a=long");
  Set(jar_, "a=1");
  // Each text with its NUL: "a", the value, ".example.com", "/".
  EXPECT_THAT(jar_.stats(), FieldsAre(19, 1, 22, 1, 1));
  Set(jar_, "a=2; path=/p");
  EXPECT_EQ(Get(jar_, "example.com", "/p"), "a=2; a=1");
  // The expired cookie is stored first: its 22 bytes replace the 19 of "a=1" beside the 20 of
  // "a=2", which makes the peak of 42 seen after the flush.
  Set(jar_, "a=gone; max-age=0");
  EXPECT_EQ(Get(jar_, "example.com", "/p"), "a=2");

  jar_.Flush();
  EXPECT_THAT(jar_.stats(), FieldsAre(0, 0, 42, 2, 2));
  EXPECT_EQ(memory_.in_use(), 0u);
  // A bare word replaces the earlier bare word, and a value without a name the earlier value of
  // that kind, so two of the four remain.
  for (const char* cookie : {"one", "=1", "two", "=2"}) Set(jar_, cookie);
  EXPECT_EQ(Get(jar_), "2; two");
}

TEST_F(JarTest, FullDomainLosesCookiesWithoutFutureThenTheOldest) {
  jar_.SetLimit(&CookieLimits::per_domain, 2);
  Set(jar_, "old=; max-age=600");
  Set(jar_, "session=");
  Set(jar_, "young=; max-age=600");
  EXPECT_EQ(Get(jar_), "young=; old=");
  Set(jar_, "new=");
  EXPECT_EQ(Get(jar_), "new=; young=");
}

TEST_F(JarTest, FullJarLosesTheTenDomainsUnusedLongest) {
  const std::pair<uint32_t CookieLimits::*, uint32_t> kTwelveCookies[] = {
      {&CookieLimits::total_size, 12 * 18}, {&CookieLimits::number, 12}};
  for (const auto& [limit, value] : kTwelveCookies) {
    CookieJar jar(&memory_);
    jar.SetLimit(limit, value);
    for (int i = 10; i < 22; i++) Set(jar, "a=b", Host(i));
    EXPECT_EQ(Get(jar, Host(10)), "a=b");
    // Reading host10 made it recently used, so this thirteenth domain pushes out host11 to host20.
    // Sizes are 2 + 2 + 12 + 2 = 18 bytes because the host numbers have two digits.
    Set(jar, "a=b", Host(22));
    EXPECT_THAT(jar.stats(), FieldsAre(3 * 18, 3, 12 * 18, 12, 10));
    for (int i : {10, 21, 22}) EXPECT_EQ(Get(jar, Host(i)), "a=b") << i;

    jar.SetLimit(limit, 0);
    Set(jar, "a=b");
    EXPECT_EQ(jar.stats().number, 0);
  }
}

TEST_F(JarTest, AFullShareOfMemoryCostsTheOldestCookieOfTheDomainUnusedLongest) {
  CookieJar jar(&memory_, 4 * 18);
  for (const char* cookie : {"a=1", "b=1"}) Set(jar, cookie, Host(10));
  for (const char* cookie : {"c=1", "d=1", "d=2", "e=1"}) Set(jar, cookie, Host(11));
  EXPECT_EQ(Get(jar, Host(10)), "b=1");
  EXPECT_EQ(Get(jar, Host(11)), "d=2; e=1; c=1");
  // At 2 + 101 + 12 + 2 = 117 bytes this exceeds the whole share of 72, and it must not push out
  // "b" before it is dropped.
  Set(jar, "f=" + std::string(100, 'x'), Host(10));
  EXPECT_EQ(Get(jar, Host(10)), "b=1");
}

TEST_F(JarTest, DropsWhatIsTooLargeOrWouldEndTheHeaderLine) {
  using namespace std::string_literals;
  const std::string largest = "a=" + std::string(4095, 'x');
  // The parser accepts these texts, so it is Insert that drops them. The last one needs the "s"
  // suffix: as a plain literal it would end at its NUL and be stored as "a=b".
  for (const std::string& cookie : {largest + "x", largest + "; path=/" + std::string(500, 'p'),
                                    "a=b\r\nHost: other"s, "a\rb=c"s, "a=b\0c"s}) {
    Set(jar_, cookie);
    EXPECT_EQ(jar_.stats().number, 0) << cookie.substr(0, 20);
  }
  Set(jar_, largest + "; path=/" + std::string(499, 'p'));
  EXPECT_EQ(jar_.stats().number, 1);
}

TEST_F(JarTest, StaysAsItWasWhenMemoryEnds) {
  constexpr std::string_view kHost = "a-name-too-long-for-a-short-string.com";
  Set(jar_, "a=old", kHost);
  int allocations = 0;
  // Allows one allocation more in each round until the replacement succeeds, so that it fails once
  // at each allocation it makes. The fixture parses with other memory, which keeps those
  // allocations out of the count.
  for (bool stored = false; !stored; allocations++) {
    memory_.SetLeft(allocations);
    try {
      Set(jar_, "a=new", kHost);
      stored = true;
    } catch (const std::bad_alloc&) {
    }
    memory_.SetLeft(100);
    EXPECT_EQ(Get(jar_, kHost), stored ? "a=new" : "a=old");
    EXPECT_EQ(jar_.stats().number, 1);
  }
  EXPECT_GT(allocations, 1);
}

TEST_F(JarTest, DumpShowsNoValue) {
  Set(jar_, "session=secret; max-age=0");
  const std::string printed = CapturedOutput([&] { jar_.Dump(); });
  EXPECT_THAT(printed, testing::AllOf(testing::HasSubstr("validate check failed session discard=0"),
                                      testing::HasSubstr("[HTTP:COOKIE] domain .example.com\n"),
                                      testing::Not(testing::HasSubstr("secret"))));
}

TEST_F(JarTest, KeepsItsCountsWhileThreadsInsertSearchAndEvict) {
  CookieJar jar(std::pmr::new_delete_resource());
  jar.SetLimit(&CookieLimits::number, 40);
  constexpr int kThreads = 4;
  constexpr int kRounds = 2000;
  std::vector<std::jthread> threads;
  for (int t = 0; t < kThreads; t++) {
    threads.emplace_back([&jar, t] {
      for (int i = 0; i < kRounds; i++) {
        Set(jar, std::to_string((t + i) % 4) + "=v", Host(10 + i % 13));
        Get(jar, Host(10 + (t + i) % 13));
      }
    });
  }
  // Joins the threads, so the counts below are read from a jar at rest.
  threads.clear();

  int found = 0;
  for (int i = 0; i < 13; i++) found += std::ranges::count(Get(jar, Host(10 + i)), '=');
  // The 4 names and 13 hosts give 52 cookies for 40 places. Whatever was inserted and is not found
  // was replaced or evicted, hence 8000 less `found`.
  EXPECT_THAT(jar.stats(), FieldsAre(found * 18, found, 40 * 18, 40, kThreads * kRounds - found));
}

}  // namespace
}  // namespace http
