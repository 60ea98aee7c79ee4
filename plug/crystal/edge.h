#pragma once

#include "core/gm/gm_curve.h"
#include "plug/crystal/vertex.h"

class CCrystalLink;

// Where an edge lies with respect to a selection of faces. An open edge borders on one face only, a loose edge on none.
enum ECrystalEdgeClass : u32 { kEdgeBorder, kEdgeInside, kEdgeOutside, kEdgeOpenInside, kEdgeOpenOutside, kEdgeLoose };

// The properties of an edge that can be copied like any value.
struct SCrystalEdgeData {
    static constexpr s32 kNoCurve = -1;

    s32 CurveId = kNoCurve;             // edges that meet and share an id form a smooth curve if their faces are curved
    u32 Marker = 0;                     // 0: none
    u32 MarkerDirection = 0;            // which way along the edge the marker points: 1 or 2; 0 for neither
    float GuideStart = 0, GuideEnd = 1; // where the ends lie on the guide, another edge that this one follows: 0 to 1
    bool AuxFlag = false;               // AuxFlag and AuxValues are only read from files and saved again
    std::array<float, 4> AuxValues = { 1, 1, 1, 1 };

    bool operator==(const SCrystalEdgeData&) const = default;
};

struct SCrystalCurvePoint {
    GmVec3 Point, Tangent;
};

// A line between two vertices of a crystal, straight or part of a curve. Faces do not own their edges: an edge borders
// the faces that have both its ends as corners.
class CCrystalEdge : public SCrystalElement, public SCrystalEdgeData {
public:
    struct SSharedFaces {
        u32 Count = 0;
        SCrystalFace* First = nullptr; // the first face at the edge; if there are more than two, the last one
        SCrystalFace* Second = nullptr;
    };

    CCrystalVertex* GetOtherEnd(const CCrystalVertex* end) const { return end == Vertex0 ? Vertex1 : Vertex0; }
    SSharedFaces GetSharedFaces() const; // returns the faces in the order in which Vertex0 lists them
    // Like GetSharedFaces, but First and Second may be exchanged. This function is much faster if many faces meet at
    // Vertex0, and few at Vertex1.
    SSharedFaces GetSharedFacesInAnyOrder() const;

    bool IsOnCurve() const { return CurveId != kNoCurve; }
    bool IsSpecial() const { return IsOnCurve() || Marker != 0; }
    // Takes over the curve and the marker of `source`. `isReversed` tells that `source` runs the other way.
    void CopyCurveAndMarkerFrom(const CCrystalEdge& source, bool isReversed = false);

    // An edge with a guide lies on the guide's curve, between GuideStart and GuideEnd.
    CCrystalEdge* GetGuide() const { return m_Guide; }
    // Returns false, and changes nothing, if one of the two edges is dead, if this edge guides `guide`, be it through
    // others, or if the chain of guides would get too long.
    bool SetGuide(CCrystalEdge* guide);
    void ComputeGuideRange(); // sets GuideStart and GuideEnd from the ends, unless the guide has no length
    void SnapToGuide();
    void UpdateShape();

    // Returns the point at `t`, which runs from 0 at Vertex0 to 1 at Vertex1. The tangent is as long as the edge if
    // IsStraight is set, and has length 1 otherwise. An edge with a guide has the guide's tangent.
    SCrystalCurvePoint Evaluate(float t) const;
    GmCurveSegment GetControlPoints() const;
    GmVec3 GetEndTangent(const CCrystalVertex* end) const; // the tangent at either end, from Vertex0 towards Vertex1

    // The crystal sets the ends, the one with the lower id first. A dead edge has none.
    CCrystalVertex* Vertex0 = nullptr;
    CCrystalVertex* Vertex1 = nullptr;

    // The crystal's last update has computed the following members.
    CCrystalEdge* CurvePrev = nullptr; // the edge that continues the curve at Vertex0
    CCrystalEdge* CurveNext = nullptr; // the edge that continues the curve at Vertex1
    bool IsStraight = false;

    u32 ClassMark = 0;                 // scratch value of the operations, often an ECrystalEdgeClass
    CCrystalLink* OwnerLink = nullptr; // during an update, the link that copied this edge from another mesh

private:
    friend class CCrystal;
    friend class CCrystalState;

    // The vertex with the lower id becomes Vertex0. If `second` has the lower id, the range on the guide and the
    // direction of the marker are turned round as well.
    void SetEnds(CCrystalVertex* first, CCrystalVertex* second);
    void LeaveEnds();
    void LeaveGuides();

    CCrystalEdge* m_Guide = nullptr;
    std::vector<CCrystalEdge*> m_Guided;
};

using CCrystalEdges = std::span<CCrystalEdge* const>;
