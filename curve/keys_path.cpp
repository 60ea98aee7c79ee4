/*
 * Stores and evaluates tracks of poses. EvaluateLocation looks up the span of keys around a time,
 * moves a span outside the track onto the first or last stretch, and hands it to EvaluatePosition
 * and then to EvaluateDirection or EvaluateTurn. DrawMode selects the formula for position and
 * direction, while turns ignore it. These helpers share the keys and the guide poses, and count on
 * a track of at least two keys, which EvaluateLocation ensures.
 */
#include "curve/keys_path.h"

#include "core/chunk_rows.h"
#include "curve/key_parts.h"

#include <algorithm>

using enum EFuncPathDrawMode;

// clang-format off
MW_CLASS_TABLE(CFuncKeysTransQuat) = {
    .ClassId = 0x05004000,
    .Factory = MwNew<CFuncKeysTransQuat>,
    .Members = {METHOD(AddTransQuatKey, "X", "Pos", "Dir", "Up")},
    .Chunks = {{0x000, kSaved, RUNS(DoKeyPart<&SKey::Rot>(archive, it.Track.Keys))}},
};

// BSplineTension, BSplineBias and BetaSplineTension are three views of CurveParam1 with different
// ranges, so setting one changes the others. Chunks 0 and 1 hold the beginning of what chunk 2
// holds, so a change to ArchiveCurve or ArchiveGuidePoses alters the layout of each chunk that
// calls it.
MW_CLASS_TABLE(CFuncKeysPath) = {
    .ClassId = 0x0500A000,
    .Factory = MwNew<CFuncKeysPath>,
    .Members = {
        FIELD(DrawMode),
        FIELD_AS(BSplineTension, CurveParam1, .Min = -2, .Max = 0),
        FIELD_AS(BSplineBias, CurveParam1, .Min = -1, .Max = 1),
        FIELD_AS(BetaSplineTension, CurveParam1, .Min = 0, .Max = 100),
        FIELD_AS(BetaSplineSkew, CurveParam2, .Min = -1, .Max = 1),
        FIELD(UseTangentOrientation),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& path, CClassicArchive& archive) { path.ArchiveCurve(archive); }},
        {0x001, kReadOnly, [](Self& path, CClassicArchive& archive) {
            path.ArchiveCurve(archive);
            path.ArchiveGuidePoses(archive);
        }},
        {0x002, kSaved, [](Self& path, CClassicArchive& archive) {
            path.ArchiveCurve(archive);
            path.ArchiveGuidePoses(archive);
            archive.DoBool(&path.UseTangentOrientation);
        }},
    },
};
// clang-format on

void CFuncKeysTransQuat::AddTransQuatKey(float time, const GmVec3& pos, const GmVec3& dir, const GmVec3& up)
{
    // Tangent is left out and stays zero, which matters in a CFuncKeysPath whose DrawMode uses
    // stored tangents.
    InsertKey({ time, pos, GmQuat().SetFromMat3(GmMat3().SetFromDirUp(dir, up)) });
}

bool CFuncKeysTransQuat::Evaluate(float time, GmTransQuat* pose, u32* hint) const
{
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return false;
    const SKey &from = Track.Keys[span.Prev], &to = Track.Keys[span.Next];
    pose->Trans = from.Trans + (to.Trans - from.Trans) * span.Factor;
    pose->Rot.Slerp(from.Rot, to.Rot, span.Factor);
    return true;
}

// CurveParam1 and CurveParam2 are stored for some kinds of curves only.
void CFuncKeysPath::ArchiveCurve(CClassicArchive& archive)
{
    DoKeyPart<&SKey::Tangent>(archive, Track.Keys);
    // DrawMode has to come before the parameters, because on reading it decides which of them
    // follow. A value outside the enum is evaluated like Line.
    archive.DoUncheckedEnum(&DrawMode);
    if (DrawMode == BSplineTension || DrawMode == BSplineBias || DrawMode == BetaSpline) archive.DoReal(&CurveParam1);
    if (DrawMode == BetaSpline) archive.DoReal(&CurveParam2);
}

void CFuncKeysPath::ArchiveGuidePoses(CClassicArchive& archive)
{
    for (std::optional<GmTransQuat>* pose : { &GuidePoseBeforeFirstKey, &GuidePoseAfterLastKey }) {
        // On writing, the flag tells whether a pose follows. On reading, the archive overwrites
        // it, and a false flag removes a pose that the object held before.
        bool isThere = pose->has_value();
        archive.DoBool(&isThere);
        if (!isThere) {
            pose->reset();
            continue;
        }
        if (!*pose) pose->emplace();
        (*pose)->Trans.Archive(archive);
        GmQuat& turn = (*pose)->Rot; // w comes first, as in the keys, but unlike in GmQuat::Archive
        for (float* part : { &turn.w, &turn.x, &turn.y, &turn.z }) archive.DoReal(part);
    }
}

