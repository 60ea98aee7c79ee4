/*
 * Tests the estimate of depth under ground, the echo and rushing air around a vehicle, and the
 * mixing of air sounds from several cars. The echo test builds a narrow tube in an otherwise empty
 * collision zone and moves one vehicle between it and a place 100 units away. As rays are random
 * and values change gradually, it runs many frames and compares with wide limits.
 */
#include "game/scene/vehicle_acoustics.h"

#include "audio/port.h"
#include "audio/sound_engine.h"
#include "game/map/decoration/audio.h"
#include "hms/physics/coll_zone.h"
#include "plug/sound/sound_engine.h"
#include "tests/collision_shapes.h"
#include "tests/map_environment.h"

#include <gtest/gtest.h>

TEST(VehicleAcoustics, UndergroundRatioIsHighBelowTheGround)
{
    EXPECT_FLOAT_EQ(ComputeUndergroundRatio(7, 7), 1);
    // The threshold is 7 * 5 / 7 = 5, so this is 1.1 / 2.1. Exactly 5, as in the next line, does
    // not exceed it and gives 0.
    EXPECT_NEAR(ComputeUndergroundRatio(6, 7), 0.524f, 0.001f);
    EXPECT_EQ(ComputeUndergroundRatio(5, 7), 0);

    SMapEnvironment environment;
    const auto map = environment.NewMap();
    map->InitChallenge({}, false);
    const CMapGrid& grid = *map->Grid;
    EXPECT_EQ(EstimateUndergroundRatio(grid, grid.CoordToWorld({ 4, 6, 4 })), 0);
    EXPECT_GT(EstimateUndergroundRatio(grid, grid.CoordToWorld({ 4, 0, 4 })), 0.9f);
}

TEST(VehicleAcoustics, WallsIncreaseEnclosureAndReverb)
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
    for (const float side : { -1.f, 1.f }) { // the walls of a narrow tube
        GmIso4 wall;
        wall.RotateX(kPi / 2 * side);
        // The walls stand 2 units to either side of the vehicle, and the ceiling hangs 2 above it.
        // Below and along the tube there is nothing to hit.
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
        // 300 frames of 0.05 seconds are 15 seconds, after which the gradual values have
        // practically reached their targets.
        for (int i = 0; i < 300; ++i) acoustics.Update({ *map->Grid, zone, *audio }, { {}, position }, {}, true, 0.05f);
    };
    stay(outside);
    EXPECT_LT(acoustics.GetEnclosure(), 0.1f);
    EXPECT_NEAR(acoustics.GetRoom()->DecayTime, 1, 0.5f);
    // A single frame, because the next one would already add five more probes to the six that are
    // sent after a restart.
    acoustics.Update({ *map->Grid, zone, *audio }, { {}, inside }, {}, true, 0.05f);
    EXPECT_EQ(acoustics.GetKeptProbeCount(), 6u) << "a jump of more than a block begins anew";
    stay(inside);
    EXPECT_GT(acoustics.GetEnclosure(), 0.3f);
    // The decay time lies between 1 in the open and 5 when enclosed. With the enclosure above 0.3,
    // an even blend gives more than 1 + 0.3 * 4 = 2.2.
    EXPECT_GT(acoustics.GetRoom()->DecayTime, 2);

    const auto rush = [&](const GmVec3& position, u32 frames) { // returns how loud air rushes past walls at 60 m/s
        // The count is compared before it is lowered, so the unsigned value may wrap after the
        // last frame without harm.
        while (frames-- > 0)
            acoustics.Update({ *map->Grid, zone, *audio }, { {}, position }, { 60, 0, 0 }, true, 0.05f);
        return acoustics.GetAir().WallWooshVolume;
    };
    EXPECT_GT(rush(inside, 200), 0.5f);
    // The jump clears the woosh and the weighted speed. One frame later that speed has only risen
    // to about 0.3 of the 60 m/s, so nothing rushes yet.
    EXPECT_EQ(rush(outside, 1), 0) << "whoever is put elsewhere is in the open at once";

    // Without an open environment, `UpdateRoom` starts from its usual one, so any muffling in the
    // tube comes from the enclosed environment.
    audio->AudioEnvOutsideOpen = nullptr;
    audio->AudioEnvOutsideEnclosed->LowPassGain = 0.1f;
    stay(inside);
    EXPECT_LT(acoustics.GetRoom()->LowPassGain, 0.8f);
    stay(outside);
    EXPECT_GT(acoustics.GetRoom()->LowPassGain, 0.9f) << "nothing is muffled any more";
    // Now both environments are missing, and just the gain of the probes acts on the usual room.
    audio->AudioEnvOutsideEnclosed = nullptr;
    stay(outside);
    EXPECT_GT(acoustics.GetRoom()->Gain, 0.1f) << "places without an echo of their own have the usual one";
}

// While the camera goes over from one car to another one, the air around both is heard together.
TEST(AirSounds, CombineTheAirAroundSeveralCars)
{
    const CMwNodRef<CAudioPort> port = new CAudioPortNull;
    const CMwNodRef<CGameCtnDecorationAudio> audio = new CGameCtnDecorationAudio;
    const auto create = [&](CMwNodRef<CPlugSound> resource) {
        const CMwNodRef<CPlugFileSndGen> file = new CPlugFileSndGen;
        file->AllocPcm(1000, 1, true, 1000);
        resource->PlugFile = file.Get();
        return port->CreateSound(resource.Get(), EAudioBalanceGroup::Ambiance);
    };
    // The list needs a place for each kind of sound before single ones are set by index. Those not
    // set here stay empty.
    audio->AudioSounds.resize(CGameCtnDecorationAudio::kSoundCount);
    CAudioSound& woosh = *create(new CPlugSound);
    audio->AudioSounds[kSoundWoosh] = &woosh;
    auto& wind = static_cast<CAudioSoundEngine&>(*create(new CPlugSoundEngine));
    audio->AudioSounds[kSoundListenerWind] = &wind;

    CAirSounds::SHeard heard = {
        .Audibility = 0.3f, .WeightedSpeed = 10, .WallWooshVolume = 0.25f, .IsWooshing = true
    };
    // Adds a second car that has no woosh. The sums are an audibility of 0.8, a speed of 30 and a
    // woosh of 0.25, which the expectations below check.
    heard += { .Audibility = 0.5f, .WeightedSpeed = 20 };
    auto air = std::make_unique<CAirSounds>();
    air->Update(*audio, heard);
    EXPECT_TRUE(woosh.IsPlaying() && wind.IsPlaying());
    EXPECT_FLOAT_EQ(woosh.Volume, 0.25f);
    EXPECT_FLOAT_EQ(wind.Volume, 0.8f);
    // The speeds add up to 10 + 20 = 30 m/s, and the wind takes km/h: 30 * 3.6 = 108.
    EXPECT_FLOAT_EQ(wind.VehicleSpeed, 108);
    air->Update(*audio, {});
    EXPECT_FALSE(woosh.IsPlaying());
    // Deleting the air sounds must also stop what they play, since the sounds themselves live on
    // in `audio`.
    air = nullptr;
    EXPECT_FALSE(wind.IsPlaying());
}
