#pragma once

#include "core/id.h"

// Named values from 0 to 1, such as the time of day, where 0.5 is noon. A function of a shader that names one in its
// InputVal uses it in place of the time.
inline std::vector<std::pair<CMwId, float>> FuncInputValues;

inline float* FindFuncInputValue(CMwId name)
{
    for (auto& [id, value] : FuncInputValues)
        if (id == name) return &value;
    return nullptr;
}
