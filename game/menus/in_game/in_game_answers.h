#pragma once

#include "game/menus/ctn_menus.h"

// What the player answers to the menu over a running game, and to its dialogs.
enum EInGameAnswer : u32 {
    kInGameFetchReplay = 66, // download the replay of the player in SelectedName
    kInGameBecomeReferee = 70,
    kInGameCancelReferee = 71,
    kInGameAdvanced = 72,       // opens the second page of the menu
    kInGameCancelAdvanced = 73, // returns to the first page of the menu
    kInGameResume = 75,
    kInGameRestart = 76,
    kInGameNextMap = 77,
    kInGameBalanceTeams = 78,
    kInGameSwitchSeat = 79,
    kInGameAddBuddy = 80,
    kInGameReportAbuse = 81,
    kInGameKick = 83,
    kInGameSaveReplay = 84,
    kInGameSavePreviousReplay = 85,
    kInGameChangeTeam = 86,
    kInGameValidateBest = 87,
    kInGameJoinTeam1 = 88,
    kInGameJoinTeam2 = 89,
    kInGameQuit = 91,
    kInGameSaveChallenge = 92,
    kInGameRetire = 93,
    kInGameOfficialMode = 94,
    kInGamePlayerProfile = 95,
    kInGameBan = 96,
    kInGameVote = 97,
    kInGameVoteRestart = 100,
    kInGameVoteNextMap = 101,
    kInGameVoteBalanceTeams = 102,
    kInGameSwitchFavourite = 109,
    kInGameScriptSettings = 110,
    kInGameMapList = 111,
    kInGameSoloOfficialMode = 112,
    kInGameBindingsDone = 114,
    kInGameServerSettings = 116,
};

inline bool IsInGameMenuShown(const CGameCtnMenus& menus)
{
    return menus.IsDialogFrameShown("FrameDialogInGameMenuAdvanced") ||
           menus.IsDialogFrameShown("FrameDialogInGameMenu");
}
