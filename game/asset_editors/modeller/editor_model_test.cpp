#include "core/class_registry.h"
#include "core/gm/gm_random.h"
#include "game/asset_editors/modeller/mesh_errors.h"
#include "game/asset_editors/modeller/tool_steps.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/modeller.h"
#include "tests/nearly.h"

#include <map>

using Model = CGameEditorModel;
using Op = CGameEditorModel::EOperation;

TEST(Modeller, CommandsShapeACube)
{
    SModellerStage stage;
    const auto counts = [&] { return CountElements(stage.Mesh()); };
    const auto reset = [&] {
        stage.Mesh().Clear();
        BuildCube(stage.Mesh());
    };
    reset();
    stage.Run({ "ComponentModeFace" });
    stage.Select(stage.Mesh().Faces, { kCubeTop });
    stage.Run({ "Extrude", "Move_Finish" });
    EXPECT_EQ(counts(), (FElementCounts{ 12, 20, 10 }));
    EXPECT_EQ(stage.CountSelected()[2], 1u);

    reset();
    stage.Select(stage.Mesh().Faces, { kCubeTop });
    stage.Run({ "SeparateFaces" });
    EXPECT_EQ(counts(), (FElementCounts{ 12, 16, 6 }));
    stage.Run({ "WeldFaces" });
    EXPECT_EQ(counts(), (FElementCounts{ 8, 12, 6 }));

    stage.SelectAllFaces();
    stage.Run({ "QuadsToTriangles" });
    EXPECT_EQ(counts(), (FElementCounts{ 8, 18, 12 }));
    stage.Run({ "TrianglesToQuads" });
    EXPECT_EQ(counts(), (FElementCounts{ 8, 12, 6 }));

    stage.Run({ "ComponentModeEdge" });
    stage.Select(stage.Mesh().Edges, { 0 });
    stage.Run({ "SplitEdge2_Start", "SplitEdge2_Split" });
    EXPECT_EQ(counts(), (FElementCounts{ 8, 12, 6 })) << "the cursor is at the end of the edge";
    const CCrystalEdge& edge = *stage.Mesh().Edges.GetById(stage.Mesh().Edges.GetGroup(Model::kSelection)[0]->Id);
    const GmVec3 middle = (edge.Vertex0->Position + edge.Vertex1->Position) * 0.5f;
    stage.Model->EditPos3D->PlaceOnPoint(middle);
    stage.Run({ "SplitEdge2_Split" });
    EXPECT_EQ(counts(), (FElementCounts{ 9, 15, 8 }));
    EXPECT_TRUE(stage.Mesh().FindVertexAt(middle));
    EXPECT_EQ(stage.Model->Operation, Op::None);

    stage.Mesh().Clear();
    WriteMember<u32>(*stage.Model, "PolyNbEdge", 6);
    stage.Queue("CreatePolygon");
    EXPECT_EQ(counts(), (FElementCounts{ 6, 7, 2 }));
}

TEST(Modeller, DrawingTheFirstEdgeIsOneUndoStep)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    const auto count = [&] { return CountElements(stage.Mesh()); };
    stage.Model->EditPos3D->PlaceOnPoint({ 3, 3, 3 });
    stage.Run({ "CreateEdge_Start" });
    EXPECT_EQ(count()[0], 9u);
    stage.Run({ "CreateEdge_Cancel" });
    EXPECT_EQ(count()[0], 8u);
    stage.Run({ "Undo" });
    EXPECT_EQ(count()[0], 8u) << "it was never there";

    stage.Run({ "CreateEdge_Start" });
    stage.Model->EditPos3D->PlaceOnPoint({ 3, 4, 3 });
    stage.Run({ "CreateEdge_Draw", "CreateEdge_Cancel" });
    EXPECT_EQ(count(), (FElementCounts{ 10, 13, 6 }));
    stage.Run({ "Undo" });
    EXPECT_EQ(count(), (FElementCounts{ 8, 12, 6 }));
}

TEST(Modeller, CtrlZAndCtrlXStartNoTool)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.Run({ "ComponentModeFace" });
    stage.Select(stage.Mesh().Faces, { kCubeTop });
    stage.Press("_LControl");
    for (const SInputName key : { SInputName("_Z"), SInputName("_X") }) {
        stage.Tap(key);
        EXPECT_EQ(stage.Model->Operation, Op::None);
    }
    stage.Press("_LControl", false);
    stage.Tap("_Z");
    EXPECT_EQ(stage.Model->Operation, Op::Scale);
}

