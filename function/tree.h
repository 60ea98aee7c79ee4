#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "curve/func.h"

// Lets a node of a model sway, by shearing it.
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

    struct SFlags { // files hold these flags as one number
        bool IsPingPong : 1 = false;
        bool IsSmooth : 1 = false;
        u32 Unnamed : 30 = 0;
    };

    GmVec3 StartPoint, EndPoint{ 1, 0, 0 };
    SFlags Flags;
};

// Creates a function that gets no motion of its own: the caller has to apply it, with values from 0 to 1. Angles are in
// radians.
CMwNodRef<CFuncTree> NewManualRotate(const GmVec3& axis, float angleMin, float angleMax);
CMwNodRef<CFuncTree> NewManualTranslate(const GmVec3& start, const GmVec3& end);

// Shows the frames of an animated visual one after the other.
class CFuncTreeSubVisualSequence : public CFuncTree {
    MW_CLASS(CFuncTreeSubVisualSequence, CFuncTree)

    CMwId* GetIdPtr() override { return &Id; }
    bool ChangesLocation() const override { return false; }
    void Apply(float x, CPlugTree& tree, CFuncStateRef& state) override;

    // The frame to show at each time. The times are scaled so that the last key lies at the end of the period. Without
    // SubKeys, the frames from SimpleModeStartIndex to SimpleModeEndIndex are shown.
    CMwNodRef<CFuncKeysNatural> SubKeys;
    bool SimpleModeIsLooping = false; // whether the last frame blends back into the first one
    u32 SimpleModeStartIndex = 0, SimpleModeEndIndex = 0;
    CMwId Id; // the name by which a boat's crew finds this animation
};
