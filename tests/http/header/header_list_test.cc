/*
 * Exercises the list of header lines that a caller adds to a request: its order, its replacing and
 * removing by name, the parsing of raw lines, and its limits. Text joins the list from front to
 * back, so one comparison shows content and order together. Failures come back as codes, and the
 * tests check that a failed call leaves the list as it was.
 */
#include "http/header/header_list.h"

#include <gtest/gtest.h>

#include "base/result.h"
#include "support/limited_memory.h"

namespace {

using http::HeaderList;

constexpr int32_t kNoMemory = base::ErrorCode(0x80431022);
constexpr int32_t kNotFound = base::ErrorCode(0x80431025);
constexpr int32_t kBadArgument = base::ErrorCode(0x804311fe);

std::string Text(const HeaderList& headers) {
  std::string text;
  for (const auto& [name, value] : headers) {
    text.append(name).append("=").append(value).append(";");
  }
  return text;
}

TEST(HeaderList, NewestFirst) {
  LimitedMemory memory;
  HeaderList headers(&memory);
  EXPECT_EQ(headers.Add("X", "1", KRO_HTTP_HEADER_ADD), 0);
  EXPECT_EQ(headers.Add("Y", "2", KRO_HTTP_HEADER_OVERWRITE), 0);
  EXPECT_EQ(headers.Add("x", "3", KRO_HTTP_HEADER_ADD), 0);
  EXPECT_EQ(Text(headers), "x=3;Y=2;X=1;");
  // Names match without regard to case and new entries go to the front, so "X" removes "x=3" and
  // not "X=1".
  EXPECT_EQ(headers.RemoveFirst("X"), 0);
  EXPECT_EQ(Text(headers), "Y=2;X=1;");
  EXPECT_EQ(headers.Add("X", "4", KRO_HTTP_HEADER_ADD), 0);
  // Overwriting removes both "X=4" and "X=1" before the new entry goes to the front.
  EXPECT_EQ(headers.Add("X", "5", KRO_HTTP_HEADER_OVERWRITE), 0);
  EXPECT_EQ(Text(headers), "X=5;Y=2;");
  EXPECT_EQ(headers.Add("y", "", KRO_HTTP_HEADER_ADD), 0);
  EXPECT_EQ(headers.Remove("Y"), 0);
  EXPECT_EQ(Text(headers), "X=5;");
  EXPECT_EQ(headers.Remove("Y"), kNotFound);
  EXPECT_EQ(headers.RemoveFirst("Y"), kNotFound);
}

TEST(HeaderList, RawLines) {
  const struct {
    std::string_view line;
    int32_t result;
    std::string_view text;
  } kCases[] = {
      {"  X-Test :  yes", 0, "X-Test =yes;"},
      {"X:a: b \r\n", 0, "X=a: b ;"},
      {"X: a\r\nY: b", 0, "X=a;"},
      {"X", kBadArgument, ""},
      {"X: ", kBadArgument, ""},
      {"X:\r\n a", kBadArgument, ""},
      {": a", kBadArgument, ""},
      {"", kBadArgument, ""},
  };
  for (const auto& [line, result, text] : kCases) {
    LimitedMemory memory;
    HeaderList headers(&memory);
    EXPECT_EQ(headers.AddRaw(line), result) << line;
    EXPECT_EQ(Text(headers), text);
  }
}

TEST(HeaderList, RefusesWhatWouldBeginAnotherLine) {
  LimitedMemory memory;
  HeaderList headers(&memory);
  headers.Add("X", "old", KRO_HTTP_HEADER_ADD);
  for (const char* text : {"token\r\nHost: other", "token\n", "a\rb"}) {
    // The text has to be checked before the old entry is removed, or a refused overwrite would
    // lose "X=old".
    EXPECT_EQ(headers.Add("X", text, KRO_HTTP_HEADER_OVERWRITE), kBadArgument) << text;
    EXPECT_EQ(headers.Add(text, "new", KRO_HTTP_HEADER_ADD), kBadArgument) << text;
  }
  EXPECT_EQ(Text(headers), "X=old;");
}

TEST(HeaderList, CutsLongTexts) {
  LimitedMemory memory;
  HeaderList headers(&memory);
  const std::string longest(70000, 'x');
  EXPECT_EQ(headers.Add(longest, longest, KRO_HTTP_HEADER_ADD), 0);
  EXPECT_EQ(headers.begin()->name.size(), 4095u);
  EXPECT_EQ(headers.begin()->value.size(), 65535u);
  // The name to remove is 70000 long and the stored one 4095, so the search has to cut its
  // argument in the same way.
  EXPECT_EQ(headers.Remove(longest), 0);
}

TEST(HeaderList, StaysAsItWasWithoutMemory) {
  const std::string long_text(100, 'x');
  for (int allocations = 0;; allocations++) {
    LimitedMemory memory;
    HeaderList source(&memory);
    for (const char* name : {"A", "B", "C"}) source.Add(name, long_text, KRO_HTTP_HEADER_ADD);
    HeaderList headers(&memory);
    headers.Add("B", "old", KRO_HTTP_HEADER_ADD);

    // The limit is set only after both lists are filled. Add and CopyFrom draw on the same
    // allowance, so `before` is taken between them, whether or not Add succeeded.
    memory.SetLeft(allocations);
    const int32_t added = headers.Add("B", long_text, KRO_HTTP_HEADER_OVERWRITE);
    EXPECT_EQ(Text(headers), added == 0 ? "B=" + long_text + ";" : "B=old;");
    const std::string before = Text(headers);
    const int32_t copied = headers.CopyFrom(source);
    EXPECT_EQ(Text(headers), copied == 0 ? Text(source) : before);
    if (copied == 0) break;
    EXPECT_EQ(copied, kNoMemory);
    // Ends the test if CopyFrom never succeeds, since the loop has no other bound.
    ASSERT_LT(allocations, 100);
  }
}

}  // namespace
