#pragma once

#include "curve/keys.h"

// Computes a value from an input x and one or more further inputs. Each curve in the list belongs to one X, in
// ascending order, and computes the value from the further inputs. Between two X, the results of their curves are
// blended. A missing curve counts as 0.
template <class T> class CFuncCurvesOf : public CFunc {
public:
    struct SItem {
        float X = 0;
        CMwNodRef<T> Curve;
    };

    CMwId* GetIdPtr() override { return &Id; }

    CFastBuffer<SItem> Items;
    CMwId Id;

protected:
    template <class... TInputs> float Blend(float x, TInputs... others) const
    {
        const SFastKeyTimes xs =
            Items.empty() ? SFastKeyTimes() : SFastKeyTimes(&Items[0].X, sizeof(SItem), u32(Items.size()));
        SKeySpan span;
        if (!FindKeyFactor(xs, x, &span)) return 0;
        const auto valueOf = [&](u32 i) {
            const T* curve = Items[i].Curve.Get();
            return curve ? curve->Evaluate(others...) : 0;
        };
        const float from = valueOf(span.Prev), to = valueOf(span.Next);
        return from + (to - from) * span.Factor;
    }
};

class CFuncCurvesReal : public CFuncCurvesOf<CFuncKeysReal> {
    MW_CLASS(CFuncCurvesReal, CFunc)

    float Evaluate(float x, float y) const { return Blend(x, y); }
};

class CFuncCurves2Real : public CFuncCurvesOf<CFuncCurvesReal> {
    MW_CLASS(CFuncCurves2Real, CFunc)

    float Evaluate(float x, float y, float z) const { return Blend(x, y, z); }
};
