#pragma once

#include "core/engine.h"

class CSceneEngine : public CMwEngine {
    MW_CLASS(CSceneEngine, CMwEngine)

    CSceneEngine() : CMwEngine(0x0A) {}

    void OnRegistered() override;
    void UpdateLocalDayTime(); // "LocalDayTime" among the functions' inputs: 0 at midnight, 0.5 at noon
};
