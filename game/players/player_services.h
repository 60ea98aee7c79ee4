#pragma once

#include "game/identifier.h"
#include "game/skin_ref.h"

#include <functional>

class CGameAvatar;
class CGamePlayerProfile;
class CSystemPackDesc;

// Functions that the application and the session provide for the records of players. Until they are set, their defaults
// hold. Objects that the running game holds, such as the map, are in game/current_game.h.
struct SGamePlayerServices {
    std::function<bool()> SendsSkins = [] { return true; };
    static constexpr u32 kMaxSkinsSent = 32; // how many skins the record of a player has room for
    // Returns the vehicles whose skins are sent along with the record of another player. In the local player's own
    // record, these skins come first if there is no room for all.
    std::function<std::vector<SGameCtnIdentifier>()> GetVehiclesOfThisAndNextMap = [] {
        return std::vector<SGameCtnIdentifier>();
    };

    // FindAvatar finds a picture by its name, and FindBuiltInSkin a skin of the game. FindZoneSkin and FindZoneAvatar
    // find replacements for what a player lacks, or may not show. All four return null if they find nothing.
    using FModel = const SGameCtnIdentifier&;
    std::function<const SGameSkinRef*(FModel, std::u16string_view name)> FindBuiltInSkin = [](auto&&...) {
        return nullptr;
    };
    std::function<const SGameSkinRef*(FModel, std::u16string_view zonePath)> FindZoneSkin = [](auto&&...) {
        return nullptr;
    };
    std::function<CSystemPackDesc*(std::u16string_view zonePath)> FindZoneAvatar = [](auto&&) { return nullptr; };
    std::function<CMwNodRef<CGameAvatar>(const CFastStringInt& name)> FindAvatar = [](auto&&) {
        return CMwNodRef<CGameAvatar>();
    };
    std::function<bool()> ShowsAvatars = [] { return true; }; // whether pictures of other players are shown

    std::function<void(CGamePlayerProfile&)> OnNickNameChanged = [](auto&&) {}; // saves the new name and shows it
    // Called when the session of the account is over. Removes what other code keeps for the account:
    // game/flow/account/leaving.cpp. The reason is empty unless the master server has ended the session.
    std::function<void(const CFastStringInt& reason)> OnSignedOut = [](auto&&) {};

    // Skins that a server's tools force upon its players. If `Skin` is null, the player's skin of that name stays.
    struct SSkinRemap {
        CFastStringInt Name;
        CMwNodRef<CSystemPackDesc> Skin;
    };
    std::vector<SSkinRemap> SkinRemaps;
    // a random one of these skins replaces each skin that SkinRemaps does not name
    std::vector<CMwNodRef<CSystemPackDesc>> RandomForcedSkins;
};
inline SGamePlayerServices g_PlayerServices;
