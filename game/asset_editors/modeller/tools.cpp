#include "core/gm/gm_distance.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/tool_steps.h"
#include "plug/crystal/plug_crystal.h"

#include <algorithm>

// Operations that go on until they are finished or cancelled.

// Edges, drawn from vertex to vertex with the cursor.

CCrystalVertex* CGameEditorModel::FindVertexAtCursor() const
{
    return GetMesh().FindVertexNear(GetCursor(), m_VertexReach * m_VertexReach);
}

// Begins a chain of edges at the cursor, with a new vertex if there is none. This vertex and the first edge are undone
// as one step.
void CGameEditorModel::StartCreateEdge()
{
    BeginTool(EOperation::CreateEdge);
    if (ComponentMode == kEdges) SetComponentMode(kVerticesAndEdges);
    GetMesh().Vertices.ClearGroup(kSelection);
    ToolStartVertex = FindVertexAtCursor();
    m_IsToolStartVertexNew = !ToolStartVertex;
    if (m_IsToolStartVertexNew) ToolStartVertex = GetMesh().AddVertex(GetCursor());
}

void CGameEditorModel::AddEdgeToCursor()
{
    CCrystal& mesh = GetMesh();
    CCrystalVertex* const found = FindVertexAtCursor();
    if (found == ToolStartVertex) return;
    CCrystalVertex* const vertex = found ? found : mesh.AddVertex(GetCursor());
    if (!CCrystal::FindEdge(ToolStartVertex, vertex))
        mesh.AddEdge(ToolStartVertex, vertex)->SetInGroup(kSelection, true);
    ToolStartVertex = vertex;
    m_IsToolStartVertexNew = !found;
    if (m_MeshBeforeTool) EndEdit(m_Undo, std::move(m_MeshBeforeTool));
    if (found) EndCreateEdge();
}

void CGameEditorModel::EndCreateEdge()
{
    ToolStartVertex = nullptr;
    GetMesh().Vertices.ClearGroup(kSelection);
    FinishTool();
}

void CGameEditorModel::CancelCreateEdge()
{
    if (m_IsToolStartVertexNew) GetMesh().DeleteVertexIfUnused(ToolStartVertex);
    ToolStartVertex = nullptr;
    FinishTool();
}

// Tools that begin at the selected vertex and end at one that the user clicks.

void CGameEditorModel::StartFromSelectedVertex(EOperation operation)
{
    const auto vertices = GetMesh().Vertices.GetGroup(kSelection);
    if (vertices.size() != 1) return;
    ToolStartVertex = vertices[0];
    SetOperation(operation);
}

void CGameEditorModel::AddEdgeToPickedVertex()
{
    CCrystalVertex* const vertex = PickVertex();
    if (!vertex || vertex == ToolStartVertex || CCrystal::FindEdge(ToolStartVertex, vertex)) return;
    CCrystal& mesh = GetMesh();
    mesh.AddEdge(std::exchange(ToolStartVertex, nullptr), vertex)->SetInGroup(kSelection, true);
    mesh.Vertices.ClearGroup(kSelection);
    vertex->SetInGroup(kSelection, true);
    SetOperation(EOperation::None);
}

void CGameEditorModel::MergeWithPickedVertex()
{
    CCrystalVertex* const vertex = PickVertex();
    if (!vertex || vertex == ToolStartVertex) return;
    GetMesh().MergeVertices(std::exchange(ToolStartVertex, nullptr), vertex);
    SetOperation(EOperation::None);
}

// Edges, split where the pointer or the cursor is.

void CGameEditorModel::SplitEdge()
{
    GmVec3 point;
    CCrystal::CNewFaces faces;
    if (CCrystalEdge* const edge = PickEdge(&point)) GetMesh().SplitEdge(edge, point, &faces);
    AddNewFacesToSelection(faces);
    SetOperation(EOperation::None);
}

void CGameEditorModel::StartSplitSelectedEdge()
{
    const auto edges = GetSelectedEdges();
    if (edges.size() != 1) return;
    m_ToolEdge = edges[0];
    EditPos3D->BindToEdge(m_ToolEdge->Vertex0->Position, m_ToolEdge->Vertex1->Position);
    SetOperation(EOperation::SplitEdge2);
}

void CGameEditorModel::SplitEdgeAtCursor()
{
    const GmVec3 cursor = GetCursor();
    for (const CCrystalVertex* end : { m_ToolEdge->Vertex0, m_ToolEdge->Vertex1 })
        if (PointsAreNearlyEqual(end->Position, cursor)) return;
    CCrystal::CNewFaces faces;
    GetMesh().SplitEdge(m_ToolEdge, cursor, &faces);
    AddNewFacesToSelection(faces);
    EndSplitAtCursor();
}

