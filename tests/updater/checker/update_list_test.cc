#include "support/code.h"
#include "support/sample_settings.h"
#include "system/regmgr/regmgr.h"
#include "updater/checker/system/update_checker.h"
#include "updater/checker/system/update_list_parser.h"
#include "updater/documents.h"

namespace kro::Updater::Checker {
namespace {

constexpr char kFullList[] = R"(<?xml version="1.0"?>
<update_data_list>
  <region id="jp"><system_vog/></region>
  <region id="us">
    <recovery_vog type="empty"/>
    <force_update>
      <system level0_system_version="01.000.000" level1_system_version="1.5.0">
        <product_requirement id="KXTA00001_00-tail" level1_system_version="01.650.000"
                             level2_system_version="01.600.000"/>
      </system>
      <system_ex id="x" level1_system_version="2.0.0" level2_system_version="3.0.0"/>
    </force_update>
    <system_vog version="05.050.000"><update_data>
      <image size="99999999999">  http://h/a?b&amp;c
      </image>
      <image size="2">http://h/second</image>
    </update_data></system_vog>
    <system_ex_vog id="ex" version="1.0.0" label="extension">
      <update_data update_type="patch"><image>http://h/ex</image></update_data>
    </system_ex_vog>
    <recovery_vog type="default">
      <preinst_vog version="pre"/><system_vog version="2.0.0" label="two"/>
      <system_ex_vog id="i" version="v" label="l"/><image size="7">http://h/r</image>
    </recovery_vog>
  </region>
  <region id="us"><system_vog/></region>
</update_data_list>
)";

int32_t Parse(std::string_view text, UpdateList* list, size_t piece = 512) {
  UpdateListParser parser("us", list);
  int32_t result = parser.Initialize();
  for (size_t at = 0; result == 0 && at < text.size(); at += piece) {
    result = parser.Parse(text.substr(at, piece), false);
  }
  return result != 0 ? result : parser.Parse("", true);
}

TEST(UpdateList, IsReadInPiecesOfAnySize) {
  for (const size_t piece : {1, 2, 7, 64, 512, 4096}) {
    SCOPED_TRACE(piece);
    UpdateList list;
    ASSERT_EQ(Code(Parse(kFullList, &list, piece)), 0u);
    EXPECT_EQ(list.system.version, 0x05050000u);
    EXPECT_EQ(list.system.label, "05.050.000");
    ASSERT_EQ(list.system.items.size(), 1u);
    EXPECT_EQ(list.system.items[0].url, "http://h/a?b&c");
    EXPECT_EQ(list.system.items[0].size, 4294967295u);
    EXPECT_EQ(list.system.items[0].type, UpdateType::kFull);
    EXPECT_EQ(list.system_ex.items.at(0).type, UpdateType::kPatch);
    EXPECT_EQ(list.system_ex.items.at(0).size, 0u);
    EXPECT_EQ(list.recovery.items.at(0).url, "http://h/r");
    EXPECT_EQ(list.recovery.label, "two");
    EXPECT_EQ(list.force.system_level1, 0x01500000u) << "it follows a recovery without an image";
    EXPECT_EQ(list.force.system_ex_level2, 0x03000000u);
  }
}

TEST(UpdateList, NamesWhatIsWrong) {
  const struct {
    std::string from, to;
    uint32_t code;
  } kCases[] = {
      {"<update_data_list>", "<list>", 0x8018220c},
      {R"(region id="jp")", "region", 0x80182202},
      {"level0_system_version", "level", 0x80182203},
      {R"(system_ex id="x")", "system_ex", 0x80182204},
      {"01.600.000", "1.x", 0x80182205},
      {R"( version="05.050.000")", "", 0x80182207},
      {"05.050.000", "5.5.0.0", 0x80182207},
      {R"( label="two")", "", 0x80182207},
      {R"( label="extension")", "", 0x80182208},
      {R"( label="l")", "", 0x80182208},
      {R"( version="pre")", "", 0x8018220a},
      {R"("patch")", R"("delta")", 0x80182200},
      {"<update_data>", "<note><update_data>", 0x8018220f},
      {"<update_data update_type", "<note/><update_data update_type", 0x8018220f},
      {"<update_data>", "</system_vog>", 0x80182210},
      {"<update_data>", "<update_data><note/>", 0x80182210},
      {"http://h/r", std::string(1025, 'a'), 0x80182201},
      {"http://h/r", std::string(1024, 'a'), 0},
  };
  for (const auto& [from, to, code] : kCases) {
    UpdateList list;
    EXPECT_EQ(Code(Parse(With(kFullList, from, to), &list)), code) << from << " as " << to;
  }
  UpdateList list;
  EXPECT_EQ(Code(Parse(With(kList, R"("us")", R"("eu")"), &list)), 0x8018220du);
}

TEST(UpdateList, IsNeverTakenForWholeWhenItIsCut) {
  const std::string_view whole = kList;
  for (size_t size = 0; size < whole.size(); ++size) {
    UpdateList list;
    EXPECT_LT(Parse(whole.substr(0, size), &list), 0) << size;
  }
}

TEST(UpdateList, HasVersionsWhoseDigitsAreHexadecimal) {
  const std::pair<const char*, std::optional<uint32_t>> kCases[] = {
      {"01.610.001", 0x01610001}, {"5.5.0", 0x05500000}, {"05.05.000", 0x05050000},
      {"5.05", 0x05005000},       {"5..0", 0x05000000},  {"01.610.001-rest", 0x01610001},
      {"1.2.3", 0x01200300},      {"1.2.3.4", {}},       {"5.x", {}}};
  for (const auto& [text, version] : kCases) EXPECT_EQ(ConvertSystemVersion(text), version) << text;
}

TEST(UpdateChecker, AnswersByConsoleAndLevel) {
  const TestDevice device;
  const struct {
    const char *product, *idu, *offered, *level1, *title;
    std::array<int, 6> results;  // by level
  } kCases[] = {
      {"0x184", "0", "01.610.001", "01.610.001", "", {0, 0, 0, 0, 0, 0}},
      {"0x184", "0", "01.610.002", "1.0.0", "OTHER", {0, 0, 0, 0, 0, 1}},
      {"0x184", "0", "1.7.0", "1.0.0", "KXTA00001_00-xx", {0, 0, 0, 1, 0, 1}},
      {"0x184", "0", "1.7.0", "1.7.0", "KXTA00001_00-", {0, 0, 1, 1, 1, 1}},
      {"0x184", "1", "1.7.0", "1.7.0", "", {0, 0, 2, 2, 2, 0}},
      {"0x181", "0", "0.01.0", "1.0.0", "", {0, 0, 0, 0, 0, 1}},
      {"0x181", "0", "0.0.0", "1.0.0", "", {0, 0, 0, 0, 0, 0}},
  };
  for (const auto& c : kCases) {
    MakeSampleDevice(device, {{"ProductCode", c.product}, {"IduMode", c.idu}});
    kroRegMgrModuleStart();
    UpdateList list;
    ASSERT_EQ(Parse(With(With(kFullList, "05.050.000", c.offered), "1.5.0", c.level1), &list), 0);
    const UpdateChecker checker(list);
    std::array<int, 6> results;
    for (int level = 0; level < 6; ++level) {
      KroUpsrvUpdateCheckResult result;
      EXPECT_EQ(
          checker.CheckForceSystemUpdate(KroUpsrvUpdateCheckForceLevel{level}, c.title, &result),
          0);
      results[level] = result;
    }
    EXPECT_EQ(results, c.results) << "case " << &c - kCases;
  }
  bool available;
  EXPECT_EQ(Code(UpdateChecker().CheckSystemUpdate(&available)), 0x80182211u);
  EXPECT_EQ(Code(UpdateChecker(UpdateList()).CheckRecoveryUpdate(&available)), 0x80182213u);
}

}  // namespace
}  // namespace kro::Updater::Checker
