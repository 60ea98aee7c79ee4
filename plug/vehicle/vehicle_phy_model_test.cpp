/*
 * Checks the vehicle's physics model from its files to its rigid body. MakeSolid and SCar supply a
 * solid and a car whose wheel names match, so that UpdateCache can tie them together: part 0 is
 * the body and part i + 1 is wheel i. The shape tests set measures or tuning values first, then
 * call UpdateCache or load a saved car, and look at the wheels and the parts of Surface. The tests
 * at the end feed in damaged or newer files and read the log to see why they were refused.
 */
#include "plug/vehicle/vehicle_phy_model.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "core/ref_buffer.h"
#include "plug/geometry/solid.h"
#include "plug/physics/surface.h"
#include "plug/vehicle/vehicle_car_phy_tuning.h"
#include "plug/vehicle/vehicle_material.h"
#include "plug/vehicle/vehicle_vis_model_shared.h"
#include "tests/fixtures.h"
#include "tests/members.h"

#include <gtest/gtest.h>

namespace {

// The order is that of SetSimplifiedWheels, which puts the third wheel at -BackWheelX and the
// fourth at BackWheelX.
constexpr const char* kWheelNames[] = { "FL", "FR", "RR", "RL" };

// Returns a solid whose first part is the body. Then come the wheels: two spheres, an ellipsoid and a box.
CMwNodRef<CPlugSolid> MakeSolid()
{
    const CMwNodRef<CPlugTree> root(new CPlugTree);
    root->Flags.IsCollidable = true;
    const auto add = [&](const char* name, EGmSurfType type) {
        CPlugTree* const tree = new CPlugTree;
        root->AddChild(tree);
        tree->SetIdName(name);
        tree->Flags.IsCollidable = true;
        tree->Surface = new CPlugSurface;
        tree->Surface->OnCreate();
        tree->Surface->SetGmSurf(GmSurf::CreateByType(type));
    };
    add("Body", EGmSurfType::Sphere);
    using enum EGmSurfType;
    // The types differ because MakeWheelShape treats them differently: spheres and ellipsoids are
    // resized, while a box only takes the tyre's surface.
    for (int i = 0; EGmSurfType type : { Sphere, Sphere, Ellipsoid, Aabb }) add(kWheelNames[i++], type);
    const CMwNodRef<CPlugSolid> solid(new CPlugSolid);
    solid->SetTree(root.Get());
    return solid;
}

// A car with four wheels, of which the front ones steer.
struct SCar : CPlugVehiclePhyModel {
    SCar()
    {
        for (const char* name : kWheelNames) Wheels.emplace_back().WheelSurfaceTreeId = CMwId(name);
        Wheels[0].WheelIsSteering = Wheels[1].WheelIsSteering = true;
        Tunings = new CPlugVehiclePhyTunings;
        Tunings->Add(&Tuning);
    }
    // The initializer runs before the constructor's body, so the tuning exists when it is added to
    // the list.
    CPlugVehicleCarPhyTuning& Tuning = *new CPlugVehicleCarPhyTuning;
};

// A part that is missing or of another shape throws here, so a test cannot go on with the wrong
// one.
template <class Shape = GmSurfSphere> const Shape& PartOf(const CPlugVehiclePhyModel& model, u32 part)
{
    return dynamic_cast<const Shape&>(*model.Surface->GetCompound()->Parts.at(part).Surf);
}

} // namespace

TEST(VehiclePhyModel, MembersAreSavedAndLoaded)
{
    ExpectMembersSurviveFile(CPlugVehiclePhyModel::ClassInfo, { "DoRestituteMTV" });
}