TEST(Modeller, ClicksSelectTheElementUnderThePointer)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.Run({ "ComponentModeFace" });
    const SCrystalFace& top = *stage.Mesh().Faces.GetById(kCubeTop);
    stage.PointAt(top.GetCentre());
    stage.Tap("_MouseButLeft");
    EXPECT_TRUE(top.IsInGroup(Model::kSelection));
    for (const auto& [growth, count] : { std::pair(EMeshGrowth::Adjacent, 5u),
                                         { EMeshGrowth::Planar, 1u },
                                         { EMeshGrowth::Object, 6u },
                                         { EMeshGrowth::Material, 0u } }) {
        stage.Model->SelectionMode = growth;
        stage.Tap("_MouseDoubleClick");
        EXPECT_EQ(stage.CountSelected()[2], count) << u32(growth);
    }

    // A click on a vertex selects the vertex, not the edges that meet there. A click with Ctrl adds no edge to selected
    // vertices.
    stage.Run({ "ComponentModeVertexAndEdge" });
    stage.PointAt({ 1, 1, 0 });
    stage.Tap("_MouseButLeft");
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 1, 0, 0 }));
    stage.User.Hold("_LControl");
    stage.PointAt({ 1, 0.5f, 0 });
    stage.Tap("_MouseButLeft");
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 1, 0, 0 }));
    stage.User.Hold("_LControl", false);
    stage.Tap("_MouseButLeft");
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 0, 1, 0 }));
    stage.Point({ 0.99f, 0.99f });
    stage.Tap("_MouseButLeft");
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 0, 0, 0 }));

    stage.Mesh().AddVertex({ 1, 2, 0 });
    stage.Run({ "CheckErrors" });
    stage.PointAt({ 1, 2, 0 });
    stage.Tap("_MouseButLeft");
    EXPECT_TRUE(stage.Model->CurrentErrorMessage.starts_with(u"This vertex has no edge."));
}

// A vertex that was moved, or a face that was turned over, stays selected. A new edge is selected together with the
// vertex to which it was drawn.
TEST(Modeller, EditedElementsStaySelected)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    CCrystal& mesh = stage.Mesh();
    stage.Run({ "ComponentModeVertexAndEdge" });
    stage.Select(mesh.Vertices, { 3 });
    stage.Run({ "Move_Start" });
    EXPECT_EQ(stage.Model->EditPos3D->Pos3D, mesh.Vertices.GetById(3)->Position);
    stage.Tap("_Prior");
    stage.Run({ "Move_Finish" });
    EXPECT_EQ(mesh.Vertices.GetById(3)->Position, (GmVec3{ 1, 2, 0 }));
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 1, 0, 0 }));

    stage.Run({ "DrawEdge_Start" });
    stage.PointAt({ 0, 0, 0 });
    stage.Run({ "DrawEdge_SelectVertex" });
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 1, 1, 0 })) << "the new edge and its end";
    EXPECT_TRUE(EdgeBetween(mesh, 0, 3));

    mesh.ClearGroup(Model::kSelection);
    stage.Run({ "ComponentModeFace" });
    stage.Select(mesh.Faces, { kCubeLeft });
    stage.Run({ "SwapFaceNormal" });
    EXPECT_EQ(mesh.Faces.GetById(kCubeLeft)->Errors, u32(kFaceOpposed));
    EXPECT_EQ(stage.CountSelected(), (FElementCounts{ 0, 0, 1 }));
}

TEST(Modeller, DrawsChainsOfEdgesWithTheCursor)
{
    SModellerStage stage;
    stage.Model->EditPos3D->PlaceOnPoint({ 4, 4, 4 });
    stage.Run({ "CreateEdge_Start" });
    EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 1, 0, 0 }));
    stage.Run({ "CreateEdge_Cancel" });
    EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 0, 0, 0 }));

    CCrystalVertex* const lone = stage.Mesh().AddVertex({ 4, 4, 4 });
    stage.Run({ "CreateEdge_Start", "CreateEdge_Cancel" });
    EXPECT_TRUE(lone->IsAlive) << "it was there before";

    stage.Run({ "CreateEdge_Start" });
    for (const SInputName key : { SInputName("_Prior"), SInputName("_Left"), SInputName("_Next") }) {
        stage.Tap(key);
        stage.Run({ "CreateEdge_Draw" });
    }
    EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 4, 3, 0 }));
    stage.Tap("_Right");
    stage.Run({ "CreateEdge_Draw" });
    EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 4, 4, 0 }));
    EXPECT_EQ(stage.Model->Operation, Op::None) << "the chain has come to a vertex that was there";
    stage.Run({ "CreateFaceFromSel" });
    EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 4, 4, 1 }));
}

