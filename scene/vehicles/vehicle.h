#pragma once

#include "scene/vehicles/visuals/vehicle_vis.h"

// Base of all vehicles but the sailing boats. `PhyModel` tells how a vehicle is simulated. Cars are shown by an
// SVehicleVis of the scene.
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
    bool GetIsVisible() const override { return false; } // the mobil itself draws nothing: an SVehicleVis shows the car
    void SetIsVisible(bool) override {}

    SVehicleVis* GetVis() const { return m_Vis; }          // null for all but cars, and for a car that no scene shows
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
