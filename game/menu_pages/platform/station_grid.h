#pragma once

#include "core/buffer.h"
#include "game/titles/station.h"

// Where a station stands on the start page: its first cell, and how many it is wide and high. The grid has three rows
// and grows to the right.
struct SStationPlace {
    static constexpr s32 kRows = 3, kColumns = 50; // the player may use; what is pushed further stays there

    s32 X = 0, Y = 0, Size = 1;

    void Clamp();
    bool Covers(const SStationPlace& other) const // its first cell
    {
        return other.X >= X && other.X < X + Size && other.Y >= Y && other.Y < Y + Size;
    }
    bool operator==(const SStationPlace&) const = default;
};
SStationPlace GetStationPlace(const CGameStation& station);
void SetStationPlace(CGameStation& station, const SStationPlace& place);

using CGameStations = CFastBuffer<CMwNodRef<CGameStation>>;
// Each in its turn takes the first place that is free, by column and row, and the list has them in that order. One may
// stay where it is.
void PlaceStations(CGameStations& stations, CGameStation* fixed = nullptr);
// Those that it lands on take the place that it has left.
void MoveStation(CGameStations& stations, CGameStation& moved, const SStationPlace& to);
