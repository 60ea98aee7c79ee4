/*
 * Keeps one handle for each vehicle model. GetModelHandle searches ModelHandles and creates a
 * handle only on a miss. A handle enters that list in its constructor and leaves it in its
 * destructor, so the raw pointers in the list do not outlive their handles.
 */
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"

#include <algorithm>

MW_CLASS_TABLE(CSceneVehicleVisModelHandle) = {
    .ClassId = 0x0A06F000,
    .Members = { NODE(Model, CPlugVehicleVisModel, .Access = kRead) },
};
MW_CLASS_TABLE(CSceneGlobalMgrVehicleVis) = {
    .ClassId = 0x0A08F000,
    .Members = { NODE(ModelHandles, CSceneVehicleVisModelHandle, .Access = kRead) },
};

CSceneVehicleVisModelHandle::CSceneVehicleVisModelHandle(CPlugVehicleVisModel& model,
                                                         CSceneGlobalMgrVehicleVis& manager)
    : Model(&model), m_HandleRegistry(&manager)
{
    manager.ModelHandles.push_back(this);
}

CSceneVehicleVisModelHandle::~CSceneVehicleVisModelHandle()
{
    if (m_HandleRegistry) std::erase(m_HandleRegistry->ModelHandles, this);
}

CMwNodRef<CSceneVehicleVisModelHandle> CSceneGlobalMgrVehicleVis::GetModelHandle(CPlugVehicleVisModel& model)
{
    const auto found = std::ranges::find(ModelHandles, &model, &CSceneVehicleVisModelHandle::GetModel);
    // The constructor has already put the new handle into ModelHandles, so nothing is added here.
    return found != ModelHandles.end() ? *found : new CSceneVehicleVisModelHandle(model, *this);
}