GmIso4 CFuncKeysPath::EvaluateLocation(float time, u32* hint) const
{
    // The curve helpers need a second key. UseTangentOrientation has no effect here, since the
    // pose of the key is returned as it is.
    if (Track.Keys.size() == 1) return GmIso4().SetFromTransQuat(Track.Keys[0].GetPose());
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return {};
    // Before the first key and after the last one, the object stays where the curve begins or ends.
    if (span.Prev == span.Next) span = span.Prev > 0 ? SKeySpan{ span.Prev - 1, span.Prev, 1 } : SKeySpan{ 0, 1, 0 };

    // The two keys of the span differ from here on. With three keys, a time after the end turned
    // Prev = Next = 2 into Prev 1, Next 2 and Factor 1, the end of the last stretch.
    GmIso4 place;
    place.Transl = EvaluatePosition(span);
    if (UseTangentOrientation)
        place.SetFromDirUp(EvaluateDirection(span), { 0, 1, 0 });
    else
        place.SetFromQuat(EvaluateTurn(span));
    return place;
}

GmQuat CFuncKeysPath::EvaluateTurn(const SKeySpan& span) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    const u32 from = span.Prev, to = span.Next;
    // Without a guide pose, turns borrow from the opposite end of the track: with three keys, the
    // stretch from key 0 to key 1 takes key 2 as `before`. BlendNeighbours extends the path
    // instead.
    const GmQuat& before = from > 0                  ? keys[from - 1].Rot
                           : GuidePoseBeforeFirstKey ? GuidePoseBeforeFirstKey->Rot
                                                     : keys.back().Rot;
    const GmQuat& after = to + 1 < keys.size()    ? keys[to + 1].Rot
                          : GuidePoseAfterLastKey ? GuidePoseAfterLastKey->Rot
                                                  : keys.front().Rot;
    return GmQuat().SquadSegment(before, keys[from].Rot, keys[to].Rot, after, span.Factor);
}

bool CFuncKeysPath::IsBezierOrBetaSpline() const { return DrawMode == BezierSpline || DrawMode == BetaSpline; }
bool CFuncKeysPath::HasStoredTangents() const { return DrawMode == BSpline || DrawMode == Hermite; }

// Computes how much the key before, the two keys around and the key after weigh in a beta-spline. The weights add up to
// 1. `slopes` tells how they change with `u`. Returns false if skew and tension allow no weights.
static bool GetBetaWeights(float u, float skew, float tension, GmVec4* weights, GmVec4* slopes)
{
    const float s2 = skew * skew, s3 = s2 * skew, u2 = u * u, u3 = u2 * u, v = 1 - u;
    // With skew 1 and tension 0, `sum` is 2 + 4 + 4 + 0 + 2 = 12, and at u = 0 the weights are 2,
    // 8, 2 and 0 twelfths.
    const float sum = 2 * s3 + 4 * s2 + 4 * skew + tension + 2;
    // Skew -1 with tension 0 gives -2 + 4 - 4 + 0 + 2 = 0, by which nothing can be divided. The
    // negated comparison also catches NaN. On false, the outputs stay unset, and the callers go on
    // to a straight line.
    if (!(sum >= 1e-5f)) return false;
    *weights =
        GmVec4{ 2 * s3 * v * v * v,
                2 * s3 * u * (u2 - 3 * u + 3) + 2 * s2 * (u3 - 3 * u2 + 2) + 2 * skew * (u3 - 3 * u + 2) +
                    tension * (2 * u3 - 3 * u2 + 1),
                2 * s2 * u2 * (3 - u) + 2 * skew * u * (3 - u2) + tension * u2 * (3 - 2 * u) + 2 * (1 - u3), 2 * u3 } *
        (1 / sum);
    *slopes =
        GmVec4{ -6 * s3 * v * v, 6 * s3 * v * v + 6 * s2 * (u2 - 2 * u) + 6 * skew * (u2 - 1) + 6 * tension * (u2 - u),
                6 * s2 * (2 * u - u2) + 6 * skew * (1 - u2) + 6 * tension * (u - u2) - 6 * u2, 6 * u2 } *
        (1 / sum);
    return true;
}

GmVec3 CFuncKeysPath::BlendNeighbours(const SKeySpan& span, const GmVec4& weights) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    const u32 a = span.Prev, b = span.Next;
    // Without a guide pose, the first stretch is mirrored at key 0: keys at x = 0 and 6 give a
    // `before` at -6. With skew 1, `before` and key 1 weigh the same at u = 0, so they cancel out
    // and the curve starts at key 0.
    const GmVec3 before = a > 0                     ? keys[a - 1].Trans
                          : GuidePoseBeforeFirstKey ? GuidePoseBeforeFirstKey->Trans
                                                    : keys[0].Trans * 2 - keys[1].Trans;
    const GmVec3 after = b + 1 < keys.size()     ? keys[b + 1].Trans
                         : GuidePoseAfterLastKey ? GuidePoseAfterLastKey->Trans
                                                 : keys[b].Trans * 2 - keys[b - 1].Trans;
    return before * weights.x + keys[a].Trans * weights.y + keys[b].Trans * weights.z + after * weights.w;
}

