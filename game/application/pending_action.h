#pragma once

#include "game/application/server_request.h"

#include <array>
#include <optional>

// Something that the menus will do, because, for example, a link or a downloaded document asked for it.
struct SGamePendingAction {
    enum EKind : s32 {
        PlayMap = 2,
        PlayDownloadedMap = 5,
        PlayReplay = 6,
        ViewReplay = 7,
        Join = 9,
        AddBuddy = 12,
        InviteBuddy = 13,
        AddFavourite = 15,
        TryScore = 16,
        TryCampaignMap = 18,
    };

    EKind Kind;
    CMwId Title = {};                // unassigned: the title of the map or replay
    s32 ReopensDrovalinkBrowser = 0; // 1: a downloaded document asked for the action
    // What the action needs, such as a login or an address. For a map to play: the servers that take the place of the
    // master server in custom runs.
    std::array<CFastString, 6> Texts = {};
    std::array<CFastStringInt, 2> Wides = {}; // for example a file's full name
    std::array<s32, 3> Numbers = {};
    SGameServerRequest Server = {}; // only set for the action Join
};