TEST(Modeller, NewFacesLookAtTheCameraHoweverTheBlockIsTurned)
{
    for (u32 turns = 0; turns < 4; ++turns)
        for (const float yaw : { 0.4f, 0.4f + kPi }) {
            GmIso4 location;
            location.SetRotYQuarterTurns(turns);
            location.Transl = { 100, 0, 200 };
            SModellerStage stage(location);
            CCrystalVertex* corners[4];
            for (u32 i = 0; i < 4; ++i)
                corners[i] = stage.Mesh().AddVertex({ float(i == 1 || i == 2), float(i / 2), float(turns % 2) });
            for (u32 i = 0; i < 4; ++i) stage.Mesh().AddEdge(corners[i], corners[(i + 1) % 4]);
            stage.Mesh().Edges.AddToGroup(Model::kSelection, stage.Mesh().Edges.GetAll());
            stage.Model->ControlCameraOrbital->SetFromOrbitKey(
                { 5, yaw + float(turns) * kPi / 2, 0.3f, location.Transl });
            stage.Frame();
            stage.Run({ "CreateFaceFromSel" });
            ASSERT_EQ(stage.Mesh().Faces.GetCount(), 1u);
            const GmVec3 normal = GmVec3(stage.Mesh().Faces.GetById(0)->Normal).MultMat3(location);
            EXPECT_LT(Dot(normal, stage.Camera->GetLocation().GetAxisZ()), -0.5f) << turns << " turns, from " << yaw;
        }
}

TEST(Modeller, TurnsAndScalesInSteps)
{
    const struct {
        s32 From, Way;
        bool ToNextRightAngle;
        s32 Angle;
    } turns[] = { { 45, 1, true, 90 },       { 90, 1, true, 180 },  { 90, -1, true, 0 },  { 0, -1, true, 270 },
                  { 45, -1, true, 45 - 45 }, { 0, -1, false, 351 }, { 355, 1, false, 4 }, { 270, 1, true, 0 } };
    for (const auto& [from, way, toNextRightAngle, angle] : turns)
        EXPECT_EQ(SAngleStep(from, way, toNextRightAngle).Angle, angle) << from;
    for (const auto& [factor, doubled, halved] :
         { std::array{ 3.f, 4.f, 2.f }, { 1, 2, 0.5f }, { 40, 32, 16 }, { 64, 32, 16 } }) {
        EXPECT_EQ(FindNextPowerOfTwo(factor, false), doubled);
        EXPECT_EQ(FindNextPowerOfTwo(factor, true), halved);
    }

    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.SelectAllFaces();
    stage.Run({ "ComponentModeFace", "Scale_Start", "Scale_DoubleAll", "Scale_DoubleX", "Scale_Finish" });
    EXPECT_NEARLY(stage.Mesh().Vertices.GetById(7)->Position, (GmVec3{ 2.5f, 1.5f, 1.5f }));
    stage.Run({ "Undo", "Scale_Start" });
    for (int i = 0; i < 12; ++i) stage.Run({ "Scale_SmallDecAll" });
    EXPECT_GT(stage.Mesh().Vertices.GetById(7)->Position.x, 0.5f) << "never to nothing";
    stage.Run({ "Scale_Cancel" });

    // A rotation turns the mesh about the pivot that the user has set, so the vertex there stays where it is.
    stage.Model->PivotMode = Model::EPivot::UserDefine;
    stage.Model->EditPos3D->PlaceOnPoint({ 1, 0, 0 });
    stage.Run({ "SetPivotFromCursor", "Rotate_Start", "Rotate_RightAngleZCw", "Rotate_Finish" });
    EXPECT_EQ(stage.Mesh().Vertices.GetById(1)->Position, (GmVec3{ 1, 0, 0 }));
    EXPECT_EQ(stage.Mesh().Vertices.GetById(0)->Position, (GmVec3{ 1, -1, 0 }));

    stage.Mesh().Vertices.GetById(0)->Position = { 0.1004f, 0.1012f, -0.0996f };
    stage.Run({ "SnapAllEpsilon" });
    EXPECT_EQ(stage.Mesh().Vertices.GetById(0)->Position, (GmVec3{ 0.1f, 0.1012f, -0.1f }));
}

