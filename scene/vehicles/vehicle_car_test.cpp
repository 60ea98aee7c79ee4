/*
 * Puts cars into a small scene and checks what is seen, heard and recorded of them. A test first
 * changes the look or the tuning, because a car takes these over when it is added. Then it lets
 * the physics run with Step, or hands single states to the visual with FillFromPhysics, and
 * updates the scene or the visual before it reads the result. Recordings are made by one car with
 * WriteState and played by a second one, the ghost, with ReadState. To count sounds, the tests
 * clear the Play flag of a source as they read it.
 */
#include "core/scoped_value.h"
#include "core/stream.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/sound/sound_surface.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "scene/environment/mgr_flock.h"
#include "scene/particles/mgr_particle.h"
#include "scene/pocs/sound_manager.h"
#include "scene/pocs/sound_source.h"
#include "tests/car_scene.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

struct VehicleCar : testing::Test, SCarScene {
    // Moves the car to `place`. FillFromPhysics runs twice, so that both PrevState and NextState have the new place.
    static void Move(CSceneVehicleCar& car, const GmVec3& place)
    {
        car.GetCarPhy()->Body->SetLocation({ {}, place });
        for (u32 step = 0; step < 2; ++step) car.GetVis()->FillFromPhysics(1000 + step, 0.01f);
    }
    // Gives the car of another player a state that has come as a message.
    static void Receive(CSceneVehicleCar& car, u32 time, const GmVec3& place)
    {
        // ReadState and ConsumeSample both read from the current position, so the buffer is
        // rewound before each. The first shows the state, the second keeps it for working out the
        // movement between messages.
        CClassicBufferMemory buffer;
        WriteCarSample(buffer, ECarSampleFormat::Full, { place, {}, { 0, 0, 30 }, {} }, {}, {}, {});
        buffer.SetPosition(0);
        EXPECT_TRUE(car.ReadState({ buffer, time }, nullptr, 0, 12));
        buffer.SetPosition(0);
        EXPECT_TRUE(car.ConsumeSample({ buffer, time }, 12));
    }
};

TEST_F(VehicleCar, DrivesWithoutAVisModel)
{
    const auto car = AddCar(CSceneMobil::EControl::Physics, false);
    ASSERT_TRUE(car->HasPhysics());
    car->SetInputGas(1);
    // A step is 10 ms, so the car drives for 3 s.
    Step(300);
    Scene->Update(Time, 0.01f);
    // This speed is in km/h, while the velocity below is in m/s: 20 km/h are about 5.6 m/s.
    EXPECT_GT(Member<float>(*car, "FrontSpeed"), 20);
    EXPECT_GT(car->GetVisVelocity().z, 5);
    EXPECT_GT(car->GetLocationPtr()->Transl.z, 5);
    car->RemoveFromScene();
    EXPECT_TRUE(Scene->ScenePhy->MgrVehiclePhy->GetCars().empty());

    // A car without physics still gets a visual, and its tools read 1 as the engine speed.
    for (const auto control : { CSceneMobil::EControl::None, CSceneMobil::EControl::Recorded }) {
        const auto ghost = AddCar(control);
        EXPECT_FALSE(ghost->HasPhysics());
        EXPECT_EQ(Member<float>(*ghost, "CurRPM"), 1);
        EXPECT_TRUE(ghost->GetVis());
    }
}

// A damaged door comes off after some time above 50 km/h. At first it must be where it was on the car: players must not
// see it fly in from elsewhere.
TEST_F(VehicleCar, LosesADamagedDoorAtSpeed)
{
    const auto car = AddCar();
    // The two speeds lie just below and just above the limit, so the door must stay on in the
    // first round and come off in the second.
    for (const float kmh : { 49.f, 51.f }) {
        SCOPED_TRACE(kmh);
        car->SetLocation(GmIso4());
        car->ResetState(true);
        car->SetPhysicsFrozen(false);
        SVehicleVis& vis = *car->GetVis();
        vis.NextState.DamageLevels[5] = 1;
        std::optional<GmVec3> before;
        float furthest = 0, widest = 0;
        u32 sinceLost = 0;
        const u32 start = Time;
        // The loop shows 45 s at 60 frames per second. That leaves the door time to come off, and
        // makes sure that at 49 km/h it does not.
        for (u32 frame = 1; frame < 60 * 45; ++frame) {
            const u32 now = start + frame * 1000 / 60;
            // The physics catches up with the frame in steps of 10 ms. The first frame is at 16 ms
            // and takes one step, the second at 33 ms and takes two.
            while (Time + 10 <= now) {
                // The velocity is set before each step, as the car would otherwise slow down and
                // drop below the speed under test.
                car->GetCarPhy()->Body->LinearVelocity = { 0, 0, SpeedFromKmh(kmh) };
                Step();
            }
            vis.Update(now, 1 / 60.f);
            const SVehicleVisState& state = vis.CurState;
            // A detached door has its pose in the world. An attached one has its place in the car,
            // which must be multiplied by the location of the car before the two can be compared.
            const GmVec3 place =
                state.PartModes[kVehicleLDoor] == SVehicleVisState::kDetached
                    ? state.PartPoses[kVehicleLDoor].Trans
                    : vis.GetRig()->GetPartPlaceInVehicle(kVehicleLDoor, state).MultLeft(state.Location).Transl;
            // At 51 km/h the car moves at most 0.28 m in two steps. A door that appeared elsewhere
            // would move more than the 1 m allowed below.
            if (before) furthest = std::max(furthest, Length(place - *before));
            before = place;
            widest = std::max(widest, state.PartAngles[kVehicleLDoor]);
            // The counter runs only after the door has come off, and the check is made once, 120
            // frames or 2 s later.
            if (state.PartModes[kVehicleLDoor] == SVehicleVisState::kDetached && ++sinceLost == 120)
                EXPECT_GT(Length(place - state.Location.Transl), 5) << "it stays behind";
        }
        // The door swings open in both rounds; the speed decides only whether it is lost.
        EXPECT_GT(widest, 0);
        EXPECT_EQ(vis.CurState.PartModes[kVehicleLDoor],
                  kmh > 50 ? SVehicleVisState::kDetached : SVehicleVisState::kSwinging);
        EXPECT_LT(furthest, 1);
    }
}

