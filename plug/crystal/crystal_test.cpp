/*
 * Checks CCrystal on small meshes: shared edges, normals, groups, deletion and the search for
 * vertices. The last test applies random operations to whole meshes through CRandomEditor, which
 * draws both the elements and the numbers from one seed. CheckInvariants is the judge there as in
 * the other tests: it returns a description of what is wrong, and an empty string for a consistent
 * mesh. Several tests depend on the ids that the builders give out, such as vertex 7 as a corner
 * of the cube where three faces meet.
 */
#include "core/gm/gm_random.h"
#include "tests/crystals.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

TEST(Crystal, FacesShareEdgesAndListThemInOrder)
{
    CCrystal crystal;
    BuildGrid(crystal, 2, 1); // a row of two squares: vertices 3, 4 and 5 lie above 0, 1 and 2
    EXPECT_EQ(CountElements(crystal), (FElementCounts{ 6, 7, 2 }));
    const SCrystalFace& left = *crystal.Faces.GetById(0);
    EXPECT_EQ(left.Normal, GmVec3(0, 0, 1));
    EXPECT_EQ(left.GetCentre(), GmVec3(0.5f, 0.5f, 0));

    // The corners of a quad are kept row by row, so its outline runs through slots 0, 1, 3, 2.
    // Slots 0 and 3 lie opposite each other, and an edge between them is not a side of the face.
    CCrystalEdge* const diagonal = crystal.AddEdge(left.Corners[3], left.Corners[0]);
    EXPECT_FALSE(left.HasEdge(*diagonal));
    EXPECT_EQ(CCrystal::GetFaceEdges(left), (std::vector{ EdgeBetween(crystal, 0, 1), EdgeBetween(crystal, 1, 4),
                                                          EdgeBetween(crystal, 4, 3), EdgeBetween(crystal, 3, 0) }));
    const auto [count, first, second] = EdgeBetween(crystal, 1, 4)->GetSharedFaces();
    EXPECT_EQ(count, 2u);
    EXPECT_EQ((std::vector{ first, second }), crystal.Faces.GetAll());
    EXPECT_EQ(crystal.GetEdgesOfFaces(FacesById(crystal, { 1 })), CCrystal::GetFaceEdges(*second));

    // The curve is set on the edge from vertex 2 to 5, which is slots 1 and 3 of the right square.
    // The triangle built on this edge then becomes a curved one without being told to.
    EdgeBetween(crystal, 2, 5)->CurveId = 3;
    CCrystalVertex* const tip = crystal.AddVertex({ 3, 0, 0 });
    EXPECT_EQ(crystal.AddTriangle(second->Corners[3], second->Corners[1], tip)->Kind, ECrystalFaceKind::CurvedTriangle);
    EXPECT_EQ(CheckInvariants(crystal), "");
}

TEST(Crystal, FindVertexNearPrefersAnExactMatch)
{
    CCrystal crystal;
    const CCrystalVertex *const near = crystal.AddVertex({ 0.1f, 0, 0 }), *const exact = crystal.AddVertex({});
    EXPECT_EQ(crystal.FindVertexNear({}, 1), exact);
    // `exact` is closer here, 0.01 against 0.09, but neither matches exactly. Then the first
    // vertex within the distance is taken, not the nearest one.
    EXPECT_EQ(crystal.FindVertexNear({ 0.01f, 0, 0 }, 1), near);
    EXPECT_EQ(crystal.FindVertexNear({ 0, 0.5f, 0 }, 0.2f), nullptr);
}

TEST(Crystal, VertexWithoutEdgesStaysUntilItsFacesAreDeleted)
{
    CCrystal crystal;
    BuildCube(crystal);
    CCrystalVertex* const corner = crystal.Vertices.GetById(7);
    crystal.AddLink()->SetVertices(crystal.Vertices.GetAll());
    // Works on a copy of the list, because DeleteEdge takes the edge out of corner->Edges while
    // the loop runs.
    for (CCrystalEdge* edge : std::vector(corner->Edges)) crystal.DeleteEdge(edge);
    crystal.DeleteUnusedVertices();
    // Three of the 12 edges are gone, but the corner stays because three faces still use it.
    EXPECT_EQ(CountElements(crystal), (FElementCounts{ 8, 9, 6 }));
    EXPECT_EQ(CheckInvariants(crystal), "");

    for (SCrystalFace* face : std::vector(corner->Faces)) crystal.DeleteFace(face);
    crystal.DeleteUnusedVertices();
    EXPECT_EQ(CountElements(crystal), (FElementCounts{ 7, 9, 3 }));
    // The pointer may still be read after the deletion: a deleted element keeps its memory and is
    // marked as not alive.
    EXPECT_FALSE(corner->IsAlive);
    EXPECT_EQ(CheckInvariants(crystal), "");
}

