/*
 * Runs a menu as a set of frames with a history, whose current frame is shown in a 2D overlay and
 * receives the input. PushFrame, PopFrame, CloseFrames and Back change the history and use
 * ShowFrame and HideFrame to make the picture follow. A hidden frame whose effects still run waits
 * in a pending list until UpdatePendingFrames detaches it. Showing a frame also places the camera
 * of the background scene, which is switched off once the history is empty. Hiding can run
 * commands that change the menu, so many steps hold a reference and look at the state again
 * afterwards.
 */
#include "game/menus/menu.h"

#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "control/style/style_sheet.h"
#include "core/chunk_rows.h"
#include "core/commands/cmd.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "function/weather.h"
#include "game/menus/menu_frame.h"
#include "game/menus/menu_input.h"
#include "hms/view/viewport.h"
#include "motion/weather/manager_weathers.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/sound/sound_multi.h"
#include "scene/objects/location.h"
#include "scene/objects/mobil_ptr.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameMenu) = {
    .ClassId = 0x03009000,
    .Factory = MwNew<CGameMenu>,
    .Members = {
        NODE(Frames, CGameMenuFrame, .Access = kRead | kAdd | kRemove, ADD(AddFrame), SUB(RemoveFrameAt)),
        NODE(MainFrame, CGameMenuFrame, SET(SetMainFrameMember)),
        VALUE(CGameMenuFrame*, CurrentFrame, .Access = kRead, GET(GetCurrentFrame)),
        VALUE(CControlBase*, CurrentFocusedControl, .Access = kRead, GET(GetCurrentFocusedControl)),
        VALUE(CControlStyle*, CurrentFocusedControlStyle, .Access = kRead, GET(GetCurrentFocusedControlStyle)),
        NODE(Music, CPlugMusic),
        NODE(SoundDisplayed, CPlugSound),
        NODE(SoundHidden, CPlugSound),
        NODE(SoundPageChanged, CPlugSound),
        NODE(StyleSheet, CControlStyleSheet),
        NODE(BackgroundBitmapUnderlay, CPlugBitmap),
        NODE(BackgroundScene, CScene3d),
        NODE(BackgroundCamera, CSceneCamera, .Access = kRead),
        FIELD(BackgroundCameraFov),
        FIELD(BackgroundCameraNearZ),
        FIELD(BackgroundCameraFarZ),
        FIELD(EnableFrameStack),
        ACTION(Back),
        ACTION(RedrawAll),
        VALUE(GmVec3, FrustumCenter, GET(GetFrustumCenter), SET(SetFrustumCenter)),
        VALUE(GmVec3, FurstrumHfDiag, GET(GetFrustumHalfDiag), SET(SetFrustumHalfDiag)),
        NODE(Overlay, CScene2d, .Access = kRead),
        FIELD(MenuOrder),
        FIELD(GridStep),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldFrames(archive, true))},
        {0x001, kReadOnly, RUNS(it.ReadOldFrames(archive, false); DoFields(archive, u32()))},
        {0x002, kReadOnly, RUNS(it.ReadOldStyles(archive))},
        {0x003, kSaved, RUNS(it.ArchiveFrames(archive))},
        {0x004, kReadOnly, STORES(it.BackgroundScene, it.BackgroundCameraFov)},
        {0x005, kReadOnly, STORES(it.Frustum)},
        {0x006, kReadOnly, RUNS(it.SkipOldPlaces(archive))},
        {0x007, kSaved, STORES(it.StyleSheet)},
        {0x008, kSaved, STORES(it.GridStep)},
        {0x009, kSaved, VERSIONED(0, DoFields(archive, it.Frustum, it.MenuOrder))},
        {0x00A, kReadOnly, STORES(it.BackgroundBitmapUnderlay, it.BackgroundScene, it.BackgroundCameraFov)},
        {0x00B, kSaved, STORES(it.BackgroundBitmapUnderlay, it.BackgroundScene, it.BackgroundCameraFov,
            it.BackgroundCameraNearZ, it.BackgroundCameraFarZ)},
        {0x00C, kSaved, VERSIONED(0, DoFields(archive, it.Music, it.SoundDisplayed, it.SoundHidden, it.SoundPageChanged))},
    },
};
// clang-format on

