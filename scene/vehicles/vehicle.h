#pragma once

#include "scene/vehicles/visuals/vehicle_vis.h"

// Anything that is driven through a scene. `PhyModel` tells how it is simulated, and an SVehicleVis of the scene shows
// it.
class CSceneVehicle : public CSceneMobil {
    MW_CLASS(CSceneVehicle, CSceneMobil)

    void SetControlKind(EControl control) override { m_Control = control; }
    EControl GetControlKind() const override { return m_Control; }
    void ResetState(bool isFull) override;
    GmVec3 GetVisVelocity() const override { return m_Vis ? m_Vis->CurState.Velocity : GmVec3(); }
    float GetInputSteer() const override { return m_Inputs.Steer; }
    void SetInputSteer(float steer) override { m_Inputs.Steer = steer; }
    void SetInputGas(float gas) override { m_Inputs.Gas = gas; }
    void SetInputBrake(float brake) override { m_Inputs.Brake = brake; }
    void RequestHorn() override;
    bool HasMovedSinceState() const override { return m_Vis && m_Vis->HasMovedSinceSample(); }

    void GetBBox(GmBoxAligned* box) const override { *box = PhyModel ? PhyModel->BBox : GmBoxAligned(); }
    bool GetIsVisible() const override { return false; } // an SVehicleVis shows the vehicle, not the mobil itself
    void SetIsVisible(bool) override {}

    SVehicleVis* GetVis() const { return m_Vis; }          // null outside a scene, and in one that shows no vehicles
    static SVehicleVis* FindVis(const CSceneMobil* mobil); // null also for a mobil that is no vehicle
    const SVehicleInputs& GetInputs() const { return m_Inputs; }

    CMwNodRef<CPlugVehiclePhyModel> PhyModel;
    CMwNodRef<CSceneVehicleVisModelHandle> VehicleVisModelhandle;
    SVehicleVisParams VisParams; // changes take effect when the vehicle next enters a scene

protected:
    SVehicleInputs m_Inputs;
    SVehicleVis* m_Vis = nullptr;

private:
    EControl m_Control = EControl::None;
};
