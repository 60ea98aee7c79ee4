/*
 * Turns the pointer's position into an element of the mesh, and clicks into changes of the group
 * `kSelection`. Vertices and edges are moved to where the solid stands and offered one by one to a
 * search that keeps the nearest candidate within a tolerance on the screen. For faces, the ray is
 * moved into the space of the mesh instead, and must really hit a triangle. The selecting commands
 * build on these picks, and `ComponentMode` decides which kinds of elements they touch. Membership
 * in the group is stored in the mesh, so the selection of one kind stays while another mode is in
 * use.
 */
#include "core/gm/gm_distance.h"
#include "core/gm/gm_mat4.h"
#include "core/gm/gm_triangle.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/mesh_errors.h"
#include "input/held_inputs.h"
#include "plug/crystal/plug_crystal.h"
#include "scene/pocs/camera.h"

// Finds what the pointer is on, and selects what the user clicks.

namespace {

// Finds the element nearest to the camera among those that are close enough to the pointer on the screen.
template <class T> class CPickSearch {
public:
    CPickSearch(const CSceneCamera& camera, const SGameEditViewContext& view, GmVec2 pointer, float tolerance)
        : m_Ray{ view.GetPickRay(pointer).Origin, view.GetPickRay(pointer).Direction },
          m_Projection(view.GetViewProjectionMatrix()), m_SquaredTolerance(tolerance * tolerance),
          m_Near(camera.GetHmsCamera().Projection.ZNear)
    {
    }
    const GmLine& GetRay() const { return m_Ray; }
    // `point` is the point of the element that is closest to the ray, and `place` is how far along the ray that is.
    // Returns true if the element is the best one so far.
    bool Offer(T* element, const GmVec3& point, float place)
    {
        // The tolerance is measured on the screen between the element's point and the ray's point
        // at the same place, so it does not shrink or grow with the distance from the camera.
        const GmVec3 onRay = m_Ray.Point + m_Ray.Dir * place;
        // Both conditions are written as negated comparisons, so that a NaN is turned down as
        // well. Of two elements at the same place along the ray, the one offered first stays.
        if (!(place > m_Near && place < m_Best) ||
            !(GmScreenDistanceSquared(m_Projection, point, onRay) < m_SquaredTolerance))
            return false;
        m_Best = place;
        Found = element;
        return true;
    }

    T* Found = nullptr;

private:
    const GmLine m_Ray;
    const GmMat4 m_Projection;
    const float m_SquaredTolerance, m_Near;
    float m_Best = std::numeric_limits<float>::max();
};

} // namespace

bool CGameEditorModel::IsPickable(const CCrystalVertex& vertex) const
{
    // Unless everything can be picked, the selected faces limit the choice to their own corners.
    // Vertices without a face stay within reach, since no selection of faces could ever make them
    // pickable.
    return AllPickable || vertex.Faces.empty() ||
           std::ranges::any_of(vertex.Faces, [](const SCrystalFace* face) { return face->IsInGroup(kSelection); });
}

bool CGameEditorModel::IsPickable(const CCrystalEdge& edge) const
{
    // Both ends may owe this to different selected faces, so the edge itself need not belong to
    // one. Edges with fewer than two faces, such as those at a border, can be picked in any case.
    return AllPickable || (IsPickable(*edge.Vertex0) && IsPickable(*edge.Vertex1)) ||
           edge.GetSharedFacesInAnyOrder().Count < 2;
}

CCrystalVertex* CGameEditorModel::PickVertex() const
{
    if (!Picker->Result.IsEnable) return nullptr;
    const SGameEditViewContext view{ .Camera = Camera };
    CPickSearch<CCrystalVertex> search(*Camera, view, view.ScreenToNormalized(Picker->Result.InputPos),
                                       PickMinScreenDist);
    for (CCrystalVertex* vertex : GetMesh().Vertices) {
        const GmVec3 place = GmVec3(vertex->Position).MultIso4(m_SolidPlace.Location);
        // The place along the ray is that of the point nearest to the vertex, which is what
        // `Offer` expects.
        if (IsPickable(*vertex)) search.Offer(vertex, place, GmLineProjectParam(search.GetRay(), place));
    }
    return search.Found;
}

