// The main function of test programs that need no network. Others have that of lab/network_lab.cc.
#include "support/run_tests.h"

int main(int argc, char** argv) { return RunTests(argc, argv); }