TEST(Modeller, UndoGoesBackTwentyNineSteps)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    CCrystalVertex* vertex = stage.Mesh().Vertices.GetById(0);
    const auto height = [&] { return stage.Mesh().Vertices.GetById(0)->Position.y; };
    stage.Run({ "ComponentModeVertex" });
    stage.Select(stage.Mesh().Vertices, { 0 });
    for (int i = 1; i <= 31; ++i) {
        stage.Model->AlignTarget = { 0, float(i), 0 };
        stage.Run({ "AlignVertex" });
    }
    stage.Run({ "AlignVertex" });
    EXPECT_EQ(vertex->Position.y, 31);
    for (int i = 0; i < 31; ++i) stage.Run({ "Undo" });
    EXPECT_EQ(height(), 2) << "what changed nothing is no state, and the first undo took the place of one";
    for (int i = 0; i < 31; ++i) stage.Run({ "Redo" });
    EXPECT_EQ(height(), 31);

    stage.Model->IsUndoEnabled = false;
    stage.Run({ "Undo", "Move_Start" });
    stage.Tap("_Prior");
    EXPECT_EQ(height(), 32);
    stage.Run({ "Move_Cancel" });
    EXPECT_EQ(height(), 31);
}

namespace {

// A simple undo that keeps whole copies of the mesh. The test compares the editor's undo with it.
class CPlainHistory {
public:
    using CState = std::unique_ptr<CCrystalState>;

    void Add(CState before)
    {
        if (m_Past.size() == CMeshUndo::kMaxStates) m_Past.erase(m_Past.begin());
        m_Past.push_back(std::move(before));
        m_Future.clear();
    }
    const CCrystalState* Undo(CState now)
    {
        if (m_Past.empty()) return nullptr;
        if (m_Future.empty() && m_Past.size() == CMeshUndo::kMaxStates) m_Past.erase(m_Past.begin());
        m_Future.push_back(std::move(now));
        m_Shown = std::move(m_Past.back());
        m_Past.pop_back();
        return m_Shown.get();
    }
    const CCrystalState* Redo(CState now)
    {
        if (m_Future.empty()) return nullptr;
        m_Past.push_back(std::move(now));
        m_Shown = std::move(m_Future.back());
        m_Future.pop_back();
        return m_Shown.get();
    }

private:
    std::vector<CState> m_Past, m_Future;
    CState m_Shown;
};

const char* GetCommandName(u32 index)
{
    const SMwMemberInfo* const row =
        Model::ClassInfo.FindOwnMember([&](const SMwMemberInfo& member) { return member.Id() == 0x030E4066 + index; });
    return row ? row->Name : "";
}

} // namespace

