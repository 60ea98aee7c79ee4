/*
 * Builds small cars out of named trees and checks the body that BuildQualityFromSolid makes of
 * them, then checks FindTwoNearestZones by itself. The fixture holds the shared model, the
 * options, the resulting body and the messages, so a test sets its options, calls Build and looks
 * at the result in Body. Vertices are read as raw bytes at fixed offsets, which pins down their
 * layout as well as their values. Body and Messages live on from one Build to the next within a
 * test.
 */
#include "plug/vehicle/vehicle_body.h"

#include "core/gm/gm_random.h"
#include "plug/anim/skel.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/light.h"
#include "plug/physics/gm_surf_compound.h"
#include "tests/car_solids.h"
#include "tests/fixtures.h"
#include "tests/nearly.h"

#include <cstring>
#include <numeric>

namespace {

// The angle `turn` is in radians. The result has no scale, so it can stand for the expected place
// of a joint whose tree was scaled.
GmIso4 At(float x, float y, float z, float turn = 0) { return { GmMat3().RotateY(turn), { x, y, z } }; }

struct VehicleBody : testing::Test {
    bool Build(const CPlugSolid& solid) { return BuildQualityFromSolid(&Shared, solid, Options, Body, Messages); }
    bool Build(const std::vector<SCarTree>& trees) { return Build(*MakeCarSolid(trees)); }
    CPlugVisual& Visual(u32 geom) { return *Body.Solid->ShadedGeoms[geom].Visual; }

    // Reads a value as a graphics device does: by its offset in the vertex, in bytes.
    template <class T> T Read(u32 geom, u32 vertex, u32 offset)
    {
        // Offsets count from the position of the vertex, so offset 0 is the position itself. The
        // value is copied with memcpy because its address need not be aligned for T.
        const SPlugVertexData data = Visual(geom).VertexStreams[0]->FindVertexData(EPlugVertexUsage::Position);
        T value;
        std::memcpy(&value, data.Data + vertex * data.Stride + offset, sizeof value);
        return value;
    }

    CPlugVehicleVisModelShared Shared;
    SPlugVehicleBodyOptions Options;
    SPlugVehicleVisQuality Body;
    CFastString Messages;
};

} // namespace

TEST_F(VehicleBody, HasAVisualForEachMaterialAndAJointForEachPiece)
{
    // The letters "d" and "b" choose the same material, so four trees with geometry give three
    // visuals. "ShadowCast" has no visual, and is accepted only because its name is skipped before
    // geometry is looked for.
    ASSERT_TRUE(Build({ { "sBody" }, { "gLDoor" }, { "dBody" }, { "bBody" }, { "ShadowCast", nullptr } }));
    EXPECT_EQ(Messages, "");
    EXPECT_EQ(Body.Solid->Name, CMwId("High"));
    ASSERT_EQ(Body.Solid->ShadedGeoms.size(), 3u);
    EXPECT_EQ(Body.Solid->Skel->JointNames, (std::vector{ CMwId("Body"), CMwId("LDoorGlass") }));
    EXPECT_EQ(Body.Solid->ShadedGeoms[2].MaterialIndex, 2);
    // A skin refers to joints of the skeleton by index, and the door's glass hangs on joint 1.
    // "dBody" and "bBody" stay separate entries of the last visual, so its skin has two joints,
    // and the second one is again joint 0, "Body".
    EXPECT_EQ(Visual(1).GetSkin()->Joints[0].Index, 1);
    ASSERT_EQ(Visual(2).GetSkin()->Joints.size(), 2u);
    EXPECT_EQ(Visual(2).GetSkin()->Joints[1].Index, 0);

    const SPlugVehicleGlassGeometry pane = Body.GetGlassGeometry(Body.GlassParts[0]);
    // Without damage a vertex has 36 bytes: position 12, joint 4, normal 12 and texture
    // coordinates 8.
    EXPECT_EQ(pane.VerticesOfWholeVisual.Stride, 36u);
    EXPECT_EQ(pane.VerticesOfWholeVisual.Count, 8u);
    // Compares pointers, not values: the indices of a pane are a view into the index array of the
    // visual.
    EXPECT_EQ(pane.Indices.data(), Visual(1).GetIndexArray().data());
    EXPECT_EQ(pane.Indices.size(), 36u);
    EXPECT_TRUE(Body.GetGlassGeometry(Body.GlassParts[1]).Indices.empty());
}

