/*
 * Changes the mesh at the selected elements: creates, deletes, copies, moves and smooths them.
 * Commands that create faces mostly pass them to `AddNewFacesToSelection`, so that the next
 * command can go on with them, and `Extrude` and `Paste` end by starting a move. Directions and
 * positions are in the space of the mesh, so the camera's direction is converted before it decides
 * which side of a new face is the front. The actions at the end wrap their change in `Edit` with
 * `m_Undo`.
 */
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "plug/crystal/plug_crystal.h"
#include "plug/shading/material.h"
#include "scene/pocs/camera.h"

#include <algorithm>

// Commands that change the mesh in a single step. Tools, which go on until they are finished, are in tools.cpp.

void CGameEditorModel::AddNewFacesToSelection(CCrystalFaces faces)
{
    for (SCrystalFace* face : faces) {
        // Faces that already have a material, such as copies, keep it. Nothing is deselected here,
        // so callers that want only the new faces selected clear the group first.
        if (!face->Material) CPlugCrystal::SetFaceMaterial(*face, m_DefaultFaceMaterial.Get());
        face->SetInGroup(kSelection, true);
    }
}

GmVec3 CGameEditorModel::GetViewDirection() const
{
    // A direction has no position, so undoing the rotation of the solid is enough.
    return Camera->GetLocation().GetAxisZ().MultMat3Transposed(m_SolidPlace.Location);
}

// Creates a face between the selected edges. The face looks at the camera. Does nothing unless `minCount` to `maxCount`
// edges are selected, and form a loop that has room for a face.
void CGameEditorModel::CreateFaceFromEdges(u32 minCount, u32 maxCount)
{
    const auto edges = GetSelectedEdges();
    if (edges.size() < minCount || edges.size() > maxCount) return;
    CMeshLoop loop = FindLoopForNewFace(edges);
    if (loop.empty()) return;
    const GmVec3 &origin = loop[0]->Position, normal = Cross(loop[1]->Position - origin, loop[2]->Position - origin);
    // The normal must point against the view. With the view along (0, 0, 1) and a loop that starts
    // (0, 0, 0), (1, 0, 0), (1, 1, 0), the normal is (0, 0, 1) and the dot product is 1, so the
    // order is reversed.
    if (Dot(normal, GetViewDirection()) >= 0) std::ranges::reverse(loop);
    CCrystal& mesh = GetMesh();
    // `AddQuad` takes the corners row by row, not around the face, so the last two of the loop
    // change places: A, B, C, D is passed as A, B, D, C.
    SCrystalFace* const face = loop.size() == 3 ? mesh.AddTriangle(loop[0], loop[1], loop[2])
                                                : mesh.AddQuad(loop[0], loop[1], loop[3], loop[2]);
    AddNewFacesToSelection({ &face, 1 });
}

void CGameEditorModel::Delete()
{
    CCrystal& mesh = GetMesh();
    // The mode alone decides what is deleted. Elements of other kinds that are still selected from
    // another mode are not touched.
    if (ComponentMode == kFaces)
        for (SCrystalFace* face : GetSelectedFaces()) mesh.DeleteFace(face);
    if (ComponentMode == kVertices || ComponentMode == kVerticesAndEdges)
        for (CCrystalVertex* vertex : mesh.Vertices.GetGroup(kSelection)) mesh.DeleteVertexIfUnused(vertex);
    if (ComponentMode == kEdges || ComponentMode == kVerticesAndEdges)
        for (CCrystalEdge* edge : GetSelectedEdges()) mesh.DeleteEdge(edge);
}

void CGameEditorModel::Extrude()
{
    if (ComponentMode == kVertices) return;
    CCrystal& mesh = GetMesh();
    if (ComponentMode == kFaces) {
        for (SCrystalFace* side : mesh.ExtrudeFaces(IsKeepInfo, GetSelectedFaces()))
            if (!side->Material) CPlugCrystal::SetFaceMaterial(*side, m_DefaultFaceMaterial.Get());
    } else {
        auto edges = GetSelectedEdges();
        // An edge with two faces has no free side. A further face there would make it an edge of
        // many faces, which the error check reports.
        std::erase_if(edges, [](const CCrystalEdge* edge) { return edge->GetSharedFaces().Count >= 2; });
        AddNewFacesToSelection(mesh.ExtrudeEdges(IsKeepInfo, edges));
    }
    StartMove();
}

void CGameEditorModel::Copy()
{
    // Only marks the elements. The copies are made by `Paste`, so edits between the two commands
    // show up in what is pasted.
    GetMesh().CopyGroupMembership(kSelection, kClipBoard);
    GoToSelection();
}

void CGameEditorModel::Paste()
{
    CCrystal& mesh = GetMesh();
    const auto faces = mesh.Faces.GetGroup(kClipBoard);
    const auto edges = mesh.Edges.GetGroup(kClipBoard);
    if (IsShowFace) {
        // The copies replace the selection, so that the move which follows takes them along and
        // leaves the originals in place.
        mesh.Faces.ClearGroup(kSelection);
        mesh.Faces.AddToGroup(kSelection, mesh.CopyFaces(faces));
    }
    if (IsShowEdge) {
        mesh.Edges.ClearGroup(kSelection);
        mesh.Edges.AddToGroup(kSelection, mesh.CopyEdges(edges));
    }
    StartMove();
}

