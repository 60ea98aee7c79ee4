#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameApp;
class CGameCtnApp;

// The pictures that players can choose. These functions return null or -1 if there is no such picture.
s32 FindAvatarIndex(const CGameApp& app, std::u16string_view name); // -1: none
CSystemPackDesc* GetAvatarFid(const CGameApp& app, s32 index);
CMwNodRef<CGameAvatar> CreateAvatar(const CGameApp& app, s32 avatarIndex);
s32 PickRandomAvatar(const CGameApp& app);

// Gives the profile the avatar of the country that `zonePath` lies in, or a random avatar if there is none.
void SetAvatarNameFromCountry(const CGameCtnApp& app, CGamePlayerProfile& profile, std::u16string_view zonePath);
// Returns the avatar of a player in the session for the address "file://Avatars/LOGIN/default". Returns null if the
// settings hide avatars.
CSystemPackDesc* ResolveAvatarUrl(const CGameCtnApp& app, std::string_view url);
