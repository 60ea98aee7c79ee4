/*
 * Draws the modeller's helpers (vertices, edges, highlighted faces, pivot and axes) and shows the
 * edited mesh in the scene. The constructor builds one mobil whose root tree holds a child for
 * each helper visual and two trees for meshes. Update empties the helper visuals and fills them
 * again on each call, picking what lies under the pointer on the way; an SFrame carries the camera
 * data and the picked vertex from one drawing step to the next. The mesh itself is rebuilt only
 * when it is out of date or the level of detail changes.
 */
#include "game/asset_editors/modeller/display.h"

#include "core/commands/cmd_buffer_core.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "game/cameras/editor_camera.h"
#include "plug/crystal/plug_crystal.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/program_text_builder.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene.h"

#include <algorithm>

namespace {

using Model = CGameEditorModel;

// Helpers blend by alpha and take their colour from the vertices, which is how GetColour's result
// reaches the screen. The depth bias keeps them from flickering against mesh surfaces in the same
// plane; sprites are given a larger one than lines.
CMwNodRef<CPlugShaderApply> NewHelperShader(u32 bias)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColor(CPlugShaderApply::CopyVertex);
    shader->SetBlend(kBlendAlpha);
    shader->RenderFlags.BiasZ = bias;
    return shader;
}

// Returns a grey material that is brighter where the first light falls.
CMwNodRef<CPlugMaterial> NewMeshMaterial()
{
    using Builder = SGpuProgramTextBuilder;
    const CMwNodRef<CPlugFileVHlsl> program = new CPlugFileVHlsl;
    Builder builder;
    builder.Begin(*program, "1_1");
    builder.AddSemantic(Builder::kInputTable, EPlugVertexUsage::Position);
    builder.AddSemantic(Builder::kInputTable, EPlugVertexUsage::Normal);
    builder.AddSemantic(Builder::kOutputTable, EPlugVertexUsage::Position);
    builder.AddSemantic(Builder::kOutputTable, EPlugVertexUsage::Color0);
    // Has to be set before the lines are added, since they are written without semicolons.
    builder.AutoSemicolon = true;
    builder.CurrentSection = Builder::kDeclarations;
    builder.AddLine("const float4x4 KvzVisualPrCamera");
    builder.CurrentSection = Builder::kBody;
    builder.AddLine("Output.Position\t= mul(v.Position, KvzVisualPrCamera)");
    // With unit vectors the result runs from 0.1 for a surface facing away from the light, through
    // 0.3 side on, to 0.5 facing it. Nothing therefore turns fully black, even without a second
    // light.
    builder.AddLine("Output.Color0\t= 0.3 + 0.2*dot(v.Normal, -KvzLightDirDir0)");
    builder.Build();
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetPassVertexShader(0, program.Get());
    return new CPlugMaterial(shader.Get());
}

// One dark red for the whole surface, independent of vertex colours and light, which sets portals
// apart from the grey mesh.
CMwNodRef<CPlugMaterial> NewPortalMaterial()
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetVertexColorMode(CPlugShaderApply::CopyGlobal, { 0.5f, 0.1f, 0.1f });
    return new CPlugMaterial(shader.Get());
}

GmVec4 WithAlpha(const GmColor& colour, float alpha) { return { colour.r, colour.g, colour.b, alpha }; }

// Returns null for operations without a colour of their own, such as None or EditTexCoords;
// GetColour then falls back on the colour of the state. The pointer leads into the model's Look,
// so it must not outlive the model.
const GmColor* FindToolColour(const Model& model)
{
    switch (model.Operation) {
    case Model::EOperation::DrawEdge:
        return &model.Look.Draw;
    case Model::EOperation::Move:
        return &model.Look.Move;
    case Model::EOperation::MergePoints:
        return &model.Look.Merge;
    case Model::EOperation::Rotate:
        return &model.Look.Rotate;
    case Model::EOperation::Scale:
        return &model.Look.Scale;
    default:
        return nullptr;
    }
}

} // namespace

// What the drawing steps of one Update share. It refers to the model instead of copying it, so it
// is meant to live no longer than that call.
struct CModellerDisplay::SFrame {
    explicit SFrame(const Model& model) : Edited(model), CameraDirection(model.Camera->GetLocation().GetAxisZ())
    {
        const float distance = std::log10(model.ControlCameraOrbital->GetOrbitKey().Distance);
        // Helpers are divided by this, so they shrink as the camera moves away. A distance of 10
        // gives 0.5 * 1 = 0.5, which doubles sizes; 100 gives 0.5 * 4 = 2, which halves them; 1000
        // would give 4.5 and is held at 2.
        DistanceDivider = ClampReal(0.5f * distance * distance, 0.5f, 2);
        // Multiplying by the transposed rotation undoes it, which brings the direction from the
        // scene into the mesh's space, where the helpers are drawn.
        CameraDirection.MultMat3Transposed(model.GetLocation());
    }

