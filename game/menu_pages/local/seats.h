#pragma once

#include "core/nod_link.h"
#include "game/profile/profile.h"

class CGameCtnApp;

// The players of this machine on the seats of a game that is being prepared. A free seat is null.
using FSeats = std::vector<CMwNodLink<CGamePlayerProfile>>;

void DropRemovedPlayers(FSeats& seats, const CGameCtnApp* app); // frees seats whose profiles are gone
bool IsSeated(const FSeats& seats, const CGamePlayerProfile& player);
bool TakeSeat(FSeats& seats, u32 seat, CGamePlayerProfile& player); // returns false if `player` already has a seat
