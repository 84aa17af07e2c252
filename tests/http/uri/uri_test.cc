#include "http/uri/uri.h"

#include <gtest/gtest.h>

#include <cctype>
#include <memory>
#include <string>

#include "base/result.h"
#include "http/uri/uri_parts.h"

namespace {

using namespace std::string_literals;

constexpr int32_t kBadArgument = base::ErrorCode(0x804311fe);
constexpr int32_t kBadUri = base::ErrorCode(0x80433060);
constexpr int32_t kNoMemory = base::ErrorCode(0x80431022);

// Returns what a call writes into memory of exactly the size that it asked for, so that the address
// sanitizer notices a single byte more. The call takes the memory, the place for the size, and the
// size.
template <typename Call>
std::string Stored(Call call) {
  size_t required = 0;
  EXPECT_EQ(call(nullptr, &required, 0), 0);
  const auto memory = std::make_unique<char[]>(required);
  EXPECT_EQ(call(memory.get(), nullptr, required - 1), kNoMemory);
  EXPECT_EQ(call(memory.get(), nullptr, required), 0);
  return memory.get();
}

// A parsed URL and its memory, of exactly the size that it needs.
struct Parsed {
  explicit Parsed(const std::string& text) {
    size_t required = 0;
    result = kroHttpUriParse(nullptr, text.c_str(), nullptr, &required, 0);
    if (result != 0) return;
    pool = std::make_unique<char[]>(required);
    EXPECT_EQ(kroHttpUriParse(&uri, text.c_str(), pool.get(), nullptr, required - 1), kNoMemory);
    EXPECT_EQ(kroHttpUriParse(&uri, text.c_str(), pool.get(), nullptr, required), 0);
  }

  std::string Built(uint32_t parts) const {
    return Stored([&](char* out, size_t* required, size_t size) {
      return kroHttpUriBuild(out, required, size, &uri, parts);
    });
  }