GmVec3 CFuncKeysPath::EvaluatePosition(const SKeySpan& span) const
{
    const float u = span.Factor;
    GmVec4 weights, slopes;
    if (IsBezierOrBetaSpline() && GetBetaWeights(u, CurveParam2, CurveParam1, &weights, &slopes))
        return BlendNeighbours(span, weights);
    const SKey &from = Track.Keys[span.Prev], &to = Track.Keys[span.Next];
    if (HasStoredTangents()) return SHermiteCurve{ from.Trans, to.Trans, from.Tangent, to.Tangent }.GetPosition(u);
    if (DrawMode == BSplineTension || DrawMode == BSplineBias) return GetTensionCurve(span.Prev).GetPosition(u);
    return from.Trans * (1 - u) + to.Trans * u;
}

GmVec3 CFuncKeysPath::EvaluateDirection(const SKeySpan& span) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    const u32 from = span.Prev;
    GmVec4 weights, slopes;
    // The slopes add up to 0, so blending the points with them gives a velocity that does not
    // depend on where the path lies.
    if (IsBezierOrBetaSpline() && GetBetaWeights(span.Factor, CurveParam2, CurveParam1, &weights, &slopes))
        return BlendNeighbours(span, slopes);
    if (HasStoredTangents()) return GetTangentCurve(from).GetVelocity(span.Factor);
    // This covers Line and also beta-splines without valid weights, for which EvaluatePosition
    // follows the same straight line.
    if (DrawMode != BSplineTension && DrawMode != BSplineBias) return keys[from + 1].Trans - keys[from].Trans;
    SHermiteCurve curve = GetTensionCurve(from);
    // GetTensionCurve(from - 1) gives the same value as its ToTangent, so the direction does not
    // jump at the key. EvaluatePosition uses the curve without this change.
    if (DrawMode == BSplineTension && from > 0) // this tangent makes objects turn smoothly at each key
        curve.FromTangent = (keys[from + 1].Trans - keys[from - 1].Trans) * ((1 - CurveParam1) / 2);
    return curve.GetVelocity(span.Factor);
}

// Returns the curve after the key `from`. The tangents of the curve follow from the neighbouring keys. At the ends of
// the track, they follow from the guide poses, if these are set.
SHermiteCurve CFuncKeysPath::GetTensionCurve(u32 from) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    const GmVec3 &a = keys[from].Trans, &b = keys[from + 1].Trans;
    // For BSplineTension, -2 to 0 gives a slack of 1.5 to 0.5. For BSplineBias, this factor and
    // the (1 + CurveParam1) / 2 below add up to 1, so bias moves strength from one tangent to the
    // other.
    const float slack = (1 - CurveParam1) / 2;
    SHermiteCurve curve{ a, b, {}, {} };
    // The tangents at the ends of the track ignore CurveParam1. For the points (0, 0), (1, 0) and
    // (1, 1) with CurveParam1 = 0 and no guide poses, the first curve gets the tangents (1, 0) and
    // (0.5, 0.5), which puts its middle at (0.5625, -0.0625).
    if (from == 0)
        curve.FromTangent = GuidePoseBeforeFirstKey ? (a - GuidePoseBeforeFirstKey->Trans) * 0.5f : b - a;
    else if (DrawMode == BSplineBias)
        curve.FromTangent = (a - keys[from - 1].Trans) * ((1 + CurveParam1) / 2);
    else
        curve.FromTangent = (b - a) * slack;
    if (from + 2 < keys.size())
        curve.ToTangent = (keys[from + 2].Trans - a) * slack;
    else
        curve.ToTangent = GuidePoseAfterLastKey ? (GuidePoseAfterLastKey->Trans - a) * 0.5f : b - a;
    return curve;
}

// Returns the curve after the key `from`, with the tangents that the keys hold. Between the ends of the track, each
// tangent is made as long as the distance between the two neighbours of its key. At the ends, the guide poses decide
// the tangents, if they are set.
SHermiteCurve CFuncKeysPath::GetTangentCurve(u32 from) const
{
    const CFastBuffer<SKey>& keys = Track.Keys;
    const SKey &a = keys[from], &b = keys[from + 1];
    SHermiteCurve curve{ a.Trans, b.Trans, a.Tangent, b.Tangent };
    if (from > 0) {
        // Only the direction of the stored tangent counts here: with neighbours at x = 0 and 12,
        // (3, 0, 0) becomes (12, 0, 0). An end without a guide pose keeps its stored length.
        curve.FromTangent.Normalize();
        curve.FromTangent *= Length(b.Trans - keys[from - 1].Trans);
    } else if (GuidePoseBeforeFirstKey)
        curve.FromTangent = (b.Trans - GuidePoseBeforeFirstKey->Trans) * 0.5f;
    if (from + 2 < keys.size()) {
        curve.ToTangent.Normalize();
        curve.ToTangent *= Length(keys[from + 2].Trans - a.Trans);
    } else if (GuidePoseAfterLastKey)
        curve.ToTangent = (GuidePoseAfterLastKey->Trans - a.Trans) * 0.5f;
    return curve;
}
