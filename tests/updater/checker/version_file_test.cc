#include "updater/checker/game/version_file.h"

#include "support/code.h"
#include "updater/documents.h"

namespace kro::Updater::Checker {
namespace {

// Returns "VERSION SIZE ADDRESS TYPE TITLE CHANGES" for each package, or the error code.
std::string Read(std::string_view text, size_t piece = 2048) {
  VersionFile file({1, 1}, kContentId, "02", std::pmr::new_delete_resource());
  char line[1024];
  for (size_t at = 0; at < text.size(); at += piece) {
    if (const int32_t result = file.Parse(text.substr(at, piece))) {
      snprintf(line, sizeof line, "%#x", result);
      return line;
    }
  }
  file.Finish();
  std::string found;
  for (const PatchPackage& p : file.packages()) {
    EXPECT_EQ(p.info.digest[31], 0xab);
    snprintf(line, sizeof line, "%d.%d %ju %s %d %s %s;", p.version.major, p.version.minor,
             uintmax_t{p.info.size}, p.info.manifestUrl, p.info.type, p.title, p.change_info_url);
    found += line;
  }
  return found;
}

std::string Hybrid(int size) { return "<hybrid_package" + Download("all", size) + "/>"; }

TEST(VersionFile, ListsOurNewerPackagesByVersionInPiecesOfAnySize) {
  const std::string text = PatchFile(
      Package("02.00", R"(<change_info_02 url="ours"/><change_info url="plain"/><paramsfo>)"
                       "<title>Plain</title><TITLE_02>A &amp; B</TITLE_02></paramsfo>") +
      Package("01.01") + With(Package("03.00"), "XX0000", "YY0000") +
      Package("01.10", R"(<change_info url="plain"/><change_info_03 url="foreign"/><paramsfo>)"
                       "<title_02>Ours</title_02><title>Plain</title></paramsfo>") +
      With(Package("01.02"), "XX0000", "xx0000"));
  for (const size_t piece : {1, 3, 100, 2048}) {
    EXPECT_EQ(Read(text, piece),
              "1.2 300 https://h/01.02.json 1 Demo ;1.10 300 https://h/01.10.json 1 Ours plain;"
              "2.0 300 https://h/02.00.json 1 A & B ours;");
  }
}

TEST(VersionFile, TakesTheNewestHybridUnlessItIsLarger) {
  const std::string chain = "1.2 300 https://h/01.02.json 1  ;1.3 300 https://h/01.03.json 1  ;";
  const auto read = [](const std::string& in_older, const std::string& in_newest) {
    return Read(PatchFile(Package("01.03", in_newest) + Package("01.02", in_older)));
  };
  EXPECT_EQ(read(Hybrid(1), Hybrid(600)), "1.3 600 https://h/all.json 0  ;");
  EXPECT_EQ(read("", Hybrid(601)), chain);
  EXPECT_EQ(read(Hybrid(1), ""), chain);
  EXPECT_EQ(read("", With(Hybrid(1), "XX0000", "YY0000")), chain);
  EXPECT_EQ(read(With(Hybrid(1), "aB", "zz"), Hybrid(601)), chain) << "that digest is not read";
  EXPECT_EQ(read(With(Hybrid(1), "aB", "a"), Hybrid(601)), "0x8041280a");
  EXPECT_EQ(read(With(Hybrid(1), "size", "other"), Hybrid(601)), "0x8041280a");
}

TEST(VersionFile, RefusesWhatIsMissingOrMalformed) {
  const std::pair<const char*, const char*> kChanges[] = {
      {"titleid", "x"},  {"name", "x"},         {"version", "x"},        {"size", "x"},
      {"digest", "x"},   {"manifest_url", "x"}, {"content_id", "x"},     {"type", "x"},
      {"01.03", "1.03"}, {"01.03", "01.-3"},    {"300", "300k"},         {"aB", "a"},
      {"aB", "ag"},      {"23134209", ""},      {"incremental", "other"}};
  for (const auto& [from, to] : kChanges) {
    EXPECT_EQ(Read(With(PatchFile(), from, to)), "0x8041280a") << from << " as " << to;
  }
  EXPECT_EQ(Read(PatchFile(Package() + Package())), "0x8041280a");
  EXPECT_EQ(Read(PatchFile(Package() + With(Package("01.04"), "size", "x"))), "0x8041280a")
      << "what the first package had does not count for the second";
}

}  // namespace
}  // namespace kro::Updater::Checker