  int32_t result;
  std::unique_ptr<char[]> pool;
  KroHttpUriElement uri{};
};

TEST(Uri, Parts) {
  const struct {
    std::string text;
    int32_t opaque;
    uint16_t port;
    std::string scheme, username, password, hostname, path, query, fragment;
  } kCases[] = {
      {"http://host:8080/a/./b/../c?x=1#f", 0, 8080, "http", "", "", "host", "/a/c", "?x=1", "#f"},
      {"http://u:p:q@h/p@th", 0, 80, "http", "u", "p:q", "h", "/p@th", "", ""},
      {"http://u@h?a/../b", 0, 80, "http", "u", "", "h", "", "?a/../b", ""},
      {"http://:p@h#?", 0, 80, "http", "", "p", "h", "", "", "#?"},
      {"HTTPS://host", 0, 443, "HTTPS", "", "", "host", "", "", ""},
      {"ttp://host", 0, 80, "ttp", "", "", "host", "", "", ""},
      {"ftp://host", 0, 0, "ftp", "", "", "host", "", "", ""},
      {"http://host:/p", 0, 80, "http", "", "", "host", "/p", "", ""},
      {"http://host:65535", 0, 65535, "http", "", "", "host", "", "", ""},
      {"http://[::1]:80/", 0, 80, "http", "", "", "", "[::1]:80/", "", ""},
      {"//other/y", 0, 0, "", "", "", "other", "/y", "", ""},
      {"host/path", 1, 0, "", "", "", "host", "/path", "", ""},
      {"/a/b?c", 1, 0, "", "", "", "", "/a/b", "?c", ""},
      {"../a", 1, 0, "", "", "", "", "../a", "", ""},
      {"127.0.0.1:81/", 1, 81, "", "", "", "127.0.0.1", "/", "", ""},
      {"http:/a", 1, 80, "http", "", "", "", "/a", "", ""},
      {"", 1, 0, "", "", "", "", "", "", ""},
      {std::string(32, 's') + "://h", 0, 0, std::string(32, 's'), "", "", "h", "", "", ""},
      {std::string(33, 's') + ":1/", 1, 1, "", "", "", std::string(33, 's'), "/", "", ""},
  };
  for (const auto& expected : kCases) {
    SCOPED_TRACE(expected.text);
    const Parsed parsed(expected.text);
    ASSERT_EQ(parsed.result, 0);
    EXPECT_EQ(parsed.uri.opaque, expected.opaque);
    EXPECT_EQ(parsed.uri.port, expected.port);
    EXPECT_EQ(parsed.uri.scheme, expected.scheme);
    EXPECT_EQ(parsed.uri.username, expected.username);
    EXPECT_EQ(parsed.uri.password, expected.password);
    EXPECT_EQ(parsed.uri.hostname, expected.hostname);
    EXPECT_EQ(parsed.uri.path, expected.path);
    EXPECT_EQ(parsed.uri.query, expected.query);
    EXPECT_EQ(parsed.uri.fragment, expected.fragment);
  }
}

TEST(Uri, BadPorts) {
  for (const char* text : {"http://host:80?x", "http://host:80#x", "http://host:80a/",
                           "http://host:123456/", "http://host:000080/", "http://host:65536/"}) {
    EXPECT_EQ(Parsed(text).result, kBadUri) << text;
  }
}

TEST(Uri, EveryStartOfAUrl) {
  const std::string text = "https://user:pass@host.example:8443/a/../b/./c?query#fragment";
  for (size_t size = 0; size <= text.size(); size++) {
    const Parsed parsed(text.substr(0, size));
    ASSERT_EQ(parsed.result, 0) << text.substr(0, size);
  }
}

TEST(Uri, Build) {
  const struct {
    const char* text;
    uint32_t parts;
    const char* built;
  } kCases[] = {
      {"http://host:80/p", 0xffff, "http://host/p"},
      {"http://host:80/p", KRO_HTTP_URI_PATH, "///p"},
      {"https://host:80/p", KRO_HTTP_URI_HOSTNAME | KRO_HTTP_URI_PORT, "//host:80"},
      {"https://u:p@host/p?q#f", KRO_HTTP_URI_ALL, "https://u:p@host/p?q#f"},
      {"https://u:p@host/p?q#f", KRO_HTTP_URI_ALL & ~KRO_HTTP_URI_USERNAME,
       "https://:p@host/p?q#f"},
      {"https://u:p@host/p?q#f", KRO_HTTP_URI_ALL & ~KRO_HTTP_URI_PASSWORD, "https://u@host/p?q#f"},
      {"h:5/p", KRO_HTTP_URI_ALL, "h:5/p"},
      {"a?b#c", KRO_HTTP_URI_PATH | KRO_HTTP_URI_QUERY, "?b"},
  };
  for (const auto& [text, parts, built] : kCases) {
    EXPECT_EQ(Parsed(text).Built(parts), built) << text << " " << parts;
  }

  // A record that the caller filled: absent texts are null, and long ones are cut.
  const std::string longest(20000, 'x');
  KroHttpUriElement uri{};
  EXPECT_EQ(kroHttpUriBuild(nullptr, nullptr, 0, &uri, 0), kBadArgument);
  size_t required = 0;
  EXPECT_EQ(kroHttpUriBuild(nullptr, &required, 0, nullptr, 0), kBadUri);
  EXPECT_EQ(kroHttpUriBuild(nullptr, &required, 0, &uri, KRO_HTTP_URI_ALL), 0);
  EXPECT_EQ(required, sizeof("//"));
  for (const auto text :
       {&KroHttpUriElement::scheme, &KroHttpUriElement::username, &KroHttpUriElement::password,
        &KroHttpUriElement::hostname, &KroHttpUriElement::path, &KroHttpUriElement::query,
        &KroHttpUriElement::fragment}) {
    uri.*text = longest.c_str();
  }
  uri.port = 65535;
  EXPECT_EQ(kroHttpUriBuild(nullptr, &required, 0, &uri, KRO_HTTP_URI_ALL), 0);
  EXPECT_EQ(required, 32 + sizeof("://") + 256 + 1 + 256 + 1 + 255 + 6 + 3 * 16383);
}

TEST(Uri, Escape) {
  std::string all;
  std::string unreserved;
  for (int c = 1; c < 256; c++) {
    all += static_cast<char>(c);
    if (c < 128 && (std::isalnum(c) || "-._~"s.find(static_cast<char>(c)) != std::string::npos)) {
      unreserved += static_cast<char>(c);
    }
  }
  const auto escaped = [](const std::string& text) {
    return Stored([&](char* out, size_t* required, size_t size) {
      return kroHttpUriEscape(out, required, size, text.c_str());
    });
  };
  const auto unescaped = [](const std::string& text) {
    return Stored([&](char* out, size_t* required, size_t size) {
      return kroHttpUriUnescape(out, required, size, text.c_str());
    });
  };
  EXPECT_EQ(escaped("a b~*\xff"), "a%20b~%2A%FF");
  EXPECT_EQ(escaped(unreserved), unreserved);
  EXPECT_EQ(escaped(all).size(), 66 + 3 * (255 - 66));
  EXPECT_EQ(unescaped(escaped(all)), all);
  EXPECT_EQ(unescaped("a+b%41%c3%A9"), "a+bA\xc3\xa9");

  for (const char* bad : {"%", "%4", "a%4g", "%-1", "%%41", "% 1"}) {
    char out[] = "as it was";
    EXPECT_EQ(kroHttpUriUnescape(out, nullptr, sizeof(out), bad), kBadUri) << bad;
    EXPECT_STREQ(out, "as it was");
  }
  EXPECT_EQ(kroHttpUriEscape(nullptr, nullptr, 0, "a"), kBadArgument);
  EXPECT_EQ(kroHttpUriUnescape(nullptr, nullptr, 0, "a"), kBadArgument);
}

TEST(Uri, SweepPath) {
  const struct {
    std::string path;
    std::string swept;
  } kCases[] = {
      {"/a/b/../../../c", "/c"},
      {"/a/./b/./", "/a/b/"},
      {"/a/b/..", "/a/b/.."},
      {"/a/.", "/a/."},
      {"/a//../b", "/a/b"},
      {"//a/.../b../", "//a/.../b../"},
      {"/../../", "/"},
      {"a/../b", "a/../b"},
      {"/", "/"},
      {"", ""},
  };
  for (const auto& [path, swept] : kCases) {
    const auto out = std::make_unique<char[]>(path.size() + 1);
    EXPECT_EQ(kroHttpUriSweepPath(out.get(), path.c_str(), path.size() + 1), 0);
    EXPECT_EQ(out.get(), swept) << path;
  }
  EXPECT_EQ(kroHttpUriSweepPath(nullptr, nullptr, 0), 0);
  EXPECT_EQ(kroHttpUriSweepPath(nullptr, "a", 2), kBadArgument);
}

TEST(Uri, Merge) {
  const struct {
    const char* base;
    const char* relative;
    const char* merged;
  } kCases[] = {
      {"http://h/p/q?z", "dir/x", "http://h/p/dir/x"},
      {"http://u:p@h:81/p/q", "/x?y#z", "http://u:p@h:81/x?y#z"},
      {"http://h/p/q", "//other/y", "//other/y"},
      {"http://h", "x", "http://h/x"},
      {"http://h/a/../b/q", "../x", "http://h/b/../x"},
      {"http://[::1]", "x", "http://[::1]/x"},
      {"", "", "/"},
  };
  for (const auto& urls : kCases) {
    EXPECT_EQ(Stored([&](char* out, size_t* required, size_t size) {
                return kroHttpUriMerge(out, urls.base, urls.relative, required, size, 0);
              }),
              urls.merged);
  }
  char out[100];
  size_t required = 0;
  EXPECT_EQ(kroHttpUriMerge(out, "http://h/p", "//other/y", &required, sizeof(out), 0), 0);
  EXPECT_EQ(required, sizeof("//other/y"));
  EXPECT_EQ(kroHttpUriMerge(out, "http://h", "x", nullptr, sizeof(out), 1), kBadArgument);
  EXPECT_EQ(kroHttpUriMerge(out, "http://h:1x", "x", nullptr, sizeof(out), 0), kBadUri);
}

TEST(Uri, Copy) {
  const Parsed source("https://u:p@host:8443/a/b?c#d");
  size_t required = 0;
  ASSERT_EQ(kroHttpUriCopy(nullptr, &source.uri, nullptr, 0, &required), 0);
  const auto pool = std::make_unique<char[]>(required);
  KroHttpUriElement copy;
  ASSERT_EQ(kroHttpUriCopy(&copy, &source.uri, pool.get(), required, nullptr), 0);
  EXPECT_EQ(std::string(pool.get(), required), "https\0host\0/a/b\0u\0p\0"s);
  EXPECT_EQ(copy.hostname, "host"s);
  EXPECT_EQ(copy.port, 8443);
  EXPECT_EQ(copy.query, nullptr);

  EXPECT_EQ(kroHttpUriCopy(&copy, &source.uri, pool.get(), required - 1, nullptr), kNoMemory);
  EXPECT_EQ(copy.hostname, nullptr);
  EXPECT_EQ(std::string(pool.get(), required - 1), std::string(required - 1, '\0'));
  EXPECT_EQ(kroHttpUriCopy(&copy, nullptr, pool.get(), required, nullptr), kBadUri);
}

TEST(Uri, SchemesAndHostNames) {
  EXPECT_EQ(http::_kroHttpParseScheme("Http"), 0);
  EXPECT_EQ(http::_kroHttpParseScheme("HTTPS"), 1);
  EXPECT_EQ(http::_kroHttpParseScheme("httpx"), base::ErrorCode(0x80431061));
  EXPECT_EQ(http::_kroHttpConvertUriToHostname("http://u@proxy.example:81/x"), "proxy.example");
  EXPECT_EQ(http::_kroHttpConvertUriToHostname("proxy.example"), "proxy.example");
  EXPECT_EQ(http::_kroHttpConvertUriToHostname("http://proxy:0x50"), "http://proxy:0x50");
}

}  // namespace
