#pragma once

#include "core/commands/cmd.h"
#include "core/engine.h"

class CSceneEngine : public CMwEngine {
    MW_CLASS(CSceneEngine, CMwEngine)

    CSceneEngine();
    ~CSceneEngine() override;

    void OnRegistered() override;
    void UpdateLocalDayTime(); // sets the value "LocalDayTime" of FuncInputValues: 0 at midnight, 0.5 at noon
    CScenePickerManager& GetPickerManager() const;
    CSceneGlobalMgrVehicleVis& GetGlobalMgrVehicleVis() const;
    static CScenePickerManager* FindPickerManager(); // null without the engine

private:
    const CMwNodRef<CScenePickerManager> m_PickerManager;
    const CMwNodRef<CSceneGlobalMgrVehicleVis> m_GlobalMgrVehicleVis;
    CMwNodRef<CMwCmdFastCall> m_LocalDayTimeCmd; // calls UpdateLocalDayTime once a frame
};
