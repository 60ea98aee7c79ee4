/*
 * Keeps the points as keys of a CFuncKeysTrans and measures the curve through them. Every edit and
 * every load ends in ResetTimesAndSamples, which numbers the keys, settles whether the spline is
 * closed and drops the samples. Length and samples are therefore empty until UpdateSamples is
 * called again. A closed spline holds its first point twice, at both ends, and the editing methods
 * keep the two together or open the loop.
 */
#include "plug/traffic/spline_3d.h"

#include "core/gm/gm_distance.h"
#include "plug/physics/strict_version.h"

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
            // Version 0 holds a reference and an id but no points. Version 1 brings the flag and
            // the points, version 2 drops the id, and version 3 adds ExtraValues.
            const u32 version = DoKnownVersion(archive, 3);
            // Held in a local, because the flag can be judged only when the points are known.
            bool isClosed = spline.IsClosed();
            if (version >= 1) DoFields(archive, isClosed);
            if (version >= 1) spline.ArchivePoints(archive);
            if (version == 0) DoFields(archive, OldNod());
            if (version <= 1) DoFields(archive, CMwId());
            if (version >= 3) archive.DoArray(&spline.ExtraValues);
            if (!archive.IsWriting) spline.ResetTimesAndSamples(isClosed);
        }},
    },
};
// clang-format on

void CPlugSpline3D::ArchivePoints(CClassicArchive& archive)
{
    CFastArray<GmVec3> points;
    for (const SPoint& point : Points()) points.push_back(point.Trans);
    archive.DoArray(&points);
    if (archive.IsWriting) return;
    Points().clear();
    // Files hold positions only. The times stay 0 until the caller runs ResetTimesAndSamples.
    for (const GmVec3& point : points) Points().push_back({ 0, point });
}

void CPlugSpline3D::ResetTimesAndSamples(bool isClosed)
{
    float time = 0;
    for (SPoint& point : Points()) point.Time = time++;
    // The repeated first point counts too, so the smallest loop is A, B, A.
    Keys->IsClosed = isClosed && GetPointCount() >= 3;
    m_Samples.clear();
}

bool CPlugSpline3D::DoEndsMeet() const
{
    // A single point meets itself. ResetTimesAndSamples still leaves such a spline open, as it has
    // fewer than three points.
    return GetPointCount() > 0 && PointsAreNearlyEqual(GetPoint(0), GetPoint(GetPointCount() - 1));
}

void CPlugSpline3D::AddPoint(GmVec3 point)
{
    if (IsClosed() || (GetPointCount() > 0 && PointsAreNearlyEqual(point, Points().back().Trans))) return;
    Points().push_back({ 0, point });
    ResetTimesAndSamples(DoEndsMeet());
}

void CPlugSpline3D::CloseLoop()
{
    // A, B becomes A, B, A and is closed. A lone point equals the last one, so AddPoint ignores
    // it.
    if (GetPointCount() > 0) AddPoint(GetPoint(0));
}

void CPlugSpline3D::RemoveLastPoint()
{
    if (GetPointCount() == 0) return;
    Points().pop_back();
    // The spline is open now, even if its remaining ends happen to meet.
    ResetTimesAndSamples(false);
}

void CPlugSpline3D::MovePoint(u32 index, const GmVec3& to)
{
    // Without points this wraps round to the largest u32, and no index would be above it. Hence
    // the second test below.
    const u32 last = GetPointCount() - 1;
    if (index > last || GetPointCount() == 0) return;
    const bool isSeam = IsClosed() && (index == 0 || index == last);
    // Away from the seam both entries are `index`, and the same point is just written twice.
    for (const u32 moved : { isSeam ? 0 : index, isSeam ? last : index }) Points()[moved].Trans = to;
    ResetTimesAndSamples(IsClosed());
}

void CPlugSpline3D::Translate(GmVec3 offset)
{
    for (SPoint& point : Points()) point.Trans += offset;
    ResetTimesAndSamples(IsClosed());
}

