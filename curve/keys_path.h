#pragma once

#include "curve/keys_trans.h"

#include <optional>

// Poses over time, which move objects of a scene.
class CFuncKeysTransQuat : public CFuncKeysTrans {
    MW_CLASS(CFuncKeysTransQuat, CFuncKeysTrans)

    void AddTransQuatKey(float time, const GmVec3& pos, const GmVec3& dir, const GmVec3& up);

    bool Evaluate(float time, GmTransQuat* pose, u32* hint = nullptr) const; // returns false if there are no keys
    using CFuncKeysTrans::Evaluate;
};

enum class EFuncPathDrawMode : u32 { Line, BSpline, BSplineTension, BSplineBias, BezierSpline, BetaSpline, Hermite };
template <>
inline constexpr SMwEnum EnumOf<EFuncPathDrawMode> = { "CFuncKeysPath::EPathDrawMode",
                                                       { "Line", "BSpline", "BSplineTension", "BSplineBias",
                                                         "BezierSpline", "BetaSpline", "Hermite" } };

// A way through poses. DrawMode decides how it curves.
class CFuncKeysPath : public CFuncKeysTransQuat {
    MW_CLASS(CFuncKeysPath, CFuncKeysTransQuat)

    GmIso4 EvaluateLocation(float time, u32* hint = nullptr) const; // returns the identity if there are no keys

    EFuncPathDrawMode DrawMode = EFuncPathDrawMode::BSplineTension;
    float CurveParam1 = 0; // tension or bias, depending on DrawMode
    float CurveParam2 = 1; // skew of BezierSpline and BetaSpline; at 1, earlier and later keys weigh the same
    bool UseTangentOrientation = false;
    // Poses beyond the two ends of the way. No object moves there: they only decide how the way curves, and how objects
    // turn, at its ends.
    std::optional<GmTransQuat> GuidePoseBeforeFirstKey, GuidePoseAfterLastKey;

private:
    void ArchiveCurve(CClassicArchive& archive);
    void ArchiveGuidePoses(CClassicArchive& archive);

    bool IsBezierOrBetaSpline() const;
    bool HasStoredTangents() const;
    GmVec3 EvaluatePosition(const SKeySpan& span) const;
    GmVec3 EvaluateDirection(const SKeySpan& span) const;
    GmQuat EvaluateTurn(const SKeySpan& span) const;
    SHermiteCurve GetTensionCurve(u32 from) const;
    SHermiteCurve GetTangentCurve(u32 from) const;
    GmVec3 BlendNeighbours(const SKeySpan& span, const GmVec4& weights) const;
};
