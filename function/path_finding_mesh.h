#pragma once

#include "core/gm/gm.h"

// Where characters can walk: triangles that face up, linked along their edges, and ways over them.
class CPfmMesh {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;

    // No two triangles of any mesh share an id.
    struct SPathPoint {
        GmVec3 Pos;
        u32 PlaneId = kNone;
    };

    void Clear();
    void AddTriangle(const GmVec3& a, const GmVec3& b, const GmVec3& c); // one that faces down is left out
    void LinkNeighbours();                                               // after the last triangle
    u32 GetTriangleCount() const { return u32(m_Planes.size()); }

    // The id of the nearest triangle above or below, else of one that lies near.
    u32 FindPlane(const GmVec3& point) const;
    // The corners of a short way. False, and the list as it was, when none leads there.
    bool FindPath(u32 startPlaneId, const GmVec3& from, const GmVec3& to, std::vector<SPathPoint>* path);

    // By number, not by id: those behind its edges.
    const std::array<u32, 3>& GetNeighbours(u32 triangle) const { return m_Planes[triangle].Neighbours; }

private:
    // Seen from above, with the triangle to the left.
    struct SEdge {
        GmVec2 From, To, Direction;

        float GetSide(GmVec2 point) const
        {
            return (point.x - From.x) * Direction.y - (point.y - From.y) * Direction.x;
        }
    };
    struct SPlane {
        u32 Id;
        GmVec3 Normal;
        float D;
        std::array<GmVec3, 3> Corners;
        GmVec3 Centroid;
        std::array<SEdge, 3> Edges;
        std::array<u32, 3> Neighbours{ kNone, kNone, kNone };

        bool IsBelow(GmVec2 point) const;
        float GetHeight(GmVec2 point) const;
        GmVec3 Project(GmVec2 point) const;
    };
    // What a search, which runs from the goal to the start, knows of a triangle.
    struct SVisit {
        u32 Search = 0;
        bool IsOpen = false;
        float CostG = 0, CostH = 0; // so far, and at least to come
        u32 Next = kNone;           // towards the goal
        GmVec2 Entry;               // where the way crosses into that one
    };
    // All that a search reads of a triangle once more, close together: over a large mesh it mostly waits for memory.
    struct SNode {
        std::array<GmVec2, 3> Outline;
        std::array<u32, 3> Neighbours;
        GmVec3 Centroid;
        SVisit Visit;
    };
    struct SStep {
        enum { Inside, Crossed, Lost } End = Lost;
        u32 Neighbour = kNone;
        GmVec2 Crossing;
    };
    using FRoute = std::vector<std::pair<GmVec3, u32>>;

    static SStep Walk(const SPlane& plane, GmVec2 from, GmVec2 to, float tolerance = 0);
    void Link(u32 q, u32 r);
    u32 FindPlaneIndex(const GmVec3& point) const;
    u32 FindPlaneById(u32 id) const;
    bool Search(u32 start, const GmVec3& from, u32 goal, const GmVec3& to);
    bool IsVisible(const FRoute::value_type& from, const GmVec3& to) const;

    std::vector<SPlane> m_Planes; // by id
    std::vector<SNode> m_Nodes;
    u32 m_Search = 0;
};
