#pragma once

#include "plug/crystal/edge.h"
#include "plug/crystal/face.h"
#include "plug/crystal/link.h"

class GxMesh;
struct SGxMeshVertex;

// How finely curved faces are divided, up to a distance. As files hold it.
struct SCrystalVisualLevel {
    u32 Value = 0;
    float Distance = 0;

    bool operator==(const SCrystalVisualLevel&) const = default;
};

// The polygon mesh that the modeller edits; a CPlugCrystal makes a resource of it.
//
// Every operation keeps the elements' lists of each other in step, and passes over dead elements among those it is
// given. What an artist can get wrong is allowed, for the editor to point out: two edges between the same vertices,
// more than two faces at an edge, a side without an edge, a vertex that nothing uses. After editing, call Update.
class CCrystal {
public:
    using CNewFaces = std::vector<SCrystalFace*>;

    CCrystal() = default;
    CCrystal(const CCrystal&) = delete;
    ~CCrystal() { Clear(); }

    void Clear(); // of elements and links
    void ResetToDefault();
    void TakeAll(CCrystal& other); // its elements, which keep their addresses
    void MarkDirty() { DirtyFlags = 8; }
    void Update(); // when dirty: curves, guided edges, normals and linked vertices
    u32 TakeId() { return NextId++; }

    // Adding and deleting.
    CCrystalVertex* AddVertex(const GmVec3& position);
    CCrystalEdge* AddEdge(CCrystalVertex* a, CCrystalVertex* b);
    CCrystalEdge* GetOrCreateEdge(CCrystalVertex* a, CCrystalVertex* b); // none from a vertex to itself
    SCrystalFace* AddFace(ECrystalFaceKind kind, const std::array<CCrystalVertex*, 4>& slots); // without edges
    // With their edges, and curved when one of these is on a curve. The way around a quad is a, b, d, c.
    SCrystalFace* AddTriangle(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c);
    SCrystalFace* AddQuad(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c, CCrystalVertex* d);
    void DeleteFace(SCrystalFace* face);
    void DeleteEdge(CCrystalEdge* edge); // with the ends that nothing else uses
    void DeleteVertexIfUnused(CCrystalVertex* vertex);
    void DeleteUnusedVertices();
    void ReplaceVertex(CCrystalVertex* keep, CCrystalVertex* old); // edges between the two go

    // Questions. Of several answers they give the first in the lists.
    static CCrystalEdge* FindEdge(const CCrystalVertex* a, const CCrystalVertex* b);
    CCrystalVertex* FindVertexAt(const GmVec3& position) const;
    CCrystalVertex* FindMarkedVertexAt(const GmVec3& position, u32 mark) const;
    CCrystalVertex* FindVertexNear(const GmVec3& position, float squaredLimit) const; // one exactly there comes first
    static std::vector<CCrystalEdge*> GetEdgesAt(CCrystalVertices vertices);
    static std::vector<CCrystalEdge*> GetFaceEdges(const SCrystalFace& face, u32 maxCount = 4);
    std::vector<CCrystalEdge*> GetEdgesOfFaces(CCrystalFaces faces);
    // Between the face's own normal and the mean of its smoothing group. A face of no known group goes into the first.
    GmVec3 GetVertexNormal(const CCrystalVertex& vertex, SCrystalFace& face) const;

    void ClearVertexMarks();
    void ClearEdgeClasses();
    void ClearFaceMarks();

    // Groups, over all three kinds of elements. The lists and the elements have what concerns one kind.
    SCrystalGroup* AddGroup(const CFastString& name, u32 bit);
    SCrystalGroup* FindGroup(std::string_view name) const;
    void ClearGroup(const SCrystalGroup& group);
    void CopyGroupMembership(const SCrystalGroup& from, const SCrystalGroup& to);
    void AddGroupToGroup(const SCrystalGroup& from, const SCrystalGroup& to);

    void MakeFacesCurved(CCrystalFaces faces);
    void MakeFacesFlat(CCrystalFaces faces);
    bool SetPlaneGroup(CCrystalFaces faces); // only for faces of no plane group that all look the same way
    void ClearPlaneGroup(CCrystalFaces faces);

    // crystal_extrude.cpp. The new vertices lie on the old ones until the caller moves them.
    enum EFaceClass : u32 { kFaceSelected, kFaceNotSelected };
    enum EVertexClass : u32 { kVertexBorder, kVertexInside, kVertexOutside };
    void ClassifyForFaces(CCrystalFaces faces); // into the marks of all elements
    u32 SeparateFaces(CCrystalFaces faces);     // the rest gets new vertices; how many edges that made
    CNewFaces ExtrudeFaces(bool copyAttributes, CCrystalFaces faces);
    CNewFaces ExtrudeEdges(bool copyAttributes, CCrystalEdges edges);

