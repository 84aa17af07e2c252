#pragma once

// Prints all SSL contexts with their connections on standard output. For debugging; nothing in this
// process calls it.
void _kroSslDbgPrintCtxStat();
