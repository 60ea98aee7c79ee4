/*
 * Declares a car whose physics and visual both belong to managers of the scene and exist only
 * while the car is in one. Methods and tools therefore reach the physics through GetCarPhy, which
 * is null for a car that is not simulated, and each of them has an answer for that case.
 */
#pragma once

#include "scene/vehicles/vehicle.h"

// A car. In a scene it is driven by the physics, or shows the states that come from a recording or another player.
class CSceneVehicleCar : public CSceneVehicle {
    MW_CLASS(CSceneVehicleCar, CSceneVehicle)

    bool HasPhysics() const override { return GetCarPhy() && m_Vis; }
    void ResetState(bool isFull) override;
    void SetPhysicsFrozen(bool isFrozen) override;
    void SetNoEngine(bool hasNone) override;
    float GetFrontSpeedKmh() const override;

    u32 GetStateTime() const override;
    bool WriteState(CClassicBufferMemory& buffer, u32* time, u32 format) override;
    bool ReadState(const SSample& sample, const SSample* next, u64 nowNs, u32 version) override;
    bool ConsumeSample(const SSample& sample, u32 format) override;

    CHmsZone* GetZone() const override;
    const GmIso4* GetLocationPtr(const CSceneSector* sector = nullptr) const override;
    using CSceneObject::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    CMwNodRef<CSceneMobil> Duplicate(CFileBudget*) override { return {}; }

    // Use this instead of `m_CarPhy`, which is not cleared when the car leaves the scene or its
    // manager is deleted. The link to the manager becomes null in both cases.
    CSceneVehicleCarPhy* GetCarPhy() const { return m_PhyManager ? m_CarPhy : nullptr; }

private:
    // A car without physics reports 1 here and for the two other float values below, not 0.
    float GetCurSteer() const { return GetCarPhy() ? m_CarPhy->CurSteer : 1; }
    s32 GetCurGear() const { return GetCarPhy() ? m_CarPhy->CurGear : 0; }
    float GetWantsReverse() const { return GetCarPhy() ? m_CarPhy->WantsReverseGearSmoothed : 1; }
    bool GetIsDeclutching() const { return GetCarPhy() && m_CarPhy->DeclutchTimer > 0; }
    float GetCurRPM() const { return GetCarPhy() ? m_CarPhy->CurRPM : 1; }
    float GetFrontSpeedForTools() const;
    ECarBurnout GetBurnoutMode() const { return GetCarPhy() ? m_CarPhy->BurnoutMode : ECarBurnout::None; }
    bool GetUseRawInputs() const { return GetCarPhy() && m_CarPhy->UseRawInputs; }
    void SetUseRawInputs(bool isRaw);
    // The period is static: setting it through one car changes it for all cars.
    u32 GetTurboRoulettePeriod() const { return CSceneVehicleCarPhy::s_TurboRoulettePeriodMs; }
    void SetTurboRoulettePeriod(u32 ms) { CSceneVehicleCarPhy::s_TurboRoulettePeriodMs = ms; }

    CMwNodLink<CSceneMgrVehiclePhy> m_PhyManager; // the manager that owns `m_CarPhy`
    CSceneVehicleCarPhy* m_CarPhy = nullptr;
};
