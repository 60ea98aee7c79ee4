/*
 * Edits the materials and texture coordinates of the selected faces. The coordinate editor works
 * directly on the values stored in the mesh, so each command that changes them or the materials
 * ends with `ShowTexCoords`, which hands over a new list. That needs `GameEditorTexCoords`, which
 * is created by `StartEditTexCoords` and released by `StopEditTexCoords`. Drags have their own
 * history in `m_UvUndo`, which is emptied when the tool stops.
 */
#include "core/class_registry.h"
#include "game/asset_editors/modeller/display.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "input/port.h"
#include "plug/crystal/plug_crystal.h"
#include "plug/file/bitmap.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"
#include "system/archive_nod.h"
#include "system/fids.h"

#include <algorithm>

// The commands that change the materials of faces and their texture coordinates.

static CPlugBitmap* FindDiffuseBitmap(const SCrystalFace& face)
{
    // Without a material or a shader, the result is null. If several samplers have a matching
    // name, the last one counts.
    const CPlugShader* const shader = face.Material ? face.Material->GetShader() : nullptr;
    CPlugBitmap* bitmap = nullptr;
    if (shader)
        for (const auto& sampler : shader->BitmapApply)
            if (sampler->Name.GetText().find("Diffuse") != std::string::npos) bitmap = sampler->Bitmap.Get();
    return bitmap;
}

void CGameEditorModel::StartEditTexCoords()
{
    GameEditorTexCoords = new CGameEditorTexCoords;
    GameEditorTexCoords->ColorSelectable = Look.Plain;
    GameEditorTexCoords->ColorSelected = Look.Selected;
    GameEditorTexCoords->OnDrag = { *this, &CGameEditorModel::OnTexCoordsDrag };
    GameEditorTexCoords->Init(m_InputPort.Get(), m_PointBitmap.Get());
    // Comes after the editor has been created and set up, because it fills that object.
    ShowTexCoords();
    BeginTool(EOperation::EditTexCoords);
}

void CGameEditorModel::StopEditTexCoords()
{
    // Has to come while the editor still exists. The cancelled drag then drops its kept mesh
    // before the history is cleared.
    GameEditorTexCoords->SetUvs({}, {}); // this also cancels a drag
    GameEditorTexCoords = nullptr;
    m_UvUndo.Clear();
    FinishTool();
}

// Shows the texture coordinates of those selected faces that have the same texture as the first one.
void CGameEditorModel::ShowTexCoords()
{
    std::vector<GmVec2*> points;
    std::vector<CGameEditorTexCoords::CTriangle> triangles;
    const auto faces = GetSelectedFaces();
    CPlugBitmap* const bitmap = faces.empty() ? nullptr : FindDiffuseBitmap(*faces[0]);
    for (SCrystalFace* face : faces) {
        // The triangles use 16-bit indices, so a face is left out if its corners might not fit.
        // With 65532 points, a quad still gets the indices 65532 to 65535. Faces without a texture
        // are shown together if the first face has none either.
        if (face->UvLayerCount == 0 || FindDiffuseBitmap(*face) != bitmap || points.size() + 4 > 0x10000) continue;
        const u16 first = u16(points.size());
        triangles.push_back({ first, u16(first + 1), u16(first + 2) });
        // Slots 1 and 2 are opposite corners of a quad. With `first` at 8, the triangles are
        // 8-9-10 and 9-11-10, which share the diagonal 9-10 and turn the same way.
        if (face->CornerCount == 4) triangles.push_back({ u16(first + 1), u16(first + 3), u16(first + 2) });
        // These point into the faces, so they must be replaced before the faces go away.
        for (u32 slot = 0; slot < face->CornerCount; ++slot) points.push_back(&face->UvLayers[0].Uv[slot]);
    }
    GameEditorTexCoords->SetBitmap(bitmap);
    GameEditorTexCoords->SetUvs(std::move(points), triangles);
}

