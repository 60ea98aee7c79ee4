/*
 * Ties the buttons of the menu over a running game to their effects. The table maps action names
 * to answers for the code that opened the menu; rows with ANSWER_AND_CLOSE also close it, and rows
 * with ACTION run a method below. Those methods open a further dialog and hand it the name of the
 * resume action, so the waiting code hears nothing until that dialog is left. Rows wrapped in
 * AtNumber keep their number when other rows are added or moved.
 */
#include "game/menu_pages/in_game/in_game_menu.h"

#include "game/current_game.h"
#include "game/dialogs/player/map_rankings.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menu_pages/fixed_actions.h"
#include "game/menu_pages/in_game/input_settings.h"
#include "game/menu_pages/in_game/interface_settings.h"
#include "game/menu_pages/in_game/stereoscopy_settings.h"
#include "system/fids.h"

// clang-format off
MW_PART_TABLE(CInGameMenu, MenusPart<CInGameMenu>) = { 0x060, {
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnBecomeReferee, kInGameBecomeReferee),
    ANSWER(DialogRefereeStatus_OnCancel, kInGameCancelReferee),
    ANSWER(DialogInGameMenu_OnAdvanced, kInGameAdvanced),
    ANSWER(DialogInGameMenuAdvanced_OnCancel, kInGameCancelAdvanced),
    ANSWER_AND_CLOSE(DialogInGameMenu_OnResume, kInGameResume),
    ANSWER_AND_CLOSE(DialogInGameMenu_Spectator, kInGameSwitchSeat),
    ANSWER_AND_CLOSE(DialogInGameMenu_Buddy, kInGameAddBuddy),
    ANSWER_AND_CLOSE(DialogInGameMenu_Abuse, kInGameReportAbuse),
    ANSWER_AND_CLOSE(DialogInGameMenu_Kick, kInGameKick),
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnSaveReplay, kInGameSaveReplay),
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnSavePrevReplay, kInGameSavePreviousReplay),
    ANSWER(DialogInGameMenu_OnChangeTeam, kInGameChangeTeam),
    ANSWER(DialogInGameMenu_OnValidateBest, kInGameValidateBest),
    ANSWER_AND_CLOSE(DialogInGameMenu_OnQuit, kInGameQuit),
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnSaveChallenge, kInGameSaveChallenge),
    ANSWER(DialogInGameMenu_OnRetire, kInGameRetire),
    ANSWER_AND_CLOSE(DialogInGameMenu_OfficialMode, kInGameOfficialMode),
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnPlayerProfile, kInGamePlayerProfile),
    ANSWER_AND_CLOSE(DialogInGameMenu_Ban, kInGameBan),
    ANSWER_AND_CLOSE(DialogInGameMenuAdvanced_OnVote, kInGameVote),
    ANSWER(DialogInGameMenu_SwitchFavourite, kInGameSwitchFavourite),
    ANSWER(DialogInGameMenu_OnSoloOfficialMode, kInGameSoloOfficialMode),
    ANSWER(DialogInGameMenu_OnServerSettings, kInGameServerSettings),
    ACTION(DialogInGameMenuAdvanced_OnInputSettings),
    ACTION(DialogInGameMenuAdvanced_OnInterfaceSettings),
    ACTION(DialogInGameMenuAdvanced_OnStereoscopySettings),
    ACTION(DialogInGameMenu_OnTrackRankings),
    FIELD(DialogRefereeStatus_Message),
    AtNumber(0x600, ANSWER_AND_CLOSE(DialogInGameMenu_OnRestart, kInGameRestart)),
    AtNumber(0x601, ANSWER_AND_CLOSE(DialogInGameMenu_OnNextMap, kInGameNextMap)),
    AtNumber(0x602, ANSWER_AND_CLOSE(DialogInGameMenu_OnBalanceTeams, kInGameBalanceTeams)),
    AtNumber(0x603, ANSWER_AND_CLOSE(DialogInGameMenu_OnVoteRestart, kInGameVoteRestart)),
    AtNumber(0x604, ANSWER_AND_CLOSE(DialogInGameMenu_OnVoteNextMap, kInGameVoteNextMap)),
    AtNumber(0x605, ANSWER_AND_CLOSE(DialogInGameMenu_OnVoteBalanceTeams, kInGameVoteBalanceTeams)),
    AtNumber(0x606, ANSWER_AND_CLOSE(DialogInGameMenu_OnScriptSettings, kInGameScriptSettings)),
    AtNumber(0x607, ANSWER_AND_CLOSE(DialogInGameMenu_OnMapList, kInGameMapList)),
} };
// clang-format on

// The dialogs that open from the menu, and take its place. The code that has opened the menu goes on waiting for an
// answer. When the player closes the dialog, this answer is kInGameResume, so the game goes on.

static constexpr const char* kResume = "DialogInGameMenu_OnResume";

// Gives no answer itself. The settings dialog receives kResume as the name of the action to run
// when the player leaves it, and that action answers the menu.
void CInGameMenu::DialogInGameMenuAdvanced_OnInputSettings()
{
    Menus.Part<CInputSettingsDialog>().DialogInputSettings(kResume, false);
}
// Works like the input settings: the menu's answer stays open while this dialog is shown, and
// leaving it runs kResume.
void CInGameMenu::DialogInGameMenuAdvanced_OnInterfaceSettings()
{
    Menus.Part<CInterfaceSettingsDialog>().DialogInterfaceSettings(kResume);
}
// Ends through kResume too. Without that name, nothing here would answer the code that waits on
// the menu.
void CInGameMenu::DialogInGameMenuAdvanced_OnStereoscopySettings()
{
    Menus.Part<CStereoscopyDialog>().DialogStereoscopySettings(kResume);
}
// Shows the rankings of the map being played. The dialog wants the map's entry from the info
// cache, not the loaded map, so the entry is looked up by the map's identifier.
void CInGameMenu::DialogInGameMenu_OnTrackRankings()
{
    // Null when no map is loaded. The dialog is still opened then, with a null Map, and the
    // identifier is not read.
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    Menus.Part<CMapRankings>().DialogChallengeRankings(
        { .Map = map ? MapInfoCache().FindByUid(map->Identifier.Id) : nullptr, .OnClose = kResume });
}
