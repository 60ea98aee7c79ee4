#pragma once

#include "game/identifier.h"
#include "game/skin_ref.h"

#include <functional>

class CGameAvatar;
class CGamePlayerProfile;
class CSystemPackDesc;

// What the application and the session do for the records of players. Until they fill it in, nothing. What is there
// without being looked for: game/current_game.h.
struct SGamePlayerServices {
    // Skins travel for these: what is driven on the present map.
    std::function<bool()> ExchangesSkins = [] { return true; };
    std::function<std::vector<SGameCtnIdentifier>()> GetMapVehicles = [] { return std::vector<SGameCtnIdentifier>(); };

    // In place of what a player has not, or may not show. Null: nothing.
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
    std::function<bool()> ShowsAvatars = [] { return true; }; // those of others

    std::function<void(CGamePlayerProfile&)> OnNickNameChanged = [](auto&&) {}; // it is kept, and shown everywhere
    // The session of his account is over, and with it what others keep for that: game/flow/account/leaving.cpp. The
    // reason is empty unless the master server has ended it.
    std::function<void(const CFastStringInt& reason)> OnSignedOut = [](auto&&) {};

    // What a server's tools force upon its players. Without a skin the one of that name stays.
    struct SSkinRemap {
        CFastStringInt Name;
        CMwNodRef<CSystemPackDesc> Skin;
    };
    std::vector<SSkinRemap> SkinRemaps;
    std::vector<CMwNodRef<CSystemPackDesc>> OtherSkins; // one of them for every other skin
};
inline SGamePlayerServices PlayerServices;
