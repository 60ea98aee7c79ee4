/*
 * Checks how boats sail, from single formulas of the motion up to boats that share a scene, replay
 * a recording or follow messages. The fixture SailingBoat holds one scene and one set of
 * parameters, which its boats share. Step merely computes a place, so the tests pass its result on
 * to the next step themselves, mostly through the helper Sail. BoatInFrames adds the command core
 * for the tests that depend on the clock or on what a frame shows. Expected numbers are mostly
 * worked out by hand from the inputs, with a small tolerance for rounding.
 */
#include "scene/vehicles/boats/toy_boat.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "function/tree.h"
#include "hms/item.h"
#include "motion/wind/manager_meteo.h"
#include "motion/wind/wind_blocker.h"
#include "plug/geometry/visuals/visual_grid.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "scene/environment/sea/toy_sea.h"
#include "scene/vehicles/boats/team_desc.h"
#include "scene/vehicles/boats/toy_stem.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"
#include "tests/scenes.h"

namespace {

// Makes a sea whose water rises by `slope` for each metre along x and z.
CMwNodRef<CSceneToySea> NewSea(GmVec2 slope)
{
    // All pixels are equal, so the waves themselves are flat. The slope comes from the field
    // below, which scales this constant height from place to place.
    const CMwNodRef<CPlugBitmap> texture = new CPlugBitmap;
    texture->InitAsGenerated(4, 4, EPlugImgFormat::Bgra, 4);
    // an alpha of 129 stands for a height of 1 m
    for (u32 i = 0; i < 16; ++i) texture->Image->SetPixel(i % 4, i / 4, 129u << 24);
    const CMwNodRef<CSceneToySeaHouleTable> table = new CSceneToySeaHouleTable;
    table->AppendHoule(new CSceneToySeaHoule(texture.Get(), 100, 100, 255, 0));
    auto field = std::make_unique<GmField2>();
    // The field is 2000 m wide with 200 cells each way, so a cell measures 10 m.
    field->Rect = { -1000, -1000, 1000, 1000 };
    field->SetCounts(200, 200);
    // With a slope of { 0.05, -0.05 }, the corner at x = 100, z = 0 gets 5, so the water stands 5
    // m high there.
    for (u32 i = 0; i < 200; ++i)
        for (u32 j = 0; j < 200; ++j) field->At(i, j).Length = Dot(slope, field->GetCellCorner(i, j));
    table->FieldUncompressed = std::move(field);
    const CMwNodRef<CSceneToySea> sea = new CSceneToySea;
    sea->OnCreate();
    sea->SetHoules(table.Get());
    return sea;
}

CMwNodRef<CPlugSolid> NewHull()
{
    const CMwNodRef<CPlugSolid> solid = NewSolid();
    const CMwNodRef<CPlugVisualIndexedTriangles> mesh = new CPlugVisualIndexedTriangles;
    // The box is given by its centre and its half sizes, so the hull is 12 m long along z.
    mesh->AddBox({ {}, { 2, 0, 6 } }, { 1, 1, 1, 1 });
    mesh->ComputeBBox();
    // Both trees show the same mesh. The boat finds them by their names.
    for (const char* name : { "WaterLine", "Hull" }) {
        const CMwNodRef<CPlugTree> tree = new CPlugTree;
        tree->Name = CMwId(name);
        tree->SetVisual(mesh.Get());
        solid->GetTree()->AddChild(tree.Get());
    }
    solid->GetTree()->UpdateBBox();
    return solid;
}

// Boats made by NewBoat point to the same Params, so a change there reaches the boats that already
// sail.
struct SailingBoat : testing::Test {
    CMwNodRef<CSceneToyBoat> NewBoat(const GmVec3& place = {})
    {
        // The order matters: EdBoatCreate prepares the boat from its parameters and its solid, so
        // both must be set before it.
        const CMwNodRef<CSceneToyBoat> boat = new CSceneToyBoat;
        boat->Params = Params;
        boat->SetSolid(NewHull().Get());
        boat->EdBoatCreate();
        Scene->AddObject(*boat, { { {}, place } });
        return boat;
    }
    // Sails in steps of 50 ms and returns the last place. The boat object itself is not moved, so
    // a test that goes on sailing must pass this place in again.
    GmIso4 Sail(CSceneToyBoat& boat, float seconds, GmIso4 place = {})
    {
        for (float time = 0; time < seconds; time += 0.05f) place = boat.Step(place, 0.05f);
        return place;
    }
    // Adds a sail whose speed curve has the same value at all angles to the wind. The tests call
    // it before NewBoat, so that the boat is prepared with the sail.
    void AddSail(EBoatSailType type)
    {
        const CMwNodRef<CBoatSail> sail = new CBoatSail;
        sail->SailType = type;
        const CMwNodRef<CFuncCurvesReal> polar = new CFuncCurvesReal;
        polar->Items.push_back({ 0, FlatCurve(5) });
        sail->SetVppCurves(polar.Get());
        Params->Sails.push_back(sail);
    }

    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CBoatParam> Params = new CBoatParam;
};

} // namespace

