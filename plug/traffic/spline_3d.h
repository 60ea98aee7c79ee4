#pragma once

#include "curve/keys_trans.h"

// A smooth way through points, such as a lane of traffic. The time of each point on the curve is its index.
class CPlugSpline3D : public CMwNod {
    MW_CLASS(CPlugSpline3D, CMwNod)

    const CFuncKeysTrans& GetKeys() const { return *Keys; }
    u32 GetPointCount() const { return Keys->GetKeyCount(); }
    const GmVec3& GetPoint(u32 index) const { return Points()[index].Trans; }
    bool IsClosed() const { return Keys->IsClosed; }

    // Adds a point at the end. Adding the first point again closes the spline. Does nothing if the spline is closed, or
    // if the point is the same as the last one.
    void AddPoint(GmVec3 point);
    void CloseLoop();
    void RemoveLastPoint();
    void MovePoint(u32 index, const GmVec3& to); // in a closed spline, the first and the last point move together
    void Translate(GmVec3 offset);
    void CopyFrom(const CPlugSpline3D& other);

    // PrependSpline and AppendSpline add the points of `other`. The two splines must meet, because the end point of
    // `other` at this spline is left out.
    void PrependSpline(const CPlugSpline3D& other, bool isReversed);
    void AppendSpline(const CPlugSpline3D& other, bool isReversed);
    CMwNodRef<CPlugSpline3D> SplitAt(u32 index); // splits off the points from `index` on; null if there are none

    float GetPolylineLength() const; // the length of the straight lines from point to point

    // Computes the samples: places along the curve, less than a metre apart unless the curve is longer than 100 km.
    // Each change of the points removes the samples until the next update.
    void UpdateSamples();
    std::span<const CFuncKeysTrans::SSample> GetSamples() const { return m_Samples; }
    // Returns the length up to the last sample.
    float GetLength() const { return m_Samples.empty() ? 0 : m_Samples.back().Distance; }

    std::vector<u32> ExtraValues; // files hold these numbers, but no code uses them

private:
    using SPoint = CFuncKeysTrans::SKey;
    CFastBuffer<SPoint>& Points() { return Keys->Track.Keys; }
    const CFastBuffer<SPoint>& Points() const { return Keys->Track.Keys; }
    void ArchivePoints(CClassicArchive& archive);
    bool DoEndsMeet() const;
    // Returns what tools read from the member Translate, by which they move the spline. It is always 0: a tool that
    // sets only Translate.y leaves x and z at 0, and so moves the spline only along y.
    GmVec3 GetNoOffset() const { return {}; }
    void ResetTimesAndSamples(bool isClosed);
    void Join(const CPlugSpline3D& other, bool isReversed, bool isInFront);
    void TrimClosingSamples();

    CMwNodRef<CFuncKeysTrans> Keys = new CFuncKeysTrans;
    std::vector<CFuncKeysTrans::SSample> m_Samples;
};
