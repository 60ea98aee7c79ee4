#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "curve/func.h"

// Sways a tree by shearing it.
class CFuncTreeBend : public CFuncTree {
    MW_CLASS(CFuncTreeBend, CFuncTree)

    void Apply(float x, CPlugTree& tree, CFuncStateRef& state) override;

    float Amplitude = 0.008f;
};

class CFuncTreeRotate : public CFuncTree {
    MW_CLASS(CFuncTreeRotate, CFuncTree)

    void Apply(float x, CPlugTree& tree, CFuncStateRef& state) override;

    GmVec3 Axis{ 1, 0, 0 };
    float AngleMin = 0, AngleMax = 2 * kPi;
};

class CFuncTreeTranslate : public CFuncTree {
    MW_CLASS(CFuncTreeTranslate, CFuncTree)

    void Apply(float x, CPlugTree& tree, CFuncStateRef& state) override;

    struct SFlags { // the word that files hold
        bool IsPingPong : 1 = false;
        bool IsSmooth : 1 = false;
        u32 Unnamed : 30 = 0;
    };

    GmVec3 StartPoint, EndPoint{ 1, 0, 0 };
    SFlags Flags;
};

// For whoever applies them by a value of its own, not by the time.
CMwNodRef<CFuncTree> NewDrivenRotate(const GmVec3& axis, float angleMin, float angleMax);
CMwNodRef<CFuncTree> NewDrivenTranslate(const GmVec3& start, const GmVec3& end);

// Shows the frames of an animated visual one after the other.
class CFuncTreeSubVisualSequence : public CFuncTree {
    MW_CLASS(CFuncTreeSubVisualSequence, CFuncTree)

    CMwId* GetIdPtr() override { return &Id; }
    bool ChangesLocation() const override { return false; }
    void Apply(float x, CPlugTree& tree, CFuncStateRef& state) override;

    CMwNodRef<CFuncKeysNatural> SubKeys; // else from the start to the end
    bool SimpleModeIsLooping = false;    // from the end back to the start
    u32 SimpleModeStartIndex = 0, SimpleModeEndIndex = 0;
    CMwId Id; // by which teams know it
};
