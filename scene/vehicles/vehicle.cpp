/*
 * Holds what vehicles share, whether or not they are shown: the driver's inputs and the way to
 * their visual. A vehicle without a visual takes the same calls, which then leave out the visual
 * part.
 */
#include "scene/vehicles/vehicle.h"

MW_CLASS_TABLE(CSceneVehicle) = {
    .ClassId = 0x0A060000,
    .Members = {
        NODE(VehicleVisModelhandle, CSceneVehicleVisModelHandle, .Access = kRead),
        FIELD_AS(InputSteer, m_Inputs.Steer, .Min = -1, .Max = 1),
        FIELD_AS(InputGas, m_Inputs.Gas, .Min = 0, .Max = 1),
        FIELD_AS(InputBrake, m_Inputs.Brake, .Min = 0, .Max = 1),
        NODE(PhyModel, CPlugVehiclePhyModel),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kSaved},
    },
};

SVehicleVis* CSceneVehicle::FindVis(const CSceneMobil* mobil)
{
    const auto* const vehicle = NodAs<CSceneVehicle>(mobil);
    return vehicle ? vehicle->GetVis() : nullptr;
}

void CSceneVehicle::ResetState(bool isFull)
{
    // The inputs are cleared even without a visual, so no gas or steering is left over from before
    // the reset.
    m_Inputs = {};
    if (m_Vis) m_Vis->Reset(isFull);
}

void CSceneVehicle::RequestHorn()
{
    if (m_Vis) m_Vis->RequestHorn();
}