void CGameEditorModel::OnTexCoordsDrag(EGameControlDragPhase phase)
{
    // The state is taken before the first change, as the drag writes into the mesh itself. It is
    // passed on at the end of the drag, or dropped on a cancel.
    if (phase == EGameControlDragPhase::Begin) m_MeshBeforeUvDrag = m_UvUndo.Keep(GetMesh());
    if (phase == EGameControlDragPhase::End) EndEdit(m_UvUndo, std::move(m_MeshBeforeUvDrag));
    if (phase == EGameControlDragPhase::Cancel) m_MeshBeforeUvDrag = nullptr;
    m_Display->OnMeshChanged();
}

// Copies the material of the selected face to the clicked one, and the texture coordinates if both have as many
// corners.
void CGameEditorModel::CopyMaterialAndUvsToPickedFace()
{
    const auto faces = GetSelectedFaces();
    SCrystalFace* const target = faces.size() == 1 ? PickFace() : nullptr;
    if (!target || target == faces[0]) return;
    CPlugCrystal::SetFaceMaterial(*target, faces[0]->Material.Get());
    // Coordinates are stored per corner, so they have no match on a face with another number of
    // corners.
    if (target->CornerCount == faces[0]->CornerCount) target->CopyUvs(*faces[0]);
    ShowTexCoords();
}

void CGameEditorModel::RotateUvs(s32 places)
{
    for (SCrystalFace* face : GetSelectedFaces())
        for (u32 layer = 0; layer < face->UvLayerCount; ++layer) {
            // A copy is needed, since the loop overwrites the coordinates that later corners still
            // have to read.
            const SCrystalUvLayer from = face->UvLayers[layer];
            for (u32 place = 0; place < face->CornerCount; ++place)
                face->UvLayers[layer].Uv[face->GetSlotAt(place + face->CornerCount + places)] =
                    from.Uv[face->GetSlotAt(place)];
        }
    ShowTexCoords();
}

static bool IsMaterial(CSystemFid& file)
{
    const u32 classId = file.GetContentClassId();
    return classId != 0xFFFFFFFF && IsClassIdKindOf(classId, ClassIdOf<CPlugMaterial>);
}

// Gives the selected faces the next or the previous material from the folder of the first face's material.
void CGameEditorModel::StepMaterial(s32 way)
{
    const auto faces = GetSelectedFaces();
    CSystemFid* const fid = faces.empty() || !faces[0]->Material ? nullptr : faces[0]->Material->Fid;
    CSystemFid* const current = fid ? &fid->GetMaster() : nullptr;
    CSystemFids* const folder = current ? current->Folder : nullptr;
    if (!folder) return;
    folder->Browse(false); // otherwise the folder may only know files that were used before
    std::vector<CMwNodRef<CSystemFid>> files;
    // Files with a master are skipped, which matches `current`, itself a master. Otherwise,
    // variants of one material would count as steps.
    std::ranges::copy_if(folder->Leaves, std::back_inserter(files), [](const auto& file) { return !file->Master; });
    const auto isCurrent = [=](const auto& file) { return file.Get() == current; };
    if (std::ranges::none_of(files, isCurrent)) files.emplace_back(current); // the current file was renamed or deleted
    const size_t count = files.size(), start = size_t(std::ranges::find_if(files, isCurrent) - files.begin());
    for (size_t i = 1; i < count; ++i) {
        // Only the sign of `way` matters. With 5 files and the current one at 1, going forward
        // tries 2, 3, 4, 0 and going back tries 0, 4, 3, 2. The current file is never tried, so
        // nothing changes if no other material loads.
        const CMwNodRef<CSystemFid>& file = files[(start + (way > 0 ? i : count - i)) % count];
        if (!IsMaterial(*file)) continue;
        const auto material = LoadNodRefFromFid<CPlugMaterial>(*file);
        if (!material) continue;
        // All selected faces get the new material, including those that had another one than the
        // first face.
        for (SCrystalFace* face : faces) CPlugCrystal::SetFaceMaterial(*face, material.Get());
        return ShowTexCoords();
    }
}
