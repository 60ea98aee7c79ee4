#pragma once

#include "core/id.h"

// By which everybody knows a map or a run: random bytes, and a checksum of what it holds now.
CMwId CreateContentUid(CMwNod& nod);