    // crystal_faces.cpp
    // Where there is a vertex already, that is the answer and nothing happens.
    CCrystalVertex* SplitEdge(CCrystalEdge* edge, const GmVec3& position, CNewFaces* newFaces);
    CNewFaces TrianglesToQuads(CCrystalFaces faces); // the quads, then the triangles that found no partner
    CNewFaces QuadsToTriangles(CCrystalFaces faces);
    void InvertFaces(CCrystalFaces faces);

    // crystal_copy.cpp. Copies share their vertices where these lie in one place.
    CNewFaces CopyFaces(CCrystalFaces faces);
    std::vector<CCrystalEdge*> CopyEdges(CCrystalEdges edges);
    // In place of what another crystal holds: the faces and edges whose mark is 1, or those at the vertices.
    void CopyMarkedTo(CCrystal& destination);
    void CopyByVerticesTo(CCrystal& destination, CCrystalVertices vertices);

    // crystal_weld.cpp. Welding joins the open edges of a selection to other open edges whose ends are nearer than the
    // limit, and tells how many. It does nothing while an edge is shorter than that.
    void MergeVertices(CCrystalVertex* keep, CCrystalVertex* old); // without the faces and edges that collapse
    u32 Weld(float limit);                                         // by the classes that the edges have
    u32 WeldFaces(CCrystalFaces faces, float limit);
    u32 WeldEdges(CCrystalEdges edges, float limit);

    // crystal_shapes.cpp. An axis stands for the first coordinate axis along which it is not 0; without one, nothing
    // happens.
    void Transform(const GmIso4& location);
    void TranslateVertices(CCrystalVertices vertices, GmVec3 offset);
    void RotateVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& axis);
    void ScaleVertices(CCrystalVertices vertices, const GmVec3& factors, GmVec3 centre);
    void BendVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& axis); // about y alone
    static u32 NearestToPoint(CCrystalVertices vertices, const GmVec3& point);
    static u32 FarthestFromPlane(CCrystalVertices vertices, const GmVec3& normal, const GmVec3& point);
    CNewFaces MirrorFaces(const GmVec3& axis, GmVec3 pivot, CCrystalFaces faces); // in place of them
    CNewFaces CreatePolygon(const GmVec3& centre, float radius, u32 count, const GmVec3& axis, bool fill);
    void BuildDefaultShape();

    // crystal_update.cpp
    CCrystalLink* AddLink(s32 id = -1);
    void RebuildLink(CCrystalLink& link); // welds a copy of what lies around the partner's vertices to this mesh
    void DeleteLinkOwned(const CCrystalLink& link);

    // crystal_stored.cpp. Building replaces what the crystal held. The corners come in the order of the slots, and as
    // many as the kinds say; without kinds the faces are flat.
    void FillMesh(GxMesh& mesh);
    void BuildFromMesh(const GxMesh& mesh, std::span<const ECrystalFaceKind> kinds, bool createEdges);
    void BuildFromArrays(std::span<const SGxMeshVertex> vertices, std::span<const u32> cornerIndices,
                         std::span<const ECrystalFaceKind> kinds, bool createEdges);
    void Archive(CClassicArchive& archive); // all but groups and materials; reads into a new crystal

    CCrystalList<CCrystalVertex> Vertices;
    CCrystalList<CCrystalEdge> Edges;
    CCrystalList<SCrystalFace> Faces;
    std::vector<std::unique_ptr<CCrystalLink>> Links;
    std::vector<std::unique_ptr<SCrystalGroup>> Groups;

    std::vector<float> SmoothFactors = { 0 }; // of each smoothing group, from flat shading at 0 to smooth at 1
    u32 BaseVisualLevel = 4;
    std::vector<SCrystalVisualLevel> VisualLevels = { { 4, 64 }, { 2, 128 }, { 1, 192 } };
    u32 PlaneGroupCounter = 0;
    u32 NextId = 0;
    u32 DirtyFlags = 0;
    CPlugCrystal* Owner = nullptr;

private:
    friend class CCrystalState;
    using CVertexCopies = std::vector<CCrystalVertex*>; // by the id of the original; null: none

    template <class Do> void ForAllElements(Do call);
    static void SetCorner(SCrystalFace& face, CCrystalVertex* vertex, u32 slot);
    static void HandOverFaces(CCrystalVertex& from, CCrystalVertex& to);
    SCrystalFace* AddFaceWithEdges(u32 cornerCount, const std::array<CCrystalVertex*, 4>& slots);
    CCrystalEdge* AddEdgeLike(const CCrystalEdge& source, CCrystalVertex* first, CCrystalVertex* second);
    void RemoveEdge(CCrystalEdge& edge); // its ends stay
    void ResetOwnerLinks();

    struct SSeparation;
    SSeparation Separate(CCrystalFaces faces, bool copyAttributes);
    static void MoveToCopies(CCrystalEdge& edge, const CVertexCopies& copies);
    SCrystalFace* AddSideFace(const SCrystalFace& neighbour, const CCrystalEdge& shared, CCrystalVertex* beyond0,
                              CCrystalVertex* beyond1, bool isCurved);

    void WriteElements(CClassicArchive& archive);
    void ReadElements(CClassicArchive& archive, u32 version);
};
