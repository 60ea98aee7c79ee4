#pragma once

#include "scene/helpers/scene_helpers.h"
#include "scene/vehicles/debug/car_physics_page.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"

class SVehicleVis;

// Shows how one car drives. Records what that car does, and draws it beside earlier recordings.
class CSceneHelperMgrPhyVehicle : public CSceneHelperMgr {
    MW_CLASS(CSceneHelperMgrPhyVehicle, CSceneHelperMgr)

    ~CSceneHelperMgrPhyVehicle() override { RecordOnly(kNone); }
    bool CanShow(const CScene& scene) const override;
    void Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene) override;

    enum EMode : u32 { Nothing, Page, PageAndScene, InScene, kModeCount };
    // Switches to the next mode. Returns false if the new mode is `Nothing`, which follows the last mode.
    bool NextMode() { return (m_Mode = EMode((m_Mode + 1) % kModeCount)) != 0; }
    EMode GetMode() const { return m_Mode; }
    size_t GetLoadedRecordingCount() const { return m_LoadedRecordings.size(); }

private:
    static constexpr u32 kNone = 0xFFFFFFFF;

    void CarDebugDataSaveAs0() {} // does nothing: recordings can only be loaded
    void CarDebugDataSaveAs1() {}
    void CarDebugDataLoad0() { LoadRecording(0); }
    void CarDebugDataLoad1() { LoadRecording(1); }
    void CarDebugDataDeleteAll() { m_LoadedRecordings.clear(); }
    void LoadRecording(u32 fileNumber);

    // Records only the car with this index. Returns the car, or null if it does not exist or has no body.
    CSceneVehicleCarPhy* RecordOnly(u32 index);
    void DrawInScene(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set);
    void DrawRecordings(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set) const;
    void DrawTrails(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set);
    void DrawDamage(const SVehicleVis& vehicle, const SSceneHelperDrawSet& set) const;

    u32 VehicleFocusedIndex = 0;
    float HelpersDisplayScale = 5, LoadScale = 0.1f, ReplacementDisplayScale = 1, RadiusLoadScale = 0.005f, LoadMin = 2;
    bool DrawCurvesFront = false, DrawCurvesBack = false;
    bool DrawVehicleBBox = false, DrawDriveReferential = false, DrawLoad = false;
    bool DrawCarVisual = false, DrawEnvRays = false;
    // DrawSimulationFrame is the number of the recorded step that is drawn. 0: the forces and contacts of all steps;
    // kNone: the latest step, but nothing of the recordings from files.
    u32 LastSimulationFrame = 0, DrawSimulationFrame = kNone;
    bool DisplayPlayingCarDebugData = true;
    u32 DisplayReplayCarDebugData0 = 0, DisplayReplayCarDebugData1 = 1;
    bool DrawVertexDamageWeights = false, DrawSolid2DamageWeights = false;
    u32 VertexDamagePartIndex = 0;
    SCarViewSettings m_Settings;

    struct STrailLine {
        GmVec3 From, To;
        bool IsSlipping;
    };
    EMode m_Mode = PageAndScene;
    CMwNodLink<CSceneMgrVehiclePhy> m_Vehicles;
    CCarPhysicsPage m_Page;
    std::vector<std::unique_ptr<SCarDebugData>> m_LoadedRecordings;
    SCarDebugRing<STrailLine, 1000> m_Trail;
    GmIso4 m_PrevLocation;
};
