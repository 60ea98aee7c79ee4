#pragma once

#include "core/nod_link.h"
#include "game/profile/profile.h"

class CGameCtnApp;

// Where players of this machine sit in a game that is made ready; null: the seat is free.
using FSeats = std::vector<CMwNodLink<CGamePlayerProfile>>;

void DropRemovedPlayers(FSeats& seats, const CGameCtnApp* app); // whose profiles are gone
bool IsSeated(const FSeats& seats, const CGamePlayerProfile& player);
bool TakeSeat(FSeats& seats, u32 seat, CGamePlayerProfile& player); // false: he has one
