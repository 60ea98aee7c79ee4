#include "plug/traffic/spline_3d.h"

#include "plug/physics/known_version.h"
#include "core/gm/gm_distance.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugSpline3D) = {
    .ClassId = 0x090CF000,
    .Factory = MwNew<CPlugSpline3D>,
    .Members = {
        VALUE(float, Length, .Access = kRead, GET(GetLength)),
        VALUE(GmVec3, Translate, .Access = kWrite, GET(GetNoOffset), SET(Translate)),
        NODE(Keys, CFuncKeysTrans, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, STORES(OldNod(), CMwId(), false)},
        {0x001, kSaved, [](Self& spline, CClassicArchive& archive) {
            const u32 version = DoKnownVersion(archive, 3);
            bool isClosed = spline.IsClosed();
            if (version >= 1) DoFields(archive, isClosed);
            if (version >= 1) archive.DoArray(&spline.Keys->Values);
            if (version == 0) DoFields(archive, OldNod());
            if (version <= 1) DoFields(archive, CMwId());
            if (version >= 3) archive.DoArray(&spline.ExtraValues);
            if (!archive.IsWriting) spline.OnPointsChanged(isClosed);
        }},
    },
};
// clang-format on

void CPlugSpline3D::OnPointsChanged(bool isClosed)
{
    CFastArray<float>& times = Keys->Xs;
    while (times.size() < GetPointCount()) times.push_back(float(times.size()));
    times.resize(GetPointCount());
    Keys->IsClosed = isClosed && GetPointCount() >= 3;
    m_Samples.clear();
}

void CPlugSpline3D::AddPoint(GmVec3 point)
{
    CFastArray<GmVec3>& points = Keys->Values;
    if (IsClosed() || (!points.empty() && PointsAreNearlyEqual(point, points.back()))) return;
    points.push_back(point);
    OnPointsChanged(PointsAreNearlyEqual(point, points.front()));
}

void CPlugSpline3D::CloseLoop()
{
    if (GetPointCount() > 0) AddPoint(GetPoint(0));
}

void CPlugSpline3D::RemoveLastPoint()
{
    if (GetPointCount() == 0) return;
    Keys->Values.pop_back();
    OnPointsChanged(false);
}

void CPlugSpline3D::Translate(GmVec3 offset)
{
    for (GmVec3& point : Keys->Values) point += offset;
    OnPointsChanged(IsClosed());
}

void CPlugSpline3D::CopyFrom(const CPlugSpline3D& other)
{
    Keys->Values = other.Keys->Values;
    OnPointsChanged(other.IsClosed());
}

void CPlugSpline3D::PrependSpline(const CPlugSpline3D& other, bool isReversed) { Join(other, isReversed, true); }
void CPlugSpline3D::AppendSpline(const CPlugSpline3D& other, bool isReversed) { Join(other, isReversed, false); }

void CPlugSpline3D::Join(const CPlugSpline3D& other, bool isReversed, bool isInFront)
{
    std::vector<GmVec3> added = other.Keys->Values; // a copy: the other one may be this one
    if (added.empty()) return;
    if (isReversed) std::ranges::reverse(added);
    CFastArray<GmVec3>& points = Keys->Values;
    if (isInFront)
        points.insert(points.begin(), added.begin(), added.end() - 1);
    else
        points.insert(points.end(), added.begin() + 1, added.end());
    OnPointsChanged(!points.empty() && PointsAreNearlyEqual(points.front(), points.back()));
}

CMwNodRef<CPlugSpline3D> CPlugSpline3D::SplitAt(u32 index)
{
    CMwNodRef<CPlugSpline3D> rest;
    if (CFastArray<GmVec3>& points = Keys->Values; index < points.size()) {
        rest = new CPlugSpline3D;
        rest->Keys->Values.assign(points.begin() + index, points.end());
        rest->OnPointsChanged(false);
        points.resize(index);
    }
    OnPointsChanged(false);
    return rest;
}

void CPlugSpline3D::UpdateSamples()
{
    constexpr float kLongestChord = 1;
    if (!m_Samples.empty()) return;
    Keys->GetLength(EFuncTransInterp::Cubic, kLongestChord, &m_Samples);
    if (IsClosed()) TrimClosingSamples();
}

// Of the last samples of a loop, those go that have passed its start or come too near it. The first sample is that
// start, so the search begins after it.
void CPlugSpline3D::TrimClosingSamples()
{
    constexpr size_t kSearchedCount = 30;
    constexpr float kLeastProduct = 0.1f;
    if (m_Samples.size() < 2) return;
    u32 hint = 0;
    const auto position = [&](size_t sample) {
        return Keys->Evaluate(m_Samples[sample].Time, EFuncTransInterp::Cubic, &hint).Position;
    };
    const GmVec3 start = position(0);
    size_t lastKept = m_Samples.size() > kSearchedCount ? m_Samples.size() - kSearchedCount : 1;
    GmVec3 keptToStart = start - position(lastKept);
    for (size_t i = lastKept + 1; i < m_Samples.size(); ++i) {
        const GmVec3 toStart = start - position(i);
        if (Dot(toStart, keptToStart) <= kLeastProduct) continue;
        m_Samples[++lastKept] = m_Samples[i];
        keptToStart = toStart;
    }
    m_Samples.resize(lastKept + 1);
}
