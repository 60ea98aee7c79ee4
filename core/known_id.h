#pragma once

#include "core/id.h"

// Returns the id of a name that already has one, or an unassigned id for a new name. Names from strangers are looked up
// with this, because a new id would stay in memory for good.
CMwId FindKnownId(std::string_view name);

// Reads an id from a stranger, and returns an unassigned id if its name is new. Only for an id that stands by itself,
// not for one of several in an archive.
CMwId ReadKnownId(CClassicArchive& archive);