TEST(Modeller, UndoRestoresTheMeshAfterRandomCommands)
{
    constexpr u32 kCancels[] = { 22, 45, 64 }, kUndo = 86, kRedo = 87;
    constexpr u32 kEnds[][2] = {
        { kUndo, kRedo }, { 11, 13 }, { 16, 16 }, { 21, 22 }, { 113, 114 }, { 24, 25 },
        { 29, 29 },       { 44, 45 }, { 63, 64 }, { 82, 82 }
        // For each operation of the modeller, one or two commands that end it. The first pair, undo and redo, is for no
        // operation.
    };
    const CMwNodRef<CPlugMaterial> materials[] = { new CPlugMaterial, new CPlugMaterial };
    u32 undoCount = 0, editCount = 0;
    for (u32 session = 0; session < 8; ++session) {
        SModellerStage stage;
        session % 2 ? BuildCube(stage.Mesh()) : BuildGrid(stage.Mesh(), 4, 3);
        for (SCrystalFace* face : stage.Mesh().Faces) face->Material = materials[face->Id % 2];
        std::mt19937 random(session);
        const auto below = [&](u32 count) { return u32(random() % count); };
        const auto isTool = [&] { return stage.Model->Operation >= Op::Rotate || stage.Model->Operation == Op::Move; };
        CPlainHistory history;
        const auto isDrawing = [&] { return stage.Model->Operation == Op::CreateEdge; };
        std::unique_ptr<CCrystalState> toolStart, edgeStart;
        for (u32 step = 0; step < 250; ++step) {
            CCrystal& mesh = stage.Mesh();
            if (!isTool()) { // selects some elements at random
                mesh.ClearGroup(Model::kSelection);
                const auto choose = [&](const auto& list) {
                    for (auto* element : list) element->SetInGroup(Model::kSelection, below(4) == 0);
                };
                choose(mesh.Vertices), choose(mesh.Edges), choose(mesh.Faces);
            }
            stage.Point({ float(below(100)) / 50 - 1, float(below(100)) / 50 - 1 });
            const bool wasTool = isTool(), wasDrawing = isDrawing();
            auto before = std::make_unique<CCrystalState>(mesh);
            const auto& ends = kEnds[u32(stage.Model->Operation)];
            const u32 command = below(3) ? below(Model::kCommandCount) : ends[below(2)];
            SCOPED_TRACE(std::to_string(session) + " " + std::to_string(step) + " " + GetCommandName(command));
            const bool isAllowed = stage.Model->IsCommandAllowed(command);
            stage.Model->QueueCommand(command);
            stage.Frame();
            ASSERT_EQ(CheckInvariants(stage.Mesh()), "");

            const CCrystalState* expected = nullptr;
            if (isAllowed && command == kUndo) {
                expected = history.Undo(std::move(before));
                undoCount += expected != nullptr;
            } else if (isAllowed && command == kRedo) {
                expected = history.Redo(std::move(before));
            } else if (wasTool && !isTool()) {
                const bool isCancelled = std::ranges::count(kCancels, command) != 0;
                if (!toolStart->HasSameElementsAs(*before->Restore())) {
                    history.Add(std::move(toolStart));
                    ++editCount;
                    if (isCancelled) expected = history.Undo(std::move(before));
                } else {
                    expected = toolStart.get();
                }
            } else if (isDrawing() && !wasDrawing) {
                edgeStart = std::move(before); // the first vertex of an edge is no undo step of its own
            } else if (!wasTool) {
                if (edgeStart && (!isDrawing() || !before->HasSameElementsAs(stage.Mesh())))
                    before = std::move(edgeStart);
                if (!before->HasSameElementsAs(stage.Mesh())) {
                    history.Add(std::move(before));
                    ++editCount;
                }
            }
            if (expected) ASSERT_TRUE(expected->HasSameElementsAs(stage.Mesh()));
            if (isTool() && !wasTool) toolStart = std::make_unique<CCrystalState>(stage.Mesh());
            if (stage.Model->Operation == Op::Move) {
                stage.Tap("_Left");
                ASSERT_TRUE(isTool());
            }
        }
    }
    EXPECT_GT(undoCount, 50u);
    EXPECT_GT(editCount, 50u);
}

TEST(Modeller, CommandsRequireTheRightOperationAndMode)
{
    EXPECT_STREQ(GetCommandName(114), "SplitEdge_Cancel");
    EXPECT_EQ(Model::ClassInfo.FindMember("GameEditorTexCoords")->Id(), 0x030E40D9u);
    // Some commands need a certain operation to be under way. Most others can only run while no operation is under way.
    // Some commands also need a certain mode.
    const auto isIn = [](u32 index, std::initializer_list<std::pair<u32, u32>> ranges) {
        return std::ranges::any_of(ranges,
                                   [&](const auto& range) { return range.first <= index && index <= range.second; });
    };
    const auto mayRun = [&](u32 index, u32 operation, u32 mode, bool isFreelook) {
        if (index > 114) return false;
        if (isIn(index, { { 6, 6 }, { 97, 97 }, { 111, 111 } })) return true;
        if (index == 5) return isFreelook;
        if (isIn(index, { { 2, 4 }, { 12, 12 }, { 15, 15 }, { 28, 28 }, { 73, 81 } }) && isFreelook) return false;
        if (isIn(index, { { 9, 9 }, { 14, 14 }, { 17, 17 }, { 27, 27 }, { 112, 112 } }) && mode != 1 && mode != 2)
            return false;
        if (isIn(index, { { 107, 108 } }) && mode != 1) return false;
        if (isIn(index, { { 67, 68 }, { 72, 72 } }) && mode != 3) return false;
        const u32 wanted = isIn(index, { { 10, 13 } })     ? 1
                           : isIn(index, { { 15, 16 } })   ? 2
                           : isIn(index, { { 21, 22 } })   ? 3
                           : isIn(index, { { 113, 114 } }) ? 4
                           : isIn(index, { { 24, 25 } })   ? 5
                           : isIn(index, { { 28, 29 } })   ? 6
                           : isIn(index, { { 32, 45 } })   ? 7
                           : isIn(index, { { 47, 64 } })   ? 8
                           : isIn(index, { { 73, 82 } })   ? 9
                                                           : 0;
        return operation == wanted;
    };
    Model model;
    for (u32 index = 0; index < 117; ++index)
        for (u32 operation = 0; operation < 10; ++operation)
            for (u32 mode = 0; mode < 4; ++mode)
                for (const bool isFreelook : { false, true }) {
                    model.Operation = Op(operation);
                    model.ComponentMode = Model::EComponentMode(mode);
                    model.NavigationMode = Model::ENavigation(isFreelook);
                    ASSERT_EQ(model.IsCommandAllowed(index), mayRun(index, operation, mode, isFreelook))
                        << GetCommandName(index) << " during " << operation << " in mode " << mode << isFreelook;
                }
}

