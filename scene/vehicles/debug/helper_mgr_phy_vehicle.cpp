/*
 * Picks one car to record and draws what its physics did, next to recordings loaded from files.
 * Each Draw leaves DebugData on the focused car alone, then draws the damage zones, the loaded
 * recordings and the live car into the scene, and last prints the page over it, as far as m_Mode
 * asks for these. CCarRecordingView and CCarPhysicsPage do the detailed drawing; the code here
 * chooses the car, the recording and the step number for them. A car gets its DebugData in the
 * Draw that first focuses it, so earlier steps are not in it.
 */
#include "scene/vehicles/debug/helper_mgr_phy_vehicle.h"

#include "core/text/format.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/colors.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "system/engine.h"

// clang-format off
#define SETTING(name) FIELD_AS(name, m_Settings.name)
// Exposes one element of m_Settings.Forces as a Bool member of its own. The value of the ECarForce
// entry is the index in the array, so the offset holds only while the array has an element for
// each entry used here.
#define FORCE(name) ROW(DrawForce##name, EMwParam::Bool, \
    .Offset = offsetof(Self, m_Settings.Forces) + u32(ECarForce::name) * sizeof(bool))

// Members are found by these names, for example through SetMemberText. SETTING and FORCE rows
// reach into m_Settings but keep the plain name, so a value can move between the class and
// m_Settings without a change for its users.
MW_CLASS_TABLE(CSceneHelperMgrPhyVehicle) = {
    .ClassId = 0x0A054000,
    .Factory = MwNew<CSceneHelperMgrPhyVehicle>,
    .Members = {
        FIELD(VehicleFocusedIndex),
        ACTION(NextMode),
        SETTING(HelpersHalfWidth),
        FIELD(HelpersDisplayScale),
        FIELD(LoadScale),
        SETTING(ForceDisplayScale),
        FIELD(ReplacementDisplayScale),
        SETTING(ImpulseDisplayScale),
        FIELD(RadiusLoadScale),
        FIELD(LoadMin),
        SETTING(Draw2dCurves),
        SETTING(DrawForces3d),
        SETTING(DrawCenterOfMass),
        SETTING(DrawWheelCenters),
        SETTING(DrawVehicleRef),
        FIELD(DrawCurvesFront),
        FIELD(DrawCurvesBack),
        FIELD(DrawVehicleBBox),
        FIELD(DrawDriveReferential),
        SETTING(DrawInputs),
        SETTING(DrawVehicleVel),
        SETTING(DrawVehicleAngularVel),
        SETTING(DrawAvgGroundNormal),
        SETTING(DrawDampers),
        FIELD(DrawLoad),
        FIELD(DrawCarVisual),
        SETTING(DrawWheelRefs),
        FIELD(LastSimulationFrame),
        FIELD(DrawSimulationFrame),
        SETTING(DrawOnlyContact),
        FIELD(DisplayPlayingCarDebugData),
        FIELD(DisplayReplayCarDebugData0),
        FIELD(DisplayReplayCarDebugData1),
        SETTING(DrawBeforeCollisionStates),
        SETTING(DrawAfterCollisionStates),
        SETTING(DrawImpulses),
        SETTING(DrawReplacements),
        SETTING(DrawFilteredReplacements),
        SETTING(DrawContacts),
        SETTING(DrawFilteredContacts),
        SETTING(DrawSurfaceBody),
        SETTING(DrawSurfaceWheels),
        SETTING(DrawNormalEnv),
        FORCE(Absorber),
        FORCE(Gravity),
        FORCE(LateralContactSlowDown),
        FORCE(Burnout),
        FORCE(SideFriction),
        FORCE(MaxSideFriction),
        FORCE(Friction),
        FORCE(BackDirt),
        FORCE(FrontDirt),
        FORCE(SideSlip),
        FORCE(SlopeGain),
        FORCE(Water),
        FORCE(Fake),
        FORCE(Accel),
        FORCE(External),
        FORCE(Inertia),
        FORCE(Brake),
        FORCE(Left),
        FORCE(Front),
        FORCE(SpeedLimit),
        FIELD(DrawVertexDamageWeights),
        FIELD(VertexDamagePartIndex),
        FIELD(DrawSolid2DamageWeights),
        FIELD(DrawEnvRays),
        ACTION(CarDebugDataSaveAs0),
        ACTION(CarDebugDataSaveAs1),
        ACTION(CarDebugDataLoad0),
        ACTION(CarDebugDataLoad1),
        ACTION(CarDebugDataDeleteAll),
    },
};
// clang-format on

