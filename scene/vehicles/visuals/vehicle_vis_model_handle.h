#pragma once

#include "core/buffer.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/objects/solid_vis.h"

class CSceneVehicleVisModelHandle : public CSceneObjectVisModelHandle {
    MW_CLASS(CSceneVehicleVisModelHandle, CSceneObjectVisModelHandle)

    ~CSceneVehicleVisModelHandle() override;
    CPlugVehicleVisModel* GetModel() const override { return Model.Get(); }

private:
    friend class CSceneGlobalMgrVehicleVis;
    CSceneVehicleVisModelHandle(CPlugVehicleVisModel& model, CSceneGlobalMgrVehicleVis& manager);

    CMwNodRef<CPlugVehicleVisModel> Model;
    CMwNodLink<CSceneGlobalMgrVehicleVis> m_HandleRegistry;
};

// Gives all vehicles that share a CPlugVehicleVisModel one handle, in whatever scene they are. A handle stays in
// ModelHandles for as long as something holds it.
class CSceneGlobalMgrVehicleVis : public CMwNod {
    MW_CLASS(CSceneGlobalMgrVehicleVis, CMwNod)

    CMwNodRef<CSceneVehicleVisModelHandle> GetModelHandle(CPlugVehicleVisModel& model);

    CFastBuffer<CSceneVehicleVisModelHandle*> ModelHandles;
};
