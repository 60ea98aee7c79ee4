#include "game/session/mode_script/mode_round.h"

#include "game/session/ctn_network.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/session/play/round_start.h"
#include "game/session/role.h"
#include "game/session/rounds/in_game_menu.h"
#include "game/session/rounds/screen_interfaces.h"

using ENext = CGameNetwork::ENext;

// Runs the rules once. Returns nothing if the round goes on, or else what comes next.
static std::optional<ENext> GoOnByRules(CGameCtnNetwork& session, CModeRules& rules)
{
    const CModeRules::ENext next = rules.Run();
    if (next == CModeRules::ENext::GoOn)
        return session.RoundMustEnd && rules.TryToEndMatch() ? std::optional(ENext::GoOn) : std::nullopt;
    if (next == CModeRules::ENext::NextMap) return ENext::GoOn;
    // After an error in the script the game is left, because the script may fail on every map.
    session.ErrorText = rules.GetScript().GetRuntimeError();
    return session.ErrorText.empty() ? ENext::GoOn : ENext::Leave;
}

static void Decide(CGameCtnNetwork& session, EInGameAction action)
{
    if (action == EInGameAction::RestartMap) session.RunVotableCommand("RestartMap", {});
    if (action == EInGameAction::NextMap) session.RunVotableCommand("NextMap", {});
    if (action == EInGameAction::BalanceTeams) session.RunVotableCommand("AutoTeamBalance", {});
}

// Shows the in-game menu whenever the player asks for it, until the player leaves. Behind the menu the game goes on, or
// still waits for other players.
static CMwRoutine UseMenuUntilLeaving(CMwNodRef<CGameCtnNetwork> session)
{
    for (;; co_await NextFrame()) {
        if (!session->NetPlayground || !session->NetPlayground->TakeMenuRequest()) continue;
        const EInGameAction action = co_await RunInGameMenu(session);
        if (action == EInGameAction::Leave) co_return;
        if (session->IsHosting) Decide(*session, action);
    }
}

// Tells the script of the mode that its server closes, unless the rules have ended the round before. If the whole
// program ends, PlayModeRound is destroyed at one of its waits, and the script is told then.
struct SShutdownNotice {
    ~SShutdownNotice()
    {
        if (Rules) Rules->GetScript().OnServerShutdown();
    }
    CModeRules* Rules;
};

CMwRoutineOf<ENext> PlayModeRound(CMwNodRef<CGameCtnNetwork> session, CModeRules* rules)
{
    SShutdownNotice notice{ rules };
    CMwRoutine menu = UseMenuUntilLeaving(session);
    CMwRoutineOf<bool> start = NetLoop_Synchronize(*session);
    for (; start.Resume(); co_await NextFrame()) {
        if (!menu.Resume()) co_return ENext::Leave;
        // Ends the round at once if somebody has asked for that since this map was chosen.
        if (rules && session->RoundMustEnd) co_return notice.Rules = nullptr, ENext::GoOn;
    }
    if (!co_await std::move(start)) co_return ENext::Leave;
    if (rules) rules->BeginMap();
    for (; IsPlaying(*session); co_await NextFrame()) {
        if (const auto next = rules ? GoOnByRules(*session, *rules) : std::nullopt)
            co_return notice.Rules = nullptr, *next;
        if (!rules && IsRoundOver(*session)) break;
        if (!menu.Resume()) co_return ENext::Leave;
    }
    co_return ENext::GoOn;
}