CGameMenu::CGameMenu()
    : Overlay(new CScene2d), m_UpdatePendingCommand(new CMwCmdFastCall(MwBind<&CGameMenu::UpdatePendingFrames>(*this)))
{
    Overlay->SetOverlayRect({ -1, -1 }, { 1, 1 });
    Overlay->GetZone()->PickEnableMode = CHmsZoneOverlay::Foreground;
    // The command is bound to its moment here, but it first starts when HideFrame leaves a frame
    // pending.
    m_UpdatePendingCommand->SelectBuffer(kMomentInputRouting);
}

CGameMenu::~CGameMenu()
{
    // The command calls into this menu, so it stops before anything is taken apart.
    m_UpdatePendingCommand->Stop();
    // With effects off, HideFrame detaches a frame at once and does not make it wait for an
    // effect.
    AreEffectsRun = false;
    while (!Frames.empty()) RemoveFrame(*Frames.back());
    if (!BackgroundCamera) return;
    BackgroundCamera->SetViewport(nullptr);
    BackgroundCamera->RemoveFromScene(); // the camera must leave the scene even if other code keeps one of them
}

void CGameMenu::OnCreate() { StyleSheet = new CControlStyleSheet; }

void CGameMenu::OnArchiveRead()
{
    CHmsZoneOverlay& zone = *Overlay->GetZone();
    zone.UseZBuffer = false;
    zone.PickEnableMode = CHmsZoneOverlay::Foreground;
    // The frustum is stored in the menu's chunks and the overlay is not, so the zone gets its copy
    // after the read.
    zone.Frustum = Frustum;
}

// Changes the stored frustum and that of the zone together, so that a saved menu matches what is
// shown.
void CGameMenu::SetFrustum(const GmBoxAligned& box) { Overlay->GetZone()->Frustum = Frustum.SetOrtho(box); }

// The frames: groups of controls, such as a page or a dialog.

static u32 FindIndex(const CFastBuffer<CMwNodRef<CGameMenuFrame>>& frames, const CGameMenuFrame* frame)
{
    const auto found = std::ranges::find(frames, frame, &CMwNodRef<CGameMenuFrame>::Get);
    // A null frame counts as not found, so callers need only one test for frames that are null or
    // belong elsewhere.
    return !frame || found == frames.end() ? kNoPlace : u32(found - frames.begin());
}

CGameMenuFrame* CGameMenu::FindFrame(CMwId id) const
{
    // If several frames have the same id, the first in the list is found.
    const auto found = std::ranges::find(Frames, id, [](const auto& frame) { return frame->Id; });
    return found == Frames.end() ? nullptr : found->Get();
}

void CGameMenu::AddFrame(CGameMenuFrame* frame)
{
    // Null and a frame that is already in the list are ignored, so the list holds no nulls and no
    // duplicates.
    if (!frame || FindIndex(Frames, frame) != kNoPlace) return;
    // The former menu or parent may own the last reference, so the frame is held before it is
    // taken from them.
    const CMwNodRef<CGameMenuFrame> held = frame;
    if (frame->Menu) frame->Menu->RemoveFrame(*frame);
    if (frame->GetParent()) frame->GetParent()->RemoveControl(*frame);
    Frames.push_back(held);
    frame->Menu = this;
}

void CGameMenu::RemoveFrame(CGameMenuFrame& frame)
{
    if (FindIndex(Frames, &frame) == kNoPlace) return;
    const CMwNodRef<CGameMenuFrame> held = &frame;
    // The frame must still be in Frames here, because HideFrame ignores frames that are not.
    HideFrame(frame);
    // If effects began while the frame was hidden, it is now on the pending list. It is detached
    // at once, since it will no longer belong to this menu when they end.
    if (std::erase(m_PendingHiddenFrames, &frame)) DetachFrame(frame);
    std::erase(m_FrameHistory, &frame);
    HideUnusedBackground();
    if (MainFrame == &frame) MainFrame = nullptr;
    std::erase(Frames, held);
    // The link may be null already, as ReadOldFrames can clear it, or lead to another menu, and is
    // then left alone.
    if (frame.Menu.Get() == this) frame.Menu = nullptr;
}