bool CSceneHelperMgrPhyVehicle::CanShow(const CScene& scene) const
{
    // Draw follows ScenePhy without testing it, so it relies on this answer.
    return scene.ScenePhy && scene.ScenePhy->MgrVehiclePhy;
}

// Adds a recording from its file. A file that is missing or damaged gives an empty one, so that the recordings after it
// keep their indices.
void CSceneHelperMgrPhyVehicle::LoadRecording(u32 fileNumber)
{
    CSystemFids* const folder = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    const CSystemFid* const fid =
        folder ? folder->GetFidByPath(WidenLatin1(Format("CarDbg%d.CarDbg.dat", s32(fileNumber)))) : nullptr;
    const std::unique_ptr<CClassicBuffer> file = fid ? fid->OpenForReading() : nullptr;
    // The index of a recording is its place in the order of loading, not its file number: if file
    // 1 is loaded first, it gets index 0. Loading a file twice adds a second entry.
    m_LoadedRecordings.push_back(file ? SCarDebugData::LoadOrCreateEmpty(*file) : std::make_unique<SCarDebugData>());
}

// Having DebugData is what marks a car as recorded. Data that the chosen car already has is kept,
// so its steps add up from one Draw to the next, while the data of the other cars is freed. kNone
// matches no index, so the destructor uses it to end all recording.
CSceneVehicleCarPhy* CSceneHelperMgrPhyVehicle::RecordOnly(u32 index)
{
    if (!m_Vehicles) return nullptr;
    const auto cars = m_Vehicles->GetCars();
    for (size_t i = 0; i < cars.size(); ++i) {
        std::unique_ptr<SCarDebugData>& data = cars[i]->DebugData;
        if (i != index)
            data = nullptr;
        else if (!data)
            data = std::make_unique<SCarDebugData>();
    }
    // A car without a body still gets its DebugData above, but null is returned, because the
    // callers read Body->Location without a test.
    return index < cars.size() && cars[index]->Body ? cars[index].get() : nullptr;
}