void CGameEditorModel::EndSplitAtCursor()
{
    m_ToolEdge = nullptr;
    EditPos3D->LeaveEdge();
    SetOperation(EOperation::None);
}

// Moving, rotating and scaling the selection.

// Moves the cursor to the middle of the selection, snapped to the grid, or exactly onto a single vertex. Returns false
// if nothing is selected.
bool CGameEditorModel::GoToSelection()
{
    const auto vertices = GetSelectedVertices();
    if (vertices.empty()) return false;
    GmVec3 sum;
    for (const CCrystalVertex* vertex : vertices) sum += vertex->Position;
    EditPos3D->PlaceAndGlideCamera(vertices.size() == 1 ? sum : EditPos3D->Snap(sum / float(vertices.size())));
    return true;
}

void CGameEditorModel::StartMove()
{
    if (!GoToSelection()) return;
    m_CursorAtLastMove = GetCursor();
    BeginTool(EOperation::Move);
}

void CGameEditorModel::UpdateMove()
{
    const GmVec3 cursor = GetCursor(), step = cursor - std::exchange(m_CursorAtLastMove, cursor);
    if (SquaredLength(step) > 1e-10f) Translate(GetSelectedVertices(), step);
}

void CGameEditorModel::StartTransformBySteps(EOperation operation)
{
    if (!GoToSelection()) return;
    UpdatePivot();
    if (PivotMode == EPivot::Local) m_UserPivot = EditPos3D->Pos3D;
    m_ToolCentre = PivotMode == EPivot::Local && operation == EOperation::Scale ? m_SelectionPivot : m_UserPivot;
    m_Angles = {};
    m_Factors = { 1, 1, 1 };
    BeginTool(operation);
}

void CGameEditorModel::RotateStep(u32 axis, s32 way, bool toNextRightAngle)
{
    const SAngleStep step(m_Angles[axis], way, toNextRightAngle);
    GmVec3 about;
    about[axis] = 1;
    const auto vertices = GetSelectedVertices();
    GetMesh().RotateVertices(vertices, float(step.Change), m_ToolCentre, about);
    SnapNearGrid(vertices);
    m_Angles[axis] = step.Angle;
}

void CGameEditorModel::ScaleStep(u32 axis, EScaleStep step)
{
    GmVec3 factors = m_Factors, change{ 1, 1, 1 };
    for (u32 i = 0; i < 3; ++i) {
        if (axis != 3 && axis != i) continue;
        if (step == EScaleStep::Increase || step == EScaleStep::Decrease)
            factors[i] += step == EScaleStep::Increase ? 0.1f : -0.1f;
        else
            factors[i] = FindNextPowerOfTwo(factors[i], step == EScaleStep::Halve);
        if (factors[i] < 1e-5f) return;
        change[i] = factors[i] / m_Factors[i];
    }
    const auto vertices = GetSelectedVertices();
    std::vector<GmVec3> before;
    for (const CCrystalVertex* vertex : vertices) before.push_back(vertex->Position);
    GetMesh().ScaleVertices(vertices, change, m_ToolCentre);
    SnapNearGrid(vertices);
    if (!IsOutsideLimit(vertices)) {
        m_Factors = factors;
        return;
    }
    for (size_t i = 0; i < vertices.size(); ++i) vertices[i]->Position = before[i];
}

// The user can set limits that moved or scaled vertices must not leave. Returns whether the limits are switched on and
// a vertex is outside. If the lower limit is above the upper one, every vertex is outside.
bool CGameEditorModel::IsOutsideLimit(CCrystalVertices vertices) const
{
    const GmVec3 min = m_LimitBox.Min(), max = m_LimitBox.Max();
    return m_LimitSelection && std::ranges::any_of(vertices, [&](const CCrystalVertex* vertex) {
               const GmVec3& at = vertex->Position;
               return !(at.x >= min.x && at.y >= min.y && at.z >= min.z && at.x <= max.x && at.y <= max.y &&
                        at.z <= max.z);
           });
}

// Moves the vertices onto the finest grid, in each coordinate in which they are nearly on it.
void CGameEditorModel::SnapNearGrid(CCrystalVertices vertices) const
{
    const float step = m_SolidPlace.MinStep;
    for (CCrystalVertex* vertex : vertices)
        for (u32 axis = 0; axis < 3; ++axis) {
            float& place = vertex->Position[axis];
            const float snapped = step * std::nearbyint(place / step);
            if (std::fabs(place - snapped) < 0.001f) place = snapped;
        }
    GetMesh().MarkDirty();
}

void CGameEditorModel::Translate(CCrystalVertices vertices, const GmVec3& offset)
{
    if (PointsAreNearlyEqual(offset, {})) return;
    GetMesh().TranslateVertices(vertices, offset);
    SnapNearGrid(vertices);
    if (IsOutsideLimit(vertices)) GetMesh().TranslateVertices(vertices, -offset);
}