TEST_F(VehicleCar, IsDamagedOnlyByHitsAboveItsBumpers)
{
    const auto car = AddCar();
    SVehicleVis& vis = *car->GetVis();
    // Hits the side of the car at 30 m/s and returns the greatest damage so far. Damage stays in
    // NextState, so the hit that must do no harm has to come first.
    const auto hit = [&](float height) {
        vis.OnContact({ .Normal = { -1, 0, 0 }, .PointB = { 1, height, 5 }, .RelativeVelocity = { 30, 0, 0 } }, -1);
        return std::ranges::max(vis.NextState.DamageLevels);
    };
    // The two heights lie on either side of the upper edge of the bumpers.
    EXPECT_EQ(hit(0.25f), 0);
    EXPECT_GT(hit(0.35f), 0.5f);

    SVehicleVisState roof;
    // The state is filled by hand and needs no car. Damage to this one part must break five panes.
    roof.DamageLevels[8] = 0.81f;
    roof.UpdatePartStatesFromDamage();
    EXPECT_EQ(std::ranges::count(roof.BrokenPanes, true), 5);
}

TEST_F(VehicleCar, RemovedCarsReleaseTheirBodyModel)
{
    for (u32 i = 0; i < 3; ++i) {
        // Each round has a new body model, so a model that is still held from an earlier round
        // would show up in the list at the end.
        Look->InstanceQuality.Solid = new CPlugSolid2Model;
        const auto car = AddCar();
        car->RemoveFromScene();
    }
    for (const SHmsDynaModel& model : Scene->GetDefaultZone()->GetMgrVisDyna().GetModels()) EXPECT_FALSE(model.Source);
}

TEST_F(VehicleCar, GasWhileReversingCountsAsBraking)
{
    const auto car = AddCar();
    car->SetInputGas(1);
    CSceneVehicleCarPhy& physics = *car->GetCarPhy();
    // The gas is pressed in gear 0 while the car rolls backwards. Only at more than 2 m/s does
    // this count as braking, so -3 does and -1 does not.
    physics.CurGear = 0;
    for (const float speed : { -3.f, -1.f }) {
        physics.Body->LinearVelocity = { 0, 0, speed };
        SVehicleVisState state;
        state.FillBodyAndWheels(physics);
        EXPECT_EQ(state.IsBraking, speed < -2);
    }
}

// Each wheel of each car raises dust. Cars in videos raise the usual dust if the artist has made none for videos.
TEST_F(VehicleCar, EachWheelOfEachCarRaisesDust)
{
    const CMwNodRef<CPlugParticleEmitterModel> particles = new CPlugParticleEmitterModel;
    const CMwNodRef<CPlugVehicleVisModelShared> written = new CPlugVehicleVisModelShared;
    // The list starts with a nod that is no emitter model. It must be skipped, so that four
    // emitters remain for the four wheels.
    written->EmitterModels = { CMwNodRef<CMwNod>(new CPlugSound) };
    for (s32 wheel = 0; wheel < 4; ++wheel) {
        const CMwNodRef<CPlugVehicleVisEmitterModel> dust = new CPlugVehicleVisEmitterModel;
        dust->ParticleModels.fill(particles);
        dust->Wheel = wheel;
        written->EmitterModels.emplace_back(dust.Get());
    }
    // The model is saved and loaded again, so the test also covers how the emitters are read from
    // a file.
    Look->VisModelShared = LoadFile<CPlugVehicleVisModelShared>(SaveFile(*written));
    ASSERT_TRUE(Look->VisModelShared);
    const CMwNodRef<CSceneVehicleCar> cars[] = { AddCar(), AddCar(), AddCar() };
    // VisParams take effect when a car enters a scene, so the car has to leave and come back to
    // become one for videos.
    cars[2]->RemoveFromScene();
    cars[2]->VisParams.UsesParticlesForVideos = true;
    Scene->AddObject(*cars[2]);
    Scene->Update(10, 0.01f);
    for (const auto& car : cars) {
        ASSERT_EQ(car->GetVis()->GetEmitters()->GetCount(), 4u);
        // An emitter that has started carries the time of the update, here 10.
        for (u32 wheel = 0; wheel < 4; ++wheel)
            EXPECT_EQ(car->GetVis()->GetEmitters()->GetEmitter(wheel).StartTime, 10u);
    }
}

// A car that is put elsewhere leaves no trail between the places, neither in the frame of the jump nor in the next one.
TEST_F(VehicleCar, LeavesNoTrailWhenItIsPutElsewhere)
{
    const CMwNodRef<CPlugVehicleVisEmitterModel> exhaust = new CPlugVehicleVisEmitterModel;
    const CMwNodRef<CPlugParticleEmitterModel> fumes = new CPlugParticleEmitterModel;
    CPlugParticleEmitterSubModel& puffs =
        *fumes->ParticleEmitterSubModels.emplace_back(new CPlugParticleEmitterSubModel);
    puffs.SpawnCond = CPlugParticleEmitterSubModel::ESpawnCond::ActiveFixedDist;
    // One puff appears for each metre driven, so the number of puffs tells how long a trail is.
    puffs.SpawnMinDist = 1;
    // The high limit and the long life keep puffs from vanishing during the test. The count can
    // then only grow.
    puffs.MaxParticleCount = 1000;
    puffs.Life = 1000;
    exhaust->ParticleModels.fill(fumes);
    exhaust->Kind = CPlugVehicleVisEmitterModel::Exhaust;
    Look->VisModelShared->EmitterModels = { CMwNodRef<CMwNod>(exhaust.Get()) };
    Look->InstanceQuality.ExhaustLocations = { {} };
    const auto car = AddCar();
    // Moves the body, lets both states of the visual take the new place, shows one frame and
    // returns the number of puffs.
    const auto countAt = [&](float z) {
        car->GetCarPhy()->Body->SetLocation({ {}, { 0, 0, z } });
        for (u32 step = 0; step < 2; ++step) car->GetVis()->FillFromPhysics(Time, 0.01f);
        Scene->Update(Time += 10, 0.01f);
        return Scene->GetManager<CSceneMgrParticle>()->FindGroup(puffs)->GetShownCount();
    };
    // The car drives from 0 to 11 in steps of 1 m, which must give at least 10 puffs.
    for (float z = 0; z <= 10; ++z) countAt(z);
    const u32 before = countAt(11);
    EXPECT_GE(before, 10u);
    car->SetLocation({ {}, { 0, 0, 200 } });
    // The reset marks the move as a jump. Without it, the 189 m from 11 to 200 would count as
    // driven and leave a puff at each metre.
    car->ResetState(true);
    EXPECT_LE(countAt(200), before + 1);
    // The metre from 200 to 201 is really driven and may add one more puff.
    EXPECT_LE(countAt(201), before + 2);
}