CCrystalEdge* CGameEditorModel::PickEdge(GmVec3* point) const
{
    if (!Picker->Result.IsEnable) return nullptr;
    const SGameEditViewContext view{ .Camera = Camera };
    CPickSearch<CCrystalEdge> search(*Camera, view, view.ScreenToNormalized(Picker->Result.InputPos),
                                     PickMinScreenDist);
    GmVec3 picked;
    for (CCrystalEdge* edge : GetMesh().Edges) {
        if (!IsPickable(*edge)) continue;
        const GmVec3 a = GmVec3(edge->Vertex0->Position).MultIso4(m_SolidPlace.Location);
        const GmVec3 b = GmVec3(edge->Vertex1->Position).MultIso4(m_SolidPlace.Location);
        // Holds the middle and the direction of the edge. From (0, 0, 0) to (4, 0, 0), that is the
        // middle (2, 0, 0), the direction (1, 0, 0) and a half length of 2. An edge no longer than
        // 1e-5 has no reliable direction, so it gets a zero one and counts as a point.
        GmSegment segment{ (a + b) * 0.5f, b - a };
        if (SquaredLength(segment.Dir) > 1e-10f && segment.Dir.Normalize())
            segment.HalfLength = Length(b - a) / 2;
        else
            segment.Dir = {};
        GmVec3 closest;
        const float place = GmRaySegmentClosest(search.GetRay(), segment, &closest);
        // Stored only when the offer is accepted, so `picked` always belongs to `search.Found`.
        if (search.Offer(edge, closest, place)) picked = closest;
    }
    // The caller gets the point in the space of the mesh. If no edge is found, `*point` stays as
    // it was.
    if (search.Found && point) *point = picked.InverseTransform(m_SolidPlace.Location);
    return search.Found;
}

SCrystalFace* CGameEditorModel::PickFace() const
{
    if (!Picker->Result.IsEnable) return nullptr;
    const SGameEditViewContext view{ .Camera = Camera };
    auto [origin, direction] = view.GetPickRay(view.ScreenToNormalized(Picker->Result.InputPos));
    // Moving the ray once saves moving every corner. The transposed matrix undoes a rotation, so
    // the direction keeps its length and `hit.t` can be compared with the near plane.
    origin.InverseTransform(m_SolidPlace.Location);
    direction.MultMat3Transposed(m_SolidPlace.Location);
    const float nearest = Camera->GetHmsCamera().Projection.ZNear;
    float best = std::numeric_limits<float>::max();
    SCrystalFace* picked = nullptr;
    // Splits each face into a fan around its first corner. A quad gives the triangles 0-1-2 and
    // 0-2-3, a triangle just 0-1-2.
    for (SCrystalFace* face : GetMesh().Faces)
        for (u32 place = 1; place + 1 < face->CornerCount; ++place) {
            GmTriangleHit hit;
            if (!GmIntersectRayTriangleTwoSided(origin, direction, face->GetCornerAt(0)->Position,
                                                face->GetCornerAt(place)->Position,
                                                face->GetCornerAt(place + 1)->Position, &hit) ||
                !(hit.t > nearest && hit.t < best))
                continue;
            best = hit.t;
            picked = face;
        }
    return picked;
}

std::vector<CCrystalVertex*> CGameEditorModel::GetSelectedVertices() const
{
    const CCrystal& mesh = GetMesh();
    // Marking by id makes a vertex that several selected edges or faces share appear once in the
    // result. Callers that move the vertices depend on this, as a second entry would move one
    // twice.
    std::vector<bool> isSelected(mesh.Vertices.GetNextId());
    const auto add = [&](CCrystalVertices vertices) {
        for (const CCrystalVertex* vertex : vertices) isSelected[vertex->Id] = true;
    };
    if (ComponentMode == kVertices || ComponentMode == kVerticesAndEdges) add(mesh.Vertices.GetGroup(kSelection));
    if (ComponentMode == kEdges || ComponentMode == kVerticesAndEdges)
        for (const CCrystalEdge* edge : GetSelectedEdges()) add(std::array{ edge->Vertex0, edge->Vertex1 });
    if (ComponentMode == kFaces)
        for (const SCrystalFace* face : GetSelectedFaces()) add(face->GetCorners());
    return mesh.Vertices.Select([&](const CCrystalVertex& vertex) { return isSelected[vertex.Id]; });
}

// Clears the selection of the kinds of elements that `ComponentMode` selects.
void CGameEditorModel::ClearSelection()
{
    CCrystal& mesh = GetMesh();
    if (ComponentMode == kVertices || ComponentMode == kVerticesAndEdges) mesh.Vertices.ClearGroup(kSelection);
    if (ComponentMode == kEdges || ComponentMode == kVerticesAndEdges) mesh.Edges.ClearGroup(kSelection);
    if (ComponentMode == kFaces) mesh.Faces.ClearGroup(kSelection);
}

void CGameEditorModel::InvertSelectionOfMode()
{
    CCrystal& mesh = GetMesh();
    if (ComponentMode == kVertices || ComponentMode == kVerticesAndEdges) mesh.Vertices.InvertGroup(kSelection);
    if (ComponentMode == kEdges || ComponentMode == kVerticesAndEdges) mesh.Edges.InvertGroup(kSelection);
    if (ComponentMode == kFaces) mesh.Faces.InvertGroup(kSelection);
}

template <class T> void CGameEditorModel::Click(T* element, bool isToggled)
{
    if (!element) return;
    // A plain click always selects. With toggling, a selected element is removed and any other is
    // added.
    element->SetInGroup(kSelection, !isToggled || !element->IsInGroup(kSelection));
    if (!isToggled) CurrentErrorMessage = GetErrorMessage(*element);
}

