/*
 * Builds crystal chunks word by word, loads them through CPlugCrystal and compares the mesh with
 * what the words say. The chunks of the different versions share kMesh, and files with a bad
 * number are made from kVersion20 by changing one word at a known place. A mesh made by editing
 * goes the other way: it is saved, loaded again and compared as text from Describe. Loads that
 * have to fail go through LoadsOverOldMesh, which starts with an object that has a mesh and checks
 * that this mesh is still there. The last test is about GxSurfQuadHeight and uses none of these
 * helpers.
 */
#include "plug/crystal/crystal_state.h"
#include "plug/crystal/gx_surf_quad_height.h"
#include "plug/crystal/plug_crystal.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/allocations.h"
#include "tests/chunk_words.h"
#include "tests/crystals.h"
#include "tests/fixtures.h"

namespace {

using CWords = std::vector<SWord>;

// Lays the parts end to end, so that a run of words found in several versions, such as kMesh, is
// written down once.
CWords Join(std::initializer_list<CWords> parts)
{
    CWords words;
    for (const CWords& part : parts) words.insert(words.end(), part.begin(), part.end());
    return words;
}

CWords Corner(int vertex) { return { vertex, vertex, 1.f, 1.f, 1.f, 1.f }; }

// A curved quad, and a triangle with texture coordinates, over the same four vertices.
const CWords kMesh = Join({
    { 0, 4, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0, 2 },
    { 4 },
    Corner(0),
    Corner(1),
    Corner(2),
    Corner(3),
    { 0 },
    { 3 },
    Corner(2),
    Corner(1),
    Corner(0),
    { 1, 1, 0.f, 0.5f, 2.f, 0.f, 3.f, 4.f },
    { 1, 2 }, // the kinds of both faces
});
// kText is a string as it is stored: its length, 2, and then its two characters.
const CWords kReals = { 7.f, 7.f, 7.f, 7.f }, kText = { 2, u8('a'), u8('b') };

// In each of these crystals the first edge is on curve 5, the first and third are marked, the quad is in plane group 3,
// and a link holds vertices 3 and 1.
// clang-format off
const CWords kVersion9 = Join({
    { 9, 3,  0, 1, 0, 5, 1, 0,  1, 3, 0, -1, 0, 0,  3, 2, 0, -1, 1, 1 }, kMesh,
    { 3, 1, 0 }, kReals, { 1 }, { -1, 0, 1 },
    { 0.5f, 0.5f, 0.5f, 0.5f },
    { 4,  1, 2, 3, 1 }, kText });
// The third edge runs from vertex 2 to 3 here and from 3 to 2 in kVersion9, yet both have to load
// with marker 3 and direction 2. The link now has a number, 8; one from kVersion9 gets -1.
const CWords kVersion10 = Join({
    { 10, 3,  0, 1, 0, 5, 1, 0,  1, 3, 0, -1, 0, 0,  2, 3, 0, -1, 1, 2 }, kMesh,
    { 3, 0, 0, 0 }, { -1, 0, 0 },
    { 0.5f, 0.5f, 0.5f, 0.5f },
    { 4,  1, 2, 3, 1, 8,  0 }, kText });
// The version word is left out because versions 12 and 13 have these words in common.
const CWords kAfterVersion12 = Join({
    { 3,  0, 1, 0, 5, 6, 0,  1, 3, 0, -1, 0, 0,  2, 3, 0, -1, 9, 2 }, kMesh,
    { 3, 0, 0, 7, 0 }, { -1, 0, 0, 7 },
    { 0.5f }, kReals, { 0.5f }, kReals, { 0.5f }, kReals, { 0.5f }, kReals,
    { 4,  1, 2, 3, 1, 8,  0, 0 } });
const CWords kVersion12 = Join({ { 12 }, kAfterVersion12 });
// Version 13 puts the visual levels in front: base level 2, then one level with value 3 and
// distance 50.
const CWords kVersion13 = Join({ { 13, 2,  1, 3, 50.f }, kAfterVersion12 });
const CWords kVersion19 = Join({
    { 19, 2,  1, 3, 50.f,  3 },
    { 0, 1, 0, 5, 6, 0, -1, 1 }, kReals,
    { 1, 3, 0, -1, 0, 0, 1, 0.f, 1.f, 0 }, kReals, // an edge that names itself as its guide edge, and so gets none
    { 2, 3, 0, -1, 9, 2, -1, 0 }, kReals, kMesh,
    { 3, 0, 0, 7, 1, 1, 1 }, { -1, 0, 0, 7, 0, 1, 7.f }, kReals, kReals,
    { 0.5f }, kReals, { 0.5f }, kReals, { 0.5f }, kReals, { 0.5f }, kReals,
    { 4,  1, 2, 3, 1, 8,  0, 0,  2, 0.f, 0.5f },
    { 1 }, kText, { 7, 7.f, 2, 7, 7, 0, 1, 7 }, { 1 }, kReals });
// The crystal of kVersion19 in the form of today, which also has group bits and NextId. In kVersion20, the first edge
// guides the second.
const CWords kVersion20 = Join({
    { 20, 2,  1, 3, 50.f,  3 },
    { 0, 1, 0, 5, 6, 0, -1, 1 }, kReals,
    { 1, 3, 0, -1, 0, 0, 0, 1.f, 1.f, 0 }, kReals,
    { 2, 3, 0, -1, 9, 2, -1, 0 }, kReals, kMesh,
    { 3, 0, 1 }, { -1, 0, 0 },
    { 0.5f, 0.5f, 0.5f, 0.5f },
    { 4,  1, 2, 3, 1, 8,  0, 0,  2, 0.f, 0.5f },
    { 2, 3, 4,  1, 2,  3, 4, 5,  6, 7, 8, 9,  77 } });
// clang-format on

std::vector<u8> CrystalChunk(const CWords& words) { return MakeStoredObject(0x09003000, words); }

// Describes a crystal, to compare it with another one. Elements are named by their places in the lists.
std::string Describe(const CCrystal& crystal)
{
    // An element that is not in the list, such as the null guide of an edge without one, gets the
    // length of the list as its place. The list is kept in a variable because both iterators of
    // the subtraction must come from the same vector.
    const auto place = [](const auto& list, const auto* element) {
        const auto all = list.GetAll();
        return std::ranges::find(all, element) - all.begin();
    };
    std::ostringstream text;
    // The space behind each value keeps neighbours apart: without it, 1 and 12 would read the same
    // as 11 and 2.
    const auto put = [&](const auto&... values) { ((text << values << ' '), ...); };
    // hexfloat stays in force for the whole stream and prints floats exactly. The default six
    // digits would hide small differences.
    put(std::hexfloat, crystal.BaseVisualLevel, crystal.PlaneGroupCounter, crystal.NextId);
    for (const auto& [value, distance] : crystal.VisualLevels) put(value, distance);
    for (const float factor : crystal.SmoothFactors) put(factor);
    for (const CCrystalVertex* vertex : crystal.Vertices)
        put("\nvertex", vertex->Position.x, vertex->Position.y, vertex->Position.z, vertex->GroupBits);
    for (const CCrystalEdge* edge : crystal.Edges)
        put("\nedge", place(crystal.Vertices, edge->Vertex0), place(crystal.Vertices, edge->Vertex1), edge->GroupBits,
            edge->CurveId, edge->Marker, edge->MarkerDirection, place(crystal.Edges, edge->GetGuide()),
            edge->GuideStart, edge->GuideEnd, edge->AuxFlag, edge->AuxValues[0], edge->AuxValues[3], edge->IsStraight);
    for (const SCrystalFace* face : crystal.Faces) {
        // Materials are compared by surface id, since a loaded mesh has material objects of its
        // own. -1 stands for no material.
        put("\nface", u32(face->Kind), face->PlaneGroupId, face->SmoothGroup, face->GroupBits,
            face->Material ? s32(face->Material->Flags.SurfaceId) : -1);
        for (u32 slot = 0; slot < face->CornerCount; ++slot) {
            put(place(crystal.Vertices, face->Corners[slot]));
            for (u32 i = 0; i < face->UvLayerCount; ++i)
                put(face->UvLayers[i].Uv[slot].x, face->UvLayers[i].Uv[slot].y);
        }
    }
    for (const auto& link : crystal.Links) {
        put("\nlink", link->Id);
        for (const CCrystalVertex* vertex : link->LinkVertices) put(place(crystal.Vertices, vertex));
    }
    return text.str();
}

} // namespace