// RecordOnly has to come first: everything after it reads the car's DebugData and body without a
// test.
void CSceneHelperMgrPhyVehicle::Draw(CScene& scene, const SSceneHelperDrawSet& overlay,
                                     const SSceneHelperDrawSet& inScene)
{
    // Kept in a member because the destructor calls RecordOnly when no scene is at hand.
    m_Vehicles = scene.ScenePhy->MgrVehiclePhy.Get();
    CSceneVehicleCarPhy* const car = RecordOnly(VehicleFocusedIndex);
    if (!car) return;
    const auto* const visuals = scene.GetManager<CSceneMgrVehicleVis>();
    // The same index is used for the list of physics cars and the list of visuals, so both must
    // have the same order. If there are fewer visuals, only the damage zones are left out.
    if (visuals && VehicleFocusedIndex < visuals->GetVehicles().size())
        DrawDamage(*visuals->GetVehicles()[VehicleFocusedIndex], inScene);
    DrawRecordings(*car, inScene);
    SCarDebugData& data = *car->DebugData;
    // Must be set before DrawInScene, which takes it as the step to draw when none is chosen.
    LastSimulationFrame = data.FrameCount;
    if (m_Mode == PageAndScene || m_Mode == InScene)
        DrawInScene(*car, inScene);
    else { // clears the car's impulses and contacts, because only DrawInScene needs them
        // Last and Count are reset together, so that the ring starts again as an empty one and old
        // steps do not show up when the mode goes back to one that draws in the scene.
        data.Impulses.Last = data.Impulses.Count = 0;
        for (auto* ring : { &data.Contacts, &data.FilteredContacts }) ring->Last = ring->Count = 0;
    }
    // Comes after DrawInScene, because DrawTrails draws from the old location to the new one. It
    // is updated in every mode, so that a trail does not begin with a long line from where the car
    // was before a change of mode.
    m_PrevLocation = car->Body->Location;

    if (m_Mode != Page && m_Mode != PageAndScene) return;
    const std::pair<u32, GmVec2> replays[] = { { DisplayReplayCarDebugData0, { 1, 0.5f } },
                                               { DisplayReplayCarDebugData1, { 0, 0.5f } } };
    for (const auto& [index, place] : replays)
        if (index < m_LoadedRecordings.size())
            CCarPhysicsPage::PrintRecording(*m_LoadedRecordings[index], DrawSimulationFrame, place, overlay);
    m_Page.Draw(*car, m_Settings, overlay, scene.GetPeriod() == 0);
}

// Draw calls this whatever the mode is. An index beyond the loaded recordings is skipped, which is
// the normal case before anything is loaded.
void CSceneHelperMgrPhyVehicle::DrawRecordings(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set) const
{
    const CCarRecordingView view(m_Settings, car, set);
    for (const u32 index : { DisplayReplayCarDebugData0, DisplayReplayCarDebugData1 }) {
        if (index >= m_LoadedRecordings.size()) continue;
        if (DrawSimulationFrame != kNone)
            view.DrawStates(*m_LoadedRecordings[index], DrawSimulationFrame, DrawSimulationFrame);
        view.DrawForcesAndContacts(*m_LoadedRecordings[index], DrawSimulationFrame);
    }
}

// Draws the live car. The box, the axes and the load lines use its present location, while the
// states, forces and contacts come from its recorded data.
void CSceneHelperMgrPhyVehicle::DrawInScene(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set)
{
    CPlugVisualIndexedLines& lines = *set.Lines0;
    const float width = m_Settings.HelpersHalfWidth;
    const GmIso4& place = car.Body->Location;
    const SCarDebugData& data = *car.DebugData;
    DrawTrails(car, set);
    if (DrawVehicleBBox) lines.AddAlignedBox(car.PhyModel->BBox, place, kYellow, width);
    // Red is axis 0, blue is axis 1 and green is axis 2, so y is blue and z is green here.
    if (DrawDriveReferential)
        for (const auto& [axis, color] : { std::pair{ 0, kRed }, { 1, kBlue }, { 2, kGreen } })
            lines.AddLineDir(place.Transl, data.DriveReferential[axis], color, width);
    // The line starts at the wheel's center and points along the car's y axis. With a DamperForce
    // of 3 and a ForceDisplayScale of 0.5 it is 1.5 long.
    if (DrawLoad)
        for (u32 i = 0; i < car.WheelCount; ++i)
            lines.AddLineDir(GmVec3(car.Wheels[i].ModelWheel->Center).MultIso4(place),
                             place.GetAxisY() * (car.Wheels[i].DamperForce * m_Settings.ForceDisplayScale),
                             { 1, 0.5f, 1, 1 }, width);
    if (!DisplayPlayingCarDebugData) return;
    // The forces and contacts of a step have the number of the state in which the step ends. The number of the state in
    // which it begins is lower by 1.
    const u32 stepNumber = DrawSimulationFrame == kNone ? LastSimulationFrame : DrawSimulationFrame;
    // A state can only be drawn for one step, so 0, which stands for all steps, falls back to the
    // latest one.
    const u32 shown = stepNumber == 0 ? LastSimulationFrame : stepNumber;
    const CCarRecordingView view(m_Settings, car, set);
    // With a FrameCount of 20 and no chosen step, this asks for state 20 before collisions and
    // state 19 after them. With nothing recorded, shown is 0 and shown - 1 wraps to 0xFFFFFFFF, so
    // DrawStates must cope with a number that has no state.
    view.DrawStates(data, shown, shown - 1);
    // Takes stepNumber and not shown, because here 0 has to arrive as 0 to get all steps.
    view.DrawForcesAndContacts(data, stepNumber);
}

