#pragma once

#include "core/id.h"
#include "core/text/text.h"

#include <array>

// What a link, a document of the network or a file from outside asked for, and the menus do: one after the other.
struct SGamePendingAction {
    enum EKind : s32 {
        PlayMap = 2,
        PlayDownloadedMap = 5,
        PlayReplay = 6,
        ViewReplay = 7,
        JoinAsPlayer = 9,
        JoinAsSpectator = 10,
        JoinAsReferee = 11,
        AddBuddy = 12, // "*remove*" before the login: remove him
        InviteBuddy = 13,
        AddFavourite = 15,
        ShowScore = 16,
        ShowOpponent = 18,
    };

    EKind Kind;
    CMwId Title = {};     // unassigned: the one that its map or replay belongs to
    bool IsOfPage = false; // the browser was left for it, and opens again
    std::array<CFastString, 6> Texts = {}; // login, address or server; password. Of maps: servers for records
    std::array<CFastStringInt, 2> WideTexts = {}; // the full name of the file
    std::array<s32, 3> Numbers = {};
};
