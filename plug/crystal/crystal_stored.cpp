#include "core/archive_fields.h"
#include "core/known_version.h"
#include "plug/crystal/crystal.h"
#include "plug/crystal/gx_mesh.h"
#include "plug/crystal/gx_surf_quad_height.h"

#include <algorithm>

namespace {

constexpr u32 kCrystalVersion = 20;
constexpr u32 kNoGuide = 0xFFFFFFFF;

template <size_t N> using Reals = std::array<float, N>;

bool ReadFlag(CClassicArchive& archive)
{
    bool flag = false;
    archive.DoBool(&flag);
    return flag;
}

// An edge as files store it. It names other elements by their places in the lists.
struct SStoredEdge {
    static u32 GetSmallestSize(u32 version) { return version >= 19 ? 48 : 16; }

    void Archive(CClassicArchive& archive, u32 version)
    {
        DoFields(archive, Vertex0, Vertex1, false, Data.CurveId);
        if (version >= 11)
            DoFields(archive, Data.Marker);
        else if (version >= 7)
            Data.Marker = ReadFlag(archive);
        if (version >= 8) DoFields(archive, Data.MarkerDirection);
        if (version >= 14) DoFields(archive, Guide);
        if (Guide != kNoGuide) DoFields(archive, Data.GuideStart, Data.GuideEnd);
        if (version >= 19) DoFields(archive, Data.AuxFlag, Data.AuxValues);
    }

    u32 Vertex0 = 0, Vertex1 = 0, Guide = kNoGuide;
    SCrystalEdgeData Data;
};

// Returns the element at `index` in the list that the file holds. While a crystal is read, the ids of its elements are
// these indices.
template <class T> T* GetStored(CClassicArchive& archive, const CCrystalList<T>& list, u32 index)
{
    if (index >= list.GetCount()) archive.ThrowCorrupted("A crystal refers to an element that does not exist");
    return list.GetById(index);
}

std::vector<ECrystalFaceKind> ReadKinds(CClassicArchive& archive, const GxMesh& mesh)
{
    std::vector<ECrystalFaceKind> kinds;
    for (const SGxMeshFace& face : mesh.Faces) {
        archive.DoUncheckedEnum(&kinds.emplace_back());
        if (kinds.back() > ECrystalFaceKind::CurvedTriangle)
            archive.ThrowCorrupted("A face of a crystal has an unknown kind", kNewerVersionCode);
        if (GetCornerCount(kinds.back()) != face.CornerCount)
            archive.ThrowCorrupted("A face of a crystal has the wrong kind");
    }
    return kinds;
}

// Gives each marker a number of its own, because old files only tell which edges have a marker.
void NumberMarkers(CCrystal& crystal)
{
    u32 marker = 1;
    for (CCrystalEdge* edge : crystal.Edges) {
        if (!edge->Marker) continue;
        edge->Marker = ++marker;
        if (!edge->MarkerDirection) edge->MarkerDirection = 1;
    }
}

void DoFace(CClassicArchive& archive, SCrystalFace& face, u32 version)
{
    DoFields(archive, face.PlaneGroupId);
    if (version < 20) {
        const bool hasValues = ReadFlag(archive);
        ReadFlag(archive);
        if (hasValues) DoFields(archive, Reals<4>());
    }
    if (version >= 12) DoFields(archive, u32());
    if (version >= 15) DoFields(archive, face.SmoothGroup);
    if (version >= 20) return;
    if (version >= 17 && ReadFlag(archive) && face.Kind == ECrystalFaceKind::Triangle) DoFields(archive, Reals<9>());
    if (version >= 5 && face.Kind == ECrystalFaceKind::CurvedQuad && ReadFlag(archive))
        DoFields(archive, GxSurfQuadHeight());
}

// Reads or writes the links. For writing, the Mark of each vertex must be its index in the list of vertices.
void DoLinks(CClassicArchive& archive, CCrystal& crystal, u32 version)
{
    u32 count = u32(crystal.Links.size());
    archive.DoNat32(&count);
    for (u32 i = 0; i < count; ++i) {
        CCrystalLink& link = archive.IsWriting ? *crystal.Links[i] : *crystal.AddLink();
        std::vector<u32> indices;
        for (const CCrystalVertex* vertex : link.LinkVertices) indices.push_back(vertex->Mark);
        DoList(archive, indices);
        if (!archive.IsWriting)
            for (const u32 index : indices) link.LinkVertices.push_back(GetStored(archive, crystal.Vertices, index));
        if (version == 9) DoFields(archive, CFastString());
        if (version >= 10) DoFields(archive, link.Id);
    }
}

// Skips named records with three lists each, which nothing uses any more.
void SkipNamedLists(CClassicArchive& archive)
{
    u32 count = 0;
    archive.DoNat32(&count);
    std::vector<u32> members;
    while (count--) {
        DoFields(archive, CFastString(), u32(), 0.f);
        for (int list = 0; list < 3; ++list) DoList(archive, members);
    }
}

void DoGroupBits(CClassicArchive& archive, CCrystal& crystal)
{
    const std::array counts = { crystal.Faces.GetCount(), crystal.Edges.GetCount(), crystal.Vertices.GetCount() };
    std::array stored = counts;
    DoFields(archive, stored);
    if (stored != counts) archive.ThrowCorrupted("The groups of a crystal do not fit its elements");
    for (SCrystalFace* face : crystal.Faces) DoFields(archive, face->GroupBits);
    for (CCrystalEdge* edge : crystal.Edges) DoFields(archive, edge->GroupBits);
    for (CCrystalVertex* vertex : crystal.Vertices) DoFields(archive, vertex->GroupBits);
}

} // namespace