TEST(CrystalStored, AnEditedMeshSurvivesAFile)
{
    CPlugCrystal saved, loaded;
    saved.SetCrystal(std::make_unique<CCrystal>());
    CCrystal& crystal = *saved.GetCrystal();
    BuildTorus(crystal);
    // This edit and the next one leave gaps in the lists of vertices, edges and faces.
    crystal.QuadsToTriangles(FacesById(crystal, { 3, 4 }));
    crystal.MergeVertices(crystal.Vertices.GetById(9), crystal.Vertices.GetById(4));
    // Face 20 is one of the new triangles, as the torus itself has faces 0 to 19.
    crystal.MakeFacesCurved(FacesById(crystal, { 0, 1, 15, 16, 20 }));
    crystal.SetPlaneGroup(FacesById(crystal, { 11 }));
    crystal.AddLink(3)->SetVertices(crystal.Faces.GetById(12)->GetCorners());
    crystal.BaseVisualLevel = 6;
    crystal.VisualLevels = { { 5, 10 }, { 1, 20 } };
    crystal.SmoothFactors = { 0.25f, 1 };
    crystal.NextId = 31;

    // The guided edge needs two vertices of its own. Between vertices 0 and 1 themselves there
    // already is an edge, and that one becomes the guide.
    CCrystalVertex* const start = crystal.AddVertex(crystal.Vertices.GetById(0)->Position);
    CCrystalEdge& guided = *crystal.AddEdge(start, crystal.AddVertex(crystal.Vertices.GetById(1)->Position));
    guided.SetGuide(EdgeBetween(crystal, 0, 1));
    guided.GuideStart = 0.25f, guided.GuideEnd = 0.5f;
    guided.AuxFlag = true, guided.AuxValues = { 2, 3, 4, 5 };
    for (u32 i = 0; i < 3; ++i) EdgeBetween(crystal, i, i + 1)->CurveId = 2;
    // Values made from the ids differ between neighbours, so elements that swap places in the file
    // show up in the comparison. ~Id also sets the high bits, which would be lost if fewer than 32
    // were stored.
    for (CCrystalVertex* vertex : crystal.Vertices) vertex->GroupBits = vertex->Id;
    for (CCrystalEdge* edge : crystal.Edges)
        edge->GroupBits = ~edge->Id, edge->Marker = edge->Id % 5, edge->MarkerDirection = edge->Id % 3;
    const CMwNodRef<CPlugMaterial> materials[] = { nullptr, new CPlugMaterial, new CPlugMaterial };
    materials[2]->Flags.SurfaceId = 9;
    // The remainders mix the cases: faces with an id divisible by 3 have no material, and the
    // number of texture layers runs from 0 to 3.
    for (SCrystalFace* face : crystal.Faces) {
        face->GroupBits = 3 * face->Id, face->SmoothGroup = face->Id % 2, face->Material = materials[face->Id % 3];
        for (u32 i = 0; i < face->Id % 4; ++i) face->AddUvLayer({ { { { float(i), 2 }, { 3, float(face->Id) } } } });
    }
    crystal.Update();

    const CCrystalState state(crystal);
    const std::unique_ptr<CCrystal> clone = state.Restore();
    EXPECT_EQ(CheckInvariants(*clone), "");
    EXPECT_EQ(Describe(*clone), Describe(crystal));
    EXPECT_TRUE(state.HasSameElementsAs(*clone));
    // Face 7 has 7 % 4 = 3 layers, so layer 0 exists. One changed coordinate must be enough for
    // the state to see a difference.
    clone->Faces.GetById(7)->UvLayers[0].Uv[3].x = 0.5f;
    EXPECT_FALSE(state.HasSameElementsAs(*clone));

    const std::vector<u8> file = Save(saved);
    ASSERT_TRUE(Load(loaded, file));
    EXPECT_EQ(CheckInvariants(*loaded.GetCrystal()), "");
    EXPECT_EQ(Describe(*loaded.GetCrystal()), Describe(crystal));
    // The faces use the three entries of `materials`, of which one is null.
    EXPECT_EQ(loaded.GetMaterials().size(), 3u);
    // Saving what was loaded must give the same bytes, although the first mesh had gaps in its
    // lists and the second was built from the file.
    EXPECT_EQ(Save(loaded), file);
}

