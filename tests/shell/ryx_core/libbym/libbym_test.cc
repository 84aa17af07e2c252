#include <fcntl.h>
#include <gmock/gmock.h>
#include <pthread.h>
#include <sys/ioctl.h>
#include <time.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/clock.h"
#include "shell/ryx_core/libbym/libbym_api.h"
#include "support/device.h"
#include "support/eventually.h"
#include "system/digest/base64.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

// Replaces a standard stream with a pipe. The destructor restores the stream.
class StreamPipe {
 public:
  explicit StreamPipe(int stream) : stream_(stream), saved_(dup(stream)) {
    fflush(stdout);
    std::array<int, 2> ends;
    EXPECT_EQ(pipe(ends.data()), 0);
    const int ours = stream == STDIN_FILENO ? 1 : 0;
    end_ = ends[ours];
    dup2(ends[1 - ours], stream);
    close(ends[1 - ours]);
  }
  ~StreamPipe() {
    Restore();
    close(end_);
  }
  StreamPipe(const StreamPipe&) = delete;
  StreamPipe& operator=(const StreamPipe&) = delete;

  int end() const { return end_; }

  // Waits for the next line, and returns it. If the other end is closed before the line ends,
  // returns what has arrived.
  std::string Line() {
    std::string line;
    for (char c = 0; c != '\n' && read(end_, &c, 1) == 1;) line += c;
    return line;
  }

  // Restores the stream. Returns what was written to the pipe and hasn't been read yet.
  std::string Rest() {
    Restore();
    std::string rest;
    for (char c; read(end_, &c, 1) == 1;) rest += c;
    return rest;
  }

 private:
  void Restore() {
    if (saved_ < 0) return;
    fflush(stdout);
    dup2(saved_, stream_);
    close(saved_);
    saved_ = -1;
  }

  const int stream_;
  int saved_;
  int end_;
};

struct Client {
  int32_t result = 0;
  std::vector<KroBymCmdType> asked;
};

int32_t Ask(KroBymCmdType type, uint32_t argument, void* user_data) {
  EXPECT_EQ(argument, 0u);
  auto* client = static_cast<Client*>(user_data);
  client->asked.push_back(type);
  return client->result;
}

struct Answer {
  std::string echo;
  std::string errors;
};

// Starts the channel, types `text`, and returns what the channel has written.
Answer Type(std::string_view text, Client* client) {
  StreamPipe input(STDIN_FILENO), output(STDOUT_FILENO), errors(STDERR_FILENO);
  kroBymInit(Ask, client);
  EXPECT_EQ(write(input.end(), text.data(), text.size()), std::ssize(text));
  for (int unread = 1; unread > 0;) {
    std::this_thread::sleep_for(1ms);
    ioctl(input.end(), FIONREAD, &unread);
  }
  kroBymTerm();
  return {output.Rest(), errors.Rest()};
}

TEST(MonitorInput, UpdateAsksTheClientForEverything) {
  Client client;
  const Answer answer = Type("update\n", &client);
  EXPECT_EQ(answer.echo, "update<0A>\n");
  EXPECT_EQ(answer.errors, "");
  EXPECT_THAT(client.asked,
              ElementsAre(GET_RYX_CORE_STATE, HDD_STATE, DREB_DL_TASK_LIST, DREB_UL_TASK_LIST));
}

