// The main function of test programs that need no network. The others use the one in
// lab/network_lab.cc.
#include "support/run_tests.h"

int main(int argc, char** argv) { return RunTests(argc, argv); }
