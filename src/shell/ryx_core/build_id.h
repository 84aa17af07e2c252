// Which build of the program this is.
#pragma once

#include <string>

// Returns the id that the linker has made of the program's contents, in hexadecimal digits. So the
// same build has the same id on every device, and any change gives another one. `readelf -n` shows
// the id of a program file. The text is empty if the program was linked without an id.
std::string BuildId();