TEST(MonitorInput, TakesCommandsByTheirBeginning) {
  constexpr char kUnknown[] =
      "\\[ERROR\\]\\[libbym_input.cc L.[0-9]+\\]: bymInput\\(ffffffff\\)\n\n";
  const struct {
    std::string_view typed;
    std::string_view echo;
    size_t asked;
    const char* errors;
  } kCases[] = {
      {"start update\n", "start update<0A>\n", 4, ""},
      {"stop\nupdate\n", "stop<0A>\nupdate<0A>\n", 0, ""},
      {" update\n", " update<0A>\n", 0, kUnknown},
      {"\t\xc3\xa4~\x7f\n", "<09><C3><A4>~<7F><0A>\n", 0, kUnknown},
      // The second piece of 32 bytes is a command of its own.
      {"0123456789abcdef0123456789abcdefupdate\n", "0123456789abcdef0123456789abcdefupdate<0A>\n",
       4, kUnknown},
  };
  for (const auto& c : kCases) {
    Client client;
    const Answer answer = Type(c.typed, &client);
    EXPECT_EQ(answer.echo, c.echo);
    EXPECT_EQ(client.asked.size(), c.asked) << c.typed;
    EXPECT_THAT(answer.errors, MatchesRegex(c.errors)) << c.typed;
  }
}

TEST(MonitorInput, NamesWhatTheClientRefused) {
  Client client{.result = -2, .asked = {}};
  EXPECT_THAT(Type("start\n", &client).errors,
              HasSubstr("]: ryxCoreCallback(fffffffe) type[DREB_DL_TASK_LIST]\n"));
  EXPECT_EQ(client.asked.size(), 4u);
}

TEST(MonitorInput, RestsWithoutStandardStreams) {
  for (const bool closed : {false, true}) {
    StreamPipe input(STDIN_FILENO), errors(STDERR_FILENO);
    close(STDERR_FILENO);
    close(STDIN_FILENO);
    if (!closed) {
      EXPECT_EQ(open("/dev/null", O_RDONLY), STDIN_FILENO);
    }
    const clock_t before = clock();
    Client client;
    kroBymInit(Ask, &client);
    std::this_thread::sleep_for(600ms);  // the time during which its processor time is measured
    kroBymTerm();
    // A thread that does not rest uses more than half a second.
    EXPECT_LT(clock() - before, CLOCKS_PER_SEC / 10);
  }
}

class MonitorChannel : public DeviceTest {
 protected:
  Client client_;
};

TEST_F(MonitorChannel, WritesALineForEachReport) {
  const std::string event(
      "\3\0\0\0\0\0\0\0"
      "192.168.1.23\0\0\0\0",
      24);
  const struct {
    int32_t type;
    std::string data;
    std::string line;  // without the time at its start
  } kCases[] = {
      {0, "f", "4,Zg=="},
      {1, "fo", "5,Zm8="},
      {2, "foo", "1,Zm9v"},
      {3, "foob", "2,Zm9vYg=="},
      {4, "fooba", "3,Zm9vYmE="},
      {KRO_BYM_REPORT_NETWORK, event, "6,AwAAAAAAAAAxOTIuMTY4LjEuMjMAAAAA"},
      {KRO_BYM_REPORT_UPDATER, std::string(128, '\0'), "7," + std::string(171, 'A') + "="},
      {9, "foobar", ",Zm9vYmFy"},
      {-1, std::string(256, '\0'), "," + std::string(342, 'A') + "=="},
  };
  platform::SetRealTime({1425202200, 0});  // 2015-03-01 09:30:00 UTC
  platform::SetTimeZone({-600, 60});
  StreamPipe input(STDIN_FILENO), errors(STDERR_FILENO);
  kroBymInit(Ask, &client_);
  for (const auto& c : kCases) {
    EXPECT_EQ(kroBymReport(c.type, c.data.data(), std::ssize(c.data)), 0);
    const std::string line = errors.Line();
    constexpr size_t kTimeLength = 26;
    EXPECT_THAT(line.substr(0, kTimeLength),
                MatchesRegex("\\[2015-03-01 00:30:[0-5][0-9]\\.[0-9][0-9][0-9]\\] "));
    EXPECT_EQ(line.substr(kTimeLength), c.line + "\n");
  }
  kroBymTerm();
}

