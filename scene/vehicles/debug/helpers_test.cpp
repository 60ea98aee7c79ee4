/*
 * Runs the debug helpers on cars in a small test scene and counts the lines they draw. The fixture
 * hands each helper two fresh draw sets, one for the overlay and one for the scene, and looks only
 * at the lines of the scene. Tests of the car view follow a fixed order: a first Draw turns
 * recording on, then the simulation steps, then another Draw shows what was recorded. Members and
 * actions are reached by name, so the class tables are tested too.
 */
#include "core/class_registry.h"
#include "core/members/member_path.h"
#include "core/stream.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/vehicles/debug/helper_mgr_phy_vehicle.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"
#include "tests/car_scene.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

namespace {

struct VehicleHelpers : testing::Test, SCarScene {
    // Returns how many lines the helper draws into the scene.
    size_t Draw(CSceneHelperMgr& helper)
    {
        // The set is taken before the helper draws and read afterwards. Each line has two entries
        // in the index array, hence the division by 2.
        const SSceneHelperDrawSet& set = InScene.TakeDrawSet();
        helper.Draw(*Scene, Overlay.TakeDrawSet(), set);
        return set.Lines0->GetIndexArray().size() / 2;
    }
    static CMwNodRef<CSceneHelperMgr> Make(u32 classId)
    {
        return static_cast<CSceneHelperMgr*>(CreateNodByClassId(classId));
    }

    CSceneHelperDrawer Overlay{ 2 }, InScene{ *Scene };
};

TEST_F(VehicleHelpers, DrawDebugLinesForTheFocusedCar)
{
    const CMwNodRef<CSceneHelperMgrPhyVehicle> view = new CSceneHelperMgrPhyVehicle;
    // Goes once round all modes from the default 2. The last NextMode leaves the view in mode 3,
    // InScene, for the rest of the test.
    for (const u32 mode : { 2, 3, 0, 1, 2 }) {
        EXPECT_EQ(view->GetMode(), mode);
        view->NextMode();
    }
    const auto car = AddCar(), other = AddCar();
    other->SetLocation({ {}, { 50, 0, 0 } });
    car->SetInputGas(1);
    // Gives the car its DebugData. Without this Draw, the 20 steps below would leave nothing to
    // show.
    Draw(*view);
    Step(20);
    ASSERT_TRUE(car->GetCarPhy()->DebugData);
    EXPECT_FALSE(other->GetCarPhy()->DebugData);
    const size_t lineCount = Draw(*view);
    EXPECT_GT(lineCount, 5u);
    view->SetMemberText("DrawSimulationFrame", u"0"); // 0: the forces and contacts of all steps
    // The earlier count covers the latest step only, this one the forces and contacts of 20 steps,
    // so it must be several times as large.
    EXPECT_GT(Draw(*view), 5 * lineCount);

    // The two cars have the indices 0 and 1. Index 2 fits neither, so nothing is drawn and the
    // first car loses its data.
    view->SetMemberText("VehicleFocusedIndex", u"2");
    EXPECT_EQ(Draw(*view), 0u);
    EXPECT_FALSE(car->GetCarPhy()->DebugData);
}

TEST_F(VehicleHelpers, PageModeDrawsNoLines)
{
    const CMwNodRef<CSceneHelperMgrPhyVehicle> view = new CSceneHelperMgrPhyVehicle;
    const auto car = AddCar();
    while (view->GetMode() != CSceneHelperMgrPhyVehicle::Page) view->NextMode();
    Draw(*view);
    // Lifts the car by 1, so that it falls and touches the ground during the 100 steps.
    car->SetLocation({ {}, { 0, 1, 0 } });
    Step(100);
    // The reference stays valid over the next Draw, because the focused car keeps its data object.
    const SCarDebugData& data = *car->GetCarPhy()->DebugData;
    EXPECT_GT(data.Contacts.Count, 0u);
    EXPECT_EQ(Draw(*view), 0u);
    EXPECT_EQ(data.Contacts.Count + data.FilteredContacts.Count + data.Impulses.Count, 0u);
}

// All switches of the helper are on while a car drives.
TEST_F(VehicleHelpers, CanDrawWithAllSwitchesOn)
{
    const CMwNodRef<CSceneHelperMgrPhyVehicle> view = new CSceneHelperMgrPhyVehicle;
    // Goes through the class table, so a Bool member added later is switched on here as well.
    for (const SMwMemberInfo& member : view->GetClassInfo().Members)
        if (member.Type == EMwParam::Bool) view->SetMemberText(member.Name, u"True");
    PhyModel->Tuning.NormalEnv = true;
    const auto car = AddCar();
    for (int i = 0; i < 30; ++i) {
        car->SetInputGas(1);
        Draw(*view);
        Step();
    }
    EXPECT_GT(Draw(*view), 50u);
}

TEST_F(VehicleHelpers, CanLoadButNotSaveRecordings)
{
    CInstallation files;
    const CMwNodRef<CSceneHelperMgrPhyVehicle> view = new CSceneHelperMgrPhyVehicle;
    const auto run = [&](const char* action) {
        SMwMemberPath path;
        // A failed ASSERT_EQ leaves only the lambda, not the whole test.
        ASSERT_EQ(path.SetFromText(*view, action), 0);
        view->ParamSetByPath(path, nullptr);
    };
    run("CarDebugDataSaveAs0");
    EXPECT_FALSE(files->GetDataFolder()->GetFidByPath(u"CarDbg0.CarDbg.dat"));
    run("CarDebugDataLoad0"); // the file is missing
    run("CarDebugDataLoad1");
    // Missing files still add an empty recording each.
    EXPECT_EQ(view->GetLoadedRecordingCount(), 2u);
    run("CarDebugDataDeleteAll");
    EXPECT_EQ(view->GetLoadedRecordingCount(), 0u);
}

TEST_F(VehicleHelpers, NetworkHelperDrawsEachReceivedSample)
{
    const CMwNodRef<CSceneHelperMgr> view = Make(ClassIdOf<CSceneHelperMgrNetwork>);
    const auto ghost = AddCar(CSceneMobil::EControl::Extrapolated);
    EXPECT_EQ(Draw(*view), 0u);
    constexpr size_t kSquare = 4;
    for (u32 count = 1; count <= 3; ++count) {
        CClassicBufferMemory sample(std::vector<u8>(68));
        ASSERT_TRUE(ghost->ConsumeSample({ sample, count * 100 }, 12));
        // Each sample is drawn as a square of 4 lines, and each neighbouring pair is joined by one
        // more: 4, 9 and 14 lines for 1, 2 and 3 samples.
        EXPECT_EQ(Draw(*view), count * kSquare + count - 1);
    }
}

} // namespace
