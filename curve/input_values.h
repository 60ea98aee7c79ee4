#pragma once

#include "core/id.h"

// Named values from 0 to 1, such as the time of day, where 0.5 is noon. If a shader's function names one of these
// values in its InputVal, the function uses the value in place of the time.
inline std::vector<std::pair<CMwId, float>> FuncInputValues;

inline float* FindFuncInputValue(CMwId name)
{
    for (auto& [id, value] : FuncInputValues)
        if (id == name) return &value;
    return nullptr;
}