TEST(Crystal, NormalsAreSmoothedWithinAGroupByItsFactor)
{
    CCrystal crystal;
    BuildCube(crystal);
    const CCrystalVertex& corner = *crystal.Vertices.GetById(7);
    SCrystalFace& top = *crystal.Faces.GetById(kCubeTop);
    // Without smoothing factors, a corner has the normal of the face itself.
    EXPECT_EQ(crystal.GetVertexNormal(corner, top), GmVec3(0, 1, 0));

    crystal.SmoothFactors = { 1, 0.5f };
    // There are two factors, so group 5 does not exist. GetVertexNormal puts such a face into
    // group 0, where all three faces at the corner are smoothed together with factor 1.
    top.SmoothGroup = 5;
    EXPECT_NEARLY(crystal.GetVertexNormal(corner, top), GmVec3(1, 1, 1) / std::sqrt(3.f));
    EXPECT_EQ(top.SmoothGroup, 0u);
    // Top and right now form group 1, and the front face stays in group 0, so z remains 0. The
    // mean of the two normals is 45 degrees from the top one, and factor 0.5 goes half of the way:
    // 22.5 degrees, or pi / 8.
    top.SmoothGroup = crystal.Faces.GetById(kCubeRight)->SmoothGroup = 1;
    EXPECT_NEARLY(crystal.GetVertexNormal(corner, top), GmVec3(std::sin(kPi / 8), std::cos(kPi / 8), 0));
}

TEST(Crystal, UpdateRecomputesNormalsOnlyAfterMarkDirty)
{
    CCrystal crystal;
    BuildGrid(crystal, 1, 1);
    crystal.Update();
    const SCrystalFace& face = *crystal.Faces.GetById(0);
    // Positions are written directly, which does not mark the crystal as changed. The next Update
    // therefore leaves the old normal in place.
    for (CCrystalVertex* vertex : crystal.Vertices) vertex->Position.y = 0;
    crystal.Update();
    EXPECT_EQ(face.Normal, GmVec3(0, 0, 1));
    crystal.MarkDirty();
    crystal.Update();
    // The square has been pressed into a line. A face without area gets GmVec3() as its normal.
    EXPECT_EQ(face.Normal, GmVec3());
}

TEST(Crystal, AddsInvertsCopiesAndClearsGroupMembership)
{
    CCrystal crystal;
    BuildCube(crystal);
    const SCrystalGroup &selection = *crystal.AddGroup("Selection", 0), &board = *crystal.AddGroup("ClipBoard", 34);
    EXPECT_EQ(crystal.FindGroup("ClipBoard"), &board);
    EXPECT_EQ(crystal.FindGroup("selection"), nullptr);

    crystal.Faces.AddToGroup(selection, FacesById(crystal, { 2 }));
    crystal.Faces.GetById(4)->SetInGroup(board, true);
    // Membership is one bit of GroupBits. Number 34 gives bit 34 % 32 = 2, hence the value 4.
    EXPECT_EQ(crystal.Faces.GetById(4)->GroupBits, 4u);
    // No edge was in the selection, so inverting puts all 12 into it.
    crystal.Edges.InvertGroup(selection);
    crystal.AddGroupToGroup(selection, board);
    EXPECT_EQ(crystal.Faces.GetGroup(board), FacesById(crystal, { 2, 4 }));
    // Copying replaces the members, where AddGroupToGroup has joined them: face 4 leaves the board
    // again.
    crystal.CopyGroupMembership(selection, board);
    // The board is checked after the selection is cleared, which shows that the two groups do not
    // depend on each other.
    crystal.ClearGroup(selection);
    EXPECT_EQ(crystal.Faces.GetGroup(board), FacesById(crystal, { 2 }));
    EXPECT_EQ(crystal.Edges.GetGroup(board).size(), 12u);
    EXPECT_FALSE(crystal.Edges.HasMemberOf(selection));
}

TEST(Crystal, PlaneGroupTakesOnlyUngroupedFacesWithEqualNormals)
{
    CCrystal crystal;
    BuildGrid(crystal, 4, 1);
    crystal.PlaneGroupCounter = 6;
    // This small tilt is already too much for the face to count as lying in the same plane.
    crystal.Faces.GetById(3)->Normal.x = 2e-5f;
    EXPECT_FALSE(crystal.SetPlaneGroup({}));
    EXPECT_FALSE(crystal.SetPlaneGroup(FacesById(crystal, { 2, 3 })));
    EXPECT_TRUE(crystal.SetPlaneGroup(FacesById(crystal, { 0, 1 })));
    EXPECT_FALSE(crystal.SetPlaneGroup(FacesById(crystal, { 2, 1 })));
    // Face 2 was part of two refused calls and still has no group. A refusal changes none of the
    // faces given.
    for (const SCrystalFace* face : crystal.Faces) EXPECT_EQ(face->PlaneGroupId, face->Id < 2 ? 6 : -1);
    EXPECT_EQ(crystal.PlaneGroupCounter, 7u);
}