    // Vertices and edges are drawn larger for a moment after the user has switched to their mode. Returns the factor
    // for `mode`, which is 1 later.
    float GetGrowth(Model::EComponentMode mode) const
    {
        const float seconds =
            float(CMwCmdBufferCore::s_Instance->GetComputerTime() - Edited.ModeSwitchTimes[mode]) / 1000;
        // Falls from 1 at the switch to 0 at the end of the effect, and the clamp holds it at 0
        // from then on. Squaring it makes the growth fade quickly at first and gently at the end:
        // with a coefficient of 3, half way through gives 1 + 2 * 0.25 = 1.5.
        const float rest = 1 - ClampReal(seconds / Edited.Look.ComponentModeChangeEffect_Duration, 0, 1);
        return 1 + (Edited.Look.ComponentModeChangeEffect_SizeCoef - 1) * rest * rest;
    }

    struct SHelper {
        bool IsFocused, IsSelected, IsInError;
        bool IsOfOtherMode;
    };
    // An error colour beats the tool's colour, which beats the colour of the state. The exception
    // is a helper both focused and selected while a tool has a colour: with DrawEdge, a faulty
    // vertex then shows look.Draw. Helpers of another mode are fainter unless the pointer is on
    // them.
    GmVec4 GetColour(const SHelper& helper, const SHelperStateValues& alphas) const
    {
        // The names are bound by position, so they have to follow the order of the members of
        // SHelper.
        const auto& [isFocused, isSelected, isInError, isOfOtherMode] = helper;
        const SModellerLook& look = Edited.Look;
        const GmColor* const tool = isFocused || isSelected ? FindToolColour(Edited) : nullptr;
        const GmColor& own = isSelected  ? isFocused ? look.FocusedSelected : look.Selected
                             : isFocused ? look.Focused
                                         : look.Plain;
        const bool showsError = isInError && !(tool && isFocused && isSelected);
        const float alpha = alphas.Get(isFocused, isSelected);
        return WithAlpha(showsError ? look.Error
                         : tool     ? *tool
                                    : own,
                         isOfOtherMode && !isFocused ? alpha / look.DifferentModeAlphaDivider : alpha);
    }

    const Model& Edited;
    GmVec3 CameraDirection; // in the space of the mesh
    float DistanceDivider;
    bool CanPick = true;
    // Set by Update before anything is drawn. DrawEdges reads it to leave edges alone while a
    // vertex is focused.
    const CCrystalVertex* FocusedVertex = nullptr;
};

CModellerDisplay::CModellerDisplay(CScene& scene, CPlugBitmap* pointBitmap)
    : m_Scene(&scene), m_Mobil(new CSceneMobil), m_MeshMaterial(NewMeshMaterial()),
      m_PortalMaterial(NewPortalMaterial())
{
    m_Mobil->IsSavedWithScene = false;
    m_Mobil->SetTree(m_Root = new CPlugTree);
    const auto lineShader = NewHelperShader(2), spriteShader = NewHelperShader(5);
    if (pointBitmap) spriteShader->AddBitmapApply(pointBitmap, {}, 0);
    // Must be set before the call of GetLines below, which hands it to the first line visual it
    // creates.
    m_LineShader = lineShader.Get();
    GetLines();
    m_Sprites = AddVisual<CPlugVisualSprite>(spriteShader.Get());
    m_Sprites->GetSpriteParam().SetRenderMode(CPlugSpriteParam::RotatedQuad, true);
    m_Axes = AddVisual<CPlugVisualIndexedLines>(lineShader.Get());
    // DrawFaces starts at m_Faces[0] without a test, so the list must hold at least one visual
    // from the beginning.
    m_Faces = { AddVisual<CPlugVisualIndexedTriangles>(lineShader.Get()) };
    m_Axes->SetIndexMode(2);
    // ShowMesh fills the first tree and SetSavedForm the second. Neither gets a visual of its own,
    // which is why the loops in Update, which skip children without one, leave both alone.
    for (const auto& [tree, name] :
         { std::pair(&m_EditionTree, "EditionCrystal"), { &m_SavedFormTree, "EditedCrystal" } }) {
        m_Root->AddChild(*tree = new CPlugTree);
        (*tree)->Name = CMwId(name);
        (*tree)->Flags.TestBBoxVisibility = false;
    }
    scene.AddObject(*m_Mobil);
}

