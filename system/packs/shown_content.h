#pragma once

#include "core/text/text.h"
#include "system/packs/pack_manager.h"

// What is here is shown at once, also before it was found valid: a newer one takes its place once it has come. Null for
// what is not here; then it is asked for.
CSystemFid* FindShownFid(CSystemPackManager& packs, CSystemPackDesc& content, std::string_view names, u32 classId);

// Of a file that the user has just made: no address replaces it any more.
CSystemPackDesc& GetPackDescForSavedFid(CSystemPackManager& packs, CSystemFid& file);