TEST(BoatMotion, ComputeTurnFollowsTheTurnRadius)
{
    const CBoatParam param;
    // A centred tiller gives the radius of a straight course.
    const float straight = CBoatMotion::GetTurnRadius(param, 0);
    for (u32 degrees = 0; degrees < 360; ++degrees) {
        float heading = float(degrees) * kPi / 180;
        const float start = heading;
        GmVec2 way;
        for (u32 i = 0; i < 1000; ++i) {
            const auto turn = CBoatMotion::ComputeTurn(0.01f, 1, straight, heading, 0, 0);
            way = way + turn.Movement;
            heading += turn.Yaw;
        }
        // A thousand steps of 0.01 s at 1 m/s make 10 m. Heading 0 points along z and a positive
        // heading turns towards -x, so the end is expected at (-10 sin, 10 cos) of the start
        // heading.
        EXPECT_LT(std::hypot(way.x + 10 * std::sin(start), way.y - 10 * std::cos(start)), 0.01f) << degrees;
    }

    const float radius = CBoatMotion::GetTurnRadius(param, 0.5f);
    // The sign of the radius tells the side to which the boat turns.
    EXPECT_NEAR(radius, -73.3f, 0.05f);
    // Sails 10 s at 5 m/s in `count` equal steps. Each step starts with the heading that the
    // earlier ones have reached.
    const auto sail = [radius](u32 count) {
        CBoatMotion::STurn sum;
        for (u32 i = 0; i < count; ++i) {
            const auto turn = CBoatMotion::ComputeTurn(10 / float(count), 5, radius, 1 + sum.Yaw, 0, 0);
            sum = { sum.Yaw + turn.Yaw, sum.Movement + turn.Movement };
        }
        return sum;
    };
    // The way is 50 m, and 50 / 73.3 gives a turn of 0.682 radians.
    EXPECT_NEAR(std::fabs(sail(1000).Yaw), 0.682f, 1e-3f);
    // A few long steps must lead to nearly the same place as many short ones, so the result does
    // not depend on the step rate.
    EXPECT_LT(Distance(sail(1000).Movement, sail(10).Movement), 0.05f);
}

// The boat still heels smoothly after an hour, in a wind that changes a little.
TEST(BoatMotion, HeelsSmoothly)
{
    const CBoatParam param;
    SBoatHull hull;
    CBoatMotion motion;
    GmIso4 boat;
    // The boat's place is reset between the two calls, so that whatever lasts from one step to the
    // next is held by the motion alone.
    const auto heelIn = [&](float tws, float dt) {
        motion.Wind.Tws = tws;
        motion.Float(param, hull, nullptr, boat, dt);
        boat = GmIso4();
        motion.HeelAndLuff(param, {}, false, boat, 1);
        return motion.Heel;
    };
    // One long step lets an hour pass. After it the wind changes between 5 and 5.01 m/s, and the
    // heel may move by no more than 0.001 in each short step.
    float heel = heelIn(5, 3600);
    for (u32 i = 1; i < 100; ++i) {
        const float next = heelIn(5 + 0.01f * float(i % 2), 0.01f);
        EXPECT_NEAR(next, heel, 1e-3f) << i;
        heel = next;
    }
}

TEST_F(SailingBoat, TiltsWithTheSlopeOfTheWater)
{
    // Without inertia and oscillation, the boat takes on the slope of the water directly and does
    // not swing around it.
    Params->HeelSpeed = Params->PitchInertia = Params->HeelOscillation = Params->PitchOscillation = 0;
    const CMwNodRef<CSceneToyBoat> boat = NewBoat();
    // The hull reaches 6 m to both ends of its centre.
    EXPECT_EQ(Member<float>(*boat, "RealBoatLength"), 12);
    Scene->AddObject(*NewSea({ 0.05f, -0.05f }));
    // The sea has joined the scene after the boat. Step does not look for a sea, but UpdateFrame
    // does, so one frame must run first.
    boat->UpdateFrame(0);
    const GmIso4 place = Sail(*boat, 20);
    // On a slope of 0.05, the side axis rises by nearly 0.05 for its length of 1. The front axis
    // falls by as much.
    EXPECT_NEAR(place.GetAxisX().y, 0.05f, 2e-3f);
    EXPECT_NEAR(place.GetAxisZ().y, -0.05f, 2e-3f);
    // The boat must float at the height of the sloping water at the very place that it has
    // reached.
    EXPECT_NEAR(place.Transl.y, 0.05f * place.Transl.x - 0.05f * place.Transl.z, 0.01f);
}

