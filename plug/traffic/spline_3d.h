#pragma once

#include "curve/keys_trans.h"

// A smooth way through points, such as a lane of traffic. The time of each point on the curve is its index.
class CPlugSpline3D : public CMwNod {
    MW_CLASS(CPlugSpline3D, CMwNod)

    const CFuncKeysTrans& GetKeys() const { return *Keys; }
    u32 GetPointCount() const { return Keys->GetKeyCount(); }
    const GmVec3& GetPoint(u32 index) const { return Points()[index].Trans; }
    bool IsClosed() const { return Keys->IsClosed; }

    // The first point, added again, closes the spline. A closed one takes no more, and none takes its last one twice.
    void AddPoint(GmVec3 point);
    void CloseLoop();
    void RemoveLastPoint();
    void MovePoint(u32 index, const GmVec3& to); // the start of a closed one moves with its end
    void Translate(GmVec3 offset);
    void CopyFrom(const CPlugSpline3D& other);

    // The other spline comes without the end at which it meets this one.
    void PrependSpline(const CPlugSpline3D& other, bool isReversed);
    void AppendSpline(const CPlugSpline3D& other, bool isReversed);
    CMwNodRef<CPlugSpline3D> SplitAt(u32 index); // takes the points from there on; null when there are none

    float GetPointDistance() const; // from each point straight to the next

    // Places along the curve, less than a metre apart while it is no longer than 100 km. Each change of the points
    // leaves none until the next update.
    void UpdateSamples();
    std::span<const CFuncKeysTrans::SSample> GetSamples() const { return m_Samples; }
    float GetLength() const { return m_Samples.empty() ? 0 : m_Samples.back().Distance; } // up to the last sample

    std::vector<u32> ExtraValues; // kept for whoever uses the spline

private:
    using SPoint = CFuncKeysTrans::SKey;
    CFastBuffer<SPoint>& Points() { return Keys->Track.Keys; }
    const CFastBuffer<SPoint>& Points() const { return Keys->Track.Keys; }
    void ArchivePoints(CClassicArchive& archive);
    bool DoEndsMeet() const;
    GmVec3 GetNoOffset() const { return {}; } // what a tool starts from that moves along one axis
    void OnPointsChanged(bool isClosed);
    void Join(const CPlugSpline3D& other, bool isReversed, bool isInFront);
    void TrimClosingSamples();

    CMwNodRef<CFuncKeysTrans> Keys = new CFuncKeysTrans;
    std::vector<CFuncKeysTrans::SSample> m_Samples;
};
