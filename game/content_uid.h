#pragma once

#include "core/id.h"

// Creates the identifier by which all machines know a map or a run: random bytes, and a checksum of its present
// content.
CMwId CreateContentUid(CMwNod& nod);
