#pragma once

#include "core/commands/cmd.h"
#include "core/engine.h"

class CSceneEngine : public CMwEngine {
    MW_CLASS(CSceneEngine, CMwEngine)

    CSceneEngine() : CMwEngine(0x0A) {}
    ~CSceneEngine() override;

    void OnRegistered() override;
    void UpdateLocalDayTime(); // "LocalDayTime" among the functions' inputs: 0 at midnight, 0.5 at noon

private:
    CMwNodRef<CMwCmdFastCall> m_DayTimeCmd; // once a frame
};