CModellerDisplay::~CModellerDisplay()
{
    if (m_Scene) m_Scene->RemoveObject(*m_Mobil);
}

CSceneMobil& CModellerDisplay::GetMobil() const { return *m_Mobil; }

// Creates an empty visual under its own child of m_Root, where Update finds it to clear, place and
// show it. Geometry and indices are marked as not static because they are rewritten on each
// Update.
template <class T> T* CModellerDisplay::AddVisual(CPlugShader* shader)
{
    T* const visual = new T;
    visual->SetIsGeometryStatic(false);
    visual->SetIsIndexationStatic(false);
    visual->SetUseVertexColor(true);
    CPlugTree* const tree = m_Root->AddVisualChild(visual);
    tree->Shader = shader;
    tree->Flags.TestBBoxVisibility = false;
    return visual;
}

// Returns the first line visual with room, adding one if all are full. It should be called anew
// for each line, as a kept reference would go on filling a visual past the limit.
CPlugVisualIndexedLines& CModellerDisplay::GetLines()
{
    constexpr size_t kMaxIndices = 10000; // a visual with more indices is full: further lines go into a new one
    const auto isFull = [](const CPlugVisualIndexedLines* lines) {
        return lines->GetIndexArray().size() > kMaxIndices;
    };
    // The binary search needs all full visuals to come before the others. That holds because lines
    // go into the first one with room, and Update empties them all together.
    const auto found = std::ranges::partition_point(m_Lines, isFull);
    if (found != m_Lines.end()) return **found;
    m_Lines.push_back(AddVisual<CPlugVisualIndexedLines>(m_LineShader));
    m_Lines.back()->SetIndexMode(2);
    return *m_Lines.back();
}

// The order matters: visuals are emptied, the vertex is picked, helpers are drawn, and only then
// are the visuals marked as changed and shown or hidden by their content.
void CModellerDisplay::Update(CGameEditorModel& model)
{
    const bool areShown = model.HelpersShown;
    model.IsShowVertex = areShown && model.ComponentMode != Model::kFaces;
    model.IsShowEdge = areShown;
    model.IsShowFace = areShown && model.ComponentMode == Model::kFaces;

    for (const auto& tree : m_Root->GetChilds()) {
        if (!tree->Visual) continue;
        // The visuals stay in place for reuse, so a frame with fewer lines leaves some of them
        // empty instead of deleting them.
        tree->Visual->SetVertexCount(0);
        if (auto* const indexed = NodAs<CPlugVisualIndexed>(tree->Visual.Get())) indexed->GetIndices().clear();
    }
    SFrame frame(model);
    frame.CanPick = !model.GameEditorTexCoords || !model.GameEditorTexCoords->IsPointerOverPanel();
    // A vertex can be focused in freelook in any operation, in the two tools that end on a picked
    // vertex, and when idle except in edge mode, where the pointer is meant for edges.
    const bool picksVertex = model.NavigationMode == Model::ENavigation::Freelook ||
                             model.Operation == Model::EOperation::DrawEdge ||
                             model.Operation == Model::EOperation::MergePoints ||
                             (model.Operation == Model::EOperation::None && model.ComponentMode != Model::kEdges);
    if (model.IsShowVertex) {
        if (frame.CanPick && picksVertex) frame.FocusedVertex = model.PickVertex();
        DrawVertices(frame);
    }
    if (model.IsShowEdge) DrawEdges(frame);
    if (model.IsShowFace) DrawFaces(frame);
    DrawOtherHelpers(frame);
    m_Axes->AddAxes({}, 1);

    for (const auto& tree : m_Root->GetChilds()) {
        if (!tree->Visual) continue;
        tree->Visual->MarkChanged();
        tree->Visual->MarkIndexationChanged();
        // Hides visuals that got nothing this time, such as extra line visuals left from a busier
        // frame.
        tree->Flags.IsVisible = tree->Visual->GetOwnVertexCount() > 0;
        // The other helpers are given in the mesh's coordinates and follow its location. The axes
        // do not, so they stay put when the mesh is placed elsewhere.
        if (tree->Visual.Get() != m_Axes) tree->SetLocation(model.GetLocation());
    }
    ShowMesh(model);
}