// A car smokes while ForcedSkid is set, as in a burnout, even if its wheels do not slip.
TEST_F(VehicleCar, SmokesWhileForcedSkidIsSet)
{
    const CMwNodRef<CPlugVehicleVisEmitterModel> smoke = new CPlugVehicleVisEmitterModel;
    smoke->ParticleModels.fill(new CPlugParticleEmitterModel);
    smoke->Wheel = 2;
    // This emitter works only while the car skids. The car stands still here, so ForcedSkid is the
    // only reason for smoke.
    smoke->NeedsSkid = true;
    smoke->AddsOneToRateInForcedSkid = 1;
    Look->VisModelShared->EmitterModels = { CMwNodRef<CMwNod>(smoke.Get()) };
    Look->InstanceQuality.Solid = nullptr; // a car without a visible body must smoke, too
    const auto car = AddCar();
    // The round without a skid comes first, since an emitter that had already started would spoil
    // it.
    for (const bool skids : { false, true }) {
        car->GetCarPhy()->ForcedSkid = skids;
        // Two calls are needed, so that the previous and the next state both have the flag.
        car->GetVis()->FillFromPhysics(10, 0.01f);
        car->GetVis()->FillFromPhysics(20, 0.01f);
        Scene->Update(20, 0.01f);
        const SSceneParticleEmitter& emitter = car->GetVis()->GetEmitters()->GetEmitter(0);
        EXPECT_EQ(emitter.StartTime == 20, skids);
        if (skids) EXPECT_EQ(emitter.Intensity, 1);
    }
}

// A designer sets how loud tyres squeal on hard and on soft ground.
TEST_F(VehicleCar, TyresSquealAsLoudAsTheGroundLetsThem)
{
    constexpr u32 kWheels = CPlugVehicleVisModel::kWheelSurface;
    Look->Sounds[kWheels] = STestCarLook::NewSound();
    Look->VisModelShared->SoundSkidConcreteVolume = 0.5f;
    Look->VisModelShared->SoundSkidSandVolume = 0.25f;
    const auto car = AddCar();
    float height = 0;
    for (const auto& [ground, volume] : { std::pair(ESurfaceId::Asphalt, 0.5f), { ESurfaceId::Grass, 0.25f } }) {
        // Each new ground lies 50 m above the one before. The car is put just above it and cannot
        // land on the old one.
        height += 50;
        CHmsCollZone& zone = *Scene->ScenePhy->MgrCollision;
        zone.AddItem(Floor(100, ground), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                     { {}, { 0, height, 0 } });
        zone.UpdateStatic();
        car->GetCarPhy()->Body->SetLocation({ {}, { 0, height + 1, 0 } });
        car->GetCarPhy()->ForcedSkid = true;
        // In these 2 s the car falls onto the ground and comes to rest, so the tyres know which
        // surface they touch.
        Step(200);
        Scene->Update(Time, 0.01f);
        EXPECT_EQ(car->GetVis()->GetSounds()->GetSource(kWheels)->GetHmsSource().SkidIntensity, volume);
    }
}

TEST_F(VehicleCar, ExhaustPuffsWhenTheGearChanges)
{
    const CMwNodRef<CPlugVehicleVisEmitterModel> exhaust = new CPlugVehicleVisEmitterModel;
    exhaust->ParticleModels.fill(new CPlugParticleEmitterModel);
    exhaust->Kind = CPlugVehicleVisEmitterModel::Exhaust;
    Look->VisModelShared->EmitterModels = { CMwNodRef<CMwNod>(exhaust.Get()) };
    Look->InstanceQuality.ExhaustLocations = { { {}, { -1, 0, -2 } }, { {}, { 1, 0, -2 } } };
    const auto car = AddCar();
    // The exhaust starts with the first state at 10 and goes on while the gear stays the same. The
    // change to gear 2 starts it anew at 30, and switching off the engine at 40 stops it.
    const struct {
        u32 Time, Gear;
        bool IsEngineOff;
        u32 Start;
    } cases[] = { { 10, 1, false, 10 }, { 20, 1, false, 10 }, { 30, 2, false, 30 }, { 40, 2, true, kNoTime } };
    for (const auto& [time, gear, isEngineOff, start] : cases) {
        car->GetCarPhy()->CurGear = gear;
        car->GetCarPhy()->NoEngine = isEngineOff;
        // If only one of the two states had the new gear, the frame could still show the old one.
        for (u32 i = 0; i < 2; ++i) car->GetVis()->FillFromPhysics(time, 0.01f);
        Scene->Update(time, 0.01f);
        ASSERT_EQ(car->GetVis()->GetEmitters()->GetCount(), 2u);
        for (u32 pipe = 0; pipe < 2; ++pipe)
            EXPECT_EQ(car->GetVis()->GetEmitters()->GetEmitter(pipe).StartTime, start) << time;
    }
}

TEST_F(VehicleCar, FrightensBirds)
{
    // The manager of the birds is created before the car, which adds its emitter there on entering
    // the scene.
    auto& birds = *static_cast<CSceneMgrFlock*>(Scene->CreateManager(ClassIdOf<CSceneMgrFlock>));
    const auto car = AddCar();
    ASSERT_EQ(birds.GetEmitters().size(), 1u);
    const SSceneFlockEmitter& fright = *birds.GetEmitters()[0];
    EXPECT_TRUE(fright.IsRepulsor);
    EXPECT_EQ(fright.Radius, 35);
    EXPECT_EQ(fright.Owner.Get(), car.Get());
    // The emitter must go with the car, or birds would flee from an empty place.
    car->RemoveFromScene();
    EXPECT_TRUE(birds.GetEmitters().empty());
}