TEST(VehiclePhyModel, WheelsMatchTheirShapesWithoutSimplifiedModel)
{
    const CMwNodRef<CPlugSolid> solid = MakeSolid();
    const auto& trees = solid->GetTree()->GetChilds();
    trees[1]->SetLocation({ {}, { 1, 0.4f, 2 } });
    static_cast<GmSurfSphere&>(*trees[1]->Surface->ShareGmSurf()).Radius = 0.4f;
    trees[3]->SetLocation({ {}, { -1, 0.5f, -2 } });
    static_cast<GmSurfEllipsoid&>(*trees[3]->Surface->ShareGmSurf()).Radii = { 0.2f, 0.6f, 0.6f };
    SCar car;
    car.m_UseSimplifiedCarModel = false;
    car.SurfSolid = solid;
    car.UpdateCache();
    // A sphere's box is as wide as it is high, so its half width equals its radius. The ellipsoid
    // has 0.2 along x and 0.6 along y.
    const struct {
        u32 Wheel;
        GmVec3 Center;
        float Radius, HalfWidth;
    } expected[] = { { 0, { 1, 0.4f, 2 }, 0.4f, 0.4f }, { 2, { -1, 0.5f, -2 }, 0.6f, 0.2f } };
    for (const auto& [index, center, radius, halfWidth] : expected) {
        const SPlugVehicleWheel& wheel = car.Wheels[index];
        EXPECT_EQ(wheel.Center, center);
        EXPECT_FLOAT_EQ(wheel.Radius, radius);
        EXPECT_FLOAT_EQ(wheel.HalfWidth, halfWidth);
        EXPECT_EQ(wheel.GroundPoint, center - GmVec3({ 0, radius, 0 }));
    }
    EXPECT_EQ(PartOf<GmSurfEllipsoid>(car, 3).Radii, (GmVec3{ 0.2f, 0.6f, 0.6f }));
}

TEST(VehiclePhyModel, CarsThatShareASolidHaveTheirOwnWheels)
{
    const CMwNodRef<CPlugSolid> solid = MakeSolid();
    // Saved before the cars use the solid, to show further down that neither of them changed it.
    const std::vector<u8> solidFile = Save(*solid);
    SCar small, large;
    small.FrontWheelRadius = 0.3f;
    small.BackWheelHalfWidth = 0.25f;
    // Only the low byte reaches the shape: 260 - 256 = 4.
    large.Tuning.TireMaterial = 256 + 4;
    for (SCar* car : { &small, &large }) {
        car->SurfSolid = solid;
        car->UpdateCache();
    }
    EXPECT_EQ(PartOf(small, 1).Radius, 0.3f);
    EXPECT_EQ(PartOf(large, 1).Radius, 0.5f);
    EXPECT_EQ(PartOf<GmSurfEllipsoid>(small, 3).Radii, (GmVec3{ 0.25f, 0.5f, 0.5f }));
    // The body is no wheel, so it keeps its size and surface.
    EXPECT_EQ(PartOf(small, 0).Radius, 1);
    EXPECT_EQ(PartOf(small, 0).SurfaceId, 0);
    // The box takes its surface from the tuning, which gives 9 here because `small` leaves
    // TireMaterial at its default.
    EXPECT_EQ(PartOf<GmSurfAabb>(small, 4).SurfaceId, 9);
    EXPECT_EQ(PartOf<GmSurfAabb>(large, 4).SurfaceId, 4);
    EXPECT_EQ(ToHex(Save(*solid)), ToHex(solidFile));

    // Loading calls OnArchiveRead, so the computed fields are there without a call to UpdateCache.
    CPlugVehiclePhyModel loaded;
    ASSERT_TRUE(Load(loaded, Save(small)));
    EXPECT_EQ(loaded.WheelOfSurfacePart, (std::vector<u32>{ loaded.kNoWheel, 0, 1, 2, 3 }));
    EXPECT_EQ(loaded.Wheels.at(2).SurfacePartIndex, 3);
    EXPECT_EQ(loaded.Wheels[2].GroundPoint, (GmVec3{ -1, 0, -1 }));
    EXPECT_EQ(loaded.Wheels[0].Center, (GmVec3{ 1, 0.3f, 1 }));
    EXPECT_EQ(PartOf(loaded, 1).Radius, 0.3f);
}

