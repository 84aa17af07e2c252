#include "http/redirect/redirect.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "http/http_error.h"
#include "http/redirect/redirect_cache.h"
#include "support/limited_memory.h"

namespace http {
namespace {

RequestHead From(bool tls, uint16_t port) {
  RequestHead from;
  from.tls = tls;
  from.host = "a";
  from.port = port;
  from.path = "/b/c/d;p";
  from.query = "?q";
  from.fragment = "#old";
  return from;
}

RedirectTarget Resolved(const RequestHead& from, std::string_view location) {
  RedirectTarget target(std::pmr::new_delete_resource());
  EXPECT_EQ(ResolveLocation(from, location, target), 0) << location;
  return target;
}

std::string Resource(const RedirectTarget& target) {
  return std::string(target.path + target.query + target.fragment);
}

TEST(Location, RelativeExamplesOfRfc3986) {
  const std::pair<const char*, const char*> kCases[] = {{"g", "/b/c/g"},
                                                        {"./g", "/b/c/g"},
                                                        {"g/", "/b/c/g/"},
                                                        {"/g", "/g"},
                                                        {"?y", "/b/c/d;p?y"},
                                                        {"g?y", "/b/c/g?y"},
                                                        {"#s", "/b/c/d;p?q#s"},
                                                        {"g#s", "/b/c/g#s"},
                                                        {";x", "/b/c/;x"},
                                                        {"g;x?y#s", "/b/c/g;x?y#s"},
                                                        {".", "/b/c/"},
                                                        {"./", "/b/c/"},
                                                        {"..", "/b/"},
                                                        {"../g", "/b/g"},
                                                        {"../..", "/"},
                                                        {"../../../../g", "/g"},
                                                        {"/./g", "/g"},
                                                        {"/../g", "/g"},
                                                        {"g.", "/b/c/g."},
                                                        {"..g", "/b/c/..g"},
                                                        {"./g/.", "/b/c/g/"},
                                                        {"g/../h", "/b/c/h"},
                                                        {"g?y/../x", "/b/c/g?y/../x"},
                                                        {"g#s/../x", "/b/c/g#s/../x"},
                                                        {"http:g", "/b/c/g"},
                                                        {"me@g/h", "/b/c/me@g/h"}};
  // A request that was created from a path has its query in the path.
  RequestHead made_of_path = From(false, 80);
  made_of_path.path = "/b/c/d;p?q#/x/y";
  made_of_path.query = "";
  for (const RequestHead& from : {From(false, 80), made_of_path}) {
    for (const auto& [location, expected] : kCases) {
      const RedirectTarget target = Resolved(from, location);
      EXPECT_EQ(Resource(target), expected) << location;
      EXPECT_TRUE(target.same_connection && target.same_origin) << location;
    }
  }
  made_of_path.path = "";
  EXPECT_EQ(Resource(Resolved(made_of_path, "g")), "/g");
}

TEST(Location, AbsoluteKeepsTheConnectionOnlyForTheSamePlainServer) {
  const struct {
    bool from_tls;
    const char* location;
    const char* url;
    bool same_origin;
    bool same_connection;
  } kCases[] = {
      {false, "HTTP://A:81/x/../y?z", "http://A:81/y?z", true, true},
      {false, "//a", "http://a:81/", true, true},
      {false, "http://a/", "http://a:80/", false, false},
      {false, "http://user:password@b:81/", "http://b:81/", false, false},
      {false, "https://a:81/", "https://a:81/", false, false},
      {true, "https://a:81/", "https://a:81/", true, false},
      {true, "//a:81/x", "https://a:81/x", true, true},
      {true, "//b/x", "https://b:443/x", false, false},
      {true, "http://a:81/", "http://a:81/", false, false},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.location);
    const RedirectTarget target = Resolved(From(test.from_tls, 81), test.location);
    EXPECT_EQ((target.tls ? "https://" : "http://") + std::string(target.host) + ":" +
                  std::to_string(target.port) + Resource(target),
              test.url);
    EXPECT_EQ(target.same_origin, test.same_origin);
    EXPECT_EQ(target.same_connection, test.same_connection);
  }
}

TEST(Location, RefusesWhatNamesNoServer) {
  const std::pair<const char*, int32_t> kCases[] = {
      {"ftp://a/", kUnknownScheme}, {"mailto:x", kUnknownScheme}, {"https:g", kBadUri},
      {"http:///g", kBadUri},       {"http://[::1]/", kBadUri},   {"http://a\\@b/", kBadUri},
      {"http://a:99999/", kBadUri}, {"http://a:80?x", kBadUri}};
  for (const auto& [location, expected] : kCases) {
    RedirectTarget target(std::pmr::new_delete_resource());
    EXPECT_EQ(ResolveLocation(From(false, 80), location, target), expected) << location;
  }
}

TEST(Redirect, PostLeavesTlsOnlyWhenTheServerInsists) {
  const RequestHead from = From(true, 443);
  const RedirectTarget plain = Resolved(from, "http://a/");
  EXPECT_EQ(MethodAtTarget(302, KRO_HTTP_METHOD_POST, from, plain), KRO_HTTP_METHOD_GET);
  EXPECT_EQ(MethodAtTarget(307, KRO_HTTP_METHOD_POST, from, plain), KRO_HTTP_METHOD_POST);
  EXPECT_EQ(MethodAtTarget(302, KRO_HTTP_METHOD_POST, from, Resolved(from, "https://b/")),
            KRO_HTTP_METHOD_POST);
}

// Returns the URL that the cache has for `source`, or an empty text if there is none.
std::string Target(RedirectCache& cache, std::string_view source,
                   KroHttpMethods method = KRO_HTTP_METHOD_GET) {
  std::pmr::string target(std::pmr::new_delete_resource());
  cache.Find(source, method, target);
  return std::string(target);
}

TEST(RedirectCache, KeepsTheSixteenUsedLastAndFillsAgainAfterAFlush) {
  LimitedMemory memory;
  RedirectCache cache(&memory);
  for (int round = 0; round < 2; round++) {
    for (int i = 0; i < 16; i++) cache.Add(std::to_string(i), KRO_HTTP_METHOD_GET, "old");
    cache.Add("3", KRO_HTTP_METHOD_GET, "new");
    EXPECT_EQ(Target(cache, "0"), "old");
    cache.Add("3", KRO_HTTP_METHOD_POST, "post");
    EXPECT_EQ(Target(cache, "1"), "");
    EXPECT_EQ(Target(cache, "0") + Target(cache, "2") + Target(cache, "3"), "oldoldnew");
    EXPECT_EQ(Target(cache, "3", KRO_HTTP_METHOD_POST), "post");
    cache.Flush();
    EXPECT_EQ(memory.in_use(), 0u);
  }
}

TEST(RedirectCache, AnExtraKeyTellsEntriesApart) {
  RedirectCache cache(std::pmr::new_delete_resource());
  cache.Add("a", KRO_HTTP_METHOD_GET, "one", {{1}});
  cache.Add("a", KRO_HTTP_METHOD_GET, "two", {{2}});
  EXPECT_EQ(Target(cache, "a"), "two");
  std::pmr::string target;
  EXPECT_TRUE(cache.Find("a", KRO_HTTP_METHOD_GET, target, {{1}}));
  EXPECT_EQ(target, "one");
}

TEST(RedirectCache, LeavesNothingHalfMadeWhenMemoryEnds) {
  LimitedMemory memory;
  RedirectCache cache(&memory);
  const std::string url(40, 'u');
  for (int allocations = 0; Target(cache, url) != url; allocations++) {
    ASSERT_EQ(memory.in_use(), 0u);
    memory.SetLeft(allocations);
    try {
      cache.Add(url, KRO_HTTP_METHOD_GET, url);
    } catch (const std::bad_alloc&) {
    }
  }
}

TEST(RedirectCache, GivesWholeTargetsWhileOthersFlush) {
  RedirectCache cache(std::pmr::new_delete_resource());
  std::vector<std::jthread> threads;
  for (int t = 0; t < 4; t++) {
    threads.emplace_back([&cache, t] {
      for (int i = 0; i < 2000; i++) {
        const std::string url(20 + (t + i) % 24, 'u');
        cache.Add(url, KRO_HTTP_METHOD_GET, url);
        if (i % 100 == 0) cache.Flush();
        const std::string target = Target(cache, url);
        EXPECT_TRUE(target.empty() || target == url);
      }
    });
  }
}

}  // namespace
}  // namespace http