TEST(Modeller, KeysRunCommands)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.SelectAllFaces();
    stage.Tap("_F2");
    EXPECT_EQ(stage.Model->ComponentMode, Model::kFaces);
    stage.Tap("_R");
    EXPECT_EQ(stage.Model->Operation, Op::Rotate);
    stage.User.Hold("_LShift");
    stage.Tap("_Numpad8");
    EXPECT_EQ(stage.Mesh().Vertices.GetById(7)->Position, (GmVec3{ 1, -1, 1 })) << "a right angle";
    stage.Tap("_Escape");
    EXPECT_EQ(stage.Mesh().Vertices.GetById(7)->Position, (GmVec3{ 1, 1, 1 }));
    EXPECT_EQ(stage.Model->Operation, Op::None);
    EXPECT_FALSE(stage.Model->TakeExitRequest()) << "Escape has cancelled the rotation";
    stage.Tap("_Escape");
    EXPECT_TRUE(stage.Model->TakeExitRequest());
    stage.User.Hold("_LShift", false);
    stage.Tap("_Delete");
    EXPECT_EQ(stage.Mesh().Faces.GetCount(), 0u);
    stage.Model->OnInputEvent({ Input("_TextChar"), 0x970000 });
    stage.Frame();
    EXPECT_EQ(stage.Mesh().Faces.GetCount(), 6u);
}

TEST(Modeller, PreviewIsRebuiltOnlyWhenTheMeshChanges)
{
    SModellerStage stage;
    BuildCube(stage.Mesh());
    stage.Frame();
    CPlugTree& preview = *stage.Scene->Mobils[0]->GetTree()->FindById(CMwId("EditionCrystal"));
    EXPECT_FALSE(preview.GetChilds().empty());
    preview.DeleteChilds(); // so that the test sees when the preview is built again
    stage.PointAt({ 0.5f, 1, 0.5f });
    stage.Tap("_MouseButLeft");
    for (int i = 0; i < 10; ++i) stage.Frame();
    EXPECT_TRUE(preview.GetChilds().empty());
    stage.SelectAllFaces();
    stage.Run({ "ComponentModeFace", "Move_Start" });
    EXPECT_TRUE(preview.GetChilds().empty());
    stage.Tap("_Prior");
    EXPECT_FALSE(preview.GetChilds().empty());
}

// All edges of a large mesh are drawn, and also the helper lines that are drawn after the edges.
TEST(Modeller, DrawsAllEdgesOfALargeMesh)
{
    SModellerStage stage;
    for (u32 i = 0; i < 450; ++i) BuildCube(stage.Mesh());
    stage.Run({ "ComponentModeEdge" });
    const size_t edgeCount = stage.Mesh().Edges.GetCount();
    ASSERT_GT(edgeCount, 5001u);
    size_t lineCount = 0;
    for (const auto& mobil : stage.Scene->Mobils)
        for (const CPlugTree* tree : mobil->GetTree()->GetHierarchy())
            if (auto* const lines = NodAs<CPlugVisualIndexedLines>(tree->Visual.Get()))
                lineCount += lines->GetIndexArray().size() / 2;
    EXPECT_GT(lineCount, edgeCount);
}

