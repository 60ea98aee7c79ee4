#include "curve/keys_path.h"

#include "core/archive.h"

#include <algorithm>

using enum EFuncPathDrawMode;

// clang-format off
MW_CLASS_TABLE(CFuncKeysTransQuat) = {
    .ClassId = 0x05004000,
    .Factory = MwNew<CFuncKeysTransQuat>,
    .Members = {METHOD(AddTransQuatKey, "X", "Pos", "Dir", "Up")},
    .Chunks = {{0x000, kSaved, [](Self& keys, CClassicArchive& archive) { archive.DoArray(&keys.Quats); }}},
};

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
            path.ArchiveEnds(archive);
        }},
        {0x002, kSaved, [](Self& path, CClassicArchive& archive) {
            path.ArchiveCurve(archive);
            path.ArchiveEnds(archive);
            archive.DoBool(&path.UseTangentOrientation);
        }},
    },
};
// clang-format on

u32 CFuncKeysTransQuat::InsertKey(float time, const GmTransQuat& pose)
{
    const u32 index = CFuncKeysTrans::InsertKey(time, pose.Trans);
    Quats[index] = pose.Rot;
    return index;
}

void CFuncKeysTransQuat::AddTransQuatKey(float time, const GmVec3& pos, const GmVec3& dir, const GmVec3& up)
{
    InsertKey(time, { GmQuat().SetFromMat3(GmMat3().SetFromDirUp(dir, up)), pos });
}

bool CFuncKeysTransQuat::Evaluate(float time, GmTransQuat* pose, u32* hint) const
{
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return false;
    const GmVec3 &from = Values[span.Prev], &to = Values[span.Next];
    pose->Trans = from + (to - from) * span.Factor;
    pose->Rot.Slerp(Quats[span.Prev], Quats[span.Next], span.Factor);
    return true;
}

u32 CFuncKeysTransQuat::GetValueCount() const { return Quats.size() == Values.size() ? u32(Quats.size()) : 0xFFFFFFFF; }

void CFuncKeysTransQuat::InsertValue(u32 index)
{
    CFuncKeysTrans::InsertValue(index);
    Quats.insert(Quats.begin() + index, GmQuat());
}

void CFuncKeysTransQuat::RemoveValue(u32 index)
{
    CFuncKeysTrans::RemoveValue(index);
    Quats.erase(Quats.begin() + index);
}

// Only the parameters that the kind of curve has are stored.
void CFuncKeysPath::ArchiveCurve(CClassicArchive& archive)
{
    archive.DoArray(&Tangents);
    archive.DoEnum(&DrawMode);
    if (DrawMode == BSplineTension || DrawMode == BSplineBias || DrawMode == BetaSpline) archive.DoReal(&CurveParam1);
    if (DrawMode == BetaSpline) archive.DoReal(&CurveParam2);
}

void CFuncKeysPath::ArchiveEnds(CClassicArchive& archive)
{
    for (std::optional<GmTransQuat>* end : { &Start, &End }) {
        bool isThere = end->has_value();
        archive.DoBool(&isThere);
        if (!isThere) {
            end->reset();
            continue;
        }
        if (!*end) end->emplace();
        (*end)->Trans.Archive(archive);
        GmQuat& turn = (*end)->Rot; // w first, unlike other turns in files
        for (float* part : { &turn.w, &turn.x, &turn.y, &turn.z }) archive.DoReal(part);
    }
}

u32 CFuncKeysPath::GetValueCount() const
{
    return Tangents.size() == Quats.size() ? CFuncKeysTransQuat::GetValueCount() : 0xFFFFFFFF;
}

void CFuncKeysPath::InsertValue(u32 index)
{
    CFuncKeysTransQuat::InsertValue(index);
    Tangents.insert(Tangents.begin() + index, GmVec3());
}

void CFuncKeysPath::RemoveValue(u32 index)
{
    CFuncKeysTransQuat::RemoveValue(index);
    Tangents.erase(Tangents.begin() + index);
}

u32 CFuncKeysPath::InsertKey(float time, const GmTransQuat& pose, const GmVec3& tangent)
{
    const u32 index = CFuncKeysTransQuat::InsertKey(time, pose);
    Tangents[index] = tangent;
    return index;
}

GmIso4 CFuncKeysPath::EvaluateLocation(float time, u32* hint) const
{
    if (Values.size() == 1) return GmIso4().SetFromTransQuat(GetKey(0));
    SKeySpan span;
    if (!FindKeyFactorFrom(hint, time, &span)) return {};

    GmIso4 place;
    place.Transl = EvaluatePosition(span);
    // Beyond the ends the object stays turned as it is there.
    u32 from = span.Prev;
    float factor = span.Factor;
    if (span.Prev == span.Next) {
        factor = from > 0 ? 1 : 0;
        from -= from > 0;
    }
    if (UseTangentOrientation)
        place.SetFromDirUp(EvaluateDirection(from, factor), { 0, 1, 0 });
    else
        place.SetFromQuat(EvaluateTurn(from, factor));
    return place;
}

