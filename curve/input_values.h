#pragma once

#include "core/id.h"

// Named values that functions can run on in place of the time.
inline std::vector<std::pair<CMwId, float>> FuncInputValues;

inline float* FindFuncInputValue(CMwId name)
{
    for (auto& [id, value] : FuncInputValues)
        if (id == name) return &value;
    return nullptr;
}
