// Makes the rows for the table of bench/run, which compare our code with what a user could use
// instead.
#pragma once

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

inline double Median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// `ours` and `theirs` do the same work and return the seconds that it took. A machine's speed
// changes from one moment to the next, so they take turns, and the row shows the median of the
// ratios.
inline void ComparePairs(const std::string& work, const std::string& peer, auto ours, auto theirs) {
  std::vector<double> our_times, their_times, ratios;
  for (int pair = 0; pair < 9; ++pair) {
    our_times.push_back(ours());
    their_times.push_back(theirs());
    ratios.push_back(our_times.back() / their_times.back());
  }
  printf("%s takes %.3g s, %s %.3g s\n", work.c_str(), Median(our_times), peer.c_str(),
         Median(their_times));
  printf("| %s | %s | %.2f |\n", work.c_str(), peer.c_str(), Median(ratios));
}

class Stopwatch : public benchmark::ConsoleReporter {
 public:
  Stopwatch() : ConsoleReporter(OO_Tabular) {}

  // Runs one benchmark, and returns the processor time of an iteration.
  double TimeOf(const benchmark::BenchmarkName& name) {
    if (benchmark::RunSpecifiedBenchmarks(this, "^" + name.str() + "$") != 1) {
      throw std::logic_error("not one benchmark: " + name.str());
    }
    return seconds_;
  }
  // Returns the names of all benchmarks that have run so far.
  const std::vector<benchmark::BenchmarkName>& names() const { return names_; }

  bool ReportContext(const Context& context) override {
    return !names_.empty() || ConsoleReporter::ReportContext(context);
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    ConsoleReporter::ReportRuns(runs);
    const Run& run = runs.front();
    // Only a benchmark that has failed takes no time. This doesn't use the library's flag for
    // failures, because its name depends on the library's version.
    if (run.real_accumulated_time == 0) throw std::runtime_error(run.benchmark_name() + " failed");
    names_.push_back(run.run_name);
    seconds_ = run.GetAdjustedCPUTime() / benchmark::GetTimeUnitMultiplier(run.time_unit);
  }

 private:
  std::vector<benchmark::BenchmarkName> names_;
  double seconds_ = 0;
};

// Runs all benchmarks. Then it compares each that is named "ours/WORK" with the next one, whose
// name is "PEER/WORK".
inline int RunAgainstPeers(int argc = 0, char** argv = nullptr) {
  // Creates the same conditions as in the process. The C library's locks cost less before there is
  // a second thread, so one is started. Memory is never given back to the host, whose page faults
  // would otherwise take up most of the time.
  std::thread([] {}).join();
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, INT32_MAX);
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  Stopwatch stopwatch;
  benchmark::RunSpecifiedBenchmarks(&stopwatch);
  const std::vector names = stopwatch.names();
  for (size_t i = 0; i + 1 < names.size(); ++i) {
    const std::string &ours = names[i].function_name, &peer = names[i + 1].function_name;
    if (!ours.starts_with("ours/") || !peer.ends_with(ours.substr(4))) continue;
    ComparePairs(
        ours.substr(5), peer.substr(0, peer.find('/')), [&] { return stopwatch.TimeOf(names[i]); },
        [&] { return stopwatch.TimeOf(names[i + 1]); });
  }
  return 0;
}