// Adds one short line for each wheel that is switched on, from its place at the last Draw to its
// present one, then draws all lines kept in the ring. Lines already in it are still drawn after a
// switch goes off.
void CSceneHelperMgrPhyVehicle::DrawTrails(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set)
{
    for (u32 i = 0; i < car.WheelCount; ++i) {
        // Wheels 0 and 1 follow DrawCurvesFront, the others DrawCurvesBack.
        if (!(i < 2 ? DrawCurvesFront : DrawCurvesBack)) continue;
        const SCarPhyWheel& wheel = car.Wheels[i];
        const GmVec3& center = wheel.ModelWheel->Center;
        m_Trail.Add() = { GmVec3(center).MultIso4(m_PrevLocation), GmVec3(center).MultIso4(car.Body->Location),
                          wheel.IsSlipping };
    }
    for (const STrailLine& line : m_Trail.GetEntries())
        set.Lines0->AddLine(line.From, line.To, line.IsSlipping ? kRed : GmVec4{ 1, 0.5f, 0, 1 });
}

// Draws the damage zones of the car's body: how damaged each one is, and how far the damage of one reaches.
void CSceneHelperMgrPhyVehicle::DrawDamage(const SVehicleVis& vehicle, const SSceneHelperDrawSet& set) const
{
    const SPlugVehicleVisQuality* const body = vehicle.GetModelBody();
    if (!body) return;
    const SVehicleVisState& state = vehicle.CurState;
    // Takes points in the space of the car's model and places them with the location of the visual
    // state, not with that of the physics body.
    const auto add = [&](const GmVec3& point, float size, const GmVec4& color) {
        set.Sprites0->AddSprite({ .Position = GmVec3(point).MultIso4(state.Location), .Size = size, .Color = color });
    };
    if (DrawSolid2DamageWeights)
        for (size_t i = 0; i < body->DamageZonePoints.size(); ++i) {
            // The level serves as the grey tone: 0 gives black and 1 gives white. DamageLevels is
            // read with the index of the zone point.
            const float level = state.DamageLevels[i];
            add(body->DamageZonePoints[i], 20, { level, level, level, 1 });
        }
    if (!DrawVertexDamageWeights || VertexDamagePartIndex >= body->DamageZonePoints.size()) return;
    add(body->DamageZonePoints[VertexDamagePartIndex], 6, kYellow);
    if (!body->Solid) return;
    for (const CPlugSolid2Model::SShadedGeom& geom : body->Solid->ShadedGeoms) {
        if (!geom.Visual || geom.Visual->VertexStreams.empty()) continue;
        for (const GmVec3& point :
             geom.Visual->VertexStreams[0]->FindVertexData(EPlugVertexUsage::Position).As<const GmVec3>()) {
            // Each vertex belongs to its two nearest zones. It gets a sprite only if the chosen
            // zone is one of them, and the weight sets the red: 0.75 gives { 0.75, 0, 0, 1 }.
            const SPlugVehicleZoneBinding binding = FindTwoNearestZones(body->DamageZonePoints, point);
            for (u32 k = 0; k < 2; ++k)
                if (binding.Zones[k] == VertexDamagePartIndex) add(point, 5, { binding.Weights[k], 0, 0, 1 });
        }
    }
}
