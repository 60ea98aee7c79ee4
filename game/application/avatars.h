#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameApp;
class CGameCtnApp;

// The pictures that players choose from. Null for one that is not there.
s32 FindAvatarIndex(const CGameApp& app, std::u16string_view name); // -1: none
CSystemPackDesc* GetAvatarFid(const CGameApp& app, s32 index);
CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 index);
s32 PickRandomAvatar(const CGameApp& app);

// Of the country where the player lives, or else any.
void SetAvatarNameFromCountry(const CGameCtnApp& app, CGamePlayerProfile& profile, std::u16string_view zonePath);
// Players of the session show theirs by address: "file://Avatars/LOGIN/default".
CSystemPackDesc* ResolveAvatarUrl(const CGameCtnApp& app, std::string_view url);