// Edits a solid as CGameCtnEditorBlockSolid does.
TEST(Modeller, AnEditedSolidShowsAndCollidesAsItsMesh)
{
    const CMwNodRef<CPlugMaterial> materials[] = { new CPlugMaterial(new CPlugShaderApply),
                                                   new CPlugMaterial(new CPlugShaderApply) };
    CPlugCrystal source;
    source.SetCrystal(std::make_unique<CCrystal>());
    BuildCube(*source.GetCrystal());
    for (SCrystalFace* face : source.GetCrystal()->Faces)
        CPlugCrystal::SetFaceMaterial(*face, materials[face->Id % 2].Get());
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(source.BuildTree(true).Get());

    for (const bool isCutOff : { false, true }) {
        SModellerStage stage({}, solid.Get());
        EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 8, 18, 12 }));
        stage.Run({ "ComponentModeFace" });
        stage.SelectAllFaces();
        stage.Run({ "Scale_Start", "Scale_DoubleAll" });
        for (u32 i = 0; i < 100; ++i) {
            stage.Point({ float(i) / 50 - 1, 0 });
            stage.Frame();
        }
        EXPECT_GT(stage.Scene->Mobils.size(), 0u);
        if (isCutOff) {
            stage.Model = nullptr;
        } else {
            stage.Run({ "Scale_Finish" });
            stage.Model->SaveToSolid();
            stage.Model->Stop();
        }
        EXPECT_EQ(stage.Scene->Mobils.size(), 0u);
    }
    EXPECT_NEARLY(solid->GetTree()->BBox.HalfDiag, (GmVec3{ 1, 1, 1 }));
    u32 surfaceCount = 0;
    std::vector<const CPlugMaterial*> shown;
    for (const CPlugTree* tree : solid->GetTree()->GetHierarchy()) {
        surfaceCount += bool(tree->Surface);
        if (tree->Visual) shown.push_back(tree->Material.Get());
    }
    EXPECT_EQ(surfaceCount, 1u);
    EXPECT_EQ(shown.size(), 2u);
    for (const auto& material : materials) EXPECT_EQ(std::ranges::count(shown, material.Get()), 1);
}

// Ice and road have the same look here, but different surfaces.
TEST(Modeller, EditedSolidKeepsTheSurfaceIdsOfItsMaterials)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    const CMwNodRef<CPlugMaterial> road = new CPlugMaterial(shader.Get()), ice = new CPlugMaterial(shader.Get());
    ice->Flags.SurfaceId = 3;
    CPlugCrystal cube;
    cube.SetCrystal(std::make_unique<CCrystal>());
    BuildCube(*cube.GetCrystal());
    for (SCrystalFace* face : cube.GetCrystal()->Faces)
        CPlugCrystal::SetFaceMaterial(*face, face->Id % 2 ? ice.Get() : road.Get());
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(cube.BuildTree(true).Get());
    for (int visit = 0; visit < 3; ++visit) {
        SModellerStage stage({}, solid.Get());
        stage.Model->SaveToSolid();
        std::map<u32, u32> triangleCounts; // the number of triangles of each surface
        for (const CPlugTree* tree : solid->GetTree()->GetHierarchy())
            if (tree->Visual) triangleCounts[tree->Material->Flags.SurfaceId] += tree->Visual->GetIndexCount() / 3;
        EXPECT_EQ(triangleCounts, (std::map<u32, u32>{ { 0, 6 }, { 3, 6 } }));
    }
}

// An edited solid keeps its lamps, and walls that can be hit but not seen.
TEST(Modeller, EditedSolidKeepsLampsAndInvisibleWalls)
{
    CPlugCrystal cube;
    cube.SetCrystal(std::make_unique<CCrystal>());
    BuildCube(*cube.GetCrystal());
    const CMwNodRef<CPlugTree> house = cube.BuildTree(true), wall = new CPlugTree;
    const CMwNodRef<CPlugTreeLight> lamp = new CPlugTreeLight;
    GmIso4 location;
    location.Transl.x = 5;
    house->Name = CMwId("House");
    house->SetLocation(location);
    lamp->Name = CMwId("Lamp");
    wall->Surface = new CPlugSurface;
    wall->Flags.IsCollidable = true;
    house->AddChild(lamp.Get());
    house->AddChild(wall.Get());
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(house.Get());

    size_t treeCount = 0;
    for (u32 visit = 0; visit < 3; ++visit) {
        SModellerStage stage({}, solid.Get());
        EXPECT_EQ(CountElements(stage.Mesh()), (FElementCounts{ 8, 18, 12 }));
        for (u32 i = 0; i < 2; ++i) stage.Model->SaveToSolid();
        u32 triangleCount = 0, surfaceCount = 0;
        const std::vector<CPlugTree*> trees = solid->GetTree()->GetHierarchy();
        for (const CPlugTree* tree : trees) {
            triangleCount += tree->Visual ? tree->Visual->GetIndexCount() / 3 : 0;
            surfaceCount += bool(tree->Surface);
        }
        EXPECT_EQ(triangleCount, 12u);
        EXPECT_EQ(surfaceCount, 2u) << "the wall's, and that of the mesh";
        if (visit > 0) EXPECT_EQ(trees.size(), treeCount);
        treeCount = trees.size();
        ASSERT_TRUE(solid->FindTreeById(CMwId("House")));
        ASSERT_EQ(solid->FindTreeById(CMwId("Lamp")), lamp.Get());
        EXPECT_EQ(lamp->GetLocationToAncestor().Transl.x, 5);
    }
}

