// Which build of the program this is.
#pragma once

#include <string>

// Returns the id that the linker has computed from the program's contents, in hexadecimal digits.
// The same build therefore has the same id on every device, and any change leads to another one.
// `readelf -n` shows the id of a program file. The text is empty if the program was linked without
// an id.
std::string BuildId();
