/*
 * Runs the engine of the scene classes, which owns the managers for picking and for vehicle
 * visuals and passes the local time of day to FuncInputValues. OnRegistered adds the value and
 * starts a call in each frame. The destructor ends that call.
 */
#include "scene/engine.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "curve/input_values.h"
#include "scene/pocs/picker_manager.h"
#include "scene/vehicles/visuals/vehicle_vis_model_handle.h"
#include "system/fid_parameters.h"
#include "system/packed_date_time.h"

static const CMwId s_LocalDayTime("LocalDayTime");

MW_CLASS_TABLE(CSceneEngine) = {
    .ClassId = 0x0A000000,
    .Factory = MwNew<CSceneEngine>,
};

CSceneEngine::CSceneEngine()
    : CMwEngine(0x0A), m_PickerManager(new CScenePickerManager), m_GlobalMgrVehicleVis(new CSceneGlobalMgrVehicleVis)
{
}

CSceneEngine::~CSceneEngine()
{
    // The command is bound to this object and would otherwise call a destroyed engine. It is null
    // if OnRegistered never ran.
    if (m_LocalDayTimeCmd) m_LocalDayTimeCmd->Stop();
}

CScenePickerManager& CSceneEngine::GetPickerManager() const { return *m_PickerManager; }
CSceneGlobalMgrVehicleVis& CSceneEngine::GetGlobalMgrVehicleVis() const { return *m_GlobalMgrVehicleVis; }

CScenePickerManager* CSceneEngine::FindPickerManager()
{
    const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
    const CMwEngine* const engine = engines ? engines->GetEngine(0x0A) : nullptr;
    return engine ? static_cast<const CSceneEngine*>(engine)->m_PickerManager.Get() : nullptr;
}

void CSceneEngine::OnRegistered()
{
    // A second engine uses the existing entry again, which outlives the engine that added it.
    if (!FindFuncInputValue(s_LocalDayTime)) FuncInputValues.emplace_back(s_LocalDayTime, 0.f);
    m_LocalDayTimeCmd = &CMwCmdBufferCore::s_Instance->GetBuffer(kMomentFloating)
                             .AddFastCall(MwBind<&CSceneEngine::UpdateLocalDayTime>(*this));
    CSystemFidParameters::s_ClassesWithoutParameters.push_back(0x0A03A000); // the class id of CSceneFxNod
}

void CSceneEngine::UpdateLocalDayTime()
{
    SPackedDateTime now;
    SetPackedTimeLocalNow(now);
    // 18:30:00 gives 66600 / 86400, about 0.771. The last second of the day still stays below 1.
    if (float* value = FindFuncInputValue(s_LocalDayTime))
        *value = float(now.Hour * 3600 + now.Minute * 60 + now.Second) / 86400;
}
