#pragma once

#include "core/id.h"

// Returns the id of a name that already has one, or an unassigned id for a new name. Names from strangers are looked up
// with this, because a new id would stay in memory for good.
CMwId FindKnownId(std::string_view name);

// The same for an id from a stranger that is read by itself, not as one of several in an archive.
CMwId ReadKnownId(CClassicArchive& archive);
