// Compares the parser with an independent JSON library, on random texts, valid and damaged ones.
// Our parser must read every text that the other library accepts, with the same result. And the
// other library must be able to read what we write.

#include <array>
#include <nlohmann/json.hpp>
#include <random>

#include "json_fixture.h"

namespace kro::Json {
namespace {

class RandomText {
 public:
  explicit RandomText(unsigned seed) : random_(seed) {}

  std::string Document() {
    text_.clear();
    AppendValue(0);
    return text_;
  }

  std::string Damaged(std::string text) {
    const size_t at = Below(text.size());
    const char c = Pick(R"({}[]",:\u019-.eE tfn)");
    switch (Below(3)) {
      case 0:
        text[at] = c;
        break;
      case 1:
        text.insert(at, 1, c);
        break;
      default:
        text.erase(at, 1 + Below(3));
    }
    return text;
  }

 private:
  size_t Below(size_t limit) { return random_() % limit; }
  char Pick(std::string_view letters) { return letters[Below(letters.size())]; }

  void AppendSpace() {
    while (Below(4) == 0) text_ += Pick(" \t\r\n");
  }

  void AppendValue(int depth) {
    AppendSpace();
    switch (Below(depth < 6 ? 9 : 5)) {
      case 0:
        text_ += std::array{"null", "true", "false"}[Below(3)];
        break;
      case 1:
        text_ += std::to_string(random_() >> Below(64));
        break;
      case 2:
        text_ += "-" + std::to_string(random_() >> (1 + Below(63)));
        break;
      case 3:
        text_ += std::to_string(static_cast<int64_t>(random_() >> Below(64))) + "." +
                 std::to_string(Below(1000000)) + "e" + std::to_string(int(Below(40)) - 20);
        break;
      case 4:
        AppendString();
        break;
      case 5:
      case 6:
        AppendItems('[', ']', [&] { AppendValue(depth + 1); });
        break;
      default:
        AppendItems('{', '}', [&] {
          AppendSpace();
          AppendString();
          AppendSpace();
          text_ += ':';
          AppendValue(depth + 1);
        });
    }
    AppendSpace();
  }

  template <typename AppendItem>
  void AppendItems(char open, char close, AppendItem append_item) {
    text_ += open;
    AppendSpace();
    for (size_t count = Below(5), i = 0; i < count; i++) {
      if (i > 0) text_ += ',';
      append_item();
    }
    text_ += close;
  }

  void AppendString() {
    text_ += '"';
    for (size_t count = Below(12); count > 0; count--) {
      constexpr const char* kPieces[] = {
          "a",     "b",     "/",     " ",         "\xC3\xA9",  "\xF0\x9F\x98\x80",
          "\x7F",  R"(\")", R"(\\)", R"(\/)",     R"(\b)",     R"(\f)",
          R"(\n)", R"(\r)", R"(\t)", R"(\u0000)", R"(\u20aC)", R"(\uD83D\uDe00)",
      };
      text_ += kPieces[Below(std::size(kPieces))];
    }
    text_ += '"';
  }

  std::mt19937_64 random_;
  std::string text_;
};

double AsWritten(double number) { return std::stod(std::to_string(number)); }

nlohmann::json ToPeer(const Value& ours, double (*convert_real)(double)) {
  switch (ours.getType()) {
    case ValueType::kNull:
      return nullptr;
    case ValueType::kBoolean:
      return ours.getBoolean();
    case ValueType::kInteger:
      return ours.getInteger();
    case ValueType::kUInteger:
      return ours.getUInteger();
    case ValueType::kReal:
      return convert_real(ours.getReal());
    case ValueType::kString:
      return std::string(ours.getString());
    case ValueType::kArray: {
      auto peer = nlohmann::json::array();
      for (const Value& element : ours.getArray()) peer.push_back(ToPeer(element, convert_real));
      return peer;
    }
    case ValueType::kObject:
      break;
  }
  auto peer = nlohmann::json::object();
  for (const auto& [key, member] : ours.getObject()) {
    peer[std::string(key)] = ToPeer(member, convert_real);
  }
  return peer;
}

nlohmann::json PeerParsed(const std::string& text) {
  return nlohmann::json::parse(text, nullptr, false);
}

TEST_F(JsonTest, ReadsAndWritesAsItsPeerDoes) {
  RandomText random(1);
  int damaged_but_valid = 0;
  for (int round = 0; round < 2000; round++) {
    std::string text = random.Document();
    ASSERT_FALSE(PeerParsed(text).is_discarded()) << text;
    for (int damage = 0; damage < 4 && !text.empty(); damage++) {
      SCOPED_TRACE(text);
      Value ours;
      const int32_t result = Parse(ours, text);
      const nlohmann::json peer = PeerParsed(text);
      if (!peer.is_discarded()) {
        ASSERT_EQ(result, 0);
        ASSERT_EQ(ToPeer(ours, [](double number) { return number; }), peer);
        ASSERT_EQ(ToPeer(ours, AsWritten), PeerParsed(Serialized(ours)));
        damaged_but_valid += damage > 0;
      }
      text = random.Damaged(text);
    }
  }
  EXPECT_GT(damaged_but_valid, 500);
}

}  // namespace
}  // namespace kro::Json