TEST_F(SailingBoat, MultihullsStayOnTheWater)
{
    Scene->AddObject(*NewSea({}));
    AddSail(EBoatSailType::MainSail);
    Params->BoatType = CBoatParam::Catamaran;
    Params->RollCoef = 0; // no rolling, because it would set the boat upright again
    Params->IsNewSailPhysics = true;
    const CMwNodRef<CFuncCurvesReal> heel = new CFuncCurvesReal;
    // The sail asks for a heel of pi / 18, which is 10 degrees, in any wind.
    heel->Items.push_back({ 0, FlatCurve(kPi / 18) });
    Params->Sails[0]->HeelAngleCurves = heel;
    for (const bool isNew : { false, true }) {
        Params->IsNewSeaPhysics = isNew;
        const CMwNodRef<CSceneToyBoat> boat = NewBoat();
        GmIso4 place;
        // Checks the height after each second, so that a boat which leaves the water for a moment
        // and comes back is noticed too.
        for (u32 second = 0; second < 60; ++second) {
            place = Sail(*boat, 1, place);
            ASSERT_LT(std::fabs(place.Transl.y), 2) << second;
        }
        // The side to which the boat heels does not matter here.
        EXPECT_NEAR(std::fabs(Member<float>(*boat, "HeelDeg")), 10, 2);
    }
}

TEST_F(SailingBoat, GainsSpeedUnderSail)
{
    AddSail(EBoatSailType::MainSail);
    AddSail(EBoatSailType::Genoa);
    for (const bool isNew : { false, true }) {
        Params->IsNewSailPhysics = isNew;
        // The parameters are shared by boats, so sailing must not change them. The comparison of
        // the saved bytes at the end of the loop shows that.
        const std::vector<u8> before = Save(*Params);
        const CMwNodRef<CSceneToyBoat> boat = NewBoat();
        // The main sail is not a head sail, so the request is refused.
        EXPECT_FALSE(boat->RequestSail(EBoatSailType::MainSail));
        EXPECT_TRUE(boat->RequestSail(EBoatSailType::Genoa));
        // In a single step of one second, the way in metres equals the speed in m/s.
        const GmIso4 first = boat->Step({}, 1);
        // the way of the first step fits the speed that the boat reports
        EXPECT_NEAR(first.Transl.z, boat->GetMotionState().Speed, 1e-3f);
        const GmIso4 place = Sail(*boat, 30);
        // Five knots are about 2.6 m/s.
        EXPECT_GT(Member<float>(*boat, "BSKnot"), 5);
        EXPECT_GT(place.Transl.z, 30);
        // Slot 1 of the record holds the head sail.
        EXPECT_EQ(boat->GetRecord().Sails[1].Type, EBoatSailType::Genoa);
        EXPECT_EQ(Save(*Params), before);
    }
}

// Designers change the parameters while the boat sails. A senseless value, such as infinity, must do no lasting harm:
// once the value is right again, the boat sails on.
TEST_F(SailingBoat, SailsOnAfterInvalidParameters)
{
    AddSail(EBoatSailType::MainSail);
    const CMwNodRef<CSceneToyBoat> boat = NewBoat();
    const GmIso4 place = Sail(*boat, 5);
    // The pointers lead into the shared parameters, so the running boat meets the bad value in its
    // next step. 1e30 is a valid float, but its square is beyond the range of a float.
    for (float* value : { &Params->HeelSpeed, &Params->RotationRadius, &Params->Surf, &Params->DecelerationConstant })
        for (const float wild : { 1e30f, INFINITY, NAN }) {
            const float usual = std::exchange(*value, wild);
            const GmIso4 later = Sail(*boat, 1, place);
            // If a coordinate is infinite or NaN, so is the sum, and one check covers all three.
            EXPECT_TRUE(IsRealValid(later.Transl.x + later.Transl.y + later.Transl.z)) << wild;
            *value = usual;
            // Starts from the same sound place each time, so the ways after the different values
            // can be compared with one limit.
            EXPECT_GT(Sail(*boat, 5, place).Transl.z, place.Transl.z + 0.5f) << wild;
        }
}

