#pragma once

#include "script/library.h"

// What scripts of the map editor calculate with: its directions, cells, and places within blocks that are turned. The
// editor registers the library.
const CScriptLibraryDefined& MapUnitsLibrary();
