#pragma once

// Prints all contexts with their connections on standard output.
void _kroSslDbgPrintCtxStat();