// A boat feels the wind and the stream, but not the wind shadow that it casts itself. In this test, the wind comes from
// ahead and from one side, and the stream from the same side.
TEST_F(SailingBoat, FeelsWindAndStreamButNotItsOwnWindShadow)
{
    // The shadow is set before NewBoat, so the boat is in its own shadow from the first step on.
    Params->WindShadow = new CMotionWindBlocker;
    const CMwNodRef<CSceneToyBoat> boat = NewBoat({ 10, 0, 10 });
    // Adding the boat to the scene has brought the weather manager with it. The last line of the
    // test checks that it goes again with the boat.
    auto* const weather = static_cast<CMotionManagerMeteo*>(Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>));
    ASSERT_TRUE(weather);
    const auto wind = std::make_shared<GmField2>(), stream = std::make_shared<GmField2>();
    wind->Default = { 1, 0.5f };
    stream->Default = { 0.2f, kPi / 2 }; // the stream flows towards -x
    weather->AxisWindFields.fill(wind);
    weather->StreamFields.fill(stream);
    const GmIso4 start = { {}, { 10, 0, 10 } }, place = boat->Step(start, 0.1f);
    // The field's length of 1 stands for 30 knots, about 15.43 m/s. Its direction of 0.5 radians
    // appears with the opposite sign, as -28.65 degrees.
    EXPECT_NEAR(Member<float>(*boat, "TWSWorldKnot"), 30, 0.01f);
    EXPECT_NEAR(Member<float>(*boat, "TWDWorldDeg"), -28.65f, 0.01f);
    // The boat has no sail, so it drifts with the stream alone: 0.1 m in 0.1 s, which is 1 m/s
    // towards -x.
    EXPECT_NEAR(place.Transl.x - start.Transl.x, -0.1f, 1e-3f);
    // The boat drifts away from the wind, and so feels less of it.
    const GmVec2 felt = { 15.4332f * std::sin(0.5f) - 1, 15.4332f * std::cos(0.5f) };
    // The drift takes 1 m/s from the side part of the wind, so the boat feels about 14.98 m/s
    // instead of 15.43.
    EXPECT_NEAR(boat->GetMotionState().Wind.Tws, std::hypot(felt.x, felt.y), 1e-3f);
    EXPECT_NEAR(boat->GetMotionState().Wind.Twa, -std::atan2(felt.x, felt.y), 1e-3f);
    Scene->RemoveObject(*boat);
    EXPECT_FALSE(Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>));
}

TEST_F(SailingBoat, MovesAwayFromABoatThatItTouches)
{
    CMwNodRef<CSceneToyBoat> a = NewBoat(), b = NewBoat();
    // The boats begin 1 m apart, far less than their width, and so overlap.
    GmIso4 placeA = Sail(*a, 1), placeB = Sail(*b, 1, { {}, { 1, 0, 0 } });
    for (u32 i = 0; i < 100; ++i) {
        // Twenty reports of the same contact before one step must not add up. The limits below
        // allow each boat about 0.2 m in a step, however often the contact was reported.
        for (u32 k = 0; k < 20; ++k) a->OnContact({ b.Get(), placeB, {}, {}, {} });
        const GmIso4 nextA = a->Step(placeA, 0.01f), nextB = b->Step(placeB, 0.01f);
        EXPECT_LE(placeA.Transl.x - nextA.Transl.x, 0.201f);
        EXPECT_LE(nextB.Transl.x - placeB.Transl.x, 0.201f);
        placeA = nextA;
        placeB = nextB;
    }
    // The gap grows although the boats have no speed towards each other, through the small moves
    // away in each step.
    EXPECT_GT(placeB.Transl.x - placeA.Transl.x, 5);
    Scene->RemoveObject(*b);
    // Gives up the last reference of the test to the second boat. The next step of the first one
    // must not need the boat that it has touched.
    b = nullptr;
    a->Step(placeA, 0.01f);
    Member<float>(*a, "ContactRelSpeedMultCoef");
    // This coefficient belongs to all boats together: the value set on one boat is read from a new
    // one.
    a->SetMemberText("ContactRelSpeedMultCoef", u"0.5");
    EXPECT_EQ(Member<float>(*NewBoat(), "ContactRelSpeedMultCoef"), 0.5f);
    // Puts the usual value back, because other tests in the same process count on it.
    a->SetMemberText("ContactRelSpeedMultCoef", u"0.4");
}

TEST_F(SailingBoat, LosesSpeedWhenItHitsAnObstacle)
{
    AddSail(EBoatSailType::MainSail);
    for (const bool isNew : { false, true }) {
        Params->IsNewSeaPhysics = isNew;
        const CMwNodRef<CSceneToyBoat> boat = NewBoat();
        const GmIso4 place = Sail(*boat, 20);
        const float speed = boat->GetMotionState().Speed;
        const CMwNodRef<CSceneMobil> rock = NewMobil();
        // The rock lies at the origin, and its normal points along -z, against the boat's course.
        // The whole speed therefore counts as approach.
        boat->OnContact({ rock.Get(), {}, { 0, 0, -1 }, place.Transl, {} });
        boat->Step(place, 0.01f);
        // The contact takes 0.4 of the approach speed away, so 0.6 of the boat's speed is left: 5
        // m/s would become 3 m/s.
        EXPECT_NEAR(boat->GetMotionState().Speed, 0.6f * speed, 0.1f) << isNew;
    }
}