void CGameMenu::RemoveFrameAt(u32 index)
{
    if (index < Frames.size()) RemoveFrame(*Frames[index]);
}

// Returns the index of the frame. A frame that is not in this menu, or null, gives kNoPlace and
// leaves MainFrame as it was.
u32 CGameMenu::SetMainFrame(CGameMenuFrame* frame)
{
    const u32 index = FindIndex(Frames, frame);
    if (index != kNoPlace) MainFrame = frame;
    return index;
}

// The stack of frames. When a frame is hidden, the control that loses the focus may run any command, even one that
// changes the menu.

void CGameMenu::PushFrame(CGameMenuFrame& frame)
{
    // A command that runs during the change may release the menu, so it holds itself until the
    // end.
    const auto held = Hold(this);
    if (CGameMenuFrame* current = GetCurrentFrame()) HideFrame(*current);
    // While the old frame was hidden, a command may have shown another frame or removed the new
    // one. In both cases this push is given up and the result of the command stays.
    const CGameMenuFrame* const shownMeanwhile = GetCurrentFrame();
    if ((shownMeanwhile && shownMeanwhile->GetIsVisible()) || FindIndex(Frames, &frame) == kNoPlace) return;
    // Without the stack, the history is emptied first and so holds just the new frame afterwards.
    if (!EnableFrameStack) m_FrameHistory.clear();
    // Pushing the current frame again shows it again without a second entry.
    if (GetCurrentFrame() != &frame) m_FrameHistory.push_back(&frame);
    ShowFrame(frame);
}

void CGameMenu::PopFrame(CGameMenuFrame& frame)
{
    // Only the frame on top can be popped; a call for another frame does nothing.
    if (&frame != GetCurrentFrame()) return;
    const auto held = Hold(this);
    // The entry goes before the frame is hidden, so that commands run by the hiding already see
    // the new top. The frame below is not shown here; Back does that.
    m_FrameHistory.pop_back();
    HideFrame(frame);
    HideUnusedBackground();
}

void CGameMenu::CloseFrames()
{
    const auto held = Hold(this);
    CGameMenuFrame* const current = GetCurrentFrame();
    // The history is emptied before the hiding, so that a command which asks for the current frame
    // does not get the one that is closing.
    m_FrameHistory.clear();
    if (current) HideFrame(*current);
    HideUnusedBackground();
    // The function is copied before the call, so it may replace or clear OnClosed while it runs.
    if (const auto onClosed = OnClosed) onClosed();
}

static bool IsSeen(const CControlBase& control)
{
    // A control is seen only if it and all its parents are visible. The walk reaches null only in
    // that case.
    const CControlBase* each = &control;
    while (each && each->GetIsVisible()) each = each->GetParent();
    return !each;
}

bool CGameMenu::Back()
{
    const auto held = Hold(this);
    const CMwNodRef<CGameMenuFrame> current = GetCurrentFrame();
    if (!current) return false;
    if (EnableFrameStack) {
        // The last frame of the stack stays open, and the caller learns that nothing was done.
        if (m_FrameHistory.size() == 1) return false;
        PopFrame(*current);
        // The top is read again after PopFrame, because hiding the frame may have changed the
        // history.
        if (CGameMenuFrame* below = GetCurrentFrame()) ShowFrame(*below);
        return true;
    }
    const CMwId id = current->AutoBackButtonId;
    CControlBase* const button = id.IsAssigned() ? current->FindControlById(id) : nullptr;
    // Without the stack, Back works like a press of the frame's back button, so a button that is
    // missing, hidden or without a target gives false.
    const CMwNodRef<CControlBase> target = button && IsSeen(*button) ? button->GetCommandTarget() : nullptr;
    static const CGameMenu* s_Current = nullptr;
    if (!target || s_Current == this) return false; // s_Current: the action of the back button may itself call Back
    // The former value is put back afterwards. If the button of menu A calls Back on menu B, B
    // stores itself and then restores A, so A still refuses a nested call.
    const CGameMenu* const former = std::exchange(s_Current, this);
    target->OnAction();
    s_Current = former;
    return true;
}