TEST(CrystalStored, CurrentFileVersionIsSavedUnchanged)
{
    CPlugCrystal resource;
    // The words hold several chunks in a row, so the id of the next chunk stands directly behind
    // the data of the one before. The two -1 at the end say that neither face has a material.
    const std::vector<u8> file =
        MakeStoredObject(0x09051000, Join({ { 1, 0x09003000 }, kVersion20, { 0x09003003, -1, -1 } }));
    ASSERT_TRUE(Load(resource, file));
    // Loading has moved the second vertex of the guided edge to the end of its guide. The vertex is moved back before
    // the comparison.
    CCrystal& crystal = *resource.GetCrystal();
    // The guide runs from (0, 0, 0) to (1, 0, 0) and GuideEnd is 1, which puts vertex 3 at (1, 0,
    // 0). exchange checks that and writes back (1, 1, 0), the position in kMesh; otherwise the
    // saved bytes would differ.
    EXPECT_EQ(std::exchange(crystal.Vertices.GetById(3)->Position, { 1, 1, 0 }), GmVec3(1, 0, 0));
    // Behind the counts 2, 3, 4 come the bits of the faces (1, 2) and of the edges (3, 4, 5), so
    // the third edge has 5.
    EXPECT_EQ(crystal.Edges.GetById(2)->GroupBits, 5u);
    EXPECT_EQ(ToHex(Save(resource)), ToHex(file));
}

