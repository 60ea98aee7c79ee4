/*
 * Leads the player down a tree of zones, one level at a time, and hands back the last zone
 * entered. The coroutine at the end first renews the list of zones if its cache has expired, then
 * prepares a menu part that keeps the current path and the chosen zone. A pick in the grid moves
 * the path to that zone and refills the grid with the zones below it; once nothing lies below, the
 * dialog closes. SetUp has to run before the first level is looked up, because it empties the path
 * where the search starts.
 */
#include "game/dialogs/player/choose_league.h"

#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/dialogs/card_grid_dialog.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/scores/league_manager.h"

namespace {

class CLeagueChooser : public CGameMenusPart {
    MW_PART(CLeagueChooser, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    enum EAnswer : u32 { kChosen = 20, kCancelled };
    CGameMenuFrame* SetUp(bool canCancel);
    bool DialogChooseLeague_UpdateThisLevel(); // false: there is nothing to choose from

    // The deepest zone entered so far. It is also set while the player is still on the way down,
    // so it counts as the result only after kChosen, or when no dialog was needed.
    CMwNodRef<CGameLeague> Chosen;

private:
    void Enter(CGameLeague& league);
    void DialogChooseLeague_OnSelect();
    void DialogChooseLeague_Clean();
    CGameControlGridCard* FindGrid() const
    {
        return FindNamed<CGameControlGridCard>(Menus.FindDialog("FrameDialogChooseSubscriptionLeague"), "GridCards");
    }

    // The first path is the key for finding the next level; the second is its readable form, shown
    // in an entry that cannot be edited.
    CFastStringInt DialogChooseLeague_CurrentPath, DialogChooseLeague_DisplayableCurrentPath;
};

// clang-format off
MW_PART_TABLE(CLeagueChooser, MenusPart<CLeagueChooser>) = { 0x314, {
    FIELD(DialogChooseLeague_CurrentPath),
    FIELD(DialogChooseLeague_DisplayableCurrentPath),
    ACTION(DialogChooseLeague_OnSelect),
    ANSWER_AND_CLOSE(DialogChooseLeague_OnOk, kChosen),
    ANSWER_AND_CLOSE(DialogChooseLeague_OnCancel, kCancelled),
    ACTION(DialogChooseLeague_Clean),
} };
// clang-format on

CGameMenuFrame* CLeagueChooser::SetUp(bool canCancel)
{
    Chosen = {};
    DialogChooseLeague_CurrentPath.clear();
    DialogChooseLeague_DisplayableCurrentPath.clear();
    DialogChooseLeague_Clean();
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogChooseSubscriptionLeague");
    BindMenuControls(Menus, frame,
                     { { "ButtonCancel", "DialogChooseLeague_OnCancel", { .IsHidden = !canCancel } },
                       { "EntryCurrentPath", "DialogChooseLeague_DisplayableCurrentPath", { .IsDisabled = true } } });
    if (CGameControlGridCard* const grid = FindGrid())
        grid->SetSelectCallback({ *this, &CLeagueChooser::DialogChooseLeague_OnSelect });
    return frame;
}

void CLeagueChooser::DialogChooseLeague_Clean()
{
    if (CGameControlGridCard* const grid = FindGrid()) grid->SetSelectedIndex(kNoPlace);
}

void CLeagueChooser::Enter(CGameLeague& league)
{
    Chosen = &league;
    DialogChooseLeague_CurrentPath = league.GetPathAndName();
    DialogChooseLeague_DisplayableCurrentPath = MakeDisplayablePath(DialogChooseLeague_CurrentPath);
}

// Shows the zones below the chosen one. A zone that is the only one of its level is chosen without a question.
bool CLeagueChooser::DialogChooseLeague_UpdateThisLevel()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    if (!server) return false;
    // Each round goes one level deeper. If the empty path yields a single zone, that zone is
    // entered and the zones below it are looked up: three of them end the loop and fill the grid,
    // none returns false with the single zone already in Chosen.
    for (;;) {
        const auto level = server->LeaguesManager->FindLeaguesWithPath(DialogChooseLeague_CurrentPath);
        if (level.empty()) return false;
        if (level.size() == 1) {
            Enter(*level[0]);
            continue;
        }
        CGameControlGridCard* const grid = FindGrid();
        if (!grid) return true;
        grid->SetDataMode(CGameControlGrid::kLocalItems); // shows the first page again
        grid->Setup(CGameControlGrid::kLocalItems,
                    MakeCardManager([](CMwNod*) -> CFastString { return "League"; }).Get(), level);
        return true;
    }
}

void CLeagueChooser::DialogChooseLeague_OnSelect()
{
    // The cast below needs no check of the type, because this part fills the grid with leagues.
    CMwNod* const league = GetFocusedNod(FindGrid());
    if (!league) return;
    Enter(static_cast<CGameLeague&>(*league));
    // With nothing left to choose below the zone just entered, that zone is the final choice.
    // Otherwise the grid already shows the next level and the dialog stays open.
    if (!DialogChooseLeague_UpdateThisLevel()) Menus.AnswerAndClose(kChosen);
}

CMwRoutineOf<bool> UpdateZones(CMwNodRef<CGameCtnMenus> menus)
{
    CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    if (server && !server->LeaguesManager->IsCacheExpired()) co_return true;
    const SGameMasterResult end =
        co_await AskBehindMessage(menus->BasicDialogs, server ? server->GetLeagues() : nullptr);
    const bool areThere = end && server && !server->LeaguesManager->GetLeagues().empty();
    // The general message covers a missing connection, and a request that succeeded but left no
    // zones. Other errors bring their own text.
    if (!areThere)
        co_await ShowMessage(menus->BasicDialogs, end || end.Error == kNetNotConnected
                                                      ? Translated(u"Sorry, an unknown error occurred.")
                                                      : end.Text);
    co_return areThere;
}

} // namespace

CMwRoutineOf<CMwNodRef<CGameLeague>> DialogChooseLeague(CMwNodRef<CGameCtnMenus> menus, bool canCancel)
{
    if (!co_await UpdateZones(menus)) co_return {};
    auto& chooser = menus->Part<CLeagueChooser>();
    CGameMenuFrame* const frame = chooser.SetUp(canCancel);
    // No dialog appears if the way down ended without a question; Chosen then already holds the
    // result, or null if there was no zone at all.
    if (chooser.DialogChooseLeague_UpdateThisLevel()) {
        const u32 answer =
            co_await WaitForAnswer(menus, menus->ShowDialog(frame, { .AnswerIfNone = CLeagueChooser::kCancelled }));
        // A player who cancels halfway has already entered a zone of an upper level, which must
        // not be returned.
        if (answer != CLeagueChooser::kChosen) chooser.Chosen = {};
    }
    co_return std::exchange(chooser.Chosen, {});
}