// Fills `mesh` with the faces of the crystal, and sets the mark of each vertex to its place in `mesh`.
void CCrystal::FillMesh(GxMesh& mesh)
{
    mesh.Positions.reserve(Vertices.GetCount());
    mesh.Faces.reserve(Faces.GetCount());
    mesh.Corners.reserve(4 * size_t(Faces.GetCount()));
    for (CCrystalVertex* vertex : Vertices) {
        vertex->Mark = u32(mesh.Positions.size());
        mesh.Positions.push_back(vertex->Position);
    }
    for (const SCrystalFace* face : Faces) {
        const SGxMeshFace& added = mesh.AddFace(face->CornerCount);
        for (u32 slot = 0; slot < face->CornerCount; ++slot)
            mesh.Corners[added.FirstCorner + slot] = { face->Corners[slot]->Mark, face->Corners[slot]->Mark };
        for (u32 layer = 0; layer < face->UvLayerCount; ++layer) {
            mesh.AddLayer(layer == 0 ? u32(mesh.Faces.size() - 1) : 0);
            std::copy_n(face->UvLayers[layer].Uv.begin(), face->CornerCount, mesh.GetLayerUvs(added, layer).begin());
        }
    }
}

void CCrystal::BuildFromMesh(const GxMesh& mesh, std::span<const ECrystalFaceKind> kinds, bool createEdges)
{
    // The sides of a face, each by the places of its two corners in `slots`. The edges are made in this order.
    using Sides = std::span<const std::array<u32, 2>>;
    static constexpr std::array<u32, 2> kTriangleSides[] = { { 0, 1 }, { 1, 2 }, { 2, 0 } };
    static constexpr std::array<u32, 2> kQuadSides[] = { { 0, 1 }, { 0, 2 }, { 3, 2 }, { 3, 1 } };
    Clear();
    for (const GmVec3& position : mesh.Positions) AddVertex(position);
    for (size_t i = 0; i < mesh.Faces.size(); ++i) {
        const SGxMeshFace& source = mesh.Faces[i];
        const ECrystalFaceKind kind = kinds.empty() ? GetFaceKind(source.CornerCount, false) : kinds[i];
        std::array<CCrystalVertex*, 4> slots = {};
        for (u32 slot = 0; slot < GetCornerCount(kind); ++slot)
            slots[slot] = Vertices.GetById(mesh.Corners[source.FirstCorner + slot].PositionIndex);
        SCrystalFace* const face = AddFace(kind, slots);
        for (u32 layer = 0; layer < source.LayerCount && face->AddDefaultUvLayer() >= 0; ++layer)
            face->SetLayerUvs(layer, mesh.GetLayerUvs(source, layer));
        if (createEdges)
            for (const auto [a, b] : face->CornerCount == 4 ? Sides(kQuadSides) : Sides(kTriangleSides))
                GetOrCreateEdge(slots[a], slots[b]);
    }
    if (createEdges) DeleteUnusedVertices();
}

