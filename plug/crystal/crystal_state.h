#pragma once

#include "plug/crystal/crystal.h"

// A mesh as it was, in plain arrays: what undo keeps. Elements are told by their places among the living.
class CCrystalState {
public:
    CCrystalState() = default;
    explicit CCrystalState(const CCrystal& mesh) { Take(mesh); }

    void Take(const CCrystal& mesh); // in the memory that it has

    // The whole mesh with its groups and materials, numbered anew. Links go without their partners.
    std::unique_ptr<CCrystal> Restore() const;
    bool IsMeshOf(const CCrystal& mesh) const; // whatever is selected, marked or wrong in it

private:
    struct SEdge : SCrystalEdgeData {
        u32 Vertex0, Vertex1;
        bool operator==(const SEdge&) const = default;
    };
    struct SFace {
        ECrystalFaceKind Kind;
        std::array<u32, 4> Corners; // by slot
        s32 PlaneGroupId;
        u32 SmoothGroup, UvLayerCount;
        CMwNodRef<CPlugMaterial> Material;
        bool operator==(const SFace&) const = default;
    };
    struct SPair {
        u32 Edge, Other;
        bool operator==(const SPair&) const = default;
    };
    struct SLink {
        s32 Id;
        std::vector<u32> Vertices;
    };
    struct SPlaces;
    static SEdge Describe(const CCrystalEdge& edge, const SPlaces& vertices);
    static SFace Describe(const SCrystalFace& face, const SPlaces& vertices);

    std::vector<GmVec3> m_Positions; // of the vertices
    std::vector<SEdge> m_Edges;
    std::vector<SFace> m_Faces;
    std::vector<GmVec2> m_Uvs;   // of all corners of a face's first layer, then of its second
    std::vector<SPair> m_Guides; // of the edges that have one

    std::vector<u32> m_VertexGroups, m_EdgeGroups, m_FaceGroups; // the bits of each
    std::vector<SPair> m_CurvePrevs, m_CurveNexts;               // as of the mesh's last update, like the next
    std::vector<bool> m_AreStraight;
    std::vector<SLink> m_Links;
    std::vector<SCrystalGroup> m_Groups;

    std::vector<float> m_SmoothFactors;
    u32 m_BaseVisualLevel = 0;
    std::vector<SCrystalVisualLevel> m_VisualLevels;
    u32 m_PlaneGroupCounter = 0, m_NextId = 0, m_DirtyFlags = 0;
};
