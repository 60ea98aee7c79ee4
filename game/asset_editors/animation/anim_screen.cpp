/*
 * Connects the frame loaded from the resources with the editor. The constructor puts the frame
 * into a 2D scene drawn over the camera's picture, looks up the controls by name and binds a
 * button to each command. From then on, UpdateButtons carries the state of the commands over to
 * the buttons. The frame outlives the screen and may be shown by a later one, so the destructor
 * has to empty its lists and take it out again.
 */
#include "game/asset_editors/animation/anim_screen.h"

#include "control/editors/time_line.h"
#include "control/frame_styled.h"
#include "control/label.h"
#include "control/style/style_sheet.h"
#include "core/text/foreign_text.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/animation/editor_anim.h"
#include "game/cameras/game_camera.h"
#include "game/cards/card.h"
#include "game/resources.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

CAnimScreen::CAnimScreen(CGameEditorAnim& editor)
    : m_Editor(editor), m_Camera(editor.GameCamera ? editor.GameCamera->SceneCamera.Get() : nullptr)
{
    CGameResources* const resources = editor.App->Resources.Get();
    CControlFrame* const frame = resources ? resources->EditorAnimInterfaceFid.GetOrLoad() : nullptr;
    // Without the frame, the scene, the root and the list of buttons stay empty. The other methods
    // then do nothing.
    if (!frame) return;
    const CMwNodRef<CControlFrameStyled> styled = CreateControl<CControlFrameStyled>();
    styled->StyleSheet = resources->StyleSheetFid.GetOrLoad();
    styled->AddControl(*frame);
    m_Root = frame;
    m_Scene = new CScene2d;
    m_Scene->OnCreate();
    // 3.2 wide and 1.8 high, which is a ratio of 16:9.
    m_Scene->GetZone()->Frustum = { true, -1.6f, -0.9f, -2, 1.6f, 0.9f, 2 };
    m_Scene->AddObject(*styled);
    constexpr u32 kPriority = 4;
    if (m_Camera) m_Camera->AddOverlay(*m_Scene, kPriority);

    // Assigns the control with this name, or null if the frame has none. Users of these links must
    // check them.
    const auto find = [&]<class T>(CMwNodLink<T>& control, const char* name) { control = FindNamed<T>(frame, name); };
    find(Clips, "ListCardClip");
    find(Spots, "ListCardSpot");
    find(Poses, "ListCardPose");
    find(ForClips.TimeLine, "TimeLine2");
    find(ForClips.FrameClipEditParams, "FrameClipEditParams");
    find(ForClips.FrameClipParams, "FrameClipParams");
    find(ForClips.FrameKeyParams, "FrameKeyParams");
    find(ForClips.FrameParamTemplate, "FrameParamTemplate");
    find(ForClips.FrameJoints, "FrameJoints");
    find(editor.StatusLabel, "ToolTip");
    CControlBase* const timeFrame = FindControlByName(frame, "FrameTimeLine");
    ForClips.EntryTime = FindControlByName(timeFrame, "EntryTime");
    SetControlVisible(FindControlByName(timeFrame, "FrameKinect"), false);
    SetControlVisible(ForClips.FrameParamTemplate.Get(), false);
    SetControlVisible(FindControlByName(frame, "ListTrack"), false);
    SetShown(true); // a former screen may have hidden this frame, and hidden controls have no size
    editor.SetViewRectFromCard(FindControlByName(frame, "QuadDrawRect"), *m_Scene);

    for (u32 command = 0; command < editor.kCommandCount; ++command) {
        const CFastString name = editor.GetCommandName(command);
        // The command "Undo", for example, belongs to the control "ButtonUndo" and is bound to the
        // editor's member "Undo", which queues it.
        CControlBase* const button = FindControlByName(frame, "Button" + name);
        SetControlToolTip(button, Translated(editor.GetCommandToolTip(command)));
        BindControlMember(button, &editor, name);
        // Added even if the button is missing, because UpdateButtons takes the position in this
        // list as the number of the command.
        m_Buttons.emplace_back(button);
    }
}

CAnimScreen::~CAnimScreen()
{
    // The rows must not stay in the frame, as they call back into an editor that may be gone when
    // the frame is shown again.
    for (const auto& list : { Clips, Spots, Poses })
        if (list) list->ClearListCards();
    if (!m_Scene) return;
    SetShown(false);
    if (m_Camera) m_Camera->RemoveOverlay(*m_Scene);
    // takes the frame out of this screen, because a later screen may show it
    if (m_Root->GetParent()) m_Root->GetParent()->RemoveControl(*m_Root);
}

void CAnimScreen::SetShown(bool isShown) const
{
    if (m_Scene) m_Scene->SetVisible(isShown);
    SetControlVisible(m_Root.Get(), isShown);
}

void CAnimScreen::UpdateButtons() const
{
    for (u32 command = 0; command < m_Buttons.size(); ++command) {
        const auto [isShown, isAvailable] = m_Editor.GetCommandState(command);
        SetControlVisible(m_Buttons[command].Get(), isShown);
        // Hidden buttons are skipped: they cannot be used anyway, and get the right state as soon
        // as they are shown.
        if (isShown) SetControlReadOnly(m_Buttons[command].Get(), !isAvailable, EControlReach::WithChildren);
    }
}

void CAnimScreen::ShowClipControls(bool hasClip) const
{
    SetControlVisible(ForClips.FrameClipParams.Get(), hasClip);
    SetControlVisible(ForClips.FrameKeyParams.Get(), hasClip);
    SetControlVisible(FindControlByName(m_Root.Get(), "FrameTimeLine"), hasClip);
}

// Texts are written on each call, but rows are rebuilt only if the number of names differs.
// Renaming one of 3 clips changes its text and keeps the selection, while a fourth clip leads to
// four new items and selects `selectedInNewRows`. Replacing one name by another counts as
// renaming, too.
void FillNames(CControlListCard* list, CControlListItems& items, const std::vector<CFastString>& names,
               u32 selectedInNewRows, const CRowCall& select)
{
    const bool isNew = names.size() != items.size();
    if (isNew) items.clear();
    while (items.size() < names.size()) items.emplace_back(new CControlListItem);
    for (size_t i = 0; i < names.size(); ++i) items[i]->Str1 = ToStoredText(FromUtf8OrLatin1(names[i]));
    // Without a list, the items are still filled.
    if (!isNew || !list) return;
    FillStr1Rows(*list, items, select);
    list->SelectCard(selectedInNewRows);
}
