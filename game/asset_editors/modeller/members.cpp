/*
 * Publishes the modeller's state as a table of named members, and holds the small accessors behind
 * the computed ones. Counts, visual levels and smoothing are read from the mesh that GetMesh
 * returns, so the table keeps no copy that could become stale. The visual level members share one
 * selection, VisualLevelIndex: AddVisualLevel, RemoveVisualLevel and SetVisualLevelIndex move it,
 * and the value and distance accessors reach the selected level through FindVisualLevel. The limit
 * and cursor members depend on EditPos3D, and fall back to a default when it is null.
 */
#include "game/asset_editors/modeller/display.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "game/cameras/editor_camera.h"
#include "plug/crystal/plug_crystal.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"

// The members of the modeller. Its commands have their rows in commands.cpp.

// clang-format off
#define LOOK(name, field) FIELD_AS(name, Look.field)
// Makes four members from one SHelperStateValues in Look. LEVELS(EdgeWidth) gives EdgeWidth for
// Look.EdgeWidth.Plain, then EdgeWidthFocused, EdgeWidthSelected and EdgeWidthFocusedSelected. The
// argument is used both as the member name and as the field of Look, so the two have to be spelled
// alike.
#define LEVELS(name) LOOK(name, name.Plain), LOOK(name##Focused, name.Focused), LOOK(name##Selected, name.Selected), \
    LOOK(name##FocusedSelected, name.FocusedSelected)

// The three element counts appear under two sets of names, for example NbFaces and FaceCount, and
// each pair shares one getter. VisualLevelIndex has a setter but no getter: a write through the
// table goes through the range check in SetVisualLevelIndex.
MW_CLASS_TABLE(CGameEditorModel) = {
    .ClassId = 0x030E4000,
    .Factory = MwNew<CGameEditorModel>,
    .Members = {
        FIELD(NavigationMode),
        FIELD(ComponentMode),
        FIELD(SelectionMode),
        FIELD(ErrorMode),
        FIELD(PivotMode),
        FIELD(Operation, .Access = kRead),
        FIELD(ScaleX),
        FIELD(ScaleY),
        FIELD(ScaleZ),
        FIELD(DeltaScale, .Min = 0, .Max = 1),
        FIELD(ScaleValue, .Min = 0, .Max = 32),
        FIELD(Angle, .Min = -360, .Max = 360),
        FIELD(IsShowPivot),
        ACTION(CurveObject),
        FIELD(AlignX),
        FIELD(AlignY),
        FIELD(AlignZ),
        VALUE(u32, NbFaces, .Access = kRead, GET(GetFaceCount)),
        VALUE(u32, NbEdges, .Access = kRead, GET(GetEdgeCount)),
        VALUE(u32, NbVertexs, .Access = kRead, GET(GetVertexCount)),
        FIELD(IsUndoEnabled),
        FIELD(IsKeepInfo),
        FIELD(IsKeepTexCoordOrientation),
        FIELD(IsShowFace),
        FIELD(IsShowEdge),
        FIELD(IsShowVertex),
        FIELD(LastSize),
        FIELD(LastRawSize),
        FIELD(TotalUpdate),
        FIELD(WeldDist),
        ACTION(CreatePolygon),
        FIELD(PolyNbEdge),
        FIELD(PolyRadius),
        FIELD(FillPolygon),
        ACTION(SetUpperLimit),
        ACTION(SetLowerLimit),
        FIELD(m_LimitSelection),
        FIELD(Translation),
        ACTION(CreateGuide),
        ACTION(CleanGuide),
        VALUE(u32, BaseVisualLevel, GET(GetBaseVisualLevel), SET(SetBaseVisualLevel)),
        ACTION(AddVisualLevel),
        ACTION(RemoveVisualLevel),
        VALUE(u32, NbVisualLevel, .Access = kRead, GET(GetVisualLevelCount)),
        FIELD(VisualLevelIndex, SET(SetVisualLevelIndex)),
        VALUE(u32, VisualLevelValue, GET(GetVisualLevelValue), SET(SetVisualLevelValue)),
        VALUE(float, VisualLevelDistance, GET(GetVisualLevelDistance), SET(SetVisualLevelDistance)),
        NODE(Scene, CScene),
        NODE(Camera, CSceneCamera),
        NODE(Picker, CHmsPicker, .Access = kRead),
        NODE(ControlCameraOrbital, CGameControlCameraEditorOrbital, .Access = kRead),
        NODE(EditPos3D, CGameEditPos3D, .Access = kRead),
        FIELD(DisplayEditionCrystal),
        FIELD(DisplayEditedCrystal),
        ACTION(UpdateEditedCrystal),
        VALUE(CSceneMobil*, MobilHelper, .Access = kRead, GET(GetMobilHelper)),
        LOOK(HelperColor, Plain),
        LOOK(HelperColorFocused, Focused),
        LOOK(HelperColorSelected, Selected),
        LOOK(HelperColorFocusedSelected, FocusedSelected),
        LOOK(HelperColorSplit, Split),
        LOOK(HelperColorMerge, Merge),
        LOOK(HelperColorDraw, Draw),
        LOOK(HelperColorMove, Move),
        LOOK(HelperColorRotate, Rotate),
        LOOK(HelperColorScale, Scale),
        LOOK(HelperColorError, Error),
        LEVELS(VertexAlpha),
        LEVELS(EdgeAlpha),
        LEVELS(FaceAlpha),
        LEVELS(VertexWidth),
        LEVELS(EdgeWidth),
        LOOK(DifferentModeAlphaDivider, DifferentModeAlphaDivider),
        LOOK(ComponentModeChangeEffect_SizeCoef, ComponentModeChangeEffect_SizeCoef),
        LOOK(ComponentModeChangeEffect_Duration, ComponentModeChangeEffect_Duration),
        FIELD(PickMinScreenDist),
        FIELD(AllPickable),
        VALUE(float, DbgSmooth, .Min = 0, .Max = 1, GET(GetSmoothFactor), SET(SetSmoothFactor)),
        FIELD(LodLevel),
        NODE(Crystal, CPlugCrystal, .Access = kRead),
        VALUE(float, CursorCoordsX, .Access = kRead, GET(GetShownCursorX)),
        VALUE(float, CursorCoordsY, .Access = kRead, GET(GetShownCursorY)),
        VALUE(float, CursorCoordsZ, .Access = kRead, GET(GetShownCursorZ)),
        VALUE(float, GridStep, .Access = kRead, GET(GetGridStep)),
        VALUE(u32, VertexCount, .Access = kRead, GET(GetVertexCount)),
        VALUE(u32, EdgeCount, .Access = kRead, GET(GetEdgeCount)),
        VALUE(u32, FaceCount, .Access = kRead, GET(GetFaceCount)),
    },
};
// clang-format on

u32 CGameEditorModel::GetVertexCount() const { return GetMesh().Vertices.GetCount(); }
u32 CGameEditorModel::GetEdgeCount() const { return GetMesh().Edges.GetCount(); }
u32 CGameEditorModel::GetFaceCount() const { return GetMesh().Faces.GetCount(); }

// Without EditPos3D the result is a default GmVec3, which the two limit setters below would then
// store as a corner.
GmVec3 CGameEditorModel::GetCursor() const { return EditPos3D ? EditPos3D->GetPosition() : GmVec3(); }
// Returns the x coordinate that the user sees, which is counted from the end of the block, and not from its beginning.
float CGameEditorModel::GetShownCursorX() const { return EditPos3D ? m_SolidPlace.BlockSize.x - GetCursor().x : 0; }
// Only the step along x is reported, as one number for the whole grid.
float CGameEditorModel::GetGridStep() const { return EditPos3D ? EditPos3D->CursorStepSize.x : 0; }
// The box is set from both corners at once, so the lower one is read and handed back unchanged
// while the upper one moves to the cursor. SetLowerLimit does the reverse.
void CGameEditorModel::SetUpperLimit() { m_LimitBox.SetMinMax(m_LimitBox.Min(), GetCursor()); }
void CGameEditorModel::SetLowerLimit() { m_LimitBox.SetMinMax(GetCursor(), m_LimitBox.Max()); }

u32 CGameEditorModel::GetBaseVisualLevel() const { return GetMesh().BaseVisualLevel; }
void CGameEditorModel::SetBaseVisualLevel(u32 subdivisionLevel) { GetMesh().BaseVisualLevel = subdivisionLevel; }
u32 CGameEditorModel::GetVisualLevelCount() const { return u32(GetMesh().VisualLevels.size()); }

void CGameEditorModel::AddVisualLevel()
{
    GetMesh().VisualLevels.push_back({});
    // The new level becomes the selected one. With two levels before the call, the index is now 2.
    VisualLevelIndex = GetVisualLevelCount() - 1;
}

// Removes the last level of the list, whichever level is selected.
void CGameEditorModel::RemoveVisualLevel()
{
    // Calling pop_back on an empty vector is undefined, hence the check.
    if (GetVisualLevelCount()) GetMesh().VisualLevels.pop_back();
    // Keeps the selection on the new last level if the selected one is gone. When no level is
    // left, 0 - 1 wraps to the largest u32, which FindVisualLevel treats as no selection; the next
    // AddVisualLevel sets the index to 0.
    if (VisualLevelIndex >= GetVisualLevelCount()) VisualLevelIndex = GetVisualLevelCount() - 1;
}

void CGameEditorModel::SetVisualLevelIndex(u32 index)
{
    // An index past the end is ignored, and the earlier selection stays.
    if (index < GetVisualLevelCount()) VisualLevelIndex = index;
}

// Returns null if no level is selected. The pointer leads into a vector that AddVisualLevel can
// reallocate, so use it at once and do not store it.
SCrystalVisualLevel* CGameEditorModel::FindVisualLevel() const
{
    return VisualLevelIndex < GetVisualLevelCount() ? &GetMesh().VisualLevels[VisualLevelIndex] : nullptr;
}

// A result of 0 can mean that no level is selected, or that the level itself holds 0.
u32 CGameEditorModel::GetVisualLevelValue() const { return FindVisualLevel() ? FindVisualLevel()->Value : 0; }
float CGameEditorModel::GetVisualLevelDistance() const { return FindVisualLevel() ? FindVisualLevel()->Distance : 0; }

void CGameEditorModel::SetVisualLevelValue(u32 subdivisionLevel)
{
    // Without a selected level the new value is dropped.
    if (FindVisualLevel()) FindVisualLevel()->Value = subdivisionLevel;
}

void CGameEditorModel::SetVisualLevelDistance(float maxDistance)
{
    if (FindVisualLevel()) FindVisualLevel()->Distance = maxDistance;
}

float CGameEditorModel::GetSmoothFactor() const
{
    // The first factor speaks for the whole mesh. That is exact after SetSmoothFactor, which makes
    // them all equal, but not if the groups have different factors.
    return GetMesh().SmoothFactors.empty() ? 0 : GetMesh().SmoothFactors[0];
}

void CGameEditorModel::SetSmoothFactor(float factorForWholeMesh)
{
    std::ranges::fill(GetMesh().SmoothFactors, factorForWholeMesh); // a mesh has one factor for each smoothing group
    // This runs even if there are no factors to fill.
    GetMesh().MarkDirty();
}

// Null as long as there is no display. The object is reached through m_Display, so the caller does
// not own it.
CSceneMobil* CGameEditorModel::GetMobilHelper() const { return m_Display ? &m_Display->GetMobil() : nullptr; }
