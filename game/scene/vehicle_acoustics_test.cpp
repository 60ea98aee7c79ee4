#include "game/scene/vehicle_acoustics.h"

#include "game/map/decoration/audio.h"
#include "hms/physics/coll_zone.h"
#include "tests/collision_shapes.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

TEST(VehicleAcoustics, UndergroundIsWhereMostOfItIs)
{
    EXPECT_FLOAT_EQ(GetUndergroundRatio(7, 7), 1);
    EXPECT_NEAR(GetUndergroundRatio(6, 7), 0.524f, 0.001f);
    EXPECT_EQ(GetUndergroundRatio(5, 7), 0);

    SMapEnvironment environment;
    const auto map = environment.NewMap();
    map->InitChallenge({}, false);
    const CMapGrid& grid = *map->Grid;
    EXPECT_EQ(EstimateUndergroundRatio(grid, grid.CoordToWorld({ 4, 6, 4 })), 0);
    EXPECT_GT(EstimateUndergroundRatio(grid, grid.CoordToWorld({ 4, 0, 4 })), 0.9f);
}

TEST(VehicleAcoustics, WallsEncloseIt)
{
    SMapEnvironment environment;
    const auto map = environment.NewMap();
    map->InitChallenge({}, false);
    const CMwNodRef<CGameCtnDecorationAudio> audio = new CGameCtnDecorationAudio;
    audio->AudioEnvOutsideOpen = new CPlugAudioEnvironment;
    audio->AudioEnvOutsideEnclosed = new CPlugAudioEnvironment;
    audio->AudioEnvOutsideOpen->DecayTime = 1;
    audio->AudioEnvOutsideEnclosed->DecayTime = 5;
    CHmsCollZone zone;
    const GmVec3 inside = map->Grid->CoordToWorld({ 4, 6, 4 }), outside = inside + GmVec3{ 100, 0, 0 };
    for (const float side : { -1.f, 1.f }) { // a narrow tube
        GmIso4 wall;
        wall.RotateX(kPi / 2 * side);
        wall.Transl = inside + GmVec3{ 0, 0, side * 2 };
        zone.AddItem(Floor(20), 0, nullptr, EHmsCollCategory::Static, 1, wall);
    }
    GmIso4 ceiling;
    ceiling.RotateX(kPi);
    ceiling.Transl = inside + GmVec3{ 0, 2, 0 };
    zone.AddItem(Floor(20), 0, nullptr, EHmsCollCategory::Static, 1, ceiling);
    zone.UpdateStatic();

    CVehicleAcoustics acoustics;
    const auto stay = [&](const GmVec3& position) {
        for (int i = 0; i < 300; ++i) acoustics.Update({ *map->Grid, zone, *audio }, { {}, position }, {}, true, 0.05f);
    };
    stay(outside);
    EXPECT_LT(acoustics.GetEnclosure(), 0.1f);
    EXPECT_NEAR(acoustics.GetRoom()->DecayTime, 1, 0.5f);
    acoustics.Update({ *map->Grid, zone, *audio }, { {}, inside }, {}, true, 0.05f);
    EXPECT_EQ(acoustics.GetProbeCount(), 6u) << "a jump of more than a block begins anew";
    stay(inside);
    EXPECT_GT(acoustics.GetEnclosure(), 0.3f);
    EXPECT_GT(acoustics.GetRoom()->DecayTime, 2);
}
