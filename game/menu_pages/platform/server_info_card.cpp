/*
 * Fills the controls of a card with what is known of a server, finding them by name below the
 * card. Plain texts and enum values stand in tables of control name and value, which loops write
 * out. The title, the zone flags and the rows of maps need more than one value each and go through
 * helpers. The data is read afresh from the server info at each call, so the same card can be
 * filled for one server after another.
 */
#include "game/menu_pages/platform/server_info_card.h"

#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "control/values/enum.h"
#include "core/text/i18n.h"
#include "core/text/time_text.h"
#include "game/menu_pages/title_dialog.h"
#include "game/menus/ctn_menus_drova_sphere.h"
#include "game/menus/zone_flags.h"
#include "game/online/ctn_server_info.h"
#include "game/scores/league.h"
#include "game/titles/title.h"

#include <algorithm>

using FMaps = std::vector<CGameCtnNetServerInfo::SListedMap>;

// Returns the maps of a server. If the server runs on another machine, only the names of its maps are known.
static FMaps GetMaps(const CGameCtnNetServerInfo& server)
{
    FMaps maps = server.MapList;
    // The condition looks at the server's own list, not at the growing copy, or the loop would
    // stop after the first name. `kNoPlace` marks the gold time as unknown.
    for (u32 i = 0; server.MapList.empty() && i < server.MapNames.size(); ++i)
        maps.push_back({ .Name = server.MapNames[i], .GoldTime = kNoPlace, .CopperPrice = 0, .Collection = 0 });
    return maps;
}

static void FillMapRows(CControlListCard* list, const FMaps& maps)
{
    if (!list || list->CardsModels.empty() || !list->CardsModels[0]) return;
    // The maps are captured by value because the caller passes a temporary, which is gone once the
    // card is filled. The list is captured as a bare pointer and must outlive the function it is
    // given. Rows are duplicates of the first card model.
    list->SetListCards(u32(maps.size()), [list, maps](u32 index) {
        const CMwNodRef<CSceneMobil> copy = list->CardsModels[0]->Duplicate();
        const CMwNodRef<CControlBase> row = static_cast<CControlBase*>(copy.Get());
        const auto& map = maps[index];
        const bool hasGold = map.GoldTime != kNoPlace;
        SetControlUserText(FindControlByName(row.Get(), "LabelName"), map.Name);
        SetControlText(FindControlByName(row.Get(), "LabelCopper"), Widen(std::to_string(map.CopperPrice)));
        // An unknown time becomes blanks, since `kNoPlace` would otherwise be formatted as if it
        // were a real time.
        SetControlText(FindControlByName(row.Get(), "LabelGoldTime"),
                       hasGold ? Widen(FormatTimeWithHundredths(s32(map.GoldTime))) : u"   ");
        return row;
    });
    list->SetCurrentPage(0, true); // the list may still be at a later page of the last server
}

static CGameDrovaTitle::List GetKnownTitles(const CGameCtnMenus& menus)
{
    // Gives an empty list if the menus are of another class, have no platform or the platform has
    // no list, so callers need no test for null.
    const auto* const ours = NodAs<CGameCtnMenusDrovaSphere>(&menus);
    const auto* const titles = ours && ours->Platform ? ours->Platform->GetKnownTitles() : nullptr;
    return titles ? CGameDrovaTitle::List(*titles) : CGameDrovaTitle::List();
}

static void ShowTitle(CControlContainer* card, CMwId id, CGameDrovaTitle::List titles)
{
    // An id that is assigned but not among the known titles still gets a display text, only no
    // logo. An unassigned id clears both, so that nothing of the last server stays on the card.
    const auto title = std::ranges::find(titles, id, [](const auto& each) { return each->Id; });
    SetControlText(FindControlByName(card, "LabelTitleName"),
                   id.IsAssigned() ? CGameDrovaTitle::GetTitleDisplayText(id, titles) : u"");
    ShowTitleLogo(title == titles.end() || !id.IsAssigned() ? nullptr : title->Get(), card);
}

void FillServerInfoCard(const CGameCtnNetServerInfo& server, CGameCtnMenus& menus, CControlContainer* card,
                        bool withLadderLevel)
{
    const auto toText = [](u32 number) { return Widen(std::to_string(number)); };
    const auto& places = server.Places;
    const bool hasPing = server.RoundTrip != CGameNetServerInfo::kNoRoundTrip;
    // Extra guests count as present and as places: 10 players of 32 with 2 guests show as "12" and
    // "/34". Without a measured round trip the ping reads 999.
    const std::pair<const char*, CFastStringInt> texts[] = {
        { "LabelServerVersion", Widen(server.ServerVersionBuild) },
        { "LabelPlayersCur", toText(places.Players + places.ExtraGuestPlayers) },
        { "LabelPlayersTotal", u'/' + toText(places.MaxPlayers + places.ExtraGuestPlayers) },
        { "LabelLevelText", server.GetLadderLevelHint() },
        { "LabelNbChallenge", toText(server.NbChallenges) },
        { "EntryGameMode", server.ModeName },
        { "LabelModeVersion", server.ModeVersion },
        { "EntryPing", toText(hasPing ? server.RoundTrip : 999) },
        { "LabelZoneName", MakeDisplayablePath(server.Description) },
    };
    for (const auto& [control, text] : texts) SetControlText(FindControlByName(card, control), text);
    SetControlUserText(FindControlByName(card, "LabelServerName"), server.ServerName);
    SetControlUserText(FindControlByName(card, "LabelComments"), server.Comment);
    // An empty name has to become an unassigned id, because `ShowTitle` decides by that whether
    // there is a title at all.
    ShowTitle(card, server.TitleIdName.empty() ? CMwId() : CMwId(server.TitleIdName), GetKnownTitles(menus));
    const std::pair<const char*, u32> values[] = {
        { "EnumIsPrivate", server.IsPrivate() },  { "EnumIsPrivateForSpectators", server.IsPrivateForSpectator() },
        { "EnumIsFavorite", server.IsFavourite }, { "EnumIsTeam", server.IsTeamMode },
        { "EnumLevel", server.ServerLevel },
    };
    // Flags turn into 0 or 1 and so select the first or second entry of their enum. A card may
    // lack some of these controls, which are then skipped.
    for (const auto& [control, value] : values)
        if (auto* const shown = FindNamed<CControlEnum>(card, control)) shown->SetEnumIndex(value);
    // The text was filled in above in either case. Setting the visibility both ways matters when a
    // card is used again with another `withLadderLevel`.
    SetControlVisible(FindControlByName(card, "LabelLevelText"), withLadderLevel);
    SetControlVisible(FindControlByName(card, "FrameOfficialTags"), false);
    ShowZoneFlags(FindNamed<CControlContainer>(card, "FrameZone"), server.Description);
    FillMapRows(FindNamed<CControlListCard>(card, "ListChallenges"), GetMaps(server));
}