TEST_F(VehicleCar, DrivesOnWhenItsVisModelIsEmptied)
{
    const CMwNodRef<CPlugVehicleVisEmitterModel> dust = new CPlugVehicleVisEmitterModel;
    dust->ParticleModels.fill(new CPlugParticleEmitterModel);
    dust->Wheel = dust->MaterialGroup = 0;
    Look->VisModelShared->EmitterModels = { CMwNodRef<CMwNod>(dust.Get()) };
    Look->VisModelShared->SharedEntries = { {} };
    const auto car = AddCar();
    // The sounds and the shared model are taken away while the car is in the scene, as when
    // someone edits the model. The car must go on with the one emitter it has already made.
    for (auto& sound : Look->Sounds) sound = nullptr;
    Look->VisModelShared = nullptr;
    Step(3);
    Scene->Update(Time, 0.01f);
    EXPECT_EQ(car->GetVis()->GetEmitters()->GetCount(), 1u);
}

TEST_F(VehicleCar, ImpactSoundsKeepAPauseAndStereoHornsAreSilent)
{
    // Tells whether an impact sound was started since the last call. Clearing Play keeps the same
    // start from being counted again at the next moment.
    const auto takeEvent = [&] {
        return std::ranges::any_of(Scene->Sounds, [&](const auto& source) {
            return source->GetSound() == Look->SoundEventBodyImpact->Sound.Get() &&
                   std::exchange(source->GetHmsSource().Play, false);
        });
    };
    // Impact sounds must be more than about 200 ms apart. After 150 ms the second one is left out,
    // after 250 ms it is heard.
    for (const u32 pause : { 150u, 250u }) {
        // A new car has no earlier impact, so the first round cannot hold back a sound in the
        // second.
        const auto car = AddCar();
        int eventCount = 0;
        for (const u32 moment : { 1000u, 1000u + pause }) {
            car->GetVis()->OnContact({ .PointB = { 0, 0.2f, 0 }, .RelativeVelocity = { 0, 0, 1 } }, -1);
            car->GetVis()->OnWaterBounce({ 0, 0, 30 });
            car->GetVis()->FillFromPhysics(moment, 0.01f);
            car->GetVis()->Update(moment, 0.01f);
            eventCount += takeEvent();
        }
        EXPECT_EQ(eventCount, pause > 200 ? 2 : 1);
        car->RemoveFromScene();
    }
    for (const u32 channels : { 1u, 2u }) {
        // The number of channels is changed before the car is added, as the car sets up its sounds
        // then.
        Look->Sounds[CPlugVehicleVisModel::kHorn]->Sound->PlugFile->Channels = channels;
        const auto car = AddCar();
        car->RequestHorn();
        Scene->Update(10, 0.01f);
        EXPECT_EQ(car->GetVis()->GetSounds()->GetSource(CPlugVehicleVisModel::kHorn)->GetHmsSource().Play,
                  channels == 1);
    }
}

TEST_F(VehicleCar, PlaybackInterpolatesBetweenTwoSamples)
{
    const auto car = AddCar();
    // At 100 m/s a car drives 10 m in 100 ms, which fits the two samples at z = 0 and z = 10.
    car->GetCarPhy()->Body->LinearVelocity = { 0, 0, 100 };
    std::vector<u8> samples[2];
    Move(*car, {});
    for (std::vector<u8>& sample : samples) {
        CClassicBufferMemory buffer;
        u32 time = 0;
        ASSERT_TRUE(car->WriteState(buffer, &time, 12));
        // The bytes are copied before the other format is written into the same buffer, so the
        // sample holds format 12 alone.
        sample = buffer.Bytes;
        EXPECT_TRUE(car->WriteState(buffer, &time, 13));
        EXPECT_FALSE(car->HasMovedSinceState());
        Move(*car, { 0, 0, 10 });
        // The first round moves the car from 0 to 10 after the sample was taken. In the second
        // round it already stands at 10, so the same call moves nothing.
        EXPECT_EQ(car->HasMovedSinceState(), &sample == &samples[0]);
    }
    const auto ghost = AddCar(CSceneMobil::EControl::Recorded);
    // The samples are for 1000 and 1100 ms. At 1050 the ghost is halfway, at z = 5; before the
    // first and after the last it stands at the nearest one.
    const struct {
        u32 Ms;
        float Place;
    } cases[] = { { 500, 0 }, { 1000, 0 }, { 1050, 5 }, { 1100, 10 }, { 2000, 10 } };
    for (const auto& [ms, place] : cases) {
        CClassicBufferMemory first(samples[0]), second(samples[1]);
        const CSceneMobil::SSample next{ second, 1100 };
        // ReadState takes the current time in nanoseconds but the times of samples in
        // milliseconds.
        ASSERT_TRUE(ghost->ReadState({ first, 1000 }, &next, u64(ms) * 1'000'000, 12));
        Scene->Update(ms, 0.01f);
        EXPECT_NEAR(ghost->GetLocationPtr()->Transl.z, place, 0.01f) << ms;
    }
    // A sample that is one byte short is refused, and the ghost stays where it was.
    CClassicBufferMemory cut({ samples[1].begin(), samples[1].end() - 1 });
    EXPECT_FALSE(ghost->ReadState({ cut, 1200 }, nullptr, 0, 12));
    Scene->Update(2000, 0.01f);
    EXPECT_NEAR(ghost->GetLocationPtr()->Transl.z, 10, 0.01f);
}