TEST_F(SailingBoat, HasNoCrewIfTheTeamMateModelIsEmpty)
{
    Params->TeamDesc = new CBoatTeamDesc;
    Params->TeamDesc->TeamMateIds = { CMwId("Anna") };
    Params->TeamMateModelFid.Nod = new CPlugSolid; // an empty model
    const CMwNodRef<CSceneToyBoat> boat = NewBoat();
    EXPECT_FALSE(boat->GetSolid()->FindTreeById(CMwId("Anna")));
    Params->TeamMateModelFid.Nod = NewSolid();
    // Preparing the boat a second time builds its crew anew, now with a model that can be shown.
    boat->EdBoatCreate();
    EXPECT_TRUE(boat->GetSolid()->FindTreeById(CMwId("Anna")));
}

TEST_F(SailingBoat, CrewWalksToThePlaceOfItsAction)
{
    const CMwNodRef<CBoatTeamDesc> team = new CBoatTeamDesc;
    team->TeamMateIds = { CMwId("Anna") };
    // Adds a place and an action of the same name. The action sends Anna to the place and lets her
    // play Pull once she is there.
    const auto addPlace = [&](const char* name, const GmVec3& place) {
        const CMwNodRef<CBoatTeamMateLocationDesc> location = new CBoatTeamMateLocationDesc;
        location->LocationId = CMwId(name);
        location->Translation = place;
        team->TeamMateLocationDescs->Add(location.Get());
        const CMwNodRef<CBoatTeamActionDesc> action = new CBoatTeamActionDesc;
        action->TeamActionId = CMwId(name);
        CBoatTeamMateActionDesc& part = *action->TeamMateActionDescs.emplace_back(new CBoatTeamMateActionDesc);
        part.TeamMateId = CMwId("Anna");
        part.DestLocationId = CMwId(name);
        part.AnimAfterId = CMwId("Pull");
        team->TeamActionDescs->Add(action.Get());
    };
    const CMwNodRef<CFuncTreeSubVisualSequence> pull = new CFuncTreeSubVisualSequence; // an animation of one second
    pull->Id = CMwId("Pull");
    pull->SimpleModeEndIndex = 10;
    team->TeamMateVisualAnims->Add(pull.Get());
    addPlace("Bow", { 0, 0, 6 });
    addPlace("Stern", {});
    const CMwNodRef<CPlugSolid> boat = NewHull();
    CBoatCrew crew;
    // The crew hangs its trees into this solid, which is where the test finds Anna. The reference
    // to her tree is valid until Clear removes it.
    crew.Build(*team, CPlugTree(), *boat);
    const CPlugTree& anna = *boat->FindTreeById(CMwId("Anna"));
    // Brings Anna to the stern first, so that the walk to the bow starts at z = 0 and is 6 m long.
    crew.Trigger(*team, CMwId("Stern"));
    crew.Update(*team, 0);
    crew.Trigger(*team, CMwId("Bow"));
    // Splits the time into ten updates. The last update, without any time, makes the tree show the
    // place that has been reached.
    const auto walk = [&](float seconds) {
        for (u32 i = 0; i < 10; ++i) crew.Update(*team, seconds / 10);
        crew.Update(*team, 0);
        return anna.Location.Transl.z;
    };
    // Three metres in 1.5 s make a walking speed of 2 m/s.
    EXPECT_NEAR(walk(1.5f), 3, 1e-3f);
    EXPECT_NEAR(walk(0), 3, 1e-3f); // no time passes while the game is paused
    // After 2.9 s Anna has come 5.8 m far and is not there yet.
    EXPECT_LT(walk(1.4f), 5.9f);
    // She arrives after 3 s. The remaining half second must not carry her beyond the bow.
    EXPECT_EQ(walk(0.6f), 6);
    // Pull has run for about half of its second, so it is well past its first frames.
    const u32 frame = anna.ShownFrames.SubVisualIndex1;
    EXPECT_GT(frame, 2u);
    // Anna is at the bow already, so her animation must not begin anew
    crew.Trigger(*team, CMwId("Bow"));
    crew.Update(*team, 0);
    EXPECT_EQ(anna.ShownFrames.SubVisualIndex1, frame);

    // Changes the action while the crew is in use. This works because Trigger and Update are given
    // the team description each time.
    static_cast<CBoatTeamActionDesc&>(*team->TeamActionDescs->FindById(CMwId("Stern")))
        .TeamMateActionDescs[0]
        ->AnimBeforeId = CMwId("Pull");
    crew.Trigger(*team, CMwId("Stern"));
    EXPECT_EQ(walk(0.9f), 6); // the animation Pull runs first, on the spot
    // Of the 1.5 s since the trigger, the animation has taken 1 s. In the other half second she
    // walks 1 m, from 6 to 5.
    EXPECT_NEAR(walk(0.6f), 5, 1e-3f);
    // An action that the team does not know must do no harm.
    crew.Trigger(*team, CMwId("Nowhere"));
    crew.Clear();
    EXPECT_FALSE(boat->FindTreeById(CMwId("Anna")));
}

