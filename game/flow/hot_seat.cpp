#include "game/flow/hot_seat.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/profiles/profiles.h"
#include "game/local_game.h"
#include "game/menus/dialog_answers.h"
#include "game/playground/playground.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"

CHotSeat::CHotSeat(CGameCtnApp& app) : m_App(app), m_Host(app.Game.Profile.Get())
{
    if (app.LocalGame.Kind != kLocalHotSeat || !m_Host) return;
    const CGamePlayerProfile::SHotSeat& game = m_Host->HotSeat;
    for (const CFastString& name : game.Players)
        if (CGamePlayerProfile* const player = name.empty() ? nullptr : FindPlayerProfile(app, name))
            m_Players.emplace_back(player);
    if (m_Players.size() < 2) m_Players.clear();
    const bool isTimed = game.Mode == 0;
    if (isTimed && game.Time != 0) m_TurnTime = game.Time;
    m_TurnsPerMap = m_Players.size() * (isTimed ? 1 : std::max(game.Rounds, 1u));
    m_IsTurnOver = !m_Players.empty();
}

CHotSeat::~CHotSeat()
{
    if (m_App.Game.Profile.Get() != m_Host.Get()) SetCurrentProfile(m_App, m_Host.Get());
}

// If the next turn is due, shows the name of its player. The turn begins when the message is closed.
CMwRoutineOf<bool> CHotSeat::BeginTurnIfDue()
{
    if (!std::exchange(m_IsTurnOver, false)) co_return false;
    const CMwNodRef<CGamePlayerProfile> player = m_Players[m_Turn % m_Players.size()];
    SetCurrentProfile(m_App, player.Get());
    m_TimeLeft = m_TurnTime.value_or(0);
    co_await m_App.Flow->WaitForDiskWarning(); // a warning is shown if the former player's profile could not be saved
    co_await ShowMessage(m_App.BasicDialogs, u"||" + player->EnsureAccountSettings().NickName);
    co_return true;
}

CMwRoutineOf<CGameFlow::SPlayed> CHotSeat::PlayRun(CMwRoutineOf<CGameFlow::SPlayed> run)
{
    if (m_Players.empty()) co_return co_await std::move(run);
    while (run.Resume()) {
        co_await NextFrame();
        if (!m_TurnTime) continue;
        m_TimeLeft -= std::min(m_TimeLeft, CMwCmdBufferCore::s_Instance->ScaledTimer.ScaledStepMs());
        if (m_TimeLeft == 0 && m_App.CurrentPlayground) m_App.CurrentPlayground->RequestQuit();
    }
    CGameFlow::SPlayed played = co_await std::move(run);
    const bool isTimeUp = m_TurnTime && m_TimeLeft == 0;
    // Without a time limit, a turn is one run, so a restart ends it.
    m_IsTurnOver = isTimeUp || !m_TurnTime || played.HasGivenUp;
    if (played.HasGivenUp && !played.HasRetired && !isTimeUp) {
        m_Turn = 0; // if another map follows, the first player has the first turn there
        co_return played;
    }
    if (m_IsTurnOver) m_Turn = (m_Turn + 1) % m_TurnsPerMap;
    const bool isMapOver = m_IsTurnOver && m_Turn == 0;
    played.Next = !isMapOver ? kStateLocalPlaying : m_App.Flow->Playlist.size() > 1 ? kStateLocalInit : kStateLocalEnd;
    co_return played;
}
