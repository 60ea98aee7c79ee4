#pragma once

#include "control/layout.h"
#include "core/gm/gm.h"
#include "game/players/player_info.h"

// The state of a player in a running game, as lists on pages and the table of scores show it.
struct SDrovalinkPlayerStatus {
    bool IsAlive = true;
    float HealthRatio = 0, HealthGaugeBlockSize = -1;
    bool IsLastHealthBlockGhostlike = false;
    float EnergyRatio = 0, EnergyGaugeBlockSize = -1;
    float StaminaRatio = 0;
    CMwNodRef<CPlugBitmap> GunImage = {}, StaminaActionImage = {};

    bool operator==(const SDrovalinkPlayerStatus&) const = default;
};

struct SDrovalinkPlayer {
    SDrovalinkPlayerStatus Status = {};
    CMwNodRef<CGamePlayerInfo> Player = {};
    CFastStringInt CountryName = {};
    GmColor Color{ 1, 1, 1 };
    bool IsInTeam = false; // in a team, whose colour is `Color`
    // The best time in the running race, in ms, or 0xFFFFFFFF if there is none. Only set for the table of scores.
    u32 RaceTime = 0xFFFFFFFF;
};

struct SDrovalinkPlayerFilter {
    enum EStatus : u32 { Any, Playing, Spectating, PlayingAndAlive };

    s32 Team = -1;
    CFastString Logins = {};
    EStatus Status = Any;
};

// How the cells of a list of players are arranged. Each cell is a copy of `Cell`; without it, nobody is shown.
struct SDrovalinkPlayerLayout {
    CMwNodRef<CControlContainer> Cell = {};
    GmVec2 Origin, CellSize;
    u32 MaxRows = 0xFFFFFFFF, MaxColumns = 0xFFFFFFFF;
};