// Boats in old files hold their crew and sails themselves. Loading moves these parts to the boat's parameters.
TEST_F(SailingBoat, OldBoatFilesAreConvertedOnLoading)
{
    constexpr const char* kStored = R"(
        04 00 10 0A  00 00 00 00
        07 00 10 0A  FF FF FF FF
        08 00 10 0A  00 00 00 40  00 00 00 00  00 00 00 00  00 00 00 00
        09 00 10 0A  FF FF FF FF
        0A 00 10 0A  01 00 00 00  00 40 04 08  01 DE CA FA      // Team, the crew
        0B 00 10 0A  0A 00 00 00  00 00 00 00
        10 00 10 0A  02 00 00 00                                // manoeuvres of a spinnaker
            02 00 00 00  00 80 10 0A  00 80 10 0A  00 00 E0 40  00 00 80 3F  03 00 00 00 FF FF FF FF  01 DE CA FA
            FF FF FF FF
        11 00 10 0A  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00
                     00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00
        14 00 10 0A  01 00 00 00                                // a list of one sail
            03 00 00 00  00 B0 10 0A  02 B0 10 0A  02 00 00 00  01 DE CA FA
        16 00 10 0A  FF FF FF FF
        17 00 10 0A  00 00 00 00  00 00 00 00
        19 00 10 0A  00 00 00 00
        1A 00 10 0A  01 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  01 00 00 00  FF FF FF FF
        1C 00 10 0A  FF FF FF FF
        1E 00 10 0A  01 00 00 00  04 00 00 00  00 40 10 0A  01 DE CA FA // a stem wave
        1F 00 10 0A  FF FF FF FF
        20 00 10 0A  FF FF FF FF
        21 00 10 0A  05 00 00 00  00 10 05 08  01 DE CA FA      // the boat's wind shadow
        23 00 10 0A  FF FF FF FF
        01 DE CA FA)";
    // The boat starts without parameters, so those that are checked below have been made by the
    // conversion.
    const CMwNodRef<CSceneToyBoat> boat = new CSceneToyBoat;
    ASSERT_TRUE(Load(*boat, kStored));
    ASSERT_TRUE(boat->Params);
    const CBoatParam& param = *boat->Params;
    ASSERT_EQ(param.Sails.size(), 1u);
    // The manoeuvres that the old boat held belong to the sail after loading.
    EXPECT_EQ(param.Sails[0]->ManoeuvreHaulUp->Duration, 7);
    EXPECT_TRUE(param.Sails[0]->ManoeuvreHaulDown);
    EXPECT_TRUE(param.TeamDesc);
    EXPECT_TRUE(param.WindShadow);
    EXPECT_EQ(param.StemWaves.size(), 1u);
    // The stem wave and the other old links have moved to the parameters. A link that stayed here
    // would add the same part twice.
    EXPECT_TRUE(boat->GetLinks().empty());

    const std::vector<u8> saved = Save(*boat);
    std::vector<u32> chunks;
    // Searches the saved bytes for the id of each possible chunk below 0x24. The two that are
    // expected are not among those in the old file, so the boat is written in the newer form
    // alone.
    for (u8 i = 0; i < 0x24; ++i)
        if (const u8 id[] = { i, 0, 0x10, 0x0A }; !std::ranges::search(saved, id).empty()) chunks.push_back(i);
    EXPECT_EQ(chunks, (std::vector<u32>{ 0x1B, 0x22 }));
    // Loading alone does not prepare the boat, so this call must come before it joins the scene.
    boat->EdBoatCreate();
    Scene->AddObject(*boat);
    EXPECT_EQ(Scene->Mobils.size(), 2u); // the boat and its wave
    Scene->RemoveObject(*boat);
    EXPECT_TRUE(Scene->Mobils.empty());
}

namespace {

// A fixed step makes each frame last 10 ms, so the tests do not depend on the speed of the
// machine. The core is created after the scene of the base class and is released before it.
struct BoatInFrames : SailingBoat {
    BoatInFrames()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        Core->Frame();
        Core->SetSimulationTimeFactor(1);
    }
    void Run(u32 frameCount)
    {
        while (frameCount--) Core->Frame();
    }
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
};

} // namespace

