#pragma once

#include "core/buffer.h"
#include "game/titles/station.h"

// The place of a station on the start page: its first cell, and its width and height in cells. The grid has three rows
// and grows to the right.
struct SStationPlace {
    // The cells to which the player can move a station. If there are many stations, ArrangeStationsWithoutGaps also
    // uses columns further to the right.
    static constexpr s32 kRows = 3, kReachableColumns = 50;

    s32 X = 0, Y = 0, Size = 1;

    void Clamp();
    bool CoversFirstCellOf(const SStationPlace& other) const
    {
        return other.X >= X && other.X < X + Size && other.Y >= Y && other.Y < Y + Size;
    }
    bool operator==(const SStationPlace&) const = default;
};
SStationPlace GetStationPlace(const CGameStation& station);
void SetStationPlace(CGameStation& station, const SStationPlace& place);

using CGameStations = CFastBuffer<CMwNodRef<CGameStation>>;
// Sorts the stations by column and row. In that order, each station takes the first place that is free. `fixed` keeps
// its place.
void ArrangeStationsWithoutGaps(CGameStations& stations, CGameStation* fixed = nullptr);
// Moves the station `moved`. Stations whose first cell is covered by `moved` go the opposite way. Then all stations but
// `moved` close the gaps.
void MoveStation(CGameStations& stations, CGameStation& moved, const SStationPlace& to);
