// The table of scores and the grid of players on the screen of a running game. They tell who plays, and who leads.
#include "control/layout.h"
#include "control/lookup.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/hud/control_bo_players.h"
#include "game/hud/control_scores.h"
#include "game/hud/ui_config.h"
#include "game/hud/ui_config_mgr.h"
#include "game/play_actions.h"
#include "game/playground/interface.h"
#include "game/playground/interface_script_handler.h"
#include "game/playground/playground.h"
#include "game/replays/replay_record.h"
#include "game/session/network.h"
#include "input/port.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <algorithm>

void CGamePlaygroundInterface::FindScores()
{
    m_Scores = FindNamed<CGamePlaygroundControlScores>(InterfaceRoot.Get(), "FrameScores");
    std::vector<CControlBase*> grids;
    InterfaceRoot->CollectDescendantsOfClass(ClassIdOf<CGamePlaygroundControlBoPlayers>, grids);
    m_PlayerGrid = grids.empty() ? nullptr : static_cast<CGamePlaygroundControlBoPlayers*>(grids[0]);
    RefreshControl(m_PlayerGrid.Get());
}

// Empties the table and the grid, because they would go on holding the players. Puts the table back where its file has
// it, because the next game may use the same screen.
void CGamePlaygroundInterface::ReleaseScores()
{
    if (m_PlayerGrid) m_PlayerGrid->Clean();
    if (!m_Scores) return;
    m_Scores->Clean();
    auto* const frame = NodAs<CControlFrame>(m_Scores->GetParent());
    const auto usual = std::exchange(m_UsualScoresPlace, {});
    if (!frame || !usual) return;
    m_Scores->Layout = usual->Layout;
    frame->SetChildPlace(frame->FindIndex(m_Scores.Get()), usual->Place);
}

// Returns true if any player at this machine holds the key.
static bool IsHeldByAnybody(const CGameCtnApp& app, const SInputDesc* action)
{
    const size_t count = std::max<size_t>(app.Flow->SplitScreen.Players.size(), 1);
    for (u32 player = 0; app.InputPort && player < count; ++player)
        if (app.InputPort->GetInputState(InputOfPlayer(player, action)).Value != 0) return true;
    return false;
}

// Gives the players their best times in the running race, as far as this machine knows them: the server sends no times,
// so a guest has only those that the guest's own game has measured since it joined. `players` are sorted by login.
static void AddRaceTimes(const CGameCtnReplayRecord* race, std::vector<SDrovalinkPlayer>* players)
{
    if (!race) return;
    const auto getLogin = [](const SDrovalinkPlayer& each) -> auto& { return each.Player->GetLogin(); };
    for (const auto& run : race->Ghosts)
        for (SDrovalinkPlayer& player : std::ranges::equal_range(*players, run->Driver.Login, {}, getLogin))
            player.RaceTime = std::min(player.RaceTime, run->Result.RaceTime);
}

// Shows the table of scores while its key is held. The mode can also hide the table, or show it unless the key is held.
void CGamePlaygroundInterface::UpdateScores(const CGamePlaygroundUIConfig& config)
{
    const SGameUIValues& ui = config.GetValues();
    const bool isHeld =
        !m_Playground->IsInterrupted() && IsHeldByAnybody(*GetApp(), GetCommonPlayAction("Show/hide scores"));
    const bool isHidden = ui.Has(SGameUIValues::OverlayHideAll);
    const bool isAllowed = !isHidden && ui.ScoreTableVisibility != EUIVisibility::ForcedHidden;
    const bool isForced = ui.ScoreTableVisibility == EUIVisibility::ForcedVisible;
    m_AreScoresShown = isAllowed && isHeld != isForced;
    m_IsAltMenuShown = !isHidden && m_Playground->IsAltHeld();
    if (!m_Scores) return;
    const bool hasPage = std::ranges::any_of(config.GetLayers(), [](const auto& layer) {
        return layer->GetType() == EUILayerType::ScoresTable && layer->GetIsVisible();
    });
    const bool isTableShown = isAllowed && isHeld != (isForced || AreScoresKept()) && !hasPage &&
                              !ui.Has(SGameUIValues::ScoreTableOnlyDrovalink);
    if (isTableShown) {
        std::vector<SDrovalinkPlayer> players = DrovalinkScriptHandler->QueryPlayers({});
        AddRaceTimes(m_Playground->ReplayRecord.Get(), &players);
        m_Scores->SetPlayers(std::move(players), m_Playground->GetTeams());
    }
    if (m_Scores->GetIsVisible() != isTableShown) SetControlVisibleAndDraw(m_Scores.Get(), isTableShown);
    if (isTableShown) HangScores();
}

// Returns whether the table is shown unless its key is held. On a shared screen it is, once somebody has reached the
// finish, because the players see nowhere else who has won. The key frees the view of those who still drive. The script
// of a mode decides for itself when it shows the scores, because it may let the players drive on.
bool CGamePlaygroundInterface::AreScoresKept() const
{
    const CGameCtnApp& app = *GetApp();
    const CGameCtnReplayRecord* const race = m_Playground->ReplayRecord.Get();
    return race && !app.Flow->SplitScreen.Players.empty() && !app.Network->UIConfigMgr->IsModeScriptHere() &&
           std::ranges::any_of(
               race->Ghosts, [](const auto& run) { return run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown; });
}

// Hangs the table of a shared screen from the upper edge, where the players have chosen. In other games, the table
// stays where its file has it.
void CGamePlaygroundInterface::HangScores()
{
    auto* const frame = NodAs<CControlFrame>(m_Scores->GetParent());
    if (GetApp()->Flow->SplitScreen.Players.empty() || !frame) return;
    const GmBoxAligned box = m_Scores->ComputeBox();
    if (box.IsEmpty()) return;
    GmBoxAligned screen = m_Scene->GetZone()->GetShownBox();
    screen.Center -= frame->GetLocation().Transl;
    const CMwNodRef<CControlLayout> edge = new CControlLayout;
    edge->AlignHorizontal = EAlignHorizontal(m_Playground->ScreenLayout.Score);
    edge->AlignVertical = EAlignVertical::Top;
    const u32 index = frame->FindIndex(m_Scores.Get());
    GmIso4 place = frame->GetChildPlace(index);
    edge->ComputeOffset(&place.Transl, screen, box);
    if (m_UsualScoresPlace && place == frame->GetChildPlace(index)) return;
    // The layout of the table rests meanwhile, because it would move the table back.
    if (!m_UsualScoresPlace) m_UsualScoresPlace = { frame->GetChildPlace(index), std::exchange(m_Scores->Layout, {}) };
    frame->SetChildPlace(index, place);
}

// Fills the grid, if the screen has one. Players who are out, or only watch, stand back in it.
void CGamePlaygroundInterface::UpdatePlayerGrid(const SGameUIValues& ui)
{
    if (!m_PlayerGrid) return;
    std::vector<CGamePlaygroundControlBoPlayers::SEntry> entries;
    if (!ui.Has(SGameUIValues::OverlayHideAll))
        for (const SDrovalinkPlayer& player : DrovalinkScriptHandler->QueryPlayers({}))
            entries.push_back(
                { player.Player, player.Status.IsAlive, { player.Color.r, player.Color.g, player.Color.b, 1 } });
    m_PlayerGrid->SetPlayers(std::move(entries));
}
