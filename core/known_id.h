#pragma once

#include "core/id.h"

// The id of a name that had one before; unassigned for a new name. An id stays for good, so strangers' names are looked
// up with this.
CMwId FindKnownId(std::string_view name);

// The same for an id that a stranger sends by itself.
CMwId ReadKnownId(CClassicArchive& archive);