TEST_F(BoatInFrames, ReplayInterpolatesBetweenItsSamples)
{
    AddSail(EBoatSailType::Genoa);
    const CMwNodRef<CSceneToyBoat> boat = NewBoat();
    std::vector<u8> bytes(39);
    bytes[32] = 0x11; // a genoa is up
    // The buffer must keep its own copy of the bytes, because the next line changes them for the
    // second state.
    CClassicBufferMemory first(bytes);
    bytes[11] = 0x41; // in this state, the boat's z is 8
    CClassicBufferMemory second(bytes);
    const CSceneMobil::SSample begin{ first, 1000 }, end{ second, 1040 };
    const auto showAt = [&](u32 time) {
        // ReadState moves both buffers on to their ends, so they are set back before they are read
        // again.
        first.SetPosition(0);
        second.SetPosition(0);
        // The time is given in nanoseconds, while the samples count milliseconds.
        EXPECT_TRUE(boat->ReadState(begin, &end, time * 1'000'000ull, SBoatRecord::Version5));
        Run(1);
        return boat->GetLocation().Transl.z;
    };
    // This time is before the first sample, so the share is clamped to 0.
    EXPECT_EQ(showAt(990), 0);
    // A quarter of the 40 ms has passed, and a quarter of 8 is 2.
    EXPECT_NEAR(showAt(1010), 2, 1e-3f);
    // Ten milliseconds after the last sample the boat waits there and does not sail beyond it.
    EXPECT_NEAR(showAt(1050), 8, 1e-3f);
    boat->Step(boat->GetLocation(), 0.01f); // from now on the simulation moves the boat, not the record
    // The genoa came from the recording. The simulation has taken it over as its own head sail and
    // writes it into its record.
    EXPECT_EQ(boat->GetRecord().Sails[1].Type, EBoatSailType::Genoa);
    const CLogCapture log;
    // ReadState returns false, because both buffers are at their ends
    EXPECT_FALSE(boat->ReadState(begin, &end, 0, SBoatRecord::Version5));
}

TEST_F(BoatInFrames, RemoteBoatsAreMovedAheadByTheMessageDelay)
{
    const CMwNodRef<CSceneToyBoat> boat = NewBoat();
    std::vector<u8> bytes(21);
    bytes[16] = 0x66; // the speed of the boat, in two bytes: 5 m/s
    bytes[17] = 0x26;
    bytes[18] = 0x80; // 0x80 stands for a tiller that is nearly centred
    CClassicBufferMemory message(bytes);
    // Lets 300 ms pass, so that a message which is 250 ms old still has a positive time.
    Run(30);
    ASSERT_TRUE(boat->ApplyControlMessage({ message, Core->GetComputerTime() - 250 }));
    // The place passed in is the origin, but the place from the message takes its part.
    const GmIso4 place = boat->Step({}, 0.001f);
    // 5 m/s for 0.25 s make 1.25 m. The tolerance covers the 5 mm of the step itself and the
    // rounding of the message.
    EXPECT_NEAR(place.Transl.z, 1.25f, 0.02f);
    // the boat does not move again, because each message counts only once
    EXPECT_NEAR(boat->Step(place, 0.001f).Transl.z, place.Transl.z, 0.02f);
    const CLogCapture log;
    // The first call has read the buffer to its end, so nothing is left to read.
    EXPECT_FALSE(boat->ApplyControlMessage({ message, 0 }));
}