void CModellerDisplay::DrawVertices(const SFrame& frame)
{
    const Model& model = frame.Edited;
    const float size = frame.GetGrowth(Model::kVertices) / frame.DistanceDivider;
    const bool showsSelection = model.ComponentMode != Model::kEdges;
    for (const CCrystalVertex* vertex : model.GetMesh().Vertices) {
        const bool isFocused = vertex == frame.FocusedVertex;
        const bool isSelected = showsSelection && vertex->IsInGroup(Model::kSelection);
        // The vertex from which an edge is being created takes the drawing colour whatever its
        // state, so the start of the path stays visible.
        const bool isOnPath = model.Operation == Model::EOperation::CreateEdge && vertex == model.ToolStartVertex;
        // A vertex with no special state is drawn only if it can be picked, so what the user sees
        // matches what a click can reach.
        if (!isFocused && !isSelected && !isOnPath && !vertex->Errors && !model.IsPickable(*vertex)) continue;
        const SModellerLook& look = model.Look;
        m_Sprites->AddSprite({ .Position = vertex->Position,
                               .Size = look.VertexWidth.Get(isFocused, isSelected) * size,
                               .Color = isOnPath ? WithAlpha(look.Draw, look.VertexAlpha.FocusedSelected)
                                                 : frame.GetColour({ isFocused, isSelected, vertex->Errors != 0,
                                                                     model.ComponentMode != Model::kVertices },
                                                                   look.VertexAlpha) });
    }
}

void CModellerDisplay::DrawEdges(const SFrame& frame)
{
    const Model& model = frame.Edited;
    const SModellerLook& look = model.Look;
    const bool showsSelection = model.ComponentMode == Model::kEdges || model.ComponentMode == Model::kVerticesAndEdges;
    const bool picksEdges = model.Operation == Model::EOperation::None ||
                            model.Operation == Model::EOperation::SplitEdge ||
                            model.Operation == Model::EOperation::SplitEdge2;
    // Filled in by PickEdge, and read only when an edge was found.
    GmVec3 point;
    const CCrystalEdge* focused = nullptr;
    // With a vertex under the pointer no edge is focused, so the two are not highlighted at once.
    // This relies on Update having picked the vertex already.
    if (showsSelection && picksEdges && frame.CanPick && !frame.FocusedVertex &&
        model.NavigationMode == Model::ENavigation::Edit3d)
        focused = model.PickEdge(&point);
    if (focused)
        m_Sprites->AddSprite({ .Position = point,
                               .Size = look.VertexWidth.Focused * frame.GetGrowth(Model::kVertices),
                               .Color = WithAlpha(look.Focused, look.VertexAlpha.Focused) });

    const float growth = 0.5f * frame.GetGrowth(Model::kEdges) / frame.DistanceDivider;
    for (const CCrystalEdge* edge : model.GetMesh().Edges) {
        const bool isFocused = edge == focused, isSelected = showsSelection && edge->IsInGroup(Model::kSelection);
        if (!isFocused && !isSelected && !edge->Errors && !model.IsPickable(*edge)) continue;
        const GmVec3 &from = edge->Vertex0->Position, &to = edge->Vertex1->Position;
        const float width = look.EdgeWidth.Get(isFocused, isSelected) * growth;
        // An edge on a curve first gets a black line of twice the width; the coloured one of
        // normal width added after it leaves a dark rim on both sides.
        if (edge->IsOnCurve()) GetLines().AddLine(from, to, { 0, 0, 0, 1 }, 2 * width);
        GetLines().AddLine(
            from, to,
            frame.GetColour({ isFocused, isSelected, edge->Errors != 0, model.ComponentMode != Model::kEdges },
                            look.EdgeAlpha),
            width);
    }
}