TEST_F(VehicleCar, CrashesAreHeardInItsRecordingAndByOtherPlayers)
{
    using enum CSceneMobil::EControl;
    const SHmsCollContactInfo wall{ .Normal = { 0, 0, -1 },
                                    .PointB = { 0, 0.2f, 0 },
                                    .RelativeVelocity = { 0, 0, 40 } };
    // A recording knows the next sample, while another player's car has just the newest one. The
    // crash must be heard once in either case.
    for (const auto& [control, format] : { std::pair(Recorded, 12u), { Recorded, 13u }, { Extrapolated, 12u } }) {
        SCOPED_TRACE(format);
        const auto car = AddCar(), ghost = AddCar(control);
        std::vector<u8> samples[4];
        for (u32 i = 0; i < 4; ++i) {
            // The car hits the wall before its third sample is written, so the crash is first
            // contained in the sample for 1200 ms.
            if (i == 2) car->GetVis()->OnContact(wall, -1);
            for (u32 step = 0; step < 3; ++step) car->GetVis()->FillFromPhysics(1000 + i * 100 + step, 0.01f);
            CClassicBufferMemory buffer;
            u32 time = 0;
            ASSERT_TRUE(car->WriteState(buffer, &time, format));
            samples[i] = buffer.Bytes;
        }
        std::vector<u32> moments;
        for (u32 ms = 1000; ms < 1300; ms += 10) {
            // Picks the samples around the moment: at 1210 ms these are number 2 and 3.
            const u32 i = (ms - 1000) / 100;
            CClassicBufferMemory first(samples[i]), second(samples[i + 1]);
            const CSceneMobil::SSample next{ second, 1100 + 100 * i };
            ASSERT_TRUE(ghost->ReadState({ first, 1000 + 100 * i }, control == Recorded ? &next : nullptr,
                                         u64(ms) * 1'000'000, format));
            ghost->GetVis()->Update(ms, 0.01f);
            for (const auto& source : Scene->Sounds)
                if (source->GetSound() == Look->SoundEventBodyImpact->Sound.Get() &&
                    std::exchange(source->GetHmsSource().Play, false))
                    moments.push_back(ms);
        }
        // The crash is heard exactly when its sample becomes the current one. It must not sound
        // from 1100 on, when that sample is merely the next, nor be repeated in the frames after
        // 1200.
        EXPECT_EQ(moments, std::vector<u32>{ 1200 });
        car->RemoveFromScene();
        ghost->RemoveFromScene();
    }
}

// If a recording is played again, its horn and its turbo must sound as they did the first time.
TEST_F(VehicleCar, HornAndTurboSoundEachTimeTheRecordingIsPlayed)
{
    using enum CPlugVehicleVisModel::ESound;
    // The limit on the horn is switched on for this test, and the old value returns at its end.
    const CScopedValue limited(SVehicleVis::s_IsHornUnlimited, false);
    Look->Sounds[kTurbo] = STestCarLook::NewSound();
    const auto car = AddCar(), ghost = AddCar(CSceneMobil::EControl::Recorded);
    std::vector<u8> samples[4];
    for (auto& sample : samples) {
        Step(2);
        CClassicBufferMemory buffer;
        u32 time = 0;
        ASSERT_TRUE(car->WriteState(buffer, &time, 12));
        sample = buffer.Bytes;
        // The horn and the turbo start after the first sample, so the second is the first to
        // contain them.
        if (&sample != &samples[0]) continue;
        car->RequestHorn();
        car->GetCarPhy()->TurboKind = ECarTurbo::Yellow;
        // This moment lies far ahead of the few steps that are driven here, so the turbo lasts
        // through the remaining samples.
        car->GetCarPhy()->TurboAccelEnd = 1000;
    }
    // After each round the time goes back from 1200 to 1000. What the ghost remembers of sounds it
    // has played must not silence them in the next round.
    for (u32 round = 0; round < 5; ++round)
        for (u32 i = 0; i < 3; ++i) {
            const u32 ms = 1000 + 100 * i;
            CClassicBufferMemory first(samples[i]), second(samples[i + 1]);
            const CSceneMobil::SSample next{ second, ms + 100 };
            ASSERT_TRUE(ghost->ReadState({ first, ms }, &next, u64(ms) * 1'000'000, 12));
            ghost->GetVis()->Update(ms, 0.01f);
            for (const u32 sound : { kHorn, kTurbo }) {
                CHmsSoundSource& source = ghost->GetVis()->GetSounds()->GetSource(sound)->GetHmsSource();
                // The sounds start at the second sample, where they are new. At the third they are
                // still in the state but must not start again.
                EXPECT_EQ(std::exchange(source.Play, false), i == 1) << sound << " in round " << round;
            }
        }
}

// Each sound of a car is played at least once while the car drives off, brakes, hits something, and uses its horn and a
// turbo.
TEST_F(VehicleCar, PlaysEachOfItsSounds)
{
    using enum CPlugVehicleVisModel::ESound;
    // A sound that the test look lacks would have no source to ask, so each of them is filled in.
    for (auto& sound : Look->Sounds) sound = STestCarLook::NewSound();
    // The engine only roars if the car is still driving off when the throttle is three quarters open. So the engine
    // must speed up slowly.
    PhyModel->Tuning.RpmGainOnTakeOff = 2000;
    const auto car = AddCar();
    std::array<u32, kSoundCount> plays{};
    // Shows a frame after each step and counts how often each sound starts. If several steps
    // shared one frame, short sounds could be missed.
    const auto drive = [&](float gas, float brake, u32 steps) {
        car->SetInputGas(gas);
        car->SetInputBrake(brake);
        while (steps-- > 0) {
            Step();
            Scene->Update(Time, 0.01f);
            for (u32 sound = 0; sound < kSoundCount; ++sound)
                plays[sound] += std::exchange(car->GetVis()->GetSounds()->GetSource(sound)->GetHmsSource().Play, false);
        }
    };
    // The car first idles for 1.5 s and then drives off for 2 s, which gives it enough speed for
    // the braking that follows.
    drive(0, 0, 150);
    drive(1, 0, 200);
    car->RequestHorn();
    car->GetVis()->OnTurbo();
    for (u32 i = 0; i < 3; ++i) {
        // The hit is fast and, at a height of 0.8 m, above the bumpers. So it causes damage as
        // well as an impact.
        car->GetVis()->OnContact({ .Normal = { 1, 0, 0 }, .PointB = { -1, 0.8f, 1 }, .RelativeVelocity = { 9, 0, 40 } },
                                 -1);
        drive(0, 1, 1);
    }
    drive(0, 1, 100);
    for (u32 sound = 0; sound < kSoundCount; ++sound) EXPECT_GT(plays[sound], 0u) << sound;
}

TEST_F(VehicleCar, TyresThatHitAWallSoundLikeTheWall)
{
    const auto car = AddCar();
    car->GetVis()->OnWaterBounce({});
    // The last argument is 0 here, where hits of the body pass -1. The impact must still be played
    // by the source of the body, with the surface of the wall.
    car->GetVis()->OnContact(
        { .OtherSurfaceId = u8(ESurfaceId::Metal), .Normal = { 1, 0, 0 }, .RelativeVelocity = { -9, 0, 40 } }, 0);
    car->GetVis()->FillFromPhysics(10, 0.01f);
    car->GetVis()->Update(10, 0.01f);
    const CHmsSoundSource& body =
        car->GetVis()->GetSounds()->GetSource(CPlugVehicleVisModel::kBodySurface)->GetHmsSource();
    EXPECT_NE(body.Impact, 0u);
    EXPECT_EQ(ESurfaceId(body.SurfaceId), ESurfaceId::Metal);
}

