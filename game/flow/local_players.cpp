/*
 * Replaces the session's usual player with one player for each chosen split-screen profile, and
 * undoes this on destruction. `SplitScreen.Players` carries the swap: while it has entries,
 * `GetLocalPlayers` returns them instead of the usual player, and `EnterSession` enters whomever
 * that returns. The list must therefore be changed before `EnterSession` is called.
 */
#include "game/flow/local_players.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/profiles/profiles.h"
#include "game/local_game.h"
#include "game/players/player_info.h"
#include "game/profile/profile.h"
#include "game/session/network.h"
#include "game/session/players.h"

std::vector<CGameFlow::SLocalPlayer> CGameFlow::GetLocalPlayers() const
{
    if (!SplitScreen.Players.empty()) return SplitScreen.Players;
    return { { App.Game.LocalPlayer.Get(), App.Game.Profile.Get() } };
}

CLocalPlayers::CLocalPlayers(CGameCtnApp& app) : m_App(app)
{
    if (app.LocalGame.Kind != kLocalSplitScreen || !app.Network) return;
    std::vector<CMwNodRef<CGamePlayerProfile>> profiles;
    for (const auto& screen : app.Flow->SplitScreen.ProfilesBySeat)
        for (const auto& profile : screen)
            if (profile) profiles.push_back(profile);
    // The list stays empty, which tells the destructor that there is nothing to undo.
    if (profiles.size() < 2) return;
    constexpr u32 kFirstIndex = 100;
    auto& players = app.Flow->SplitScreen.Players;
    for (const auto& profile : profiles) {
        const u32 index = u32(players.size());
        RandomizeMissingVehicleSkins(app, *profile);
        const CFastString login = Format("*splitscreen_%u*", index);
        CMwNodRef<CGamePlayerInfo> player = app.CreateSplitScreenPlayer(*profile, login);
        if (!player) player = new CGamePlayerInfo;
        player->SetLogin(login);
        // The third player has index 2 and gets the id 102.
        player->SetPlayerId(u8(kFirstIndex + index));
        player->State = kStateLocalPlaying;
        player->RelatedRecord = app.Game.LocalPlayer;
        players.push_back({ player, profile });
    }
    LeaveSession(*app.Network, *app.Network->LocalPlayer);
    EnterSession();
}

void CLocalPlayers::EnterSession()
{
    if (!m_App.Network) return;
    for (const auto& player : m_App.Flow->GetLocalPlayers())
        if (player.User) ::EnterSession(*m_App.Network, *player.User, player.Profile.Get());
}

CLocalPlayers::~CLocalPlayers()
{
    // Once the list is empty, `EnterSession` below picks the usual player again. The local copy
    // keeps the others until they have left.
    const auto players = std::exchange(m_App.Flow->SplitScreen.Players, {});
    if (players.empty() || !m_App.Network) return;
    for (const auto& player : players) LeaveSession(*m_App.Network, *player.User);
    EnterSession();
}