// Calls `function` for all controls below `control`, and then for `control` itself.
template <class F> static void ForEachControl(CControlBase& control, const F& function)
{
    // The calls for the children may drop the last other reference to this control, which is still
    // needed for the call at the end.
    const CMwNodRef<CControlBase> held = &control;
    if (control.IsContainer()) {
        const auto children = static_cast<CControlContainer&>(control).GetChilds();
        for (const CMwNodRef<CControlBase>& child : children) ForEachControl(*child, function);
    }
    function(control);
}

void CGameMenu::RedrawAll()
{
    CGameMenuFrame* const current = GetCurrentFrame();
    if (!current) return;
    // Two passes are needed: children come before their container, so in a single pass a container
    // would be cleaned after its children had been drawn.
    ForEachControl(*current, [](CControlBase& control) { control.Clean(); });
    ForEachControl(*current, [](CControlBase& control) { control.Draw(); });
}

void CGameMenu::SetStyleSheet(CControlStyleSheet& sheet)
{
    StyleSheet = &sheet;
    // The loop goes over a copy of the list, because a redraw may change Frames. Hidden frames are
    // restyled too, and each frame drops all its old styles before any of its controls is drawn.
    for (const CMwNodRef<CGameMenuFrame>& frame : CFastBuffer(Frames)) {
        ForEachControl(*frame, [](CControlBase& control) { control.ReleaseStyle(); });
        ForEachControl(*frame, [](CControlBase& control) { control.Draw(); });
    }
}

CControlBase* CGameMenu::GetCurrentFocusedControl() const
{
    CGameMenuFrame* const current = GetCurrentFrame();
    return current ? current->GetDeepestFocused() : nullptr;
}

bool CGameMenu::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    CGameMenuFrame* const current = GetCurrentFrame();
    if (!current) return false;
    // Returns the object that watches the input of this menu, or null. It is looked up before each call, because an
    // event may end it.
    const auto getWatcher = [this] {
        SGameMenuInputWatcher* const watcher = SGameMenuInputWatcher::s_Current;
        return watcher && watcher->WatchedMenu == this ? watcher : nullptr;
    };
    // The watcher sees the event first and can keep it from the frame. OnInputAfter gets only what
    // the frame did not handle.
    if (getWatcher() && getWatcher()->OnInputBefore(event)) return true;
    return current->OnInputEvent(event) || (getWatcher() && getWatcher()->OnInputAfter(event));
}

// Showing and hiding.

void CGameMenu::ShowFrame(CGameMenuFrame& frame)
{
    if (frame.GetIsVisible()) return;
    const CMwNodRef<CGameMenuFrame> held = &frame;
    // Counted after the test above, so showing a visible frame again does not raise the number.
    ++SGameMenuInputWatcher::s_ScreensShownSoFar;
    ShowBackground(frame);
    // The frame may still be in the middle of hiding. It must leave the pending list, or
    // UpdatePendingFrames would detach it although it is shown again. In that case it is also
    // still in the scene, which is why IsInScene is tested before it is added.
    std::erase(m_PendingHiddenFrames, &frame);
    frame.PendingCount = 0;
    frame.FindUrlLinksControl();
    frame.Draw();
    if (CustomAttachFrame)
        CustomAttachFrame(frame);
    else if (!frame.IsInScene)
        Overlay->AddObject(frame);
    if (AreEffectsRun)
        ForEachControl(frame, [](CControlBase& control) {
            if (const auto effects = control.EffectState) effects->PostEvent(kEffectShowing);
        });
    frame.OnShow();
}