void CCrystal::BuildFromArrays(std::span<const SGxMeshVertex> vertices, std::span<const u32> cornerIndices,
                               std::span<const ECrystalFaceKind> kinds, bool createEdges)
{
    std::vector<u32> cornerCounts;
    for (const ECrystalFaceKind kind : kinds) cornerCounts.push_back(GetCornerCount(kind));
    GxMesh mesh;
    mesh.Build(vertices, cornerIndices, cornerCounts);
    BuildFromMesh(mesh, kinds, createEdges);
}

void CCrystal::WriteElements(CClassicArchive& archive)
{
    // Files hold the positions that the vertices would have without the crystal's links.
    GxMesh mesh;
    for (const auto& link : Links) link->RestorePositions();
    FillMesh(mesh);
    for (auto link = Links.rbegin(); link != Links.rend(); ++link) (*link)->SwapBackPositions();

    u32 count = 0;
    for (CCrystalEdge* edge : Edges) edge->ClassMark = count++;
    archive.DoNat32(&count);
    for (const CCrystalEdge* edge : Edges) {
        const u32 guide = edge->GetGuide() ? edge->GetGuide()->ClassMark : kNoGuide;
        SStoredEdge{ edge->Vertex0->Mark, edge->Vertex1->Mark, guide, *edge }.Archive(archive, kCrystalVersion);
    }
    mesh.Archive(archive);
    for (SCrystalFace* face : Faces) archive.DoUncheckedEnum(&face->Kind);
}

void CCrystal::ReadElements(CClassicArchive& archive, u32 version)
{
    std::vector<SStoredEdge> edges;
    archive.DoCount(&edges, SStoredEdge::GetSmallestSize(version));
    for (SStoredEdge& edge : edges) edge.Archive(archive, version);
    GxMesh mesh;
    mesh.Archive(archive);
    BuildFromMesh(mesh, ReadKinds(archive, mesh), false);

    for (const SStoredEdge& stored : edges) {
        CCrystalVertex* const first = GetStored(archive, Vertices, stored.Vertex0);
        CCrystalVertex* const second = GetStored(archive, Vertices, stored.Vertex1);
        CCrystalEdge* const edge = Edges.Add();
        static_cast<SCrystalEdgeData&>(*edge) = stored.Data;
        edge->SetEnds(first, second);
    }
    // The guide of an edge may have a guide itself. Each such chain is set beginning with its last guide, because
    // SetGuide measures the chain only from the edge onwards. An edge gets no guide if the guide would close a ring or
    // make the chain too long.
    std::vector<std::pair<CCrystalEdge*, CCrystalEdge*>> chain;
    for (CCrystalEdge* edge : Edges) {
        for (u32 guide; (guide = std::exchange(edges[edge->Id].Guide, kNoGuide)) != kNoGuide;
             edge = chain.back().second)
            chain.emplace_back(edge, GetStored(archive, Edges, guide));
        for (; !chain.empty(); chain.pop_back()) chain.back().first->SetGuide(chain.back().second);
    }
    if (version < 11) NumberMarkers(*this);
}

void CCrystal::Archive(CClassicArchive& archive)
{
    u32 version = kCrystalVersion;
    archive.DoNat32(&version);
    RequireKnownVersion(archive, version, 1, kCrystalVersion, "A crystal has an unknown version");
    if (version >= 13) {
        archive.DoNat32(&BaseVisualLevel);
        archive.DoArray(&VisualLevels);
    }
    archive.IsWriting ? WriteElements(archive) : ReadElements(archive, version);
    for (SCrystalFace* face : Faces) DoFace(archive, *face, version);
    for (u32 vertex = 0; vertex < Vertices.GetCount(); ++vertex) {
        DoFields(archive, 0.5f);
        if (version >= 11 && version < 20) DoFields(archive, Reals<4>());
    }
    archive.DoNat32(&PlaneGroupCounter);
    if (version >= 7) DoLinks(archive, *this, version);
    if (version >= 10) DoFields(archive, u32(), CFastString());
    if (version >= 15) archive.DoArray(&SmoothFactors);
    if (version >= 16 && version < 20) SkipNamedLists(archive);
    if (version >= 18 && version < 20) DoFields(archive, false, Reals<4>());
    if (version >= 20) {
        DoGroupBits(archive, *this);
        archive.DoNat32(&NextId);
    }
    if (archive.IsWriting) return;

    for (CCrystalEdge* edge : Edges) // removes edges from a vertex to itself, which are of no use and have no direction
        if (edge->Vertex0 == edge->Vertex1) RemoveEdge(*edge);
    Update();
}
