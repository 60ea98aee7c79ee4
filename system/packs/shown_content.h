#pragma once

#include "core/text/text.h"
#include "system/packs/pack_manager.h"

// Returns a file that is here, so that it can be shown at once, even before it was found valid. Returns null if the
// file is not here. If the right version has not come yet, it is asked for, and later calls return it when it is here.
CSystemFid* FindFidToShow(CSystemPackManager& packs, CSystemPackDesc& content, std::string_view names, u32 classId);

// Returns the description of a file that the user has just saved. Removes its address, so that no download replaces the
// file.
CSystemPackDesc& GetPackDescAndRemoveUrl(CSystemPackManager& packs, CSystemFid& file);
