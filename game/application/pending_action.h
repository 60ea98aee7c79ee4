#pragma once

#include "game/application/server_request.h"

#include <array>
#include <optional>

// What a link, a document of the network or a file from outside asked for, and the menus do.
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
        ShowScore = 16,
        ShowOpponent = 18,
    };

    EKind Kind;
    CMwId Title = {};                         // unassigned: that of the map or replay
    s32 Value = 0;                            // whoever asks
    std::array<CFastString, 6> Texts = {};    // a login or an address; of maps the servers for records
    std::array<CFastStringInt, 2> Wides = {}; // a file's full name
    std::array<s32, 3> Numbers = {};
    SGameServerRequest Server = {}; // to join
};