// Adds copies of the selected faces, mirrored at the cursor along its active axis.
void CGameEditorModel::AddMirroredFaces()
{
    CCrystal& mesh = GetMesh();
    const auto faces = GetSelectedFaces();
    if (!faces.empty())
        AddNewFacesToSelection(mesh.MirrorFaces(EditPos3D->GetGridNormal(), GetCursor(), mesh.CopyFaces(faces)));
}

void CGameEditorModel::SnapSelectionToGrid()
{
    // Vertices that land on the same grid point are not merged here.
    for (CCrystalVertex* vertex : GetSelectedVertices()) vertex->Position = EditPos3D->Snap(vertex->Position, false);
}

void CGameEditorModel::MoveToAlignTarget(bool movesSelectedFaces)
{
    const auto vertices = GetSelectedVertices();
    if (vertices.size() != 1) return;
    const GmVec3 way = AlignTarget - vertices[0]->Position;
    // Axes that are switched off keep their coordinate. With the target (5, 2, 1), the vertex (1,
    // 2, 3) and only X switched on, the offset is (4, 0, 0).
    const GmVec3 offset{ AlignX ? way.x : 0, AlignY ? way.y : 0, AlignZ ? way.z : 0 };
    if (!movesSelectedFaces) return Translate(vertices, offset);
    Translation = offset;
    // Moves each corner of the selected faces once, however many of those faces share it, so the
    // faces keep their shape.
    GetMesh().TranslateVertices(GetMesh().Vertices.Select([](const CCrystalVertex& vertex) {
        return std::ranges::any_of(vertex.Faces, [](const SCrystalFace* face) { return face->IsInGroup(kSelection); });
    }),
                                offset);
}

void CGameEditorModel::SwitchSmooth()
{
    CCrystal& mesh = GetMesh();
    if (ComponentMode == kFaces) {
        const auto faces = GetSelectedFaces();
        // A mixed selection becomes curved first, and turns flat only once all of its faces are
        // curved.
        std::ranges::all_of(faces, &SCrystalFace::IsCurved) ? mesh.MakeFacesFlat(faces) : mesh.MakeFacesCurved(faces);
    } else if (ComponentMode != kVertices) {
        const auto edges = GetSelectedEdges();
        const bool isSmooth = std::ranges::all_of(edges, &CCrystalEdge::IsOnCurve);
        // All selected edges get the same new id, which puts them on one common curve.
        const s32 curve = edges.empty() || isSmooth ? CCrystalEdge::kNoCurve : s32(mesh.TakeId());
        for (CCrystalEdge* edge : edges) edge->CurveId = curve;
    }
}

void CGameEditorModel::TogglePortalOfFaces()
{
    CCrystal& mesh = GetMesh();
    const auto faces = GetSelectedFaces();
    // Works as a switch: if the group cannot be set, it is cleared instead. The selection is then
    // dropped for all kinds of elements.
    if (!mesh.SetPlaneGroup(faces)) mesh.ClearPlaneGroup(faces);
    mesh.ClearGroup(kSelection);
}

void CGameEditorModel::ReplaceFaces(CCrystal::CNewFaces (CCrystal::*convert)(CCrystalFaces))
{
    AddNewFacesToSelection((GetMesh().*convert)(GetSelectedFaces()));
}

// Actions, which run at once, while commands wait for the next `Update`.

void CGameEditorModel::CurveObject()
{
    Edit(m_Undo, [&] {
        if (!GetSelectedFaces().empty())
            GetMesh().BendVertices(GetSelectedVertices(), Angle, GetPivot(), EditPos3D->GetGridNormal());
    });
}

void CGameEditorModel::CreatePolygon()
{
    if (PolyNbEdge > 0xFFFF) return; // more than any polygon needs
    Edit(m_Undo, [&] {
        const u32 across = EditPos3D->ActiveAxis;
        GmVec3 axis;
        // Only the sign and size along the active axis come from the view, so the polygon lies
        // across that axis and its direction depends on the camera's side. For the active axis 1,
        // a view of (0.6, -0.8, 0) gives -0.8.
        axis[across] = GetViewDirection()[across];
        AddNewFacesToSelection(GetMesh().CreatePolygon(GetCursor(), PolyRadius, PolyNbEdge, axis, FillPolygon));
    });
}

void CGameEditorModel::CreateGuide()
{
    Edit(m_Undo, [&] {
        const auto edges = GetSelectedEdges();
        // The first edge gets the second as its guide. The range is computed only after the guide
        // was accepted.
        if (edges.size() == 2 && edges[0]->SetGuide(edges[1])) edges[0]->ComputeGuideRange();
    });
}

void CGameEditorModel::CleanGuide()
{
    Edit(m_Undo, [&] {
        for (CCrystalEdge* edge : GetSelectedEdges()) edge->SetGuide(nullptr);
    });
}