TEST(CrystalStored, OlderFileVersionsLoad)
{
    const struct {
        const CWords& Words;
        // Both arrays are indexed by the id of the edge.
        std::array<u32, 3> Markers, Directions;
        s32 LinkId;
        // Files older than version 13 store no visual levels and get base level 4 and three
        // levels.
        u32 BaseVisualLevel, VisualLevelCount, SmoothGroupCount;
    } cases[] = {
        { kVersion9, { 2, 0, 3 }, { 1, 0, 2 }, -1, 4, 3, 1 }, { kVersion10, { 2, 0, 3 }, { 1, 0, 2 }, 8, 4, 3, 1 },
        { kVersion12, { 6, 0, 9 }, { 0, 0, 2 }, 8, 4, 3, 1 }, { kVersion13, { 6, 0, 9 }, { 0, 0, 2 }, 8, 2, 1, 1 },
        { kVersion19, { 6, 0, 9 }, { 0, 0, 2 }, 8, 2, 1, 2 },
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.Words[0].Bits);
        CPlugCrystal resource;
        ASSERT_TRUE(Load(resource, CrystalChunk(test.Words)));
        const CCrystal& crystal = *resource.GetCrystal();
        ASSERT_EQ(CheckInvariants(crystal), "");
        // The triangle has a side from vertex 1 to 2 for which the file has no edge. The count of
        // 3 shows that loading does not add one.
        ASSERT_EQ(CountElements(crystal), (FElementCounts{ 4, 3, 2 }));
        for (const CCrystalEdge* edge : crystal.Edges) {
            EXPECT_EQ(edge->Marker, test.Markers[edge->Id]);
            EXPECT_EQ(edge->MarkerDirection, test.Directions[edge->Id]);
            EXPECT_EQ(edge->CurveId, edge->Id == 0 ? 5 : -1);
            EXPECT_EQ(edge->GetGuide(), nullptr);
        }
        const SCrystalFace &quad = *crystal.Faces.GetById(0), &triangle = *crystal.Faces.GetById(1);
        EXPECT_EQ(quad.PlaneGroupId, 3);
        // The quad is in group 1 of two in kVersion19, and in group 0 where there is a single
        // group.
        EXPECT_EQ(quad.SmoothGroup, test.SmoothGroupCount - 1);
        // The corners 2, 1, 0 run clockwise when seen from +z, so the normal points to -z.
        EXPECT_EQ(triangle.Normal, GmVec3(0, 0, -1));
        EXPECT_EQ(triangle.UvLayers[0].Uv[2], GmVec2(3, 4));
        EXPECT_EQ(crystal.PlaneGroupCounter, 4u);
        // The order in the link counts: vertex 3 comes before vertex 1, as in the file.
        EXPECT_EQ(crystal.Links.at(0)->LinkVertices, (std::vector{ quad.Corners[3], quad.Corners[1] }));
        EXPECT_EQ(crystal.Links.at(0)->Id, test.LinkId);
        EXPECT_EQ(crystal.BaseVisualLevel, test.BaseVisualLevel);
        EXPECT_EQ(crystal.VisualLevels.size(), test.VisualLevelCount);
        EXPECT_EQ(crystal.SmoothFactors.size(), test.SmoothGroupCount);
    }
}

