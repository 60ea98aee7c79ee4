#pragma once

#include "core/engine.h"

class CPlugEngine : public CMwEngine {
public:
    CPlugEngine() : CMwEngine(0x09) {}

    void OnRegistered() override;
};
