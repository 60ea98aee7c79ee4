#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameApp;

// The pictures that players choose from. Null for one that is not there.
s32 FindAvatarIndex(const CGameApp& app, std::u16string_view name); // -1: none
CSystemPackDesc* GetAvatarFid(const CGameApp& app, s32 index);
CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 index);
s32 PickRandomAvatar(const CGameApp& app);
