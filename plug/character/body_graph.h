#pragma once

#include "core/buffer.h"
#include "core/nod.h"

#include <array>

// Spots of a map, and the paths that lead characters from one spot to another. Vertices and edges are known by their
// indices; -1 stands for none. Removing an edge does not change the other indices.
class CPlugBodyGraph : public CMwNod {
    MW_CLASS(CPlugBodyGraph, CMwNod)

    struct SVertex {
        u32 SpotIndex = 0;
        u32 HalfEdgeCount = 0;
        std::array<u32, 4> HalfEdges = {}; // the half-edges that leave the vertex: the first HalfEdgeCount entries
    };
    struct SHalfEdge {
        s32 Edge = -1, To = -1;
        u32 RunsAgainstPath = 0; // 1 if the half-edge runs against the direction of the path
    };

    s32 FindVertex(u32 spotIndex) const;
    s32 AddVertex(u32 spotIndex); // returns the existing vertex if the spot has one
    s32 FindHalfEdge(s32 from, s32 to) const;
    // Joins two vertices by a path. If they are joined already, the path replaces the one they had. Returns -1 if the
    // path or a vertex is missing, and if a vertex would get a fifth edge or an edge to itself.
    s32 AddEdge(s32 from, s32 to, CPlugBodyPath* path);
    void RemoveEdge(s32 from, s32 to);
    static constexpr u32 kNoSpot = 0xFFFFFFFF;
    // Gives each vertex the new index of its spot, which `newSpots` holds at the old index. If that is kNoSpot, or
    // missing, the vertex is removed with its edges.
    void RemapSpots(std::span<const u32> newSpots);

    std::span<const SVertex> GetVertices() const { return Vertices; }
    std::span<const SHalfEdge> GetHalfEdges() const { return HalfEdges; }
    std::span<const CMwNodRef<CPlugBodyPath>> GetEdgePaths() const { return EdgePaths; }

private:
    bool IsVertex(s32 index) const { return u32(index) < Vertices.size(); }
    s32 FindEdge(s32 from, s32 to) const; // the edge to which the half-edges between the two vertices belong, or -1
    void AddHalfEdge(s32 from, const SHalfEdge& halfEdge);
    void RemoveHalfEdge(s32 from, s32 to);
    bool IsConsistent() const;

    CFastBuffer<SVertex> Vertices;
    CFastBuffer<SHalfEdge> HalfEdges;
    CFastBuffer<CMwNodRef<CPlugBodyPath>> EdgePaths;
};
