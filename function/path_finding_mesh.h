#pragma once

#include "core/gm/gm.h"

// The ground that characters can walk on: triangles that face up, linked along their edges. Finds ways over them.
class CPfmMesh {
public:
    static constexpr u32 kNone = 0xFFFFFFFF;

    // A point of a way, and the triangle that it lies on. The ids of triangles are unique over all meshes.
    struct SPathPoint {
        GmVec3 Pos;
        u32 PlaneId = kNone;
    };

    void Clear();
    void AddTriangle(const GmVec3& a, const GmVec3& b, const GmVec3& c); // ignores triangles that face down or sideways
    void LinkNeighbours();                                               // call it after the last AddTriangle
    u32 GetTriangleCount() const { return u32(m_Planes.size()); }

    // The id of the nearest triangle directly above or below the point. If there is none, the nearest one beside the
    // point.
    u32 FindPlane(const GmVec3& point) const;
    // Fills `path` with the corners of a short way. Returns false, and leaves `path` as it was, if no way leads there.
    bool FindPath(u32 startPlaneId, const GmVec3& from, const GmVec3& to, std::vector<SPathPoint>* path);

    // The triangles beyond the three edges of a triangle; kNone where there is none. All are given by their index in
    // this mesh, not by their id.
    const std::array<u32, 3>& GetNeighbours(u32 triangle) const { return m_Planes[triangle].Neighbours; }

private:
    // An edge as seen from above. The triangle lies to its left.
    struct SEdge {
        GmVec2 From, To, Direction;

        float GetSignedDistance(GmVec2 point) const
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

        bool Contains(GmVec2 point) const;
        float GetHeight(GmVec2 point) const;
        GmVec3 Project(GmVec2 point) const;
    };
    // What a search has found out about a triangle. Searches run from the goal back to the start.
    struct SVisit {
        u32 SearchNumber = 0;
        bool IsOpen = false;
        float CostG = 0, CostH = 0; // the cost from the goal to here, and an estimate of the rest
        u32 Next = kNone;           // the next triangle on the way to the goal
        GmVec2 ExitPoint;           // the point where the way crosses into Next
    };
    // A copy of all that a search reads of a triangle. The copies lie close together, because a search over a large
    // mesh mostly waits for memory.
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
    u32 FindNearestPlaneIndex(const GmVec3& point) const;
    u32 FindPlaneById(u32 id) const;
    bool Search(u32 start, const GmVec3& from, u32 goal, const GmVec3& to);
    bool IsWayStraightAndEven(const FRoute::value_type& from, const GmVec3& to) const;

    std::vector<SPlane> m_Planes; // sorted by id
    std::vector<SNode> m_Nodes;
    u32 m_SearchNumber = 0;
};
