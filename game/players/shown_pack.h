#pragma once

#include "core/nod.h"

class CSystemPackDesc;

// Takes a pack that a player shows in place of the former one, and asks for it when it is not here. Players may name
// any: of a former one that never came nothing is kept.
void ReplaceShownPack(CMwNodRef<CSystemPackDesc>& shown, CSystemPackDesc* pack, u32 kind = 0);
