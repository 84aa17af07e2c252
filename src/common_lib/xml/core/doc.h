#pragma once
#include "common_lib/xml/dom/doc.h"
