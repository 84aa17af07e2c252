#include "support/run_tests.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

#include "support/code.h"

namespace {

// Names the result codes in the message of each failure. The message itself shows them as decimal
// numbers, unless the test compares a Code.
class CodeNames : public testing::EmptyTestEventListener {
  void OnTestPartResult(const testing::TestPartResult& result) override {
    if (result.failed()) printf("%s", NamesOfCodesIn(result.message()).c_str());
  }
};

class OneProcessForEachTest : public testing::EmptyTestEventListener {
 public:
  OneProcessForEachTest(Arguments arguments, std::function<void(const Arguments&)> prepare)
      : arguments_(std::move(arguments)), prepare_(std::move(prepare)) {}

  // Returns only in a process that runs a single test.
  void OnTestProgramStart(const testing::UnitTest& program) override {
    if (program.test_to_run_count() <= 1) return prepare_(arguments_);
    std::string failed;
    for (int i = 0; i < program.total_test_suite_count(); ++i) {
      const testing::TestSuite& suite = *program.GetTestSuite(i);
      for (int j = 0; j < suite.total_test_count(); ++j) {
        const testing::TestInfo& test = *suite.GetTestInfo(j);
        const std::string name = std::string(suite.name()) + "." + test.name();
        if (test.should_run() && !Passes(name)) failed += "  " + name + "\n";
      }
    }
    printf(failed.empty() ? "All tests have passed.\n" : "These tests have failed:\n%s",
           failed.c_str());
    exit(failed.empty() ? 0 : 1);
  }

 private:
  bool Passes(const std::string& test) const {
    Arguments arguments = arguments_;
    arguments.push_back("--gtest_filter=" + test);  // the last filter applies
    fflush(stdout);
    const pid_t child = fork();
    if (child == 0) Execute("/proc/self/exe", std::move(arguments));
    int status = -1;
    waitpid(child, &status, 0);
    return status == 0;
  }

  const Arguments arguments_;
  const std::function<void(const Arguments&)> prepare_;
};

}  // namespace

int RunTests(int argc, char** argv, std::function<void(const Arguments&)> prepare) {
  Arguments arguments(argv, argv + argc);  // InitGoogleTest removes those that it knows
  testing::InitGoogleTest(&argc, argv);
  testing::TestEventListeners& listeners = testing::UnitTest::GetInstance()->listeners();
  listeners.Append(new OneProcessForEachTest(std::move(arguments), std::move(prepare)));
  listeners.Append(new CodeNames);
  return RUN_ALL_TESTS();
}

void Execute(const std::string& path, Arguments arguments) {
  std::vector<char*> pointers;
  for (std::string& argument : arguments) pointers.push_back(argument.data());
  pointers.push_back(nullptr);
  execv(path.c_str(), pointers.data());
  perror(path.c_str());
  _exit(127);
}
