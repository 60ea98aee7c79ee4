/*
 * Connects a screen that was loaded from a file to the block editor. Load lays the screen over the
 * editor's camera, looks for its root and binds the controls named in a table to members of the
 * editor or of its mesh model. After that the editor only switches visibility and highlights and
 * offers input events. Load must run after the editor has its camera and EditorModel, and the
 * destructor removes the overlay again. Missing controls, or a missing root, leave the editor
 * usable without them.
 */
#include "game/asset_editors/modeller/editor_block_solid_interface.h"

#include "control/lookup.h"
#include "game/asset_editors/modeller/editor_block_solid.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/cameras/game_camera.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorBlockSolidInterface) = {
    .ClassId = 0x03124000,
    .Factory = MwNew<CGameCtnEditorBlockSolidInterface>,
    .Members = {
        NODE(InterfaceRoot, CControlContainer, .Access = kRead),
    },
};
// clang-format on

constexpr struct {
    // Member is found by its name at run time, so it must match an entry in the class table of its
    // owner.
    const char *Frame, *Control, *Member; // without a `Frame`, the control may be anywhere on the screen
    bool IsOfMesh = false;                // whether `Member` belongs to the `EditorModel`, not to the editor
} kBoundControls[] = {
    { "FrameSystem", "ButtonQuit", "ButtonBackOnClick" },
    { "FrameSystem", "ButtonSave", "ButtonSaveOnClick" },
    { nullptr, "ButtonVertexAndEdgeMode", "ButtonVertexAndEdgeMode_OnClick" },
    { nullptr, "ButtonFaceMode", "ButtonFaceMode_OnClick" },
    { nullptr, "ButtonPreviewMode", "ButtonPreviewMode_OnClick" },
    { "FrameData", "EntryCoordsX", "CursorCoordsX", true },
    { "FrameData", "EntryCoordsY", "CursorCoordsY", true },
    { "FrameData", "EntryCoordsZ", "CursorCoordsZ", true },
    { "FrameData", "EntryStep", "GridStep", true },
    { "FrameData", "EntryVertexCount", "VertexCount", true },
    { "FrameData", "EntryEdgeCount", "EdgeCount", true },
    { "FrameData", "EntryFaceCount", "FaceCount", true },
    { "FrameToolTip", "EntryToolTips", "CurrentErrorMessage", true },
};

CGameCtnEditorBlockSolidInterface::~CGameCtnEditorBlockSolidInterface()
{
    // Both are null if Load got no screen, and then there is no overlay to remove.
    if (m_EditorCamera && m_Scene) m_EditorCamera->RemoveOverlay(*m_Scene);
}

void CGameCtnEditorBlockSolidInterface::Load(CGameCtnEditorBlockSolid& editor, CScene2d* screen)
{
    constexpr u32 kPriority = 5;
    // Leaves the fields null. SetVisible and OnInputEvent check for that, so the editor also works
    // without a screen.
    if (!screen) return;
    m_Scene = screen;
    m_EditorCamera = editor.GameCamera->SceneCamera.Get();
    m_EditorCamera->AddOverlay(*screen, kPriority);
    SetVisible(false);

    // The root is recognised by its id, not by its position among the mobils.
    const auto root =
        std::ranges::find(screen->Mobils, CMwId("UIBlockEditorRoot"), [](const auto& mobil) { return mobil->Id; });
    InterfaceRoot = root != screen->Mobils.end() ? NodAs<CControlContainer>(root->Get()) : nullptr;
    // The screen stays attached to the camera in this case, but none of its controls is bound.
    if (!InterfaceRoot) return;
    for (const auto& [frame, control, member, isOfMesh] : kBoundControls) {
        CMwNod* const owner = isOfMesh ? editor.EditorModel.Nod() : &editor;
        // A frame or control may be missing, like FrameToolTip in the test's screen. The null
        // result is then simply handed on.
        CControlBase* const parent = frame ? FindControlByName(InterfaceRoot.Get(), frame) : InterfaceRoot.Get();
        BindControlMemberAndState(FindControlByName(parent, control), owner, member, {});
    }
    editor.SetFrameRoot(InterfaceRoot.Get());
    // Must follow the loading of the model. It serves controls that the screen's file has bound to
    // a member without an owner, such as ButtonEdges in the test, which switches the mode of the
    // model without being in the table.
    UpdateBindingsForOwner(InterfaceRoot.Get(), *editor.EditorModel, true);
}

void CGameCtnEditorBlockSolidInterface::SetVisible(bool isVisible) const
{
    if (m_Scene) m_Scene->SetVisible(isVisible);
}

void CGameCtnEditorBlockSolidInterface::HighlightModeButton(bool isFaceMode) const
{
    // The two buttons exclude each other, so one flag decides both.
    SetControlSelected(FindControlByName(InterfaceRoot.Get(), "ButtonVertexAndEdgeMode"), !isFaceMode);
    SetControlSelected(FindControlByName(InterfaceRoot.Get(), "ButtonFaceMode"), isFaceMode);
    // The preview button does not look selected, even in the preview.
    SetControlSelected(FindControlByName(InterfaceRoot.Get(), "ButtonPreviewMode"), false);
}

bool CGameCtnEditorBlockSolidInterface::OnInputEvent(const SInputValue& event) const
{
    // Without a root nothing is taken, and the event goes on to the model.
    return InterfaceRoot && InterfaceRoot->HandleActionOrUrlLink(event);
}
