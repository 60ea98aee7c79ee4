#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// The states that a simulation went through. Only that simulation knows what their values mean.
class CPlugSimuDump : public CMwNod {
    MW_CLASS(CPlugSimuDump, CMwNod)

    struct SState {
        void Archive(CClassicArchive& archive);

        GmMat3 Rotation;
        std::array<GmVec3, 2> Vectors;
        std::array<bool, 4> Flags = {};
        std::array<float, 2> Reals = {};
    };

    u32 SimuWord = 0;
    std::vector<SState> States;

private:
    u32 GetStateCount() const { return u32(States.size()); }
};
