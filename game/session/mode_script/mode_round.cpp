#include "game/session/mode_script/mode_round.h"

#include "game/session/ctn_network.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/session/play/round_start.h"
#include "game/session/role.h"
#include "game/session/rounds/in_game_menu.h"
#include "game/session/rounds/surroundings.h"

using ENext = CGameNetwork::ENext;

// Nothing: the round goes on.
static std::optional<ENext> GoOnByRules(CGameCtnNetwork& session, CModeRules& rules)
{
    const CModeRules::ENext next = rules.Run();
    if (next == CModeRules::ENext::GoOn)
        return session.RoundMustEnd && rules.EndMap() ? std::optional(ENext::GoOn) : std::nullopt;
    if (next == CModeRules::ENext::NextMap) return ENext::GoOn;
    // A script that fails would do so on every map.
    session.ErrorText = rules.GetScript().GetRuntimeError();
    return session.ErrorText.empty() ? ENext::GoOn : ENext::Leave;
}

namespace {

// The player's menu, as often as he likes. The game goes on behind it, or still waits for others.
class CRoundMenu {
public:
    explicit CRoundMenu(CGameCtnNetwork& session) : m_Session(session) {}

    // Once a frame, without waiting. True: he leaves.
    CMwRoutineOf<bool> Update()
    {
        if (!m_Menu && m_Session.NetPlayground && m_Session.NetPlayground->TakeMenuRequest())
            m_Menu = UseInGameMenu(&m_Session);
        if (!m_Menu || m_Menu.Resume()) co_return false;
        const EInGameAction action = co_await std::exchange(m_Menu, {});
        if (m_Session.IsHosting) Decide(action);
        co_return action == EInGameAction::Leave;
    }

private:
    void Decide(EInGameAction action)
    {
        if (action == EInGameAction::RestartMap) m_Session.RunVotedCommand("RestartMap", {});
        if (action == EInGameAction::NextMap) m_Session.RunVotedCommand("NextMap", {});
        if (action == EInGameAction::BalanceTeams) m_Session.RunVotedCommand("AutoTeamBalance", {});
    }

    CGameCtnNetwork& m_Session;
    CMwRoutineOf<EInGameAction> m_Menu;
};

} // namespace

CMwRoutineOf<ENext> PlayModeRound(CMwNodRef<CGameCtnNetwork> session, CModeRules* rules)
{
    CRoundMenu menu(*session);
    CMwRoutineOf<bool> start = NetLoop_Synchronize(*session);
    for (; start.Resume(); co_await NextFrame())
        if (co_await menu.Update()) co_return ENext::Leave;
    if (!co_await std::move(start)) co_return ENext::Leave;
    if (rules) rules->BeginMap();
    for (; IsPlaying(*session); co_await NextFrame()) {
        if (const auto next = rules ? GoOnByRules(*session, *rules) : std::nullopt) co_return *next;
        if (!rules && (!IsServerStateIn(*session, kNetPlaying) || !IsOnServersMap(*session))) break;
        if (co_await menu.Update()) co_return ENext::Leave;
    }
    co_return ENext::GoOn;
}