GmQuat CFuncKeysPath::EvaluateTurn(u32 from, float factor) const
{
    const u32 to = from + 1;
    const GmQuat& before = from > 0 ? Quats[from - 1] : Start ? Start->Rot : Quats.back();
    const GmQuat& after = to + 1 < Quats.size() ? Quats[to + 1] : End ? End->Rot : Quats.front();
    return GmQuat().SquadSegment(before, Quats[from], Quats[to], after, factor);
}

bool CFuncKeysPath::IsBetaSpline() const { return DrawMode == BezierSpline || DrawMode == BetaSpline; }
bool CFuncKeysPath::HasStoredTangents() const { return DrawMode == BSpline || DrawMode == Hermite; }

// What the key before, the two keys around and the key after weigh in a beta-spline; the sum is 1.
static bool GetBetaWeights(float u, float skew, float tension, GmVec4* weights, GmVec4* slopes)
{
    const float s2 = skew * skew, s3 = s2 * skew, u2 = u * u, u3 = u2 * u, v = 1 - u;
    const float sum = 2 * s3 + 4 * s2 + 4 * skew + tension + 2;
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
    const CFastArray<GmVec3>& p = Values;
    const u32 a = span.Prev, b = span.Next;
    const GmVec3 before = a > 0 ? p[a - 1] : Start ? Start->Trans : p[0] * 2 - p[1];
    const GmVec3 after = b + 1 < p.size() ? p[b + 1] : End ? End->Trans : p[b] * 2 - p[b - 1];
    return before * weights.x + p[a] * weights.y + p[b] * weights.z + after * weights.w;
}

GmVec3 CFuncKeysPath::EvaluatePosition(const SKeySpan& span) const
{
    const float u = span.Factor;
    GmVec4 weights, slopes;
    if (IsBetaSpline() && GetBetaWeights(u, CurveParam2, CurveParam1, &weights, &slopes))
        return BlendNeighbours(span, weights);
    const GmVec3 &from = Values[span.Prev], &to = Values[span.Next];
    if (span.Prev == span.Next) return from;
    if (HasStoredTangents()) return SHermiteCurve{ from, to, Tangents[span.Prev], Tangents[span.Next] }.GetPosition(u);
    if (DrawMode == BSplineTension || DrawMode == BSplineBias) return GetTensionCurve(span.Prev).GetPosition(u);
    return from * (1 - u) + to * u;
}

GmVec3 CFuncKeysPath::EvaluateDirection(u32 from, float factor) const
{
    const CFastArray<GmVec3>& p = Values;
    GmVec4 weights, slopes;
    if (IsBetaSpline() && GetBetaWeights(factor, CurveParam2, CurveParam1, &weights, &slopes))
        return BlendNeighbours({ from, from + 1, factor }, slopes);
    if (HasStoredTangents()) return GetTangentCurve(from).GetVelocity(factor);
    if (DrawMode != BSplineTension && DrawMode != BSplineBias) return p[from + 1] - p[from];
    SHermiteCurve curve = GetTensionCurve(from);
    if (DrawMode == BSplineTension && from > 0)
        curve.FromTangent = (p[from + 1] - p[from - 1]) * ((1 - CurveParam1) / 2); // objects turn without a jerk
    return curve.GetVelocity(factor);
}

// Tangents from the neighbouring keys.
SHermiteCurve CFuncKeysPath::GetTensionCurve(u32 from) const
{
    const CFastArray<GmVec3>& p = Values;
    const u32 to = from + 1;
    const float slack = (1 - CurveParam1) / 2;
    SHermiteCurve curve{ p[from], p[to], {}, {} };
    if (from == 0)
        curve.FromTangent = Start ? (p[0] - Start->Trans) * 0.5f : p[1] - p[0];
    else if (DrawMode == BSplineBias)
        curve.FromTangent = (p[from] - p[from - 1]) * ((1 + CurveParam1) / 2);
    else
        curve.FromTangent = (p[to] - p[from]) * slack;
    if (to + 1 < p.size())
        curve.ToTangent = (p[to + 1] - p[from]) * slack;
    else
        curve.ToTangent = End ? (End->Trans - p[from]) * 0.5f : p[to] - p[from];
    return curve;
}

// The stored tangents, as long as the neighbouring keys are apart.
SHermiteCurve CFuncKeysPath::GetTangentCurve(u32 from) const
{
    const CFastArray<GmVec3>& p = Values;
    const u32 to = from + 1;
    SHermiteCurve curve{ p[from], p[to], Tangents[from], Tangents[to] };
    if (from > 0) {
        curve.FromTangent.Normalize();
        curve.FromTangent *= Length(p[to] - p[from - 1]);
    } else if (Start)
        curve.FromTangent = (p[1] - Start->Trans) * 0.5f;
    if (to + 1 < p.size()) {
        curve.ToTangent.Normalize();
        curve.ToTangent *= Length(p[to + 1] - p[from]);
    } else if (End)
        curve.ToTangent = (End->Trans - p[from]) * 0.5f;
    return curve;
}