// Hides a frame. If effects run while it hides, UpdatePendingFrames takes it out of the scene after the last effect.
void CGameMenu::HideFrame(CGameMenuFrame& frame)
{
    // Frames that are already hidden or not in this menu are left alone, so callers need not test
    // for them.
    if (!frame.GetIsVisible() || FindIndex(Frames, &frame) == kNoPlace) return;
    const CMwNodRef<CGameMenuFrame> held = &frame;
    Unfocus(&frame);
    // The control that loses the focus may run a command that hides this very frame, and then the
    // work is done.
    if (!frame.GetIsVisible()) return;
    frame.OnHide();
    frame.PendingCount = 0;
    if (AreEffectsRun)
        ForEachControl(frame, [&frame](CControlBase& control) {
            const auto effects = control.EffectState;
            if (!effects) return;
            ++frame.PendingCount; // PendingCount grows before PostEvent, because an effect may end at once
            // An effect that does not take the event is not waited for. With three effects of
            // which the last refuses, the count goes 1, 2, 3 and back to 2.
            if (!effects->PostEvent(kEffectHiding)) --frame.PendingCount;
        });
    // With nothing to wait for, the frame leaves the scene in this call.
    if (frame.PendingCount == 0) return DetachFrame(frame);
    m_PendingHiddenFrames.push_back(&frame);
    m_UpdatePendingCommand->Start();
}

// A frame that CustomAttachFrame put into another scene is not touched by the default path, so it
// needs a CustomDetachFrame to leave it.
void CGameMenu::DetachFrame(CGameMenuFrame& frame)
{
    frame.PendingCount = 0;
    if (CustomDetachFrame)
        CustomDetachFrame(frame);
    else if (frame.Scene == Overlay.Get())
        frame.RemoveFromScene();
}

void CGameMenu::UpdatePendingFrames()
{
    const auto held = Hold(this);
    // Goes from the back, so that erasing an entry does not move those still to be visited.
    for (size_t i = m_PendingHiddenFrames.size(); i-- > 0;) {
        // DetachFrame may run custom code that shortens the list, so the index is tested again in
        // each round.
        if (i >= m_PendingHiddenFrames.size() || m_PendingHiddenFrames[i]->PendingCount != 0) continue;
        // Held, because the entry is erased before the frame is detached.
        const CMwNodRef<CGameMenuFrame> frame = m_PendingHiddenFrames[i];
        m_PendingHiddenFrames.erase(m_PendingHiddenFrames.begin() + i);
        DetachFrame(*frame);
    }
}

// The background.

namespace {

// While the camera is active, it also updates its scene, so that smoke rises there and birds fly.
class CBackgroundCamera : public CSceneCamera {
public:
    CBackgroundCamera() : m_Command(new CMwCmdFastCall(MwBind<&CBackgroundCamera::UpdateScene>(*this)))
    {
        m_Command->SelectBuffer(kMomentScenes);
        // Runs for the whole life of the camera; UpdateScene itself skips the times when the
        // camera is inactive or in no scene.
        m_Command->Start();
    }
    ~CBackgroundCamera() override { m_Command->Stop(); }

private:
    void UpdateScene()
    {
        const CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
        if (GetIsActive() && Scene) Scene->Update(core.GetComputerTime(), core.Timer.StepSeconds);
    }

    const CMwNodRef<CMwCmdFastCall> m_Command;
};

} // namespace

