#include "metadata_reader_writer/reader_writer.h"

#include <future>

#include "metadata_reader_writer/fields.h"
#include "support/code.h"
#include "support/eventually.h"

namespace kroMetadataReaderWriter {

struct Thumbnail {
  int parser = 0;
};

namespace {

using testing::ElementsAre;

std::atomic<int> loaded;           // the id of the parser that is loaded, or 0
std::atomic<int> loads;            // how many times a parser was loaded
std::atomic<int> inside;           // how many threads are reading in a parser
std::atomic<int> most_inside;      // the most that `inside` ever was
std::atomic<int> finalize_result;  // what the parsers' `finalize` returns
std::atomic<bool> gate_open;       // reading a path with "slow" in it waits for this
std::string written;               // what was written last

template <int kId>
constexpr ParserInterface kParser = {
    .initialize =
        [] {
          EXPECT_EQ(loaded.exchange(kId), 0);
          return ++loads, 0;
        },
    .finalize =
        [] {
          EXPECT_EQ(inside, 0);
          if (finalize_result == 0) loaded = 0;
          return finalize_result.load();
        },
    .readMetadata =
        [](const std::string& path, const Metadata&, Metadata& output) {
          EXPECT_EQ(loaded, kId);
          most_inside = std::max<int>(++inside, most_inside);
          if (path.find("slow") != path.npos) Eventually([] { return gate_open.load(); });
          output.setField("parser", Value::Integer(kId));
          output.setField("title", Value::Text("t"));
          --inside;
          return path.find("broken") != path.npos ? -7 : 0;
        },
    .writeMetadata = [](const std::string&, const Metadata& in) { return written = Fields(in), 0; },
    .extractThumbnail = [](const std::string&, Thumbnail& out) { return out.parser = kId, 0; },
};

class ReaderWriter : public testing::Test {
 protected:
  ReaderWriter() { EXPECT_EQ(initialize(), 0); }
  ~ReaderWriter() override { EXPECT_EQ(finalize(), 0); }

  // Registers three parsers. Only one caller at a time may use the first; the other two are shared.
  static void Register() {
    EXPECT_EQ(registerParserInfo({{1, "A", {0x20001}, {{"jpg", 0x20001}}, {1, 2}, false},
                                  {2, "B", {5, 6}, {{"jpg", 5}, {"png", 6}}, {1, 2}, true},
                                  {3, "C", {}, {{"gif", 7}}, {2}, true}}),
              0);
    EXPECT_EQ(registerParserInterface(1, kParser<1>), 0);
    EXPECT_EQ(registerParserInterface(2, kParser<2>), 0);
  }