TEST_F(MonitorChannel, HoldsSixteenReportsForABlockedReader) {
  StreamPipe input(STDIN_FILENO), errors(STDERR_FILENO);
  std::string filler(fcntl(errors.end(), F_GETPIPE_SZ), '.');
  filler.back() = '\n';
  EXPECT_EQ(write(STDERR_FILENO, filler.data(), filler.size()), std::ssize(filler));

  kroBymInit(Ask, &client_);
  for (char c = 'a'; c < 'a' + 16; ++c) EXPECT_EQ(kroBymReport(9, &c, 1), 0);
  EXPECT_EQ(kroBymReport(9, "q", 1), KRO_BYM_ERROR_NO_ENTRY);

  EXPECT_EQ(errors.Line(), filler);
  std::string reported;
  std::string messages;
  for (int i = 0; i < 18; ++i) {
    const std::string line = errors.Line();
    const size_t comma = line.find(',');
    if (comma == line.npos) {
      messages += line;
    } else {
      char data[8];
      kroBase64Decoder(data, line.data() + comma + 1, 4);
      reported += data;
    }
  }
  EXPECT_EQ(reported, "abcdefghijklmnop");
  EXPECT_THAT(messages, HasSubstr("]: emptyTaskList is Empty\n\n"));
  EXPECT_EQ(kroBymReport(9, "r", 1), 0);
  kroBymTerm();
}

TEST_F(MonitorChannel, RefusesWrongCalls) {
  const std::array<char, 257> data = {};
  EXPECT_EQ(kroBymTerm(), KRO_BYM_ERROR_NOT_INITIALIZED);
  EXPECT_EQ(kroBymReport(9, data.data(), 1), KRO_BYM_ERROR_NOT_INITIALIZED);
  EXPECT_EQ(kroBymInit(nullptr, &client_), KRO_BYM_ERROR_ARGUMENT);
  EXPECT_EQ(kroBymInit(Ask, nullptr), KRO_BYM_ERROR_ARGUMENT);

  StreamPipe input(STDIN_FILENO);
  EXPECT_EQ(kroBymInit(Ask, &client_), 0);
  EXPECT_EQ(kroBymInit(Ask, &client_), KRO_BYM_ERROR_INITIALIZED);
  EXPECT_EQ(kroBymReport(9, nullptr, 1), KRO_BYM_ERROR_ARGUMENT);
  for (int32_t size : {-1, 0, 257}) {
    EXPECT_EQ(kroBymReport(9, data.data(), size), KRO_BYM_ERROR_ARGUMENT) << size;
  }
  EXPECT_EQ(kroBymTerm(), 0);
}

TEST_F(MonitorChannel, StartsAgainAfterAThreadCouldNotBeMade) {
  pthread_attr_t usual, huge;
  pthread_getattr_default_np(&usual);
  pthread_getattr_default_np(&huge);
  pthread_attr_setstacksize(&huge, SIZE_MAX / 2 + 1);
  pthread_setattr_default_np(&huge);
  EXPECT_EQ(kroBymInit(Ask, &client_), KRO_BYM_ERROR_THREAD);
  pthread_setattr_default_np(&usual);
  StreamPipe input(STDIN_FILENO);
  EXPECT_EQ(kroBymInit(Ask, &client_), 0);
  EXPECT_EQ(kroBymTerm(), 0);
}

TEST_F(MonitorChannel, StartsAndStopsUnderReports) {
  StreamPipe input(STDIN_FILENO);
  std::atomic<int> accepted = 0;
  const auto report = [&](std::stop_token stop) {
    while (!stop.stop_requested()) {
      if (kroBymReport(9, "foo", 3) == 0) ++accepted;
      std::this_thread::sleep_for(1ms);  // or the log would be flooded
    }
  };
  std::jthread one(report), other(report);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(kroBymInit(Ask, &client_), 0);
    const int before = accepted;
    EXPECT_TRUE(Eventually([&] { return accepted >= before + 5; }));
    EXPECT_EQ(kroBymTerm(), 0);
  }
}

}  // namespace