namespace {

// Edits a crystal as a careless artist would: also with elements that are gone, or given twice.
class CRandomEditor {
public:
    CRandomEditor(CCrystal& crystal, u32 seed) : m_Crystal(crystal), m_Seed(seed) {}

    // Must match the number of cases in Run. If it is smaller, the last cases are not drawn; if it
    // is larger, some steps do nothing.
    static constexpr u32 kOperationCount = 21;
    // Gives 0 to count - 1 and moves the seed on. `count` must be at least 1, because 0 would wrap
    // around.
    u32 Below(u32 count) { return u32(GmRandIntSeeded(&m_Seed, 0, s32(count - 1))); }

    void Run(u32 operation)
    {
        CCrystal& crystal = m_Crystal;
        // The elements and the point are drawn before the switch, even if the operation has no use
        // for them. Braces evaluate from left to right, so the three draws for the point also have
        // a fixed order.
        const auto vertices = Some(crystal.Vertices);
        const auto edges = Some(crystal.Edges);
        const auto faces = Some(crystal.Faces);
        const GmVec3 point = { float(Below(9)) / 4, float(Below(9)) / 4, float(Below(9)) / 4 };
        CCrystal::CNewFaces made;
        CCrystal part;
        // clang-format off
        switch (operation) {
        case 0: crystal.SeparateFaces(faces); break;
        case 1: crystal.ExtrudeFaces(true, faces); break;
        case 2: crystal.ExtrudeEdges(true, edges); break;
        case 3: crystal.SplitEdge(edges[0], point, &made); break;
        case 4: crystal.TrianglesToQuads(crystal.Faces.GetAll()); break;
        case 5: crystal.QuadsToTriangles(faces); break;
        case 6: crystal.InvertFaces(faces); break;
        case 7: crystal.CopyFaces(faces); break;
        case 8: crystal.CopyEdges(edges); break;
        // With a single element, front and back are the same, so merging a vertex with itself is
        // tried too.
        case 9: crystal.MergeVertices(vertices.front(), vertices.back()); break;
        case 10: crystal.WeldFaces(faces, 0.001f); break;
        case 11: crystal.WeldEdges(edges, 0.3f); break;
        case 12: crystal.MirrorFaces({ 1, 0, 0 }, point, faces); break;
        case 13: crystal.TranslateVertices(vertices, point); break;
        case 14: crystal.DeleteFace(faces[0]); break;
        case 15: crystal.DeleteEdge(edges[0]); break;
        case 16: edges.front()->SetGuide(edges.back()); break;
        case 17: for (CCrystalEdge* edge : edges) edge->CurveId = s32(Below(2)); break;
        case 18: crystal.MakeFacesCurved(faces); break;
        case 19: crystal.CopyByVerticesTo(part, vertices); crystal.TakeAll(part); break;
        case 20: crystal.Update(); break;
        }
        // clang-format on
    }

private:
    template <class T> std::vector<T*> Some(const CCrystalList<T>& list)
    {
        // Gives one to six elements, so Run may use [0], front and back without a check. Ids are
        // drawn below GetNextId, which includes deleted elements, and the same id may come up
        // twice.
        std::vector<T*> some(1 + Below(6));
        for (T*& element : some) element = list.GetById(Below(list.GetNextId()));
        return some;
    }

    CCrystal& m_Crystal;
    u32 m_Seed;
};

} // namespace

// Runs many short sessions. In a long one, there would soon be edges without length, and nothing could be welded any
// more.
TEST(Crystal, StaysConsistentDuringRandomEdits)
{
    void (*const builders[])(CCrystal&) = { BuildCube, BuildTorus, [](CCrystal& grid) { BuildGrid(grid, 4, 3); } };
    for (const auto build : builders)
        for (u32 session = 0; session < 40; ++session) {
            CCrystal crystal;
            build(crystal);
            // The link holds all vertices, so edits that delete or merge them have to keep it
            // correct as well.
            crystal.AddLink()->SetVertices(crystal.Vertices.GetAll());
            // The seed follows from the session number, so a failure can be repeated from the
            // numbers in its message.
            CRandomEditor editor(crystal, session * 7919);
            for (u32 step = 0; step < 25; ++step) {
                const u32 operation = editor.Below(CRandomEditor::kOperationCount);
                editor.Run(operation);
                // Checking after each step names the operation that did the damage, not a later
                // one that stumbled over it.
                ASSERT_EQ(CheckInvariants(crystal), "") << "session " << session << ", operation " << operation;
            }
        }
}