// Loads `file` into an object that already has a mesh. Returns false if that fails, and then checks that the old mesh
// is still there. Also checks that loading takes little memory.
static bool LoadsOverOldMesh(const std::vector<u8>& file)
{
    CPlugCrystal resource;
    resource.OnCreate();
    // Counting starts after OnCreate, so the old mesh is not part of the sum.
    const CAllocations allocations;
    const bool isLoaded = Load(resource, file);
    // The limit grows with the file, not with the counts written in it. A count of 0x00FFFFFF
    // would need 16 MB at one byte per element, so it has to be refused before memory is requested
    // for it.
    EXPECT_LT(allocations.GetRequestedBytes(), 30 * file.size() + 10'000);
    EXPECT_EQ(CheckInvariants(*resource.GetCrystal()), "");
    EXPECT_TRUE(isLoaded || CountElements(*resource.GetCrystal()) == (FElementCounts{ 12, 16, 5 }));
    return isLoaded;
}

TEST(CrystalStored, LoadingATruncatedFileKeepsTheOldMesh)
{
    for (const CWords* words : { &kVersion9, &kVersion19, &kVersion20 }) {
        std::vector<u8> file = CrystalChunk(*words);
        file.resize(file.size() - 4); // removes the mark behind the last chunk
        // The first pop_back already cuts into the chunk, so the longest file tried lacks one byte
        // and the shortest has one byte left.
        for (file.pop_back(); !file.empty(); file.pop_back()) ASSERT_FALSE(LoadsOverOldMesh(file)) << file.size();
    }
}

TEST(CrystalStored, NumbersOutOfRangeLeaveTheOldMesh)
{
    // Places count words in kVersion20. Six words come before the edges, which take 12, 14 and 12
    // words, so the mesh starts at 6 + 38 = 44. The mesh has 71 words, and 11 more come before the
    // number of links.
    constexpr u32 kMeshAt = 44, kLinksAt = kMeshAt + 71 + 11, kHuge = 0x00FFFFFF;
    const struct {
        const char* What;
        // `Was` proves that the place still points at the intended word. If the layout of
        // kVersion20 changes, the test stops there instead of damaging some other number.
        u32 Place, Was, Becomes;
    } cases[] = {
        { "version", 0, 20, 21 },
        { "visual levels", 2, 1, kHuge },
        { "edges", 5, 3, kHuge },
        { "end of an edge", 7, 1, 4 },
        { "guide", 24, 0, 3 },
        { "vertices", kMeshAt + 1, 4, kHuge },
        { "normals", kMeshAt + 14, 0, kHuge },
        { "faces", kMeshAt + 15, 2, kHuge },
        { "corners", kMeshAt + 16, 4, 9 },
        { "corner", kMeshAt + 35, 3, 4 },
        { "layers", kMeshAt + 41, 0, 5 },
        { "unknown kind", kMeshAt + 70, 2, 4 },
        { "a quad with three corners", kMeshAt + 70, 2, 0 },
        { "links", kLinksAt, 1, kHuge },
        { "vertices of a link", kLinksAt + 1, 2, kHuge },
        { "vertex of a link", kLinksAt + 2, 3, 4 },
        { "smoothing groups", kLinksAt + 7, 2, kHuge },
        { "edges with group bits", kLinksAt + 11, 3, 4 },
    };
    for (const auto& [what, place, was, becomes] : cases) {
        SCOPED_TRACE(what);
        CWords words = kVersion20;
        ASSERT_EQ(std::exchange(words.at(place).Bits, becomes), was);
        EXPECT_FALSE(LoadsOverOldMesh(CrystalChunk(words)));
    }
}

TEST(CrystalStored, LoadingBreaksCyclesOfEdgeGuides)
{
    CWords words = kVersion20;
    // Word 12 is the guide of the first edge: six words in front of the edges, then six of its
    // own. It was -1.
    words[12] = 1; // the second edge now guides the first, which already guides the second
    // An edge with a guide also stores where on it to start and end. Without these two words, the
    // rest would be read two places too early.
    words.insert(words.begin() + 13, { 0.f, 1.f });
    EXPECT_TRUE(LoadsOverOldMesh(CrystalChunk(words)));
}

TEST(CrystalStored, ShadersOfOlderFilesBecomeMaterials)
{
    // One reference for each of the two faces: a shader for the quad, and -1, none, for the
    // triangle.
    const CWords shaderAndNone = { 1, ClassIdOf<CPlugShaderApply>, 0xFACADE01, -1 };
    for (const u32 chunk : { 0x09003001, 0x09003003 }) {
        CPlugCrystal resource;
        EXPECT_FALSE(Load(resource, MakeStoredObject(chunk, shaderAndNone))) << "there are no faces yet";
        ASSERT_TRUE(Load(resource, CrystalChunk(Join({ kVersion12, { 0x09003002, 7, 7.f, chunk }, shaderAndNone }))));
        const auto faces = resource.GetCrystal()->Faces.GetAll();
        ASSERT_TRUE(faces[0]->Material);
        EXPECT_EQ(faces[0]->Material->GetShader()->GetClassId(), ClassIdOf<CPlugShaderApply>);
        // Chunk 0x09003001 gives even the face without a shader a material, while 0x09003003
        // leaves it without one.
        EXPECT_EQ(bool(faces[1]->Material), chunk == 0x09003001);
    }
}

TEST(CrystalStored, LinkedVerticesAreSavedAtTheirUnlinkedPositions)
{
    CPlugCrystal saved, loaded;
    saved.OnCreate();
    CCrystalVertex* const vertex = saved.GetCrystal()->Vertices.GetById(0);
    CCrystalLink& link = *saved.GetCrystal()->AddLink();
    link.SetVertices(std::array{ vertex });
    // Holds one position for the one vertex of the link.
    link.SavedPositions = { { 7, 8, 9 } };
    ASSERT_TRUE(Load(loaded, Save(saved)));
    EXPECT_EQ(loaded.GetCrystal()->Vertices.GetById(0)->Position, GmVec3(7, 8, 9));
    // Saving must leave the vertex itself where it was.
    EXPECT_EQ(vertex->Position, GmVec3(1, 0, 1));
}

TEST(SurfQuadHeight, SlopesAreHalvedOnlyAlongTheRim)
{
    GxSurfQuadHeight quad;
    quad.SetDefault();
    GxSurfQuadHeight::SGrid& grid = quad.Grids.at(0);
    EXPECT_EQ(grid.At(0, 1).ColumnSlope, 0.2f);
    grid.At(0, 2).Height = grid.At(2, 1).Height = grid.At(1, 0).Height = 1;
    grid.At(1, 2).Height = 3;
    // Slopes are stored in the grid, so heights written directly have no effect on them until this
    // call.
    quad.ComputeSlopes();
    EXPECT_EQ(grid.At(0, 1).RowSlope, 0.5f);
    EXPECT_EQ(grid.At(1, 1).ColumnSlope, 1);
    EXPECT_EQ(grid.At(1, 1).RowSlope, 0.8f) << "in a hollow";
}