static CMwNodRef<CPlugSolid> NewHardCube()
{
    CPlugCrystal cube;
    cube.SetCrystal(std::make_unique<CCrystal>());
    BuildCube(*cube.GetCrystal());
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(cube.BuildTree(true).Get());
    return solid;
}

TEST(Modeller, ExtrudedFacesHaveHardEdges)
{
    const CMwNodRef<CPlugSolid> solid = NewHardCube();
    for (u32 visit = 0; visit < 2; ++visit) {
        SModellerStage stage({}, solid.Get());
        stage.Run({ "ComponentModeFace" });
        stage.Mesh().Faces.ClearGroup(Model::kSelection);
        for (SCrystalFace* face : stage.Mesh().Faces)
            if (face->Normal.y > 0.9f) face->SetInGroup(Model::kSelection, true);
        EXPECT_EQ(stage.CountSelected()[2], 2u);
        stage.Run({ "Extrude" });
        stage.Model->EditPos3D->PlaceOnPoint(stage.Model->EditPos3D->Pos3D + GmVec3{ 0, 1, 0 });
        stage.Frame();
        stage.Run({ "Move_Finish" });
        stage.Model->SaveToSolid();
        stage.Run({ "Undo" });
        stage.Model->SaveToSolid();
        EXPECT_NEARLY(solid->GetTree()->BBox.HalfDiag.y, 0.5f * float(visit + 1));
        stage.Run({ "Redo" });
        stage.Model->SaveToSolid();
        EXPECT_NEARLY(solid->GetTree()->BBox.HalfDiag.y, 0.5f * float(visit + 2));
        u32 roundCount = 0;
        for (const CPlugTree* tree : solid->GetTree()->GetHierarchy())
            if (tree->Visual)
                for (const GmVec3& normal : tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Normal))
                    roundCount += std::max({ std::fabs(normal.x), std::fabs(normal.y), std::fabs(normal.z) }) < 0.99f;
        EXPECT_EQ(roundCount, 0u);
    }
}

TEST(Modeller, HiddenPartsOfASolidStayHidden)
{
    const CMwNodRef<CPlugTreeVisualMip> levels = new CPlugTreeVisualMip;
    for (const float farZ : { 10.f, 100.f }) levels->AddLevel(NewHardCube()->GetTree()->DeepCopy().Get(), farZ);
    const CMwNodRef<CPlugTree> root = new CPlugTree, hidden = NewHardCube()->GetTree()->DeepCopy();
    hidden->Flags.IsVisible = false;
    root->AddChild(levels.Get());
    root->AddChild(hidden.Get());
    const CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(root.Get());
    for (u32 visit = 0; visit < 3; ++visit) {
        SModellerStage stage({}, solid.Get());
        EXPECT_EQ(CountElements(stage.Mesh())[2], 12u);
        stage.Model->SaveToSolid();
        u32 count = 0;
        for (const CPlugTree* tree : solid->GetTree()->GetHierarchy())
            count += tree->Visual && !hidden->IsAncestorOrSelfOf(*tree) ? tree->Visual->GetIndexCount() / 3 : 0;
        EXPECT_EQ(count, 12u) << "the other levels of detail have gone";
        EXPECT_TRUE(solid->GetTree()->IsAncestorOrSelfOf(*hidden));
        EXPECT_TRUE(hidden->Surface);
        EXPECT_FALSE(hidden->Flags.IsVisible);
    }
}