void CModellerDisplay::DrawFaces(const SFrame& frame)
{
    const Model& model = frame.Edited;
    // Faces can also be picked while texture coordinates are edited, as long as that editor is not
    // busy. This relies on GameEditorTexCoords being set throughout that operation.
    const bool isIdle = model.Operation == Model::EOperation::None ||
                        (model.Operation == Model::EOperation::EditTexCoords && !model.GameEditorTexCoords->IsBusy());
    const bool picks = isIdle && frame.CanPick && model.NavigationMode == Model::ENavigation::Edit3d;
    const SCrystalFace* const focused = picks ? model.PickFace() : nullptr;
    // The visual being filled. It only moves forward and starts again at the first one in each
    // call, which fits because Update has emptied them all.
    size_t place = 0;
    for (SCrystalFace* face : model.GetMesh().Faces) {
        const bool isFocused = face == focused, isSelected = face->IsInGroup(Model::kSelection);
        if (!isFocused && !isSelected && !face->Errors) continue;
        const GmVec4 colour =
            frame.GetColour({ isFocused, isSelected, face->Errors != 0, false }, model.Look.FaceAlpha);
        // Each face is added twice, once flipped, so that its highlight can be seen from both
        // sides.
        for (const bool isFlipped : { false, true }) {
            const auto append = [&] {
                return model.Crystal->AppendFaceToVisual(*face, model.LodLevel, *m_Faces[place],
                                                         { false, isFlipped, colour, true });
            };
            // When the current visual does not take the face, the next one is tried, and created
            // if needed: with one visual, `place` becomes 1, equals the size, and a second is
            // added. The lambda reads `place` by reference, so the repeated call goes to the new
            // one.
            if (append()) continue;
            if (++place == m_Faces.size()) m_Faces.push_back(AddVisual<CPlugVisualIndexedTriangles>(m_LineShader));
            append();
        }
    }
}

void CModellerDisplay::DrawOtherHelpers(const SFrame& frame)
{
    const Model& model = frame.Edited;
    const float width = 0.5f * model.Look.EdgeWidth.Focused * frame.GetGrowth(Model::kEdges);
    // Previews the edge that would be added at the cursor.
    if (model.Operation == Model::EOperation::CreateEdge && model.ToolStartVertex)
        GetLines().AddLine(model.ToolStartVertex->Position, model.EditPos3D->GetPosition(),
                           WithAlpha(model.Look.Draw, model.Look.VertexAlpha.Selected), width);
    // Marks faces that belong to a plane group with a circle turned towards the camera, which is
    // why the camera's direction is needed in the mesh's space.
    for (const SCrystalFace* face : model.GetMesh().Faces)
        if (face->PlaneGroupId != SCrystalFace::kNoPlaneGroup)
            GetLines().AddCircle({ 0, 0, 1, 1 }, face->GetCentre(), frame.CameraDirection, 0.02f, 8, width);

    constexpr GmVec4 kPivotColour{ 1, 0, 1, 1 };
    const GmVec3 axis = model.EditPos3D->GetGridNormal();
    if (model.IsShowPivot) GetLines().AddLine(model.GetPivot(), model.GetPivot() + axis, kPivotColour);
    // Unlike the pivot line this has no switch. Update calls this method even when the helpers are
    // hidden, so the align target stays visible then.
    GetLines().AddLine(model.AlignTarget, model.AlignTarget + axis, kPivotColour);
    // The normal of a vertex depends on the face, so a vertex shared by three faces gets three
    // lines, which coincide where the normals are equal.
    if (model.ShowVertexNormals)
        for (const CCrystalVertex* vertex : model.GetMesh().Vertices)
            for (SCrystalFace* face : vertex->Faces)
                GetLines().AddLine(vertex->Position, vertex->Position + model.GetMesh().GetVertexNormal(*vertex, *face),
                                   { 1, 0, 0, 1 });
}

// Rebuilding is put off while the mesh is hidden, and showing it again without a change costs
// nothing. Code that changes the mesh has to clear m_IsMeshUpToDate, or the old form stays on
// screen until the level of detail changes.
void CModellerDisplay::ShowMesh(CGameEditorModel& model)
{
    m_SavedFormTree->Flags.IsVisible = model.DisplayEditedCrystal;
    m_SavedFormTree->SetLocation(model.GetLocation());
    if (model.DisplayEditionCrystal && (!m_IsMeshUpToDate || m_ShownLevel != model.LodLevel)) {
        model.Crystal->RebuildDisplay(*m_EditionTree, model.LodLevel, m_MeshMaterial.Get(), m_PortalMaterial.Get());
        m_IsMeshUpToDate = true;
        m_ShownLevel = model.LodLevel;
    }
    m_EditionTree->Flags.IsVisible = model.DisplayEditionCrystal;
    m_EditionTree->SetLocation(model.GetLocation());
}

// Replaces the form shown before. Its location and visibility come from ShowMesh at the next
// Update.
void CModellerDisplay::SetSavedForm(CPlugTree& generated)
{
    m_SavedFormTree->DeleteChilds();
    m_SavedFormTree->AddChild(&generated);
}
