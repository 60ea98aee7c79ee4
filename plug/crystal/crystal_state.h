#pragma once

#include "plug/crystal/crystal.h"

// A copy of a mesh in plain arrays, which undo keeps. Elements refer to each other by their places in these arrays.
class CCrystalState {
public:
    CCrystalState() = default;
    explicit CCrystalState(const CCrystal& mesh) { Take(mesh); }

    void Take(const CCrystal& mesh); // stores the state of `mesh`, and reuses the memory of the arrays

    // Builds the whole mesh with its groups and materials. The elements get new ids, and no link binds the mesh to
    // another one.
    std::unique_ptr<CCrystal> Restore() const;
    // Tells whether `mesh` has the same vertices, edges and faces, whatever their GroupBits, marks and errors are.
    bool HasSameElementsAs(const CCrystal& mesh) const;

private:
    struct SEdge : SCrystalEdgeData {
        u32 Vertex0, Vertex1;
        bool operator==(const SEdge&) const = default;
    };
    struct SFace {
        ECrystalFaceKind Kind;
        std::array<u32, 4> Corners; // for each slot of the face, the index of its vertex in m_Positions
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

    std::vector<GmVec3> m_Positions; // one per vertex
    std::vector<SEdge> m_Edges;
    std::vector<SFace> m_Faces;
    std::vector<GmVec2> m_Uvs;   // face by face: the corners' coordinates in the first layer, then in the second
    std::vector<SPair> m_Guides; // each edge that has a guide, and that guide

    std::vector<u32> m_VertexGroups, m_EdgeGroups, m_FaceGroups; // the GroupBits of each element
    // each edge that has a neighbour on its curve, and that neighbour, as the mesh's last update found them
    std::vector<SPair> m_CurvePrevs, m_CurveNexts;
    std::vector<bool> m_AreStraight;
    std::vector<SLink> m_Links;
    std::vector<SCrystalGroup> m_Groups;

    std::vector<float> m_SmoothGroupFactors;
    u32 m_BaseVisualLevel = 0;
    std::vector<SCrystalVisualLevel> m_VisualLevels;
    u32 m_PlaneGroupCounter = 0, m_NextId = 0, m_DirtyFlags = 0;
};