TEST_F(VehicleBody, ReadsOldTreeNamesWheelAndExhaustMarkers)
{
    ASSERT_TRUE(Build({ { "Skin" },
                        { "Glass" },
                        { "gTrunk" },
                        { "WheelFRd", MakeBoxVisual(), At(1, 0.5f, 1) },
                        { "WheelMin", nullptr, At(0, 0.2f, 0) },
                        { "Exhaust2", nullptr, At(0, 0, -2) } }));
    // "Glass" becomes "gBody", which shares the joint "Body" with the skin, whereas "gTrunk" gets
    // a joint of its own with "Glass" added to its name.
    EXPECT_EQ(Body.Solid->Skel->JointNames, (std::vector{ CMwId("Body"), CMwId("TrunkGlass"), CMwId("FRWheel") }));
    // The wheel stands at height 0.5 and "WheelMin" at 0.2, which leaves 0.3.
    EXPECT_FLOAT_EQ(Body.DamperMinLen, 0.3f);
    EXPECT_EQ(Body.ExhaustLocations, std::vector{ At(0, 0, -2) });
    // The box of "Glass" takes the first 36 indices, so the trunk's glass starts at index 36.
    EXPECT_EQ(Body.GlassParts[4].FirstIndex, 36u);
}

TEST_F(VehicleBody, SaysWhyASolidIsRefused)
{
    const GmBoxAligned box = { {}, { 1, 1, 1 } };
    const auto old = MakeBoxVisual();
    old->SetStoredForm(false);
    std::vector<SCarTree> many(257, { "bBody" });
    // The first tree needs another letter than the rest. With "bBody" in front, the second "bBody"
    // would be taken for the same intact piece and refused for its location, and the limit of 256
    // trees would never be reached.
    many[0].Name = "dBody";
    const auto dense = MakeBoxVisual();
    dense->GetIndices().resize(200'000);
    const CFastString mismatch = " : damage geom and normal geom dont match : different ";
    const struct {
        std::vector<SCarTree> Trees;
        CFastString Message;
    } cases[] = {
        { { { "s" } }, "Tree s : Tree name must start with material chars." },
        { { { "@s" } }, "Tree @s : Tree name must start with material chars." },
        { { { "xBody" } }, "Tree xBody : bad material char value (x)." },
        { { { "sBody", nullptr } }, "Tree sBody : no triangles." },
        { { { "#12" } }, "Tree #12 : no triangles." },
        { { { "sBody", old } }, "OldGeometry format not supported. Please reimport your vehicle." },
        { { { "sBody" }, { "@sBody", MakeBoxVisual(box, 9) } }, "Tree @sBody" + mismatch + "vertex or index count." },
        { { { "sBody" }, { "@sHood" } }, "Tree @sHood" + mismatch + "vertex or index count." },
        { { { "sBody" }, { "@sBody", MakeBoxVisual(), At(1, 0, 0) } }, "Tree @sBody" + mismatch + "locations." },
        { { { "sBody" }, { "sBody" } }, "Tree sBody" + mismatch + "locations." },
        { { { "sBody", MakeBoxVisual(box, 65528) }, { "sHood" } }, "Too many vertexs for primitive :65536 > 65535" },
        { many, "Too many trees for primitive :257 > 256" },
        { { { "sBody", dense }, { "sHood", dense } }, "Too many indexes for primitive :400000 > 393210" },
    };
    Options.RefusesOldGeometry = true;
    // The table of cases has its own copy of `many` with 257 trees, so this only shortens the
    // local list to the 256 that are still accepted.
    many.pop_back();
    EXPECT_TRUE(Build(many));
    // Just within the limit: 65527 + 8 = 65535 vertices. The case above with 65528 has one too
    // many.
    ASSERT_TRUE(Build({ { "sBody", MakeBoxVisual(box, 65527) }, { "sHood" } }));
    // Holding a reference keeps this solid alive, so a new solid can't get the same address and
    // pass for the old one below.
    const CMwNodRef<CPlugSolid2Model> before = Body.Solid;
    for (const auto& [trees, message] : cases) {
        // Reasons are appended to the messages, so without this each case would also see the text
        // of the one before.
        Messages.clear();
        EXPECT_FALSE(Build(trees)) << message;
        EXPECT_EQ(Messages, message);
        EXPECT_EQ(Body.Solid, before);
    }
    EXPECT_FALSE(Build(CPlugSolid()));
    EXPECT_FALSE(BuildQualityFromSolid(nullptr, *MakeCarSolid({ { "sBody" } }), Options, Body, Messages));
}

TEST_F(VehicleBody, TakesOnlyTheLastLightOfEachName)
{
    // Without a light in the look, both trees would be recognized but would place nothing.
    Shared.Look.ProjFront = new CPlugLight;
    ASSERT_TRUE(Build({ { "sBody" }, { "LightFProj", nullptr, At(1, 0, 0) }, { "LightFProj", nullptr, At(2, 0, 0) } }));
    ASSERT_EQ(Body.Solid->Lights.size(), 1u);
    EXPECT_EQ(Body.Solid->Lights[0].Location, At(2, 0, 0));
}

TEST_F(VehicleBody, VerticesStandWhereTheirTreesDo)
{
    // The intact box reaches 0.1 to each side. The damaged one is pressed down to heights from
    // -0.1 to 0 and is 0.2 long to each side, so the two shapes can't be confused.
    const auto intact = MakeBoxVisual(), damaged = MakeBoxVisual({ { 0, -0.05f, 0 }, { 0.1f, 0.05f, 0.2f } });
    // Turns the damaged normals round, so that a mix-up with the intact ones shows.
    damaged->NegNormals();
    const GmIso4 place = At(0.5f, 1, 0, 1); // the place of "dHood" and "@dHood"; the hood's joint is at "sHood"
    // "@dHood" comes before "dHood" to show that the two shapes of a piece may arrive in either
    // order. "dBody" fills vertices 0 to 7 of the second visual, and the hood follows from vertex
    // 8.
    const auto solid = MakeCarSolid({ { "sHood", MakeBoxVisual(), At(0, 1, 0) },
                                      { "dBody" },
                                      { "@dHood", damaged, place },
                                      { "dHood", intact, place } });
    const std::vector<u8> solidFile = SaveFile(*solid);

    for (const bool withDamage : { false, true }) {
        Options.WithDamage = withDamage;
        ASSERT_TRUE(Build(*solid));
        ASSERT_EQ(Visual(1).GetVertexSizeBytes(), withDamage ? 68u : 36u);
        for (u32 i = 0; i < 8; ++i) {
            const SPlugVisual3DVertex from = intact->GetVertexArray()[i], to = damaged->GetVertexArray()[i];
            EXPECT_NEARLY(Read<GmVec3>(1, 8 + i, 0), GmVec3(from.Pos).MultIso4(place));
            // This byte counts the joints of the visual's own skin, not those of the skeleton: the
            // hood is the second entry of this visual, although its joint is the first of the
            // body.
            EXPECT_EQ(Read<u8>(1, 8 + i, withDamage ? 32 : 12), 1);
            EXPECT_NEARLY(Read<GmVec3>(1, 8 + i, withDamage ? 36 : 16), GmVec3(from.Normal).MultMat3(place));
            EXPECT_EQ(Read<GmVec2>(1, 8 + i, withDamage ? 60 : 28), (GmVec2{ float(i), 0.5f }));
            if (!withDamage) continue;
            // The damaged position is stored as a displacement. It is turned but not moved,
            // because the translation cancels out in the difference of two points. The damaged
            // normal below is stored whole.
            EXPECT_NEARLY(Read<GmVec3>(1, 8 + i, 12), (to.Pos - from.Pos).MultMat3(place));
            EXPECT_NEARLY(Read<GmVec3>(1, 8 + i, 48), GmVec3(to.Normal).MultMat3(place));
            // "dBody" has no damaged tree, so its vertices stay where they are when the car is
            // damaged.
            EXPECT_EQ(Read<GmVec3>(1, i, 12), GmVec3());
        }
        for (u32 i = 0; i < 36; ++i) EXPECT_EQ(Visual(1).GetIndexArray()[36 + i], intact->GetIndexArray()[i] + 8);

        // Building again from the same solid must give the same bytes, and the source must come
        // out unchanged, as the comparison after the loop shows.
        const std::vector<u8> first = SaveFile(*Body.Solid);
        for (int again = 0; again < 2; ++again) EXPECT_TRUE(Build(*solid) && SaveFile(*Body.Solid) == first);
    }
    EXPECT_EQ(SaveFile(*solid), solidFile);

    // The mesh of the loose hood, and the box of its joint, are in the space of the joint.
    const CPlugVisual& loose = *Body.PartSolids[kVehicleHood]->ShadedGeoms.at(1).Visual;
    // The joint is at (0, 1, 0) and the tree at (0.5, 1, 0), so seen from the joint the tree is at
    // (0.5, 0, 0) with the same turn. The last build was with damage, and the loose hood has the
    // damaged shape.
    const GmVec3 inJoint = GmVec3(damaged->GetVertexArray()[7].Pos).MultIso4(At(0.5f, 0, 0, 1));
    EXPECT_NEARLY(loose.FindVertexData<GmVec3>(EPlugVertexUsage::Position)[7], inJoint);
    // The left edge comes from "sHood" at the joint itself. The right edge comes from "dHood",
    // about 0.5 + 0.138 = 0.638; the longer damaged box would reach further, so the joint's box
    // covers only intact shapes.
    EXPECT_NEAR(Body.JointBoxes[0].Min().x, -0.1f, 1e-6f);
    EXPECT_NEAR(Body.JointBoxes[0].Max().x, 0.5f + 0.1f * (std::sin(1.f) + std::cos(1.f)), 1e-6f);
}

// Artists make a right door by mirroring the left one, and often leave a scale in the tree.
TEST_F(VehicleBody, JointsAndExhaustsHaveNoScale)
{
    // One negative factor makes the place a mirrored one, and no two axes have the same scale.
    GmIso4 place;
    place.SetDiagTrans({ -0.5f, 4, 10 }, {}).RotateY(1);
    place.Transl = { -1, 1, 0 };
    ASSERT_TRUE(Build(
        { { "sRDoor", MakeBoxVisual(), place }, { "@sRDoor", MakeBoxVisual(), place }, { "Exhaust1", {}, place } }));
    EXPECT_NEARLY(Body.ExhaustLocations.at(0), At(-1, 1, 0, 1));
    EXPECT_NEARLY(Body.Solid->Skel->RefGlobalJoints.at(0), At(-1, 1, 0, 1));
    // The scale moves from the joint into the vertices: the half size of 0.1 becomes 0.05, 0.4 and
    // 1.
    EXPECT_NEARLY(Body.JointBoxes[0].HalfDiag, (GmVec3{ 0.05f, 0.4f, 1 }));
    const CPlugVisual& loose = *Body.PartSolids[kVehicleRDoor]->ShadedGeoms.at(0).Visual;
    EXPECT_NEARLY(loose.GetBBox().HalfDiag, (GmVec3{ 0.05f, 0.4f, 1 }));
    EXPECT_NEARLY(Read<GmVec3>(0, 0, 36), (GmVec3{ -1, 0, 0 }).MultMat3(At(0, 0, 0, 1)));
}

TEST_F(VehicleBody, SecondFrameOfAVisualIsItsDamagedShape)
{
    const auto visual = MakeBoxVisual({ {}, { 1, 1, 1 } }, 16);
    visual->FrameIndexRanges = { { 0, 0, 36 }, { 8, 0, 36 } };
    // Vertex 11 is vertex 3 of the second frame, 8 + 3. Lowering it by 0.25 must come out as the
    // displacement of vertex 3, and only the 8 intact vertices remain.
    visual->GetVertexArray()[11].Pos.y -= 0.25f;
    ASSERT_TRUE(Build({ { "sBody", visual } }));
    EXPECT_EQ(Visual(0).GetVertexCount(), 8u);
    EXPECT_EQ(Read<GmVec3>(0, 3, 12), (GmVec3{ 0, -0.25f, 0 }));
}

TEST_F(VehicleBody, DamagedBodyGetsZonesAndDetachableParts)
{
    // The same visual serves as intact and damaged shape, so nothing moves, but the body still
    // counts as one with damage.
    const auto body = MakeBoxVisual(GmBoxAligned().SetMinMax({ -1, 0, -2 }, { 1, 1.4f, 2 }));
    ASSERT_TRUE(Build({ { "sBody", body },
                        { "@sBody", body },
                        { "sHood", MakeBoxVisual({ { 0, 1, 1 }, { 0.8f, 0.02f, 0.6f } }) },
                        { "sTrunk", MakeBoxVisual({ { 0, 1, -1 }, { 0.5f, 0, 0 } }) } }));
    EXPECT_EQ(Body.Solid->DamageZoneCount, 9u);
    EXPECT_NEARLY(Read<GmVec3>(0, 7, 0), (GmVec3{ 1, 1.4f, 2 }));
    EXPECT_EQ(Read<u8>(0, 7, 33), 4);
    EXPECT_EQ(Read<u8>(0, 7, 34), 3);
    // The weights fit squared distances of 0.49 and 1.49 from this corner: the nearer zone gets
    // 1.49 / 1.98 = 0.752525.
    EXPECT_NEARLY(Read<GmVec2>(0, 7, 24), (GmVec2{ 0.752525f, 0.247475f }));
    EXPECT_NEARLY(Body.SideLocations[0], At(-1, 0.7f, 0, -kPi / 2));

    const GmRigidBodyParams& hood = Body.PartBodies[kVehicleHood];
    // These are the values of a solid box of mass 1. Around x, for example, the inertia is (0.02²
    // + 0.6²) / 3 = 0.12013, and its inverse is 8.324.
    EXPECT_NEAR(hood.InvInertia.RotL1C1, 8.324f, 1e-3f);
    EXPECT_NEAR(hood.InvInertia.RotL2C2, 3, 1e-3f);
    EXPECT_NEAR(hood.InvInertia.RotL3C3, 4.685f, 1e-3f);
    EXPECT_NEARLY(hood.CenterOfMass, (GmVec3{ 0, 1, 1 }));
    EXPECT_NEARLY(Body.PartSurfaces[kVehicleHood]->GetLocalBox(), (GmBoxAligned{ { 0, 1, 1 }, { 0.8f, 0.02f, 0.6f } }));
    // The trunk is a line along x, so its inertia around x is 0, and a plain inverse would be
    // infinite.
    EXPECT_TRUE(std::isfinite(Body.PartBodies[kVehicleTrunk].InvInertia.RotL1C1));
    EXPECT_FALSE(Body.PartSolids[kVehicleLDoor]);
}

TEST_F(VehicleBody, PlacesItsLights)
{
    for (auto* light : { &Shared.Look.LightRear, &Shared.Look.ProjShadow, &Shared.Look.ProjWheelShadow })
        *light = new CPlugLight;
    const std::vector<SCarTree> trees = { { "LightFProj" }, // `Shared.Look` has no light for this tree
                                          { "LightRL", nullptr, At(1, 0, -2) },
                                          { "FakeShad", MakeBoxVisual({ { 0, 5, 0.5f }, { 1, 1, 2 } }) },
                                          { "FLFakeShad" },
                                          { "RLFakeShad", nullptr } };
    ASSERT_TRUE(Build(trees));
    EXPECT_EQ(Body.Solid->Lights.size(), 2u);
    // The index belongs to "FLFakeShad", the last shadow that was placed. "RLFakeShad" has no
    // geometry and only leaves a message, without making the build fail.
    EXPECT_EQ(Body.FakeShadowLightIndex, 1);
    EXPECT_EQ(Messages, "Tree RLFakeShad : Tree has no geometry.");

    Options.Quality = kVehicleMedium;
    ASSERT_TRUE(Build(trees));
    // Below high quality the shadows of the wheels are left out. The rear light is not counted in
    // either build, because it becomes a locator.
    ASSERT_EQ(Body.Solid->Lights.size(), 1u);
    EXPECT_NEARLY(Body.Solid->Lights[0].Location, (GmIso4{ { 1, 0, 0, 0, 0, -1, 0, 1, 0 }, { 0, 0, 0.5f } }));
    // The light looks down, so the tree's half sizes in x and z, 1 and 2, span the frustum, and
    // the tree's height plays no part in it.
    EXPECT_EQ(Body.FakeShadowFrustum, (GmFrustum{ true, -1, -2, -0.1f, 1, 2, 0.1f }));
    EXPECT_EQ(Body.Solid->Locators.at(0).Name, CMwId("RLLight"));
}

TEST(VehicleZones, FindsTheTwoNearestZonesInOrder)
{
    u32 seed = 1;
    const auto point = [&] { // all points lie on a grid, so that often several zones are equally near
        const auto number = [&] { return std::floor(GmRandRealSeeded(&seed, -2, 3)); };
        return GmVec3{ number(), number(), number() };
    };
    for (int i = 0; i < 500; ++i) {
        std::array<GmVec3, 9> points;
        std::ranges::generate(points, point);
        const GmVec3 position = point();
        std::array<u8, 9> order;
        std::iota(order.begin(), order.end(), 0);
        // A stable sort keeps equally near zones in the order of their numbers, so on a tie the
        // lower number is expected first.
        std::ranges::stable_sort(order, {}, [&](u8 zone) { return SquaredLength(points[zone] - position); });
        const SPlugVehicleZoneBinding binding = FindTwoNearestZones(points, position);
        ASSERT_EQ(binding.Zones[0], order[0]);
        ASSERT_EQ(binding.Zones[1], order[1]);
    }
}

TEST(VehicleZones, FirstZoneGetsAllWeightInDegenerateCases)
{
    // The three cases are two zones at distance 0, a single zone, and a position that is not a
    // number.
    const GmVec3 points[] = { { 1, 0, 0 }, { 1, 0, 0 } };
    const SPlugVehicleZoneBinding bindings[] = { FindTwoNearestZones(points, points[0]),
                                                 FindTwoNearestZones({ points, 1 }, {}),
                                                 FindTwoNearestZones(points, { NAN, 0, 0 }) };
    for (const SPlugVehicleZoneBinding& binding : bindings) {
        EXPECT_EQ(binding.Zones[0], 0);
        EXPECT_LE(binding.Zones[1], 1);
        EXPECT_EQ(binding.Weights[0], 1);
        EXPECT_EQ(binding.Weights[1], 0);
    }
}

// Most solids of artists have no dents.
TEST_F(VehicleBody, SolidsWithoutDentsHaveZonesAndDetachableParts)
{
    const auto body = MakeBoxVisual(GmBoxAligned().SetMinMax({ -1, 0, -2 }, { 1, 1.4f, 2 }));
    ASSERT_TRUE(Build({ { "sBody", body }, { "sLDoor" } }));
    // The solid itself gets no zones, but the points of the zones are still stored in the body,
    // and zones can be looked up from them.
    EXPECT_EQ(Body.Solid->DamageZoneCount, 0u);
    EXPECT_EQ(FindTwoNearestZones(Body.DamageZonePoints, { 1, 0.7f, 1.9f }).Zones[0], 4);
    EXPECT_EQ(Body.SideLocations[1].Transl.x, 1);
    EXPECT_TRUE(Body.PartSolids[kVehicleLDoor] && Body.PartSurfaces[kVehicleLDoor]);
}
