/*
 * Answers what the script of a page asks about the running game, and takes its few commands. The
 * getters for the player and the UI start from m_Playground and yield null, false or zero when it
 * is not set. BeforeScriptRun and AfterScriptRun have to enclose a run: the first notes the team
 * and the forced watching, the second compares them and keeps or undoes the change. JoinTeam
 * depends on that pair, while ShowCurChallengeCard asks TakeUserAction itself.
 */
#include "game/playground/interface_script_handler.h"

#include "core/commands/clock.h"
#include "game/application/ctn_app.h"
#include "game/drovalink/page.h"
#include "game/hud/ui_config.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/players/player_info.h"
#include "game/playground/interface.h"
#include "game/playground/playground.h"
#include "game/session/network.h"
#include "game/session/play/players_ui.h"

// clang-format off
MW_CLASS_TABLE(CGameScriptHandlerPlaygroundInterface) = {
    .ClassId = 0x030ED000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(CGamePlayerInfo*, LocalPlayerInfo, .Access = kRead, GET(GetLocalPlayerInfo)),
        VALUE(CGamePlaygroundUIConfig*, UI, .Access = kRead, GET(GetUI)),
        ACTION(JoinTeam2),
        ACTION(JoinTeam1),
        ACTION(ShowCurChallengeCard),
        VALUE(bool, IsTeamMode, .Access = kRead, GET(IsTeamMode)),
        VALUE(bool, IsSpectatorMode, .Access = kRead, GET(IsSpectating)),
        VALUE(u32, SoundVariant, .Access = kRead, GET(GetBigMessageSoundVariant)),
        VALUE(EAvatarVariant, AvatarVariant, .Access = kRead, GET(GetBigMessageAvatarVariant)),
    },
};
// clang-format on

CGameScriptHandlerPlaygroundInterface::~CGameScriptHandlerPlaygroundInterface() = default;

u32 CGameScriptHandlerPlaygroundInterface::GetNow() const { return MwGetTime(EMwClock::Game); }

CGamePlayerInfo* CGameScriptHandlerPlaygroundInterface::GetLocalPlayerInfo() const
{
    const CGameNetwork* const session = m_Playground && m_Playground->App ? m_Playground->App->Network.Get() : nullptr;
    return session ? static_cast<CGamePlayerInfo*>(session->PlayersUI->GetFirstPlayerAtScreen()) : nullptr;
}

CGamePlaygroundUIConfig* CGameScriptHandlerPlaygroundInterface::GetUI() const
{
    const CGamePlaygroundInterface* const interface = m_Playground ? m_Playground->GetInterface() : nullptr;
    // Without an argument, GetUIConfig takes seat 0, so on a shared screen this is the UI of the
    // first player.
    return interface ? interface->GetUIConfig() : nullptr;
}

bool CGameScriptHandlerPlaygroundInterface::IsTeamMode() const { return m_Playground && m_Playground->GetTeams(); }

bool CGameScriptHandlerPlaygroundInterface::IsSpectating() const
{
    return m_Playground && m_Playground->AreAllTerminalsSpectating();
}

u32 CGameScriptHandlerPlaygroundInterface::GetBigMessageSoundVariant() const
{
    return GetUI() ? GetUI()->GetValues().BigMessageSoundVariant : 0;
}

EAvatarVariant CGameScriptHandlerPlaygroundInterface::GetBigMessageAvatarVariant() const
{
    return GetUI() ? GetUI()->GetValues().BigMessageAvatarVariant : EAvatarVariant();
}

// Pages come from strangers, even in the clips of maps. So no page may take a player out of the race, or change the
// player's team, unless the player has just clicked on the page, or pressed a key for it.

bool CGameScriptHandlerPlaygroundInterface::TakeUserAction() const { return !GetPage() || GetPage()->TakeUserAction(); }

void CGameScriptHandlerPlaygroundInterface::BeforeScriptRun()
{
    const CGamePlayerInfo* const player = GetLocalPlayerInfo();
    m_TeamBeforeScript = player ? player->PlaygroundTeamRequested : 0;
    m_ForcedToWatchBeforeScript = GetUI() && GetUI()->GetValues().ForceSpectator;
}

void CGameScriptHandlerPlaygroundInterface::AfterScriptRun()
{
    CGamePlayerInfo* const player = GetLocalPlayerInfo();
    CGamePlaygroundUIConfig* const ui = GetUI();
    // Only the values before and after the run are compared, so a script that changes the team and
    // sets it back has changed nothing.
    const bool isOfOtherTeam = player && player->PlaygroundTeamRequested != m_TeamBeforeScript;
    // Only the step from false to true counts, so a script may end the forced watching without a
    // click.
    const bool isTakenOut = ui && ui->GetValues().ForceSpectator && !m_ForcedToWatchBeforeScript;
    if (!isOfOtherTeam && !isTakenOut) return;
    // Asked once, and only after a change: one answer covers both the team and the watching, and a
    // run that changed neither does not ask.
    const bool isWanted = TakeUserAction();
    if (isOfOtherTeam && isWanted) player->MarkChanged(); // so that the new team is sent
    // If the team was 1 and the script made it 2 unasked, it goes back to 1 here and is not marked
    // as changed.
    if (isOfOtherTeam && !isWanted) player->PlaygroundTeamRequested = m_TeamBeforeScript;
    if (isTakenOut && !isWanted) ui->Set<&SGameUIValues::ForceSpectator>(false);
}

void CGameScriptHandlerPlaygroundInterface::JoinTeam(u32 team) const
{
    // This only writes the wish. AfterScriptRun marks it as changed, or takes it back if the
    // player has done nothing to ask for it.
    if (CGamePlayerInfo* const player = GetLocalPlayerInfo()) player->PlaygroundTeamRequested = team;
}

// Shows the card of the current map, but only if no other menu asks the player something.
void CGameScriptHandlerPlaygroundInterface::ShowCurChallengeCard()
{
    CGameCtnApp* const app = m_Playground ? m_Playground->App : nullptr;
    if (!app || !m_Playground->IsRunning()) return;
    const CGameMenu* const top = app->GetTopMenu();
    const bool hasRoom = !top || (app->Menus && top == app->Menus->Menus.Get());
    // TakeUserAction comes last, so that it is not asked while another menu keeps the card from
    // opening.
    if (hasRoom && TakeUserAction()) m_MapCardDialog.Start(app->DialogDisplayChallengeCard());
}
