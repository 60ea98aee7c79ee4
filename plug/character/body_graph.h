#pragma once

#include "core/buffer.h"
#include "core/nod.h"

#include <array>

// The spots of a map, and the recorded paths that lead characters from one to another. Indices stay what they are when
// an edge goes; -1 stands for none.
class CPlugBodyGraph : public CMwNod {
    MW_CLASS(CPlugBodyGraph, CMwNod)

    struct SVertex {
        u32 Key = 0;
        u32 HalfEdgeCount = 0;
        std::array<u32, 4> HalfEdges = {}; // those that leave it
    };
    struct SHalfEdge {
        s32 Edge = -1, To = -1;
        u32 Direction = 0; // 1: against that of the path
    };

    s32 FindVertex(u32 key) const;
    s32 AddVertex(u32 key); // or the one that has the key
    s32 FindHalfEdge(s32 from, s32 to) const;
    // Vertices that are joined already get the path in place of theirs. Refuses a fifth edge of a vertex, and one to
    // itself.
    s32 AddEdge(s32 from, s32 to, CPlugBodyPath* path);
    void RemoveEdge(s32 from, s32 to);
    // Gives each vertex the key that stands at the place of its own. One without goes, with its edges.
    static constexpr u32 kNoKey = 0xFFFFFFFF;
    void ChangeKeys(std::span<const u32> keys);

    std::span<const SVertex> GetVertices() const { return Vertices; }
    std::span<const SHalfEdge> GetHalfEdges() const { return HalfEdges; }
    std::span<const CMwNodRef<CPlugBodyPath>> GetEdgePaths() const { return EdgePaths; }

private:
    bool IsVertex(s32 index) const { return u32(index) < Vertices.size(); }
    s32 FindEdge(s32 from, s32 to) const; // that both half-edges name
    void AddHalfEdge(s32 from, const SHalfEdge& halfEdge);
    void RemoveHalfEdge(s32 from, s32 to);
    bool IsConsistent() const;

    CFastBuffer<SVertex> Vertices;
    CFastBuffer<SHalfEdge> HalfEdges;
    CFastBuffer<CMwNodRef<CPlugBodyPath>> EdgePaths;
};