TEST_F(VehicleCar, TyresAreHeardRollingDuringAnImpact)
{
    constexpr u32 kWheels = CPlugVehicleVisModel::kWheelSurface;
    Look->Sounds[kWheels] = new CPlugLocatedSound;
    Look->Sounds[kWheels]->Sound = new CPlugSoundSurface;
    const auto car = AddCar();
    const CSceneSoundSource* const rolling = car->GetVis()->GetSounds()->GetSource(kWheels);
    // Counts the sources that play an impact with the same sound as the rolling tyres. A landing
    // must use one of its own, or the rolling would break off.
    const auto countImpacts = [&] {
        return std::ranges::count_if(Scene->Sounds, [&](const auto& source) {
            return source->GetSound() == rolling->GetSound() && source->GetHmsSource().Play &&
                   source->GetHmsSource().Impact != 0;
        });
    };
    // The car is dropped from 8 m, and the loop ends at the first frame in which its landing is
    // heard, after 3 s at the latest.
    car->SetLocation({ {}, { 0, 8, 0 } });
    for (int i = 0; i < 300 && countImpacts() == 0; ++i) {
        Step();
        Scene->Update(Time, 0.01f);
    }
    EXPECT_EQ(countImpacts(), 1);
    // The rolling source itself has taken no impact.
    EXPECT_EQ(rolling->GetHmsSource().Impact, 0u);
}

TEST_F(VehicleCar, VisModelSetsTheVolumeOfItsSounds)
{
    // The two volumes differ, so that a mix-up of the engine and the impacts would be noticed.
    Look->VisModelShared->SoundEngineVolume = 0.5f;
    Look->VisModelShared->SoundImpactVolume = 0.25f;
    const auto car = AddCar();
    car->GetVis()->OnContact({ .Normal = { 0, 0, -1 }, .PointB = { 0, 0.2f, 0 }, .RelativeVelocity = { 0, 0, 40 } },
                             -1);
    Step(2);
    Scene->Update(Time, 0.01f);
    const auto getVolume = [&](u32 sound) {
        return car->GetVis()->GetSounds()->GetSource(sound)->GetHmsSource().Volume;
    };
    EXPECT_EQ(getVolume(CPlugVehicleVisModel::kEngine), 0.5f);
    EXPECT_EQ(getVolume(CPlugVehicleVisModel::kBodySurface), 0.25f);
}

// A sound that is attached to a car must have the velocity of the car. Otherwise, the driver would hear it at a wrong
// pitch.
TEST_F(VehicleCar, AttachedSoundsHaveTheVelocityOfTheCar)
{
    const auto car = AddCar();
    car->GetCarPhy()->Body->LinearVelocity = { 0, 0, 50 };
    // The visual learns the velocity from the physics, and the attached sound follows the car. So
    // some steps must run before the sound is played.
    Step(3);
    auto& sounds = *Scene->GetManager<CSceneSoundManager>();
    const CMwNodRef<CPlugSound> crash = new CPlugSound;
    sounds.PlaySound({ .Sound = crash.Get(), .Mobil = car.Get(), .IsAttached = true });
    Scene->Update(Time, 0.01f);
    const auto source =
        std::ranges::find(Scene->Sounds, crash.Get(), [](const auto& each) { return each->GetSound(); });
    ASSERT_NE(source, Scene->Sounds.end());
    // The car may lose a little speed in the three steps, hence the tolerance.
    EXPECT_NEAR((*source)->GetHmsSource().Vel.z, 50, 1);
}

// If a car was put elsewhere while it was recorded, the recording shows it there at once: nowhere in between, and
// without a blur.
TEST_F(VehicleCar, JumpsInARecordingAreNotInterpolated)
{
    for (const u32 format : { 12u, 13u }) {
        SCOPED_TRACE(format);
        const auto car = AddCar(), ghost = AddCar(CSceneMobil::EControl::Recorded);
        car->GetCarPhy()->Body->LinearVelocity = { 0, 0, 50 };
        std::vector<u8> samples[4];
        for (u32 i = 0; i < 4; ++i) {
            // The samples lie at z = 0, 5, 310 and 315. Apart from the jump between the second and
            // the third, this is an even 50 m/s, or 5 m per 100 ms.
            Move(*car, { 0, 0, i < 2 ? float(i) * 5 : 300 + float(i) * 5 });
            CClassicBufferMemory buffer;
            u32 time = 0;
            ASSERT_TRUE(car->WriteState(buffer, &time, format));
            samples[i] = buffer.Bytes;
        }
        // The small step shows many frames between two samples, the large one just two.
        for (const s32 step : { 4, 50, -7 }) // a negative step goes backwards, as when a player seeks
            for (u32 ms = step > 0 ? 1000 : 1299; ms >= 1000 && ms < 1300; ms += u32(step)) {
                // The samples are chosen anew in each frame, so this works in both directions.
                const u32 i = (ms - 1000) / 100;
                CClassicBufferMemory first(samples[i]), second(samples[i + 1]);
                const CSceneMobil::SSample next{ second, 1100 + 100 * i };
                ASSERT_TRUE(ghost->ReadState({ first, 1000 + 100 * i }, &next, u64(ms) * 1'000'000, format));
                Scene->Update(ms, float(std::abs(step)) / 1000);
                const float shown = ghost->GetLocationPtr()->Transl.z, driven = float(ms - 1000) * 0.05f;
                // Until 1100 ms the ghost moves from 0 to 5. Then it waits at 5 until the sample
                // after the jump is due, and at 1200 it is at 300 + 10 = 310.
                ASSERT_NEAR(shown, ms < 1100 ? driven : ms < 1200 ? 5 : 300 + driven, 0.1f) << ms;
                const auto& body = dynamic_cast<CHmsSolidVisCst_SkCar&>(*ghost->GetVis()->GetBody()->VisCst);
                // The blur is drawn from the previous location to the current one. At the jump
                // both must be equal, or the car would be smeared over 305 m.
                if (ms == 1200) EXPECT_EQ(body.PrevLocation.Transl.z, shown);
            }
    }
}