// The indicator stands where the wind comes from. It is green at the best angle to the wind, which is 45 degrees here.
TEST_F(BoatInFrames, WindIndicatorShowsTheWindAndTheBestAngleToIt)
{
    AddSail(EBoatSailType::Genoa);
    const CMwNodRef<CFuncCurvesReal> polar = new CFuncCurvesReal;
    // The speed has its peak at 45 degrees. Up to there the progress against the wind, speed times
    // cosine, still grows, and after it both factors fall, so 45 degrees is also the best angle.
    polar->Items.push_back({ 0, MakeCurve({ { 0, 0 }, { kPi / 4, 10 }, { kPi, 0 } }) });
    Params->Sails[0]->SetVppCurves(polar.Get());
    Params->WindShadow = new CMotionWindBlocker;
    // Equal half axes turn the ellipse into a circle, which makes the expected places easy to
    // compute.
    Params->WindIndicatorDistance = { 18.02f, 5, 18.02f };
    const CMwNodRef<CSceneToyBoat> boat = NewBoat({ 10, 0, 20 });
    boat->SetMemberText("WindIndicatorVisible", u"1");
    Run(1);
    EXPECT_EQ(Scene->Mobils.size(), 1u); // there is no model yet
    boat->WindIndicatorModel = NewHull();
    Run(1);
    ASSERT_EQ(Scene->Mobils.size(), 2u);
    // The indicator is the second object because it joined the scene after the boat. The reference
    // stays valid while the model does not change.
    const CSceneMobil& indicator = *Scene->Mobils[1];
    const auto color = [&] {
        const CPlugTree& hull = *indicator.GetSolid()->FindTreeById(CMwId("Hull"));
        return static_cast<const CPlugShaderApply&>(*hull.GetShader()).Colors.DiffuseRGB;
    };
    EXPECT_EQ(color(), (GmColor{ 0, 0, 1 })); // no head sail is up

    auto& meteo = static_cast<CMotionManagerMeteo&>(*Scene->FindMotionManager(ClassIdOf<CMotionManagerMeteo>));
    const auto wind = std::make_shared<GmField2>();
    meteo.StreamFields.fill(std::make_shared<GmField2>());
    meteo.AxisWindFields.fill(wind);
    ASSERT_TRUE(boat->RequestSail(EBoatSailType::Genoa));
    // A long step gives the change of the head sail time to raise the genoa, since the colours
    // below need a sail.
    boat->Step(boat->GetLocation(), 10);
    // Red grows on the side that is too close to the wind, blue on the other. At 38 degrees, 7 too
    // few, red is full and green is 1 - 7 / 10 = 0.3.
    const std::pair<float, GmColor> cases[] = {
        { 30, { 1, 0, 0 } }, { 38, { 1, 0.3f, 0 } },        { 42.5f, { 0.5f, 0.75f, 0 } },
        { 45, { 0, 1, 0 } }, { 47.5f, { 0, 0.75f, 0.5f } }, { 60, { 0, 0, 1 } },
    };
    for (const auto& [degrees, expected] : cases) {
        const float heading = boat->GetMotionState().Heading, angle = degrees * kPi / 180;
        // The boat reverses the sign of the field's direction, so the wind comes from heading +
        // angle in its terms. That puts it at `angle` from the bow.
        wind->Default = { 1, -heading - angle };
        // The step is so short that the boat hardly turns or speeds up, but it takes in the new
        // wind.
        boat->Step(boat->GetLocation(), 1e-4f);
        Run(1);
        EXPECT_LT(Distance(color(), expected), 0.02f) << degrees;
        const GmVec3 to = indicator.GetLocation().Transl - boat->GetLocation().Transl;
        // With heading 0 and an angle of 45 degrees, the indicator stands at x = -12.74 and z =
        // 12.74.
        EXPECT_NEAR(to.x, -18.02f * std::sin(heading + angle), 0.01f);
        EXPECT_NEAR(to.z, 18.02f * std::cos(heading + angle), 0.01f);
    }
    // The indicator must leave the scene together with its boat.
    boat->RemoveFromScene();
    EXPECT_TRUE(Scene->Mobils.empty());
}

TEST_F(BoatInFrames, DrawsAWaveAtItsStem)
{
    const CMwNodRef<CSceneMobil> boat = NewMobil();
    const CMwNodRef<CSceneToyStem> stem = new CSceneToyStem;
    stem->SetMemberText("NbPointZ", u"4000000000");
    // A count that is far too large is cut down to the limit when it is set.
    EXPECT_EQ(Member<u32>(*stem, "NbPointZ"), 16383u);
    stem->SetMemberText("NbPointZ", u"80");
    stem->Followed = boat.Get();
    Scene->AddObject(*boat);
    Scene->AddObject(*stem);
    for (u32 i = 0; i < 100; ++i) {
        // Each frame lasts 10 ms, so 0.05 m for each frame make 5 m/s.
        boat->SetLocation({ {}, { 0, 0, float(i) * 0.05f } }); // the boat moves at 5 m/s
        Run(1);
    }
    auto& ribbon = static_cast<CPlugVisualGrid&>(*stem->GetTree()->Visual);
    // Eighty pieces along the ribbon need 81 rows of points.
    EXPECT_EQ(ribbon.GetPointCountZ(), 81u);
    EXPECT_FALSE(stem->Item->GetCorpora().empty()); // the wave is seen
    u32 rowCount = 0;
    for (u32 row = 1; row < 81; ++row) {
        // A row has four vertices, and this takes the second of them.
        const SPlugVisual3DVertex& vertex = ribbon.GetVertexArray()[row * 4 + 1];
        // Rows without colour are not in use yet or are invisible, and their places do not matter.
        if (vertex.Color.x == 0) continue;
        ++rowCount;
        EXPECT_NEAR(vertex.Pos.y, 0.1f, 1e-5f);
        EXPECT_GT(vertex.Pos.x, 0.2f);
    }
    // in this second, the wave got a row every 50 ms, but its first row is invisible
    EXPECT_NEAR(float(rowCount), 19, 1);
    // A count of 1 is raised to 2, the fewest that the wave accepts. The frames after each change
    // make the wave work with its new size.
    for (const auto& [text, count] : { std::pair(u"1", 2u), std::pair(u"1000000", 16383u) }) {
        stem->SetMemberText("NbPointZ", text);
        EXPECT_EQ(Member<u32>(*stem, "NbPointZ"), count);
        Run(7);
    }
}
