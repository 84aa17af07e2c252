// Which build of the program this is.
#pragma once

#include <string>

// Returns the id that the linker has computed from the program's contents, in hexadecimal digits.
// Two devices therefore have the same id only if they run the same build. `readelf -n` shows the id
// of a program file. The text is empty if the program was linked without an id.
std::string BuildId();
