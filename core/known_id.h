#pragma once

#include "core/id.h"

// Returns the id of a name that already has one, or an unassigned id for a new name. Names from strangers are looked up
// with FindKnownId, because a new id would stay in memory for good.
CMwId FindKnownId(std::string_view name);

// Reads an id from a stranger, and returns an unassigned id if its name is new. Only for an archive that holds a single
// id: further ones have no version in front, and may refer to the names of earlier ones.
CMwId ReadKnownId(CClassicArchive& archiveOfOneId);
