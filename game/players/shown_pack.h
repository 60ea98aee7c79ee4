#pragma once

#include "core/nod.h"

class CSystemPackDesc;

// Replaces the pack that a player shows. Sets the Kind of the new one, and requests it if its file is missing. A former
// pack that has neither file nor address is forgotten, because players may name any number of packs.
void ReplaceShownPack(CMwNodRef<CSystemPackDesc>& shown, CSystemPackDesc* pack, u32 kind = 0);
