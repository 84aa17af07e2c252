// What the main function of every test program calls.
#pragma once

#include <functional>
#include <string>
#include <vector>

using Arguments = std::vector<std::string>;

// Runs the chosen tests and returns the program's exit status. The services that a test starts
// leave global state behind, so each test has a process of its own: if several are chosen, the
// program starts itself once for each. A process with a single test calls `prepare` first, with the
// program's arguments.
int RunTests(
    int argc, char** argv, std::function<void(const Arguments&)> prepare = [](const Arguments&) {});

// Replaces this process with the program at `path`.
[[noreturn]] void Execute(const std::string& path, Arguments arguments);