void CGameMenu::ShowBackground(const CGameMenuFrame& frame)
{
    // Must be read before GetOrLoad, which fills the node. The preparation at the end is thus done
    // only in the call that loads the scene.
    const bool isNew = !BackgroundScene.Nod;
    CScene3d* const scene = BackgroundScene.GetOrLoad();
    if (!scene || !Viewport) return;
    ShowUnderlay();
    if (!BackgroundCamera) BackgroundCamera = new CBackgroundCamera;
    CSceneCamera& camera = *BackgroundCamera;
    // The camera is set up only when it enters a scene. Later frames of the same scene just move
    // it.
    if (camera.Scene != scene) {
        camera.SetViewport(Viewport.Get());
        camera.RemoveFromScene();
        scene->AddObject(camera);
        camera.GetHmsCamera().SetFov(BackgroundCameraFov);
        camera.GetHmsCamera().SetNearZ(BackgroundCameraNearZ);
        camera.GetHmsCamera().SetFarZ(BackgroundCameraFarZ);
    }
    const auto find = [scene](CMwId id) -> const CSceneLocation* {
        const auto found = std::ranges::find(scene->Locations, id, [](const auto& location) { return location->Id; });
        return found == scene->Locations.end() ? nullptr : found->Get();
    };
    const CSceneLocation* const own = find(frame.Id);
    // A frame uses the location that has its own id, or else the one named "Default". If the scene
    // has neither, the camera gets a default GmIso4.
    const CSceneLocation* const place = own ? own : find(CMwId("Default"));
    camera.SetLocation(place ? place->Location : GmIso4());
    camera.SetIsActive(frame.AllowBgCamera);
    if (isNew) PrepareBackground(*scene);
}

// Hides the background when no frame is shown, because other code draws scenes with the same viewport.
void CGameMenu::HideUnusedBackground()
{
    // Callers must take their frame out of the history first, or the background counts as used.
    if (!m_FrameHistory.empty()) return;
    if (BackgroundCamera) BackgroundCamera->SetIsActive(false);
    // The underlay itself is kept, so ShowUnderlay can add it again without building it anew.
    if (m_Underlay && Viewport) Viewport->RemoveUnderlay(*m_Underlay->GetZone());
}

void CGameMenu::ShowUnderlay()
{
    MakeUnderlay();
    if (!m_Underlay) return;
    CHmsZoneOverlay& zone = *m_Underlay->GetZone();
    // Viewport is not tested here, because ShowBackground has done so before the call.
    Viewport->RemoveUnderlay(zone); // the zone may have been added before
    Viewport->AddUnderlay(zone);
}

void CGameMenu::MakeUnderlay()
{
    CPlugBitmap* const bitmap = BackgroundBitmapUnderlay.GetOrLoad();
    // The picture is built once for each new bitmap. A bitmap without an image is not remembered,
    // so it is tried again when the next frame is shown.
    if (!bitmap || !bitmap->Image || bitmap == m_UnderlayBitmap.Get()) return;
    const SPlugImgLayout& image = bitmap->Image->Layout();
    // The height is a divisor below.
    if (image.Width == 0 || image.Height == 0) return;
    m_UnderlayBitmap = bitmap;
    CMwNodRef<CPlugTree> picture;
    // The height of 2 fills the overlay from -1 to 1, and the width keeps the image's proportions:
    // 1920 by 1080 gives about 3.56.
    BuildSpriteTree(&picture, bitmap,
                    { .Size = { 2 * float(image.Width) / float(image.Height), 2 }, .IsStatic = true });
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(picture.Get());
    m_Underlay = new CScene2d;
    m_Underlay->SetOverlayRect({ -1, -1 }, { 1, 1 });
    m_Underlay->AddObject(*mobil);
    CHmsZoneOverlay& zone = *m_Underlay->GetZone();
    // The background must not be picked in place of the controls.
    zone.PickEnableMode = CHmsZoneOverlay::Disabled;
    zone.AdaptRatio = CHmsZoneOverlay::ReSizeX;
}

// Selects the weather "Cloudy" if the scene has it. Creates the shaders of the first mobil, which would otherwise be
// made while the first pictures are drawn.
void CGameMenu::PrepareBackground(CScene3d& scene) const
{
    if (auto* const weathers =
            static_cast<CMotionManagerWeathers*>(scene.FindMotionManager(ClassIdOf<CMotionManagerWeathers>))) {
        weathers->ApplyCurrentWeather();
        for (const CMwNodRef<CFuncWeather>& weather : weathers->FuncWeathers)
            if (weather && weather->Id == CMwId("Cloudy")) weathers->SelectWeather(weather.Get());
    }
    // Needs a scene that is loaded and a viewport, both of which ShowBackground has tested. A
    // scene without mobils has nothing to prepare.
    CPlugTree* const tree = scene.Mobils.empty() ? nullptr : scene.Mobils[0]->GetTree();
    if (!tree) return;
    for (const CPlugTree* each : tree->GetHierarchy())
        if (CPlugShader* shader = each->GetShader()) Viewport->CreateShader(*shader);
}

