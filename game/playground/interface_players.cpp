// Lists of players for the pages of a game.
#include "control/frame.h"
#include "control/quad.h"
#include "control/style/style.h"
#include "function/enum.h"
#include "game/application/content/countries.h"
#include "game/application/ctn_app.h"
#include "game/online/ctn_server_info.h"
#include "game/players/player.h"
#include "game/players/team_profile.h"
#include "game/playground/interface_script_handler.h"
#include "game/playground/playground.h"
#include "game/scores/league.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "net/master/account_rules.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "system/packs/pack_desc.h"

#include <algorithm>

// Makes the style of the stripe that has the colour of the player's team.
static CMwNodRef<CControlStyle> MakeStripeStyle()
{
    // The shader copies the colour of the vertices, so the style fixes none itself and the stripe
    // can be tinted for one player without another material.
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderGeneric::CopyVertex, {});
    const CMwNodRef<CFuncEnum> icons = new CFuncEnum;
    icons->AddValue(new CPlugMaterial(shader.Get()));
    const CMwNodRef<CControlStyle> style = new CControlStyle;
    style->ButtonDefaultIcons = icons;
    return style;
}

// Returns the layout of the player lists on pages: the cell for one player, and its size. Pages can replace the cell by
// a card of their own.
SDrovalinkPlayerLayout CGameScriptHandlerPlaygroundInterface::GetPlayerListLayout(const CFastString&,
                                                                                  const CFastString&, EAlignHorizontal,
                                                                                  EAlignVertical)
{
    constexpr GmVec2 kSize{ 0.5f, 0.06f };
    // The parts fill the cell without gaps: avatar from 0 to 0.06, name to 0.28, zone icon to
    // 0.34, country to 0.5. The country gets what the others leave, 0.5 - 2 * 0.06 - 0.22 = 0.16,
    // so a wider name or icon narrows it.
    constexpr float kIcon = kSize.y, kName = 0.22f, kCountry = kSize.x - 2 * kIcon - kName;
    const struct {
        const char* Name;
        u32 ClassId;
        float Left, Width;
    } parts[] = {
        { "Button", ClassIdOf<CControlButton>, 0, kSize.x },
        { "IconPlayerAvatar", ClassIdOf<CControlLabel>, 0, kIcon },
        { "LabelPlayerName", ClassIdOf<CControlLabel>, kIcon, kName },
        { "IconZone", ClassIdOf<CControlLabel>, kIcon + kName, kIcon },
        { "LabelPlayerCountryName", ClassIdOf<CControlLabel>, kSize.x - kCountry, kCountry },
    };
    const CMwNodRef<CControlFrame> cell = CreateControl<CControlFrame>();
    for (const auto& [name, classId, left, width] : parts) {
        const CMwNodRef<CControlBase> part = CreateControl(classId);
        part->Id = CMwId(name);
        part->SetSize({ width, kSize.y });
        // Left is measured from the left edge, but the part gets its negative as x, so the name
        // with Left 0.06 goes to x = -0.06. Without the sign the parts would run the other way.
        cell->AddControl(*part, { -left, 0, 0 });
    }
    const CMwNodRef<CControlQuad> stripe = CreateControl<CControlQuad>();
    stripe->Id = CMwId("QuadTeam");
    stripe->SetSize({ kIcon / 6, kSize.y });
    stripe->SetStyle(MakeStripeStyle().Get());
    cell->AddControl(*stripe);
    return { .Cell = cell.Get(), .Origin = {}, .CellSize = kSize };
}

static CFastStringInt GetCountryName(const CGameCtnApp* app, const CGamePlayerInfo& player)
{
    const SGameCountry* const country = app ? app->Countries->FindCountry(player.ZonePath) : nullptr;
    // A country with an empty path counts as not found, and the player's own zone path is used
    // instead.
    if (country && !country->Path.empty()) return MakeDisplayablePath(SplitZonePath(country->Path).Name);
    const std::vector<CFastStringInt> zones = Split(std::u16string_view(player.ZonePath), u"|", false);
    // The second part of the path stands in for the country: "World|France|Paris" gives "France".
    // A path with a single part has none, so the name stays empty.
    return zones.size() > 1 ? MakeDisplayablePath(zones[1]) : CFastStringInt();
}

static bool HasStatus(const SDrovalinkPlayer& player, SDrovalinkPlayerFilter::EStatus wanted)
{
    // PlayingAndAlive reads Status.IsAlive, so the caller has to set that before it asks. The
    // other two cases look at the player itself, and a value without a case lets everybody pass.
    switch (wanted) {
    case SDrovalinkPlayerFilter::Playing:
        return !IsWatching(*player.Player);
    case SDrovalinkPlayerFilter::Spectating:
        return IsWatching(*player.Player);
    case SDrovalinkPlayerFilter::PlayingAndAlive:
        return player.Status.IsAlive;
    default:
        return true;
    }
}

// Called in each frame by the player lists on pages, and by the table of scores while it is shown.
std::vector<SDrovalinkPlayer> CGameScriptHandlerPlaygroundInterface::QueryPlayers(const SDrovalinkPlayerFilter& filter)
{
    std::vector<SDrovalinkPlayer> players;
    const CGameCtnApp* const app = m_Playground ? m_Playground->App : nullptr;
    const CGameNetwork* const session = app ? app->Network.Get() : nullptr;
    const CGameCtnNetServerInfo* const teams = m_Playground ? m_Playground->GetTeams() : nullptr;
    std::vector<CFastString> logins = Split(std::string_view(filter.Logins), ",; ", true);
    // The search below compares exactly with GetLogin, so the wanted logins get their normal form
    // first.
    for (CFastString& login : logins) login = NormalizeLogin(login, false);
    const auto add = [&](CGamePlayerInfo& info) {
        const CGamePlayer* const playing = info.PlayerLink.Get();
        const u32 team = info.PlaygroundTeamRequested;
        SDrovalinkPlayer player = { .Player = &info };
        // Someone who plays counts as alive as long as no CGamePlayer is linked; once there is
        // one, it has to participate. A watcher is never alive.
        player.Status.IsAlive = !IsWatching(info) && (!playing || playing->IsParticipating());
        // A negative team in the filter means any team. It is tested before the cast, because -1
        // would become 4294967295 and match nobody.
        if (!HasStatus(player, filter.Status) || (filter.Team >= 0 && u32(filter.Team) != team)) return;
        if (!filter.Logins.empty() && std::ranges::find(logins, info.GetLogin()) == logins.end()) return;
        player.CountryName = GetCountryName(app, info);
        // Only 1 and 2 count as teams here. With another number, or in a game without teams, the
        // colour keeps its default.
        player.IsInTeam = teams && (team == 1 || team == 2);
        if (player.IsInTeam) player.Color = teams->GetTeamProfile(team).GetPrimaryColor();
        players.push_back(std::move(player));
    };
    if (session)
        for (const auto& info : session->PlayerInfos) {
            if (info->IsPerson()) add(static_cast<CGamePlayerInfo&>(*info));
        }
    else if (CGamePlayerInfo* const local = GetLocalPlayerInfo())
        add(*local);
    // Sorts by login, because each machine knows the players in another order, its own player first.
    std::ranges::stable_sort(
        players, {}, [](const auto& each) -> auto& { return each.Player->GetLogin(); });
    // AddRaceTimes looks players up in this list by binary search on the login, so an order by
    // anything else could make it miss some of them.
    return players;
}