void CPlugSpline3D::CopyFrom(const CPlugSpline3D& other)
{
    Points() = other.Points();
    // The closed flag has to be passed on, since it isn't part of the points. ExtraValues stay as
    // they were.
    ResetTimesAndSamples(other.IsClosed());
}

void CPlugSpline3D::PrependSpline(const CPlugSpline3D& other, bool isReversed) { Join(other, isReversed, true); }
void CPlugSpline3D::AppendSpline(const CPlugSpline3D& other, bool isReversed) { Join(other, isReversed, false); }

void CPlugSpline3D::Join(const CPlugSpline3D& other, bool isReversed, bool isInFront)
{
    std::vector<SPoint> added = other.Points(); // copied, because it may be reversed, and `other` may be this spline
    if (added.empty()) return;
    if (isReversed) std::ranges::reverse(added);
    // The shared point is left out: the last added one in front, the first one at the end. This
    // must follow the reversal. Appending C, B reversed to A, B gives A, B, C.
    if (isInFront)
        Points().insert(Points().begin(), added.begin(), added.end() - 1);
    else
        Points().insert(Points().end(), added.begin() + 1, added.end());
    ResetTimesAndSamples(DoEndsMeet());
}

CMwNodRef<CPlugSpline3D> CPlugSpline3D::SplitAt(u32 index)
{
    CMwNodRef<CPlugSpline3D> rest;
    if (index < GetPointCount()) {
        rest = new CPlugSpline3D;
        // Copied before the resize below cuts these points off.
        rest->Points().assign(Points().begin() + index, Points().end());
        rest->ResetTimesAndSamples(false);
        Points().resize(index);
    }
    // Also reached if nothing was split off, so a closed spline is opened whatever the index.
    ResetTimesAndSamples(false);
    return rest;
}

float CPlugSpline3D::GetPolylineLength() const
{
    float distance = 0;
    // Starting at 1 also covers an empty spline, where the count minus one would wrap round.
    for (u32 i = 1; i < GetPointCount(); ++i) distance += Length(GetPoint(i) - GetPoint(i - 1));
    return distance;
}

void CPlugSpline3D::UpdateSamples()
{
    // A chord is the straight line between two samples. Chords become longer than kLongestChord if there would be more
    // than kMaxChords of them, because a damaged file may hold a lane of any length. Even a lane through a whole map
    // needs far fewer.
    constexpr float kLongestChord = 1, kMaxChords = 100'000;
    if (!m_Samples.empty()) return;
    // For 50 km the quotient is 0.5 and the chord stays at 1; for 200 km it is 2.
    Keys->GetLength(EFuncTransInterp::Cubic, std::max(kLongestChord, GetPolylineLength() / kMaxChords), &m_Samples);
    if (IsClosed()) TrimClosingSamples();
}

// A closed spline ends where it starts. Removes the samples near its end that have already passed the start, or come
// too near it. The first sample is the start itself, so the search begins after it.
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
    // Of 100 samples, those up to index 70 are kept unseen; with 30 or fewer the search starts
    // from index 1.
    size_t lastKept = m_Samples.size() > kSearchedCount ? m_Samples.size() - kSearchedCount : 1;
    GmVec3 keptToStart = start - position(lastKept);
    for (size_t i = lastKept + 1; i < m_Samples.size(); ++i) {
        const GmVec3 toStart = start - position(i);
        // The product turns negative once a sample lies beyond the start, and is small close to
        // it. With distances of 1 and 0.5 straight ahead it is 0.5, and the sample stays; with 1
        // and 0.05 it goes.
        if (Dot(toStart, keptToStart) <= kLeastProduct) continue;
        // Moves kept samples down over removed ones. `lastKept` stays below `i` until here, so no
        // unread sample is overwritten.
        m_Samples[++lastKept] = m_Samples[i];
        keptToStart = toStart;
    }
    m_Samples.resize(lastKept + 1);
}