// Files.

void CGameMenu::ArchiveFrames(CClassicArchive& archive)
{
    // Works on a copy, so that during a read the old frames stay in the menu until all new ones
    // have arrived. If the archive throws, Frames is unchanged.
    CFastBuffer<CMwNodRef<CGameMenuFrame>> frames = Frames;
    archive.DoCount(&frames, sizeof(u32));
    for (CMwNodRef<CGameMenuFrame>& frame : frames) {
        CMwNodRef<CSceneMobil> mobil = frame.Get();
        DoMobilPtr(archive, &mobil, false);
        // Frames are stored as pointers to mobils, so a read object may be of another type. A null
        // entry is allowed here, and AddFrame skips it later.
        frame = NodAs<CGameMenuFrame>(mobil.Get());
        if (mobil && !frame) archive.ThrowCorrupted("A menu holds an object that is not a menu frame");
    }
    // The main frame is stored as its index, or as kNoPlace if there is none. During a read,
    // DoFields replaces this value.
    u32 mainFrame = FindIndex(Frames, MainFrame);
    DoFields(archive, mainFrame, Music);
    if (archive.IsWriting) return;
    while (!Frames.empty()) RemoveFrame(*Frames.back());
    for (const CMwNodRef<CGameMenuFrame>& frame : frames) AddFrame(frame.Get());
    // The index counts the entries of the read list with its nulls, so it is looked up there and
    // not in Frames: in a list of A, null and B, index 2 means B, although B is then Frames[1]. An
    // index that is out of range or leads to null falls back to the first frame.
    if (mainFrame >= frames.size() || SetMainFrame(frames[mainFrame].Get()) == kNoPlace)
        MainFrame = Frames.empty() ? nullptr : Frames[0].Get();
}

void CGameMenu::ReadOldFrames(CClassicArchive& archive, bool belongToMenu)
{
    CFastBuffer<CMwNodRef<CGameMenuFrame>> frames;
    CMwNodRef<CGameMenuFrame> mainFrame;
    DoList(archive, frames);
    DoFields(archive, mainFrame, bool(), Music);
    while (!Frames.empty()) RemoveFrame(*Frames.back());
    for (const CMwNodRef<CGameMenuFrame>& frame : frames) {
        AddFrame(frame.Get());
        // For the chunk that passes false, the frames stay in the list but have no link to this
        // menu.
        if (frame && !belongToMenu) frame->Menu = nullptr;
    }
    // A main frame that is not in the list read is ignored.
    SetMainFrame(mainFrame.Get());
}

// Reads the styles of an older menu, which are a list of single styles or a style sheet.
void CGameMenu::ReadOldStyles(CClassicArchive& archive)
{
    const auto styles = ReadField<CMwNodRef<CMwNod>>(archive);
    // A style sheet is used as it is, while a list is put into a new sheet. If the object is
    // neither, the new sheet stays as it was created.
    if (auto* const sheet = NodAs<CControlStyleSheet>(styles.Get())) {
        StyleSheet = sheet;
        return;
    }
    StyleSheet = new CControlStyleSheet;
    if (auto* const list = NodAs<CMwRefBuffer>(styles.Get())) StyleSheet->SetBuffer(list);
}

void CGameMenu::SkipOldPlaces(CClassicArchive& archive)
{
    DoFields(archive, OldNod(), OldReals<3>(), bool());
    // The number of records is not in this chunk but follows from Frames, so the frames must have
    // been read before. With three frames, 72 reals and three flags are skipped; a wrong count
    // would shift all that is read afterwards.
    for (size_t i = 0; i < Frames.size(); ++i) DoFields(archive, OldReals<24>(), bool());
}