  static uint32_t Read(const char* path, uint32_t flags = 0) {
    Metadata output;
    return readMetadata(path, Metadata(), flags, output);
  }
  static std::future<uint32_t> ReadAside(const char* path) {
    return std::async(std::launch::async, Read, path, 0);
  }
  // Starts to read a "slow" path on another thread, and returns when that thread is in its parser.
  static std::future<uint32_t> Occupy(const char* path) {
    gate_open = false;
    auto reader = ReadAside(path);
    EXPECT_TRUE(Eventually([] { return inside == 1; }));
    return reader;
  }
};

TEST_F(ReaderWriter, WithoutParsersNoFileHasAnything) {
  MimeTypeArray types = {1};
  EXPECT_EQ(getMimeType("/app/movie.mp4", types), 0);
  EXPECT_THAT(types, ElementsAre());
  EXPECT_EQ(Code(getMimeType("/app/movie", types)), 0x809d4002);
  EXPECT_EQ(Read("/user/a.jpg"), 0x809d4002);
  EXPECT_EQ(Code(writeMetadata("/user/a.jpg", Metadata(), 0)), 0x809d4005);
  EXPECT_EQ(initialize(), 0);
  EXPECT_EQ(finalize(), 0);
  EXPECT_EQ(Read("/user/a.jpg"), 0x809d4011);
}

TEST_F(ReaderWriter, ChoosesByIdThenByTypeThenByExtension) {
  Register();
  constexpr uint32_t kNone = Metadata::kNotSet;
  const struct {
    const char* path;
    uint32_t id, type, result;
    const char* fields;
  } cases[] = {
      {"/app/x.jpg", kNone, kNone, 0, "parser=1 "},
      {"/user/x.png", kNone, kNone, 0, "parser=2 "},
      {"/app/x.jpg", kNone, 6, 0, "parser=2 "},
      {"/app/x.png", 1, 6, 0, "parser=1 "},
      {"/app/x.jpg", 9, kNone, 0x809d4002, ""},
      {"/app/x.jpg", kNone, 9, 0x809d4002, ""},
      {"/app/x.JPG", kNone, kNone, 0x809d4002, ""},
      {"/app/x.gif", kNone, kNone, 0x809d4002, ""},
      {"/hostapp/x.gif", kNone, kNone, 0x809d4011, ""},
  };
  Metadata request, output;
  request.setField("parser");
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    request.parserId = each.id;
    request.mimeType = each.type;
    EXPECT_EQ(Code(readMetadata(each.path, request, 0, output)), each.result);
    EXPECT_EQ(Fields(output), each.fields);
    EXPECT_EQ(loaded, 0);
  }
  MimeTypeArray types;
  EXPECT_EQ(getMimeType("/app/x.jpg", types), 0);
  EXPECT_THAT(types, ElementsAre(0x20001, 5));
  Thumbnail thumbnail;
  EXPECT_EQ(extractThumbnail("/app/x.png", 0, thumbnail), 0);
  EXPECT_EQ(thumbnail.parser, 2);
}

TEST_F(ReaderWriter, WritesWhatTheTypeTakes) {
  Register();
  Metadata input, rejected;
  input.setField("title", Value::Text("t"));
  input.setField("width", Value::Integer(3));
  EXPECT_EQ(writeMetadata("/app/x.jpg", input, 0, &rejected), 0);
  EXPECT_EQ(written, "title=t ");
  EXPECT_EQ(Fields(rejected), "width=3 ");
}

TEST_F(ReaderWriter, AParsersFailuresArePassedOn) {
  Register();
  EXPECT_EQ(Read("/app/broken.jpg"), Code(-7));
  EXPECT_EQ(loaded, 0);
  finalize_result = -8;
  EXPECT_EQ(Read("/app/x.jpg"), Code(-8));
  EXPECT_EQ(Read("/app/x.png"), Code(-8));
  finalize_result = 0;
  EXPECT_EQ(Read("/app/x.png"), 0u);
}

TEST_F(ReaderWriter, ASecondCallerWaitsForAParserThatIsNotSharedAndForAnother) {
  Register();
  for (int round = 0; round < 100; ++round) {
    const char* const path = round % 2 == 0 ? "/hostapp/x.jpg" : "/hostapp/x.png";
    auto first = Occupy("/app/slow.jpg");
    EXPECT_EQ(Read(path, kNoWait), 0x809d4004);
    auto second = ReadAside(path);
    EXPECT_EQ(second.wait_for(std::chrono::milliseconds(1)), std::future_status::timeout);
    gate_open = true;
    EXPECT_EQ(first.get(), 0u);
    EXPECT_EQ(second.get(), 0u);
  }
  EXPECT_EQ(most_inside, 1);
  EXPECT_EQ(loaded, 0);
}

TEST_F(ReaderWriter, ASharedParserIsLoadedOnceAndStaysForItsLastUser) {
  Register();
  auto first = Occupy("/app/slow.png");
  EXPECT_EQ(Read("/hostapp/x.png", kNoWait), 0u);
  EXPECT_EQ(loads, 1);
  EXPECT_EQ(unregisterParserInfo(), 0);
  EXPECT_EQ(Read("/hostapp/x.png"), 0x809d4002);
  EXPECT_EQ(Code(finalize()), 0x809d4004);
  EXPECT_EQ(loaded, 2);
  gate_open = true;
  EXPECT_EQ(first.get(), 0u);
  EXPECT_EQ(loaded, 0);
}

TEST_F(ReaderWriter, ParsersAreRegisteredAllAtOnce) {
  Register();
  EXPECT_EQ(Code(registerParserInfo({{}})), 0x809d4003);
  EXPECT_EQ(registerParserInterface(9, kParser<1>), 0);
  EXPECT_EQ(unregisterParserInfo(), 0);
  Register();
  ParserInfoArray infos(1);
  EXPECT_EQ(getParserInfoList(infos), 0);
  ASSERT_EQ(infos.size(), 4u);
  EXPECT_EQ(infos[2].name, "B");
}

}  // namespace
}  // namespace kroMetadataReaderWriter