// Until the next message comes, another player's car moves on: over a kerb, but not into the ground or through a wall.
TEST_F(VehicleCar, OfAnotherPlayerStaysOutOfTheScenery)
{
    CHmsCollZone& zone = *Scene->ScenePhy->MgrCollision;
    // This floor is turned upright and forms a wall at z = 10. The small one below stands at x =
    // 28 and is the kerb.
    zone.AddItem(Floor(50), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                 { GmMat3().SetFromUpDir({ 0, 0, -1 }, { 0, 1, 0 }), { 0, 0, 10 } });
    zone.AddItem(Floor(0.2f), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                 { GmMat3().SetFromUpDir({ -1, 0, 0 }, { 0, 1, 0 }), { 28, 0, 0 } });
    zone.UpdateStatic();
    // The messages are 50 ms apart and the frame is 100 ms after the newest, so the car moves on
    // by twice the last distance. In the second case that would be y = -1, in the third z = 16,
    // and the ground and the wall stop it at 0 and 10. The kerb does not stop the last one.
    const std::array<GmVec3, 3> cases[] = {
        { { { 0, 3, 0 }, { 1, 2, 0 }, { 3, 0, 0 } } },
        { { { 0, 3, 0 }, { 1, 1, 0 }, { 3, 0, 0 } } },
        { { { 0, 0, 4 }, { 1, 0, 8 }, { 3, 0, 10 } } },
        { { {}, { 10, 0, 0 }, { 30, 0, 0 } } },
    };
    for (const auto& [before, newest, shown] : cases) {
        const auto other = AddCar(CSceneMobil::EControl::Extrapolated);
        // The time of the scene is set first, because ConsumeSample notes it as the moment at
        // which a message came.
        Scene->BeginFrame(1150, 0.01f);
        Receive(*other, 1000, before);
        Receive(*other, 1050, newest);
        Visuals().Update(1150, 0.01f);
        EXPECT_LT(Length(other->GetLocationPtr()->Transl - shown), 0.1f);
    }
}

// Cameras and trails must know when another player's car was put elsewhere.
TEST_F(VehicleCar, OfAnotherPlayerJumpsOnlyWhenItIsPutElsewhere)
{
    const auto other = AddCar(CSceneMobil::EControl::Extrapolated);
    Scene->BeginFrame(9000, 0.01f);
    other->SetLocation({ {}, { 0, 0, 5 } });
    Visuals().Update(9000, 0.01f);
    EXPECT_EQ(other->GetLocationPtr()->Transl.z, 5) << "it waits at its start for the first message";
    Receive(*other, 5000, {});
    // The counter is read after the first message, which brings the car from its start to z = 0.
    // Only later jumps are to be counted.
    const u8 count = other->GetVis()->PrevState.TeleportCount;
    const struct {
        u32 Time;
        float Z;
        u8 JumpCount;
    } cases[] = { { 5100, 3, 0 }, { 5050, 1, 0 }, { 5200, 6, 0 }, { 6200, 36, 0 }, { 6300, 300, 1 }, { 6250, 37, 1 } };
    // All places but one fit a speed of 30 m/s. The message for 5050 comes late and the one for
    // 6200 after a long gap, yet neither is a jump. At 6300 the car should be near 39, so 300 is
    // one. The late message for 6250 adds none, as the counts are totals.
    for (const auto& [time, z, jumpCount] : cases) {
        Receive(*other, time, { 0, 0, z });
        Visuals().Update(9000, 0.01f);
        EXPECT_EQ(other->GetVis()->CurState.TeleportCount, count + jumpCount) << time;
    }
}

TEST_F(VehicleCar, OutlivesItsManagers)
{
    const auto car = AddCar();
    Step();
    // Both managers go while the car is still in the scene. Its pointers must then read null, and
    // the calls below must do without them.
    Scene->DeleteManager(ClassIdOf<CSceneMgrVehicleVis>);
    Scene->ScenePhy->MgrVehiclePhy = nullptr;
    EXPECT_FALSE(car->GetVis());
    EXPECT_FALSE(car->GetCarPhy());
    car->ResetState(true);
    car->RemoveFromScene();
}

