/*
 * Reads and writes the place of a station in its profile record and packs the stations into the
 * grid. A move first sends the covered stations the opposite way, then packs all others around the
 * moved one. Packing also reorders the list itself, and every station passed in needs a profile
 * record.
 */
#include "game/menu_pages/platform/station_grid.h"

#include <algorithm>

void SStationPlace::Clamp()
{
    // Size comes first because the limits of X and Y depend on it: with size 3, X ends at 47 and Y
    // can only be 0.
    Size = std::clamp(Size, 1, 3);
    X = std::clamp(X, 0, kReachableColumns - Size);
    Y = std::clamp(Y, 0, kRows - Size);
}

// `Order` is the column, counted from 1, because a 0 would become 1 when the profile is loaded.
SStationPlace GetStationPlace(const CGameStation& station)
{
    const SGameStationDesc& desc = *station.ProfileRecord;
    // A size of 0 or above 3 counts as 1. Y gets no upper limit here; that is left to Clamp.
    return { std::max(desc.Order, 1) - 1, std::max(desc.Offset, 0), desc.Size <= 3 ? std::max(s32(desc.Size), 1) : 1 };
}
void SetStationPlace(CGameStation& station, const SStationPlace& place)
{
    SGameStationDesc& desc = *station.ProfileRecord;
    desc.Order = place.X + 1;
    desc.Offset = place.Y;
    desc.Size = u32(place.Size);
}

namespace {
class CFreeCells {
public:
    bool IsFree(const SStationPlace& place) const
    {
        // Columns past the end of m_Taken count as free, so the search in TakeFirst ends there at
        // the latest.
        for (s32 x = place.X; x < std::min(place.X + place.Size, s32(m_Taken.size())); ++x)
            if (m_Taken[u32(x)] & GetRows(place)) return false;
        return true;
    }
    void Take(const SStationPlace& place)
    {
        m_Taken.resize(std::max(m_Taken.size(), size_t(place.X + place.Size)));
        for (s32 x = place.X; x < place.X + place.Size; ++x) m_Taken[u32(x)] |= GetRows(place);
    }
    SStationPlace TakeFirst(s32 size)
    {
        SStationPlace place{ .Size = size };
        while (!IsFree(place))
            if (++place.Y + size > SStationPlace::kRows) ++place.X, place.Y = 0;
        Take(place);
        return place;
    }

private:
    // Size 2 at Y 1 gives 0b11 shifted by 1, which is 0b110: rows 1 and 2.
    static u32 GetRows(const SStationPlace& place) { return ((1u << place.Size) - 1) << place.Y; }
    std::vector<u32> m_Taken; // the taken rows of each column, as bits
};
} // namespace

void ArrangeStationsWithoutGaps(CGameStations& stations, CGameStation* fixed)
{
    CFreeCells cells;
    if (fixed) {
        SStationPlace place = GetStationPlace(*fixed);
        place.Clamp();
        SetStationPlace(*fixed, place);
        cells.Take(place);
    }
    std::ranges::stable_sort(stations, {}, [](const CMwNodRef<CGameStation>& station) {
        const SStationPlace place = GetStationPlace(*station);
        // Computed in 64 bits because a column read from the profile can be so large that three
        // times its value overflows s32.
        return s64(place.X) * SStationPlace::kRows + place.Y;
    });
    for (const auto& station : stations)
        if (station.Get() != fixed) SetStationPlace(*station, cells.TakeFirst(GetStationPlace(*station).Size));
}

void MoveStation(CGameStations& stations, CGameStation& moved, const SStationPlace& to)
{
    // Has to be read before SetStationPlace overwrites the record, as dx and dy are measured from
    // the old place.
    const SStationPlace from = GetStationPlace(moved);
    SStationPlace place = to;
    place.Clamp();
    const s32 dx = to.X - from.X, dy = to.Y - from.Y;
    SetStationPlace(moved, place);
    for (const auto& station : stations) {
        SStationPlace other = GetStationPlace(*station);
        if (station.Get() == &moved || (dx == 0 && dy == 0) || !place.CoversFirstCellOf(other)) continue;
        other.X -= dx;
        other.Y -= dy;
        other.Clamp();
        SetStationPlace(*station, other);
    }
    ArrangeStationsWithoutGaps(stations, &moved);
}
