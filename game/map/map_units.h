#pragma once

#include "script/library.h"

// The script library "MapUnits": scripts of the map editor use it to calculate with directions, cells, and places
// within turned blocks. The editor registers it.
const CScriptLibraryDefined& MapUnitsLibrary();
