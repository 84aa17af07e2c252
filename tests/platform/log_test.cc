#include "platform/log.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>

#include "base/descriptor.h"
#include "support/output.h"
#include "support/system_calls.h"

namespace platform {
namespace {

using base::Descriptor;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Makes the process's standard output a pipe or a socket that nobody reads, until a test asks for
// what has come.
class SlowReader {
 public:
  using Open = int (*)(int ends[2]);

  explicit SlowReader(Open open) : stdout_(dup(STDOUT_FILENO)) {
    int ends[2];
    EXPECT_EQ(open(ends), 0);
    reader_ = Descriptor(ends[0]);
    dup2(ends[1], STDOUT_FILENO);
    close(ends[1]);
  }
  ~SlowReader() { GiveBack(); }

  void GiveBack() { dup2(stdout_.get(), STDOUT_FILENO); }

  std::string ReadWhatIsThere() {
    std::string text;
    char piece[4096];
    fcntl(reader_.get(), F_SETFL, O_NONBLOCK);
    for (ssize_t size; (size = read(reader_.get(), piece, sizeof piece)) > 0;) {
      text.append(piece, size);
    }
    return text;
  }

 private:
  const Descriptor stdout_;
  Descriptor reader_;
};

int OpenPipe(int ends[2]) { return pipe(ends); }
int OpenSockets(int ends[2]) { return socketpair(AF_UNIX, SOCK_STREAM, 0, ends); }

class LogWithSlowReader : public testing::TestWithParam<SlowReader::Open> {};

TEST_P(LogWithSlowReader, DropsWholeTextsAndSaysHowMany) {
  SlowReader reader(GetParam());
  const std::string long_text(10'000, '.');
  const int mode = fcntl(STDOUT_FILENO, F_GETFL);
  for (int i = 0; i < 10'000; ++i) Log("<%d%s>\n", i, long_text.c_str());
  const std::string before = reader.ReadWhatIsThere();
  Log("again\n");
  const std::string after = reader.ReadWhatIsThere();
  const int mode_afterwards = fcntl(STDOUT_FILENO, F_GETFL);
  reader.GiveBack();

  EXPECT_EQ(mode_afterwards, mode) << "other programs share it";
  EXPECT_THAT(before, StartsWith("<0."));
  const std::string all = before + after;
  const size_t notice = all.find("[log] ");
  ASSERT_NE(notice, all.npos);
  const size_t whole_texts = std::ranges::count(all.substr(0, notice), '>');
  EXPECT_EQ(all.substr(notice),
            "[log] " + std::to_string(10'000 - whole_texts) + " texts were lost\nagain\n");
  EXPECT_THAT(all.substr(0, notice), EndsWith(".>\n"));
}

INSTANTIATE_TEST_SUITE_P(Readers, LogWithSlowReader, testing::Values(OpenPipe, OpenSockets));

TEST(Log, FollowsWhereStandardOutputGoes) {
  EXPECT_EQ(CapturedOutput([] { Log("%s %d\n", "one", 1); }), "one 1\n");
  EXPECT_EQ(CapturedOutput([] { Log("%0*d\n", 5000, 2); }), std::string(4999, '0') + "2\n");
}

// The system call that the C library's poll() makes. On newer architectures it has another name.
#ifdef SYS_poll
constexpr uint32_t kPollCall = SYS_poll;
#else
constexpr uint32_t kPollCall = SYS_ppoll;
#endif

TEST(Log, LastWordsWaitForASlowReader) {
  SlowReader reader(OpenPipe);
  for (int i = 0; i < 10'000; ++i) Log("%100d\n", i);
  std::string text;
  const auto read_when_awaited = [&](const SystemCall&) {
    text += reader.ReadWhatIsThere();
    return 0;
  };
  InterceptCalls({kPollCall}, read_when_awaited, [] { LogLastWords("last words\n"); });
  text += reader.ReadWhatIsThere();
  reader.GiveBack();
  EXPECT_THAT(text, EndsWith("last words\n"));
}

}  // namespace
}  // namespace platform
