/*
 * Tests the station grid through its public functions: one move with a known result, many random
 * moves that must not cause overlaps, and a list too long for the columns the player can reach.
 * The stations are built in memory with a profile record of their own, so no saved profile is
 * needed.
 */
#include "game/menu_pages/platform/station_grid.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace {
CMwNodRef<CGameStation> NewStation(const char* name, const SStationPlace& place)
{
    const CMwNodRef<CGameStation> station = new CGameStation;
    station->Id = CMwId(name);
    // The record must exist before SetStationPlace, which writes into it.
    station->ProfileRecord = std::make_shared<SGameStationDesc>();
    SetStationPlace(*station, place);
    return station;
}

std::string Print(const CGameStations& stations)
{
    std::string text;
    for (const auto& station : stations) {
        const SStationPlace place = GetStationPlace(*station);
        // Column and row are printed without a separator, so the text is only unambiguous for
        // columns below 10.
        text += station->GetIdName() + std::to_string(place.X) + std::to_string(place.Y) + ' ';
    }
    return text;
}
} // namespace

TEST(StationGrid, StationsMakeRoomForOneThatIsMoved)
{
    const CMwNodRef<CGameStation> a = NewStation("A", { 0, 0, 2 });
    CGameStations stations;
    stations.push_back(a);
    stations.push_back(NewStation("B", { 0, 2 }));
    stations.push_back(NewStation("C", { 1, 2 }));
    stations.push_back(NewStation("D", { 2, 0 }));
    stations.push_back(NewStation("E", { 2, 1 }));
    MoveStation(stations, *a, { 2, 0, 2 });
    ArrangeStationsWithoutGaps(stations);
    // The move shifts D and E two columns to the left, to 00 and 01, and C closes up to 10. The
    // second packing has no fixed station, so A leaves column 2 for the first free 2x2 square, at
    // 11.
    EXPECT_EQ(Print(stations), "D00 E01 B02 C10 A11 ");
}

TEST(StationGrid, StationsNeverOverlap)
{
    std::mt19937 random(109);
    const auto draw = [&random](s32 from, s32 to) { return std::uniform_int_distribution(from, to)(random); };
    CGameStations stations;
    for (u32 i = 0; i < 12; ++i) stations.push_back(NewStation("S", { draw(0, 9), draw(0, 2), draw(1, 3) }));
    for (u32 round = 0; round < 300; ++round) {
        // The ranges go beyond the grid and the valid sizes on purpose, so that clamping is tested
        // too.
        MoveStation(stations, *stations[u32(draw(0, 11))], { draw(-5, 60), draw(-5, 9), draw(-1, 5) });
        std::set<std::pair<s32, s32>> cells;
        size_t cellCount = 0;
        for (const auto& station : stations) {
            const SStationPlace place = GetStationPlace(*station);
            ASSERT_TRUE(place.Size >= 1 && place.Size <= 3 && place.Y >= 0 && place.Y + place.Size <= 3);
            for (s32 x = 0; x < place.Size; ++x)
                for (s32 y = 0; y < place.Size; ++y) cells.emplace(place.X + x, place.Y + y), ++cellCount;
        }
        ASSERT_EQ(cells.size(), cellCount) << round;
    }
}

TEST(StationGrid, IsWideEnoughForAllStations)
{
    CGameStations stations;
    for (u32 i = 0; i < 40; ++i) stations.push_back(NewStation("S", { 0, 0, 3 }));
    ArrangeStationsWithoutGaps(stations);
    // Each station fills three whole columns, so the last of the 40 starts at 39 * 3 = 117.
    EXPECT_EQ(GetStationPlace(*stations.back()).X, 117);
}