void CGameEditorModel::SimpleSelect()
{
    const CCrystal& mesh = GetMesh();
    const bool isToggling = IsInputHeld(Input("_LControl"));
    CurrentErrorMessage.clear();
    // Cleared before anything is picked, so a plain click beside the mesh leaves nothing selected.
    if (!isToggling) ClearSelection();
    if (ComponentMode == kFaces) {
        Click(PickFace(), isToggling);
    } else {
        CCrystalVertex* const vertex = ComponentMode == kEdges ? nullptr : PickVertex();
        // A vertex wins over the edges that meet at it, so at most one of the two pointers is set.
        CCrystalEdge* const edge = vertex || ComponentMode == kVertices ? nullptr : PickEdge();
        // If vertices and edges can both be clicked, Ctrl only adds or removes elements of the kind that is already
        // selected.
        const bool isMixed = isToggling && ComponentMode == kVerticesAndEdges;
        // With an edge selected, a Ctrl click on a vertex does nothing: this line refuses the
        // vertex, and `edge` is null because a vertex was found.
        if (!isMixed || !mesh.Edges.HasMemberOf(kSelection)) Click(vertex, isToggling);
        if (!isMixed || !mesh.Vertices.HasMemberOf(kSelection)) Click(edge, isToggling);
    }
    EditPos3D->AimCamera(true);
}

void CGameEditorModel::QuickSelect(EMeshGrowth growth)
{
    CCrystal& mesh = GetMesh();
    const bool isAdding = IsInputHeld(Input("_LControl"));
    if (ComponentMode == kFaces) {
        SCrystalFace* const face = PickFace();
        // Unlike in `SimpleSelect`, a click that misses keeps the selection.
        if (!face) return;
        if (!isAdding) mesh.Faces.ClearGroup(kSelection);
        mesh.Faces.AddToGroup(kSelection, GrowFaces(mesh, *face, growth));
        return;
    }
    const bool hasVertex = ComponentMode != kEdges && PickVertex();
    if (hasVertex) SetCursorToPickedVertex();
    // If both kinds can be clicked, a vertex under the pointer takes the click and only moves the
    // cursor. In vertex mode, the search goes on to an edge.
    if (hasVertex && ComponentMode == kVerticesAndEdges) return;
    CCrystalEdge* const edge = PickEdge();
    if (!edge) return;
    if (!isAdding) mesh.Edges.ClearGroup(kSelection);
    mesh.Edges.AddToGroup(kSelection, GrowEdges(mesh, *edge, growth));
    // Happens even while Ctrl is held, so that only edges are left selected.
    if (ComponentMode == kVerticesAndEdges) mesh.Vertices.ClearGroup(kSelection);
}

// Selects the clicked edge, and the edges that form a loop with it in which there is room for a new face. Each further
// click on the same edge selects the next such loop.
void CGameEditorModel::FindFacesFromEdge()
{
    CCrystalEdge* const edge = ComponentMode == kEdges || ComponentMode == kVerticesAndEdges ? PickEdge() : nullptr;
    if (!edge) return;
    // The loops are searched once per edge and then kept. With three of them, further clicks on
    // the edge go round: after index 2 comes (2 + 1) % 3 = 0. With one or none there is nothing to
    // step to, and the selection stays.
    if (edge != m_Loops.Edge)
        m_Loops = { edge, FindEmptyFlatLoops(*edge) };
    else if (m_Loops.Loops.size() > 1)
        m_Loops.Shown = (m_Loops.Shown + 1) % m_Loops.Loops.size();
    else
        return;
    CCrystalList<CCrystalEdge>& edges = GetMesh().Edges;
    edges.ClearGroup(kSelection);
    // The edge itself is selected even if no loop was found.
    edge->SetInGroup(kSelection, true);
    if (!m_Loops.Loops.empty()) edges.AddToGroup(kSelection, m_Loops.Loops[m_Loops.Shown]);
}

SCrystalGroup CGameEditorModel::GetShortGroup(u32 number)
{
    // Name and id both follow from the number, so equal numbers give the same group: 2 gives
    // "ShortGroup2" with id 5.
    return { "ShortGroup" + std::to_string(number), number + 3 };
}

void CGameEditorModel::SelectOrFillGroup(u32 number)
{
    const SCrystalGroup group = GetShortGroup(number);
    // Shift is tested first, so it wins if both keys are held.
    if (IsInputHeld(Input("_LShift")))
        GetMesh().AddGroupToGroup(group, kSelection);
    else if (IsInputHeld(Input("_LControl")))
        GetMesh().AddGroupToGroup(kSelection, group);
    else
        GetMesh().CopyGroupMembership(group, kSelection);
}

void CGameEditorModel::SetCursorToPickedVertex()
{
    // The position is passed in the space of the mesh, not moved by the solid's location as it is
    // for picking.
    if (const CCrystalVertex* const vertex = PickVertex()) EditPos3D->PlaceAndGlideCamera(vertex->Position);
}

void CGameEditorModel::SnapCursorToGrid()
{
    EditPos3D->SetGridOrigin({});
    EditPos3D->SetPosition(EditPos3D->Snap(EditPos3D->Pos3D), true);
}
