// Runs all benchmarks and prints how our code compares with what a user would take instead:
// benchmarks named "ours/WORK" and "peer/WORK" make a pair. Of several repetitions the best counts.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

class PeerRatioReporter : public benchmark::ConsoleReporter {
 public:
  PeerRatioReporter() : ConsoleReporter(OO_Tabular) {}

  void ReportRuns(const std::vector<Run>& runs) override {
    ConsoleReporter::ReportRuns(runs);
    for (const Run& run : runs) {
      if (run.run_type != Run::RT_Iteration || run.error_occurred) continue;
      const double time = run.GetAdjustedCPUTime();
      const auto best = best_times_.try_emplace(run.run_name.function_name, time).first;
      best->second = std::min(best->second, time);
    }
  }

  void Finalize() override {
    ConsoleReporter::Finalize();
    for (const auto& [name, time] : best_times_) {
      if (!name.starts_with("ours/")) continue;
      const std::string work = name.substr(5);
      const auto peer = best_times_.find("peer/" + work);
      if (peer == best_times_.end()) continue;
      printf("%s: %.2f times the peer's time\n", work.c_str(), time / peer->second);
    }
  }

 private:
  std::map<std::string, double> best_times_;
};

inline int RunAgainstPeers(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  PeerRatioReporter reporter;
  benchmark::RunSpecifiedBenchmarks(&reporter);
  return 0;
}