TEST(VehiclePhyModel, WheelShapesStayUnchangedWithoutSizesAndTuning)
{
    SCar car;
    car.SurfSolid = MakeSolid();
    car.m_UseSimplifiedCarModel = false;
    // The list has one tuning, so index 1 selects none and the shapes keep their surface.
    car.Tunings->SelectedIndex = 1;
    car.UpdateCache();
    EXPECT_EQ(PartOf(car, 1).Radius, 1);
    EXPECT_EQ(PartOf(car, 1).SurfaceId, 0);
}

TEST(VehiclePhyModel, TheTuningSaysWhichWheelsDrive)
{
    SCar car;
    // Only this flag counts under None. Traction takes the two steering wheels, Propulsion the
    // other two and 4Wd all four.
    car.Wheels[3].WheelIsDriving = true;
    const struct {
        const char16_t* Model;
        u32 Count;
        bool FirstDrives;
    } cases[] = { { u"None", 1, false }, { u"Traction", 2, true }, { u"Propulsion", 2, false }, { u"4Wd", 4, true } };
    for (const auto& [model, count, firstDrives] : cases) {
        ASSERT_EQ(car.SetMemberText("Tunings.Tunings[0].DriveModel", model), 0);
        EXPECT_EQ(car.CountDrivingWheels(), count);
        EXPECT_EQ(car.IsWheelDriving(0), firstDrives);
    }
    // This tuning is not one for cars, so the wheels' own flags count again.
    car.Tunings->Tunings[0] = new CPlugVehiclePhyTuning;
    EXPECT_EQ(car.CountDrivingWheels(), 1u);
}

TEST(VehiclePhyModel, SelectedIndexStaysValidWhenTuningsAreRemoved)
{
    CPlugVehiclePhyTunings list;
    SMwMemberPath path;
    ASSERT_EQ(path.SetFromText(list, "Tunings"), 0);
    for (int i = 0; i < 3; ++i) list.ParamAddByPath(path, new CPlugVehiclePhyTuning);
    list.SelectedIndex = 2;
    // Index 3 is out of range, so nothing is removed. Removing 2 leaves two entries and the
    // selection falls to 1; removing 0 then leaves one and it falls to 0, where it stays when the
    // list is emptied.
    for (const auto& [removed, selected] : { std::pair(3u, 2u), { 2, 1 }, { 0, 0 }, { 0, 0 } }) {
        list.ParamSubByPath(path, &removed);
        EXPECT_EQ(list.SelectedIndex, selected);
    }
    EXPECT_TRUE(list.Tunings.empty());
}

TEST(VehiclePhyModel, SurfacesWithoutMaterialUseTheFirstMaterial)
{
    CPlugVehiclePhyModel saved, model;
    EXPECT_FALSE(model.GetMaterial(0));
    saved.OnCreate();
    // With the material from OnCreate, the ids are 0, 5, 5 and 200 at indices 0 to 3. The last 5
    // wins, and 200 lies outside the table.
    for (u8 id : { 5, 5, 200 }) {
        CPlugVehicleMaterial* const material = new CPlugVehicleMaterial;
        material->MaterialId = id;
        saved.Materials->Add(material);
    }
    ASSERT_TRUE(Load(model, Save(saved)));
    ASSERT_EQ(model.GetMaterialCount(), 4u);
    EXPECT_EQ(model.GetMaterial(5), model.Materials->GetAt(2));
    for (u32 id : { 6, 200 }) EXPECT_EQ(model.GetMaterial(id), model.Materials->GetAt(0));
}