TEST_F(VehicleCar, StandsOnTheGroundOfANewCollisionZone)
{
    CScenePhy& physics = *Scene->ScenePhy;
    // A car that is added now has to collide with the new zone and not with the one the scene
    // began with.
    physics.CreateManager(ClassIdOf<CHmsCollZone>);
    physics.MgrCollision->AddItem(Floor(100), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    physics.MgrCollision->UpdateStatic();
    const auto car = AddCar();
    Step(200);
    // In 2 s without ground the car would fall far below -1.
    EXPECT_GT(car->GetCarPhy()->Body->Location.Transl.y, -1);
}

// The car has to find the water below it, and not itself, which is nearer. Otherwise, its wheels would not be heard in
// the water.
TEST_F(VehicleCar, SplashesWhereItHitsTheWater)
{
    const CMwNodRef<CPlugParticleEmitterModel> splash = new CPlugParticleEmitterModel;
    splash->ParticleEmitterSubModels = { new CPlugParticleEmitterSubModel };
    splash->ParticleEmitterSubModels[0]->SplashModel = new CPlugParticleSplashModel;
    Look->VisModelShared->WaterSplashParticleModel = splash;
    const auto water = Floor(5000, ESurfaceId::Water);
    // The new zone holds nothing but the water, so the probe below the car can meet no other
    // ground.
    Scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
    CHmsCollZone& zone = *Scene->ScenePhy->MgrCollision;
    zone.AddItem(water, 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    zone.UpdateStatic();
    zone.WaterTop = -3;
    const auto car = AddCar();
    car->SetLocation({ {}, { 4, 10, 5 } });
    Step(2);
    // The bounce is reported by hand, as the car is still about 10 m above the water after two
    // steps.
    car->GetVis()->OnWaterBounce({ 0, -5, 0 });
    Scene->Update(Time, 0.01f);
    EXPECT_NEAR(car->GetVis()->CurState.WaterProbe, 0.2f, 0.05f);
    const auto* const particles = Scene->GetManager<CSceneMgrParticle>();
    EXPECT_GT(particles->FindGroup(*splash->ParticleEmitterSubModels[0])->GetShownCount(), 0u);
}

// A car is heard in the water, and so is its recording.
TEST_F(VehicleCar, WaterChangesTheSoundOfACarAndItsRecording)
{
    constexpr u32 kWheels = CPlugVehicleVisModel::kWheelSurface, kEngine = CPlugVehicleVisModel::kEngine;
    Look->Sounds[kWheels] = STestCarLook::NewSound();
    Look->VisModelShared->WaterSplashFromSpeed = FlatCurve(100);
    Scene->ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
    CHmsCollZone& zone = *Scene->ScenePhy->MgrCollision;
    zone.AddItem(Floor(5000, ESurfaceId::Water), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    zone.UpdateStatic();
    // The water reaches from 0 down to -50 everywhere, so the car at y = -1 is in it for the whole
    // test.
    zone.WaterTop = 0;
    zone.WaterBottomDeep = zone.WaterBottomShallow = -50;
    zone.WaterGrid.Default = 1;
    const auto car = AddCar(), ghost = AddCar(CSceneMobil::EControl::Recorded);
    car->SetLocation({ {}, { 0, -1, 0 } });
    car->GetCarPhy()->Body->LinearVelocity = { 0, 0, 20 };
    Step(3);
    std::vector<u8> samples[2];
    for (auto& sample : samples) {
        CClassicBufferMemory buffer;
        u32 time = 0;
        ASSERT_TRUE(car->WriteState(buffer, &time, 12));
        sample = buffer.Bytes;
        // Ten steps make 100 ms, the distance between the times given to the two samples below.
        Step(10);
    }
    CClassicBufferMemory first(samples[0]), second(samples[1]);
    const CSceneMobil::SSample next{ second, 1100 };
    ASSERT_TRUE(ghost->ReadState({ first, 1000 }, &next, 1'050'000'000, 12));
    Scene->Update(Time, 0.01f);
    for (const auto& shown : { car, ghost }) {
        EXPECT_TRUE(shown->GetVis()->CurState.IsInWater);
        EXPECT_GT(shown->GetVis()->GetSounds()->GetSource(kWheels)->GetHmsSource().RpmOrSpeed, 1);
        EXPECT_EQ(shown->GetVis()->GetSounds()->GetSource(kEngine)->GetHmsSource().Alpha, 1);
    }
    // The ghost reads no new sample here. So whether a car is in water is worked out in the update
    // from its tuning, and not just taken from the recording.
    PhyModel->Tuning.GameplayModel = EVehicleGameplayModel::Model02; // this model feels no water
    Scene->Update(Time, 0.01f);
    EXPECT_FALSE(ghost->GetVis()->CurState.IsInWater);
}

// A car that is held at the start has not touched the ground yet. It must not count as flying.
TEST_F(VehicleCar, IsAirborneOnlyAfterItLeavesTheGround)
{
    const auto car = AddCar();
    car->SetPhysicsFrozen(true);
    // The clock starts late on purpose. A car that has never touched the ground must not be taken
    // for one that left it 10 s ago.
    Time = 10000;
    const auto isFlying = [&](u32 steps) {
        Step(steps);
        return car->GetVis()->NextState.IsAirborne;
    };
    EXPECT_FALSE(isFlying(10));
    car->SetPhysicsFrozen(false);
    EXPECT_FALSE(isFlying(100));
    // From 100 m up the car is still falling after the 1 s that follows.
    car->GetCarPhy()->Body->SetLocation({ {}, { 0, 100, 0 } });
    EXPECT_TRUE(isFlying(100));
}

TEST_F(VehicleCar, RestsWhereItsRecordingEnds)
{
    constexpr u32 kWheels = CPlugVehicleVisModel::kWheelSurface;
    Look->Sounds[kWheels] = STestCarLook::NewSound();
    const auto car = AddCar(), ghost = AddCar(CSceneMobil::EControl::Recorded);
    car->SetInputGas(1);
    Step(300);
    CClassicBufferMemory buffer;
    u32 time = 0;
    ASSERT_TRUE(car->WriteState(buffer, &time, 12));
    for (const u32 ms : { 1000u, 1500u }) {
        CClassicBufferMemory first(buffer.Bytes), second(buffer.Bytes);
        // Both samples are the same and have the same time, as at the end of a recording. At 1000
        // ms the ghost still shows the speed in the sample; half a second later it must stand
        // still, with silent wheels.
        const CSceneMobil::SSample last{ second, 1000 };
        ASSERT_TRUE(ghost->ReadState({ first, 1000 }, &last, u64(ms) * 1'000'000, 12));
        Scene->Update(ms, 0.01f);
        const CHmsSoundSource& wheels = ghost->GetVis()->GetSounds()->GetSource(kWheels)->GetHmsSource();
        EXPECT_EQ(wheels.RpmOrSpeed > 10, ms == 1000);
        EXPECT_EQ(ghost->GetVisVelocity().z > 5, ms == 1000);
    }
}

TEST_F(VehicleCar, HasNoMotionBlurWhenItIsPutElsewhere)
{
    const auto car = AddCar();
    for (const float z : { 100.f, 200.f, 300.f }) {
        // Here the reset comes before the new location, and the blur must be gone in this order,
        // too.
        car->ResetState(true);
        car->SetLocation({ {}, { 0, 0, z } });
        Scene->Update(Time += 10, 0.01f);
        const auto& body = dynamic_cast<CHmsSolidVisCst_SkCar&>(*car->GetVis()->GetBody()->VisCst);
        // The previous location equals the new one, so nothing is drawn between the places, which
        // are 100 m apart.
        EXPECT_EQ(body.PrevLocation.Transl.z, z);
    }
}

TEST_F(VehicleCar, SharesOneHandlePerModel)
{
    CMwNodRef<CSceneVehicleVisModelHandle> first = Handles->GetModelHandle(*Look);
    EXPECT_EQ(first, Handles->GetModelHandle(*Look));
    EXPECT_EQ(Handles->ModelHandles.size(), 1u);
    // The list does not keep a handle alive: with the last reference gone, its entry disappears as
    // well.
    first = nullptr;
    EXPECT_TRUE(Handles->ModelHandles.empty());
}

} // namespace
