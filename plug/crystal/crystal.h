#pragma once

#include "plug/crystal/edge.h"
#include "plug/crystal/face.h"
#include "plug/crystal/link.h"

class GxMesh;
struct SGxMeshVertex;

// How finely curved faces should be divided if they are seen from at most `Distance`. The modeller can change this, but
// no code divides faces by it. Files contain this struct as it is.
struct SCrystalVisualLevel {
    u32 Value = 0;
    float Distance = 0;

    bool operator==(const SCrystalVisualLevel&) const = default;
};

// The polygon mesh that the modeller edits; a CPlugCrystal makes a resource of it.
//
// Every operation keeps the references between vertices, edges and faces up to date, and may be given faces and edges
// that are deleted already. Mistakes that an artist can make are allowed, and the editor points most of them out: two
// edges between the same vertices, more than two faces at an edge, a side without an edge, a vertex that nothing uses.
// After editing, call Update. Code that changes members of elements directly calls MarkDirty first.
class CCrystal {
public:
    using CNewFaces = std::vector<SCrystalFace*>;

    CCrystal() = default;
    CCrystal(const CCrystal&) = delete;
    ~CCrystal() { Clear(); }

    void Clear(); // removes all elements and links
    void ResetToDefault();
    // Moves the elements of `other` here, where they get new ids but keep their addresses.
    void TakeAll(CCrystal& other);
    void MarkDirty() { DirtyFlags = 8; }
    void Update(); // recomputes curves, guided edges, normals and linked vertices, if DirtyFlags is set
    u32 TakeId() { return NextId++; }

    // Adding and deleting.
    CCrystalVertex* AddVertex(const GmVec3& position);
    CCrystalEdge* AddEdge(CCrystalVertex* a, CCrystalVertex* b);
    CCrystalEdge* GetOrCreateEdge(CCrystalVertex* a, CCrystalVertex* b);                       // null if `a` is `b`
    SCrystalFace* AddFace(ECrystalFaceKind kind, const std::array<CCrystalVertex*, 4>& slots); // makes no edges
    // AddTriangle and AddQuad also make the missing edges. The face is curved if one of its edges is on a curve. The
    // way around a quad is a, b, d, c.
    SCrystalFace* AddTriangle(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c);
    SCrystalFace* AddQuad(CCrystalVertex* a, CCrystalVertex* b, CCrystalVertex* c, CCrystalVertex* d);
    void DeleteFace(SCrystalFace* face);
    void DeleteEdge(CCrystalEdge* edge); // also deletes those of its ends that nothing else uses
    void DeleteVertexIfUnused(CCrystalVertex* vertex);
    void DeleteUnusedVertices();
    // Hands the faces and edges of `old` to `keep`, and deletes `old` and the edges between the two.
    void ReplaceVertex(CCrystalVertex* keep, CCrystalVertex* old);

    // Queries. If several elements fit, the Find functions return the first one in the lists.
    static CCrystalEdge* FindEdge(const CCrystalVertex* a, const CCrystalVertex* b);
    CCrystalVertex* FindVertexAt(const GmVec3& position) const;
    CCrystalVertex* FindMarkedVertexAt(const GmVec3& position, u32 mark) const;
    // Returns the vertex at `position`, or else the first one whose squared distance from it is below `squaredLimit`,
    // or null.
    CCrystalVertex* FindVertexNear(const GmVec3& position, float squaredLimit) const;
    static std::vector<CCrystalEdge*> GetEdgesAt(CCrystalVertices vertices);
    static std::vector<CCrystalEdge*> GetFaceEdges(const SCrystalFace& face, u32 maxCount = 4);
    std::vector<CCrystalEdge*> GetEdgesOfFaces(CCrystalFaces faces);
    // Returns a mix of the face's own normal and the mean normal of its smoothing group at the vertex. A face whose
    // smoothing group does not exist is put into the first one.
    GmVec3 GetVertexNormal(const CCrystalVertex& vertex, SCrystalFace& face) const;

    void ClearVertexMarks();
    void ClearEdgeClasses();
    void ClearFaceMarks();