TEST(VehiclePhyModel, CenterOfMassLiesBetweenTheWheels)
{
    SCar car;
    car.FrontWheelZ = 1.2f;
    car.BackWheelZ = -1.5f;
    car.GroundY = 0.25f;
    car.Tuning.CenterOfMassY = 0.5f;
    car.UpdateCache();
    const GmRigidBodyParams body = ComputeCarRigidBody(car, car.Tuning);
    EXPECT_EQ(body.Mass, 800);
    EXPECT_EQ(body.InvInertia, GmMat3().Scale(6));
    EXPECT_EQ(body.CenterOfMass.y, 0.75f);
    // Halfway between the axles: (1.2 - 1.5) / 2. A normed value of 1 adds half their distance,
    // 1.35, and so reaches the front axle.
    EXPECT_NEAR(body.CenterOfMass.z, -0.15f, 1e-6);
    car.Tuning.CenterOfMassZNormed = 1;
    EXPECT_FLOAT_EQ(ComputeCarRigidBody(car, car.Tuning).CenterOfMass.z, 1.2f);
}

TEST(VehiclePhyModel, CarsWithoutMassOrWheelsGetADefaultRigidBody)
{
    CPlugVehicleCarPhyTuning tuning;
    ASSERT_TRUE(Load(tuning, R"(02 D0 0E 09  00 00 00 00  00 00 00 00  00 00 80 3F
        0B D0 0E 09  00 00 C0 7F  00 00 00 00  00 00 00 00  00 00 80 BF  01 DE CA FA)"));
    const CLogCapture log;
    const GmRigidBodyParams body = ComputeCarRigidBody(CPlugVehiclePhyModel(), tuning);
    EXPECT_EQ(body.Mass, 800);
    EXPECT_EQ(body.InvInertia, GmMat3().Scale(6));
    // Without wheels, CenterOfMassY is used as it is, with no ground height added.
    EXPECT_EQ(body.CenterOfMass, (GmVec3{ 0, 1, 0 }));
    EXPECT_TRUE(log.Text.starts_with("A car cannot have Mass = 0 : 800 is used\n")) << log.Text;
}

TEST(VehicleFiles, DamagedFilesFailWithoutTakingMemory)
{
    CPlugVehicleVisModelShared shared;
    CPlugVehiclePhyModel model;
    CPlugVehicleCarPhyTuning tuning;
    const struct {
        CMwNod& Nod;
        const char *Chunk, *Report;
    } cases[] = {
        { shared, "06 80 0E 09  00 C2 EB 0B", "Corrupted count" }, // 200 million entries
        { shared, "06 80 0E 09  04 00 00 00", "Corrupted count" },
        { model, "00 A0 0E 09  05 00 00 00", "Corrupted count" },
        // This chunk holds a camera instead of a curve.
        { tuning, "24 D0 0E 09  01 00 00 00  00 F0 0E 09  01 DE CA FA", "wrong class" },
    };
    for (const auto& [nod, chunk, report] : cases) {
        std::vector<u8> file = Hex(chunk);
        // The padding lets the chunk id and count be read but leaves 52 bytes after them, too few
        // for five wheels of 12 bytes each.
        file.resize(60);
        const CLogCapture log;
        EXPECT_FALSE(Load(nod, file)) << chunk;
        EXPECT_NE(log.Text.find(report), std::string::npos) << log.Text;
    }
    // The count must be refused before any memory is set aside for it.
    EXPECT_EQ(shared.SharedEntries.capacity() + model.Wheels.capacity(), 0u);
}

// The physics of a vehicle do not load at all if a chunk has a newer version. Objects of most other classes keep what
// was read before the unknown version.
TEST(VehicleFiles, FilesOfNewerProgramsAreRefused)
{
    CPlugVehiclePhyModel model;
    std::string file = ToHex(SaveFile(model));
    // The unchanged file loads, so the refusal below can only come from the version.
    ASSERT_TRUE(LoadFile<CPlugVehiclePhyModel>(Hex(file)));
    // Both texts have 14 characters, so only the version changes and the file keeps its length.
    file.replace(file.find("06 A0 0E 09 03"), 14, "06 A0 0E 09 04");
    const CLogCapture log;
    EXPECT_FALSE(LoadFile<CPlugVehiclePhyModel>(Hex(file)));
    EXPECT_EQ(log.Text, "Physics data was saved by a newer program : version 4, known up to 3\n");
}
