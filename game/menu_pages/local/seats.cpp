/*
 * Keeps the seats in step with the profiles of the app and gives no player two seats.
 */
#include "game/menu_pages/local/seats.h"

#include "game/application/ctn_app.h"

#include <algorithm>

void DropRemovedPlayers(FSeats& seats, const CGameCtnApp* app)
{
    for (auto& seat : seats) {
        const auto isSeated = [&](const auto& profile) { return profile.Get() == seat.Get(); };
        // Without an app, all seats become free. A seat that is already free matches no profile
        // and stays free.
        if (!app || std::ranges::none_of(app->PlayerProfiles, isSeated)) seat = {};
    }
}

bool IsSeated(const FSeats& seats, const CGamePlayerProfile& player)
{
    return std::ranges::find(seats, &player, &CMwNodLink<CGamePlayerProfile>::Get) != seats.end();
}

bool TakeSeat(FSeats& seats, u32 seat, CGamePlayerProfile& player)
{
    if (IsSeated(seats, player)) return false;
    if (seat < seats.size()) seats[seat] = &player;
    return true;
}