    // Groups. These functions concern vertices, edges and faces alike. CCrystalList has the functions for one kind of
    // element, and SCrystalElement those for a single element.
    SCrystalGroup* AddGroup(const CFastString& name, u32 bit);
    SCrystalGroup* FindGroup(std::string_view name) const;
    void ClearGroup(const SCrystalGroup& group);
    void CopyGroupMembership(const SCrystalGroup& from, const SCrystalGroup& to);
    void AddGroupToGroup(const SCrystalGroup& from, const SCrystalGroup& to);

    void MakeFacesCurved(CCrystalFaces faces);
    void MakeFacesFlat(CCrystalFaces faces);
    // Makes the faces a portal instead of a part of the solid, by putting them into a new plane group. Returns false,
    // and changes nothing, unless they all face the same way and have no plane group yet.
    bool SetPlaneGroup(CCrystalFaces parallelFaces);
    void ClearPlaneGroup(CCrystalFaces faces);

    // Separating and extruding faces and edges, defined in crystal_extrude.cpp. The new vertices lie at the same points
    // as the old ones.
    enum EFaceClass : u32 { kFaceInside, kFaceOutside };
    enum EVertexClass : u32 { kVertexBorder, kVertexInside, kVertexOutside };
    // Finds out how each face, vertex and edge lies with respect to `faces`. Sets the Mark of each face to an
    // EFaceClass, the Mark of each vertex to an EVertexClass, and the ClassMark of each edge to an ECrystalEdgeClass.
    void ClassifyForFaces(CCrystalFaces faces);
    // Separates the faces from the rest of the mesh, which gets new vertices. Returns how many edges this has added.
    u32 SeparateFaces(CCrystalFaces faces);
    CNewFaces ExtrudeFaces(bool copyAttributes, CCrystalFaces faces);
    CNewFaces ExtrudeEdges(bool copyAttributes, CCrystalEdges edges);

    // Defined in crystal_faces.cpp. SplitEdge splits an edge, and the faces beside it, at `position`, and returns null.
    // If there is already a vertex at `position`, SplitEdge returns this vertex and splits nothing.
    CCrystalVertex* SplitEdge(CCrystalEdge* edge, const GmVec3& position, CNewFaces* newFaces);
    // Joins pairs of triangles into quads. Returns the quads, then the triangles that remain. Returns nothing if there
    // are fewer than two triangles.
    CNewFaces TrianglesToQuads(CCrystalFaces faces);
    CNewFaces QuadsToTriangles(CCrystalFaces faces);
    void InvertFaces(CCrystalFaces faces);

    // Defined in crystal_copy.cpp. CopyFaces and CopyEdges make new vertices. Vertices that lie at the same point get
    // one common copy.
    CNewFaces CopyFaces(CCrystalFaces faces);
    std::vector<CCrystalEdge*> CopyEdges(CCrystalEdges edges);
    // CopyMarkedTo replaces the content of `overwritten` by copies of the faces whose Mark is 1 and the edges whose
    // ClassMark is 1. CopyByVerticesTo does so with the faces and edges that have one of `vertices` as a corner
    // or an end.
    void CopyMarkedTo(CCrystal& overwritten);
    void CopyByVerticesTo(CCrystal& overwritten, CCrystalVertices vertices);

    // Defined in crystal_weld.cpp. MergeVertices also deletes the faces that had both vertices as corners, and edges
    // that now double others. WeldFaces joins the open edges of `faces` to open edges outside `faces` whose ends are
    // nearer than `maxEdgeGap`. An open edge borders on one face only. WeldEdges does so with `edges` and all others,
    // open or not. The three Weld functions return how many edges they have joined. They do nothing if an edge whose
    // class is not kEdgeLoose is shorter than `maxEdgeGap`, because that edge would collapse.
    void MergeVertices(CCrystalVertex* keep, CCrystalVertex* old);
    u32 Weld(float maxEdgeGap); // joins the edges with the ClassMark kEdgeOpenInside to those with kEdgeOpenOutside
    u32 WeldFaces(CCrystalFaces faces, float maxEdgeGap);
    u32 WeldEdges(CCrystalEdges edges, float maxEdgeGap);

