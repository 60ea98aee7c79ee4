/*
 * Keeps the leagues among which a card can switch, the world first and then the subscribed groups,
 * and hands the chosen one to map cards. ChooseLeague brings the list up to date before it picks
 * from it, and ShowLeagueOnMapCard uses the result. The remaining functions write titles.
 */
#include "game/dialogs/card_leagues.h"

#include "control/lookup.h"
#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/cards/card_generic.h"
#include "game/cards/kinds/map.h"
#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/online/master_server.h"
#include "game/profile/chunks/account_settings.h"
#include "game/scores/league_manager.h"
#include "system/packs/data.h"

MW_PART_TABLE(CCardLeagues, MenusPart<CCardLeagues>) = { 0x218, {} };

// Without `map`, the title names the running map, or an unknown one if none is running.
CFastStringInt MakeSkillpointsTitle(const CGameCtnChallengeInfo* map)
{
    const CGameCtnChallenge* const running = CurrentGame().Map.Get();
    const CFastStringInt unlisted = running ? running->MapName : Translated(u"Unknown Map");
    return FormatArgs(Translated(u"Skillpoints on %1:"), { map ? map->Name : unlisted });
}

void SetCardTitleByName(CControlBase* root, std::string_view cardName, const CFastStringInt& text)
{
    auto* const titled = FindNamed<CGameControlCardGeneric>(root, cardName);
    // The text is written into the card's own data, so cards that show other data are left alone.
    if (!titled || !titled->UsesOwnData()) return;
    titled->GetOwnData().StrInt1 = text;
    titled->Draw();
}

// Drops the choice together with the list, so that map cards fall back to the account's league.
void CCardLeagues::ResetLeagueCycle()
{
    CurrentLeague = {};
    Index = 0;
    m_Cycle.clear();
}

static CMwNodRef<CGameLeague> GetWorldLeague(const CGameMasterServer& server)
{
    if (server.LeaguesManager)
        if (CGameLeague* const world = server.LeaguesManager->FindRootLeague()) return world;
    // Used if the server offers no root league. It is a new object with a name and perhaps a logo,
    // so it cannot be found again by comparing references.
    const CMwNodRef<CGameLeague> world = new CGameLeague;
    world->Name = u"World";
    if (const SGameNamedValue* const logo = server.FindLinkEntry("WorldLogo")) {
        world->Logo = new CSystemData;
        world->Logo->SetUrl(logo->Text);
    }
    return world;
}

const CCardLeagues::CLeagues& CCardLeagues::BuildLeagueCycle()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const CLeagues none, &groups = server ? server->SubscribedGroupsManager->GetLeagues() : none;
    // Is 1 or 0 when added below, to skip the world in the comparison: of World, A, B only A and B
    // are compared with the groups.
    const bool hasWorld = !m_Cycle.empty();
    if (std::equal(m_Cycle.begin() + hasWorld, m_Cycle.end(), groups.begin(), groups.end())) return m_Cycle;
    ResetLeagueCycle();
    // Without groups there is nothing to switch between, so the world is left out too. This also
    // covers a null server, which is dereferenced below.
    if (groups.empty()) return m_Cycle;
    m_Cycle.push_back(GetWorldLeague(*server));
    for (const CMwNodRef<CGameLeague>& group : groups) m_Cycle.push_back(group);
    return m_Cycle;
}

void CCardLeagues::ChooseLeague(u32 index)
{
    // Must come before the assignments, because a rebuild resets both members.
    const CLeagues& cycle = BuildLeagueCycle();
    // An index past the end returns to the world, so a caller can step on by adding 1: with three
    // leagues, 3 becomes 0.
    Index = index < cycle.size() ? index : 0;
    CurrentLeague = cycle.empty() ? nullptr : cycle[Index];
}

// Can also be called before the card has a map, because the card keeps the league for later maps.
void CCardLeagues::ShowLeagueOnMapCard(CGameControlCardCtnChallengeInfo& card)
{
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const auto* const account = profile ? profile->AccountSettings.Get() : nullptr;
    // The chosen league goes before the account's own; without either, the card gets null.
    card.SetLeague(CurrentLeague ? CurrentLeague.Get() : account ? account->League.Get() : nullptr);
}