    // Defined in crystal_shapes.cpp. A parameter `axis` chooses one of the axes x, y and z: the first one along which
    // `axis` is not 0. If `axis` is (0, 0, 0), nothing happens.
    void Transform(const GmIso4& location);
    void TranslateVertices(CCrystalVertices vertices, GmVec3 offset);
    void RotateVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& axis);
    void ScaleVertices(CCrystalVertices vertices, const GmVec3& factors, GmVec3 centre);
    // Bends about the y axis only. Nothing happens if `verticalAxis` is 0 along y.
    void BendVertices(CCrystalVertices vertices, float degrees, GmVec3 pivot, const GmVec3& verticalAxis);
    static u32 NearestToPoint(CCrystalVertices vertices, const GmVec3& point);
    static u32 FarthestFromPlane(CCrystalVertices vertices, const GmVec3& normal, const GmVec3& point);
    // Mirrors the corners of `replacedFaces` along `axis`, at a plane through `pivot`. Replaces the faces by new ones,
    // because mirroring turns them inside out.
    CNewFaces MirrorFaces(const GmVec3& axis, GmVec3 pivot, CCrystalFaces replacedFaces);
    CNewFaces CreatePolygon(const GmVec3& centre, float radius, u32 count, const GmVec3& axis, bool fill);
    void BuildDefaultShape();

    // Links to other crystals, defined in crystal_update.cpp.
    CCrystalLink* AddLink(s32 idOrNone = -1);
    // Copies the faces and edges at the vertices of the link's partner, and welds the copies to this mesh.
    void RebuildLink(CCrystalLink& link);
    void DeleteLinkOwned(const CCrystalLink& link);

    // Defined in crystal_stored.cpp. The two Build functions replace the content of the crystal. `kinds` holds the kind
    // of each face, which tells how many corners it has. Without kinds, BuildFromMesh makes flat faces.
    void FillMesh(GxMesh& mesh);
    void BuildFromMesh(const GxMesh& mesh, std::span<const ECrystalFaceKind> kinds, bool createEdges);
    void BuildFromArrays(std::span<const SGxMeshVertex> vertices, std::span<const u32> cornerIndices,
                         std::span<const ECrystalFaceKind> kinds, bool createEdges);
    // Reads or writes the mesh, without its materials and the names of its groups. For reading, the crystal must be
    // new.
    void Archive(CClassicArchive& archive);

    CCrystalList<CCrystalVertex> Vertices;
    CCrystalList<CCrystalEdge> Edges;
    CCrystalList<SCrystalFace> Faces;
    std::vector<std::unique_ptr<CCrystalLink>> Links;
    std::vector<std::unique_ptr<SCrystalGroup>> Groups;

    std::vector<float> SmoothFactors = { 0 }; // one for each smoothing group: 0 is flat shading, 1 is smooth
    u32 BaseVisualLevel = 4;
    std::vector<SCrystalVisualLevel> VisualLevels = { { 4, 64 }, { 2, 128 }, { 1, 192 } };
    u32 PlaneGroupCounter = 0;
    u32 NextId = 0;
    u32 DirtyFlags = 0;
    CPlugCrystal* Owner = nullptr;

private:
    friend class CCrystalState;
    using CVertexCopies = std::vector<CCrystalVertex*>; // for the id of each vertex, its copy, or null if it has none

    template <class Do> void ForEachElement(Do call);
    static void SetCorner(SCrystalFace& face, CCrystalVertex* vertex, u32 slot);
    static void HandOverFaces(CCrystalVertex& from, CCrystalVertex& to);
    SCrystalFace* AddFaceWithEdges(u32 cornerCount, const std::array<CCrystalVertex*, 4>& slots);
    CCrystalEdge* AddEdgeLike(const CCrystalEdge& source, CCrystalVertex* first, CCrystalVertex* second);
    void RemoveEdge(CCrystalEdge& edge); // keeps the vertices at its ends
    void ResetOwnerLinks();

    struct SSeparation;
    SSeparation Separate(CCrystalFaces faces, bool copyAttributes);
    static void MoveToCopies(CCrystalEdge& edge, const CVertexCopies& copies);
    SCrystalFace* AddSideFace(const SCrystalFace& neighbour, const CCrystalEdge& shared, CCrystalVertex* beyond0,
                              CCrystalVertex* beyond1, bool isCurved);

    void WriteElements(CClassicArchive& archive);
    void ReadElements(CClassicArchive& archive, u32 version);
};
