/*
 * Runs the overlay between Init and Shutdown: Init finds the frames by name and binds their
 * controls to the application, the audio port, the browser and the overlay itself. OnInputEvent
 * stores the pointer position and offers events to debugger, news, bars, browser and bulletin
 * board, in this order. Update turns the stored position and the wishes of callers into the state
 * of the two bars, then updates the pages, and last decides who may be picked, because that
 * depends on the steps before. m_Host marks the overlay as running: Update and OnInputEvent do
 * nothing without it.
 */
#include "game/menus/system_overlay.h"

#include "audio/engine.h"
#include "control/entry.h"
#include "control/lookup.h"
#include "core/class_registry.h"
#include "game/menus/menu_input.h"
#include "hms/view/viewport.h"
#include "input/clicks.h"
#include "input/desc.h"
#include "input/keys.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CGameSystemOverlay) = {
    .ClassId = 0x0300C000,
    .Members = {
        NODE(Overlay, CScene2d),
        FIELD(InactivityDelay),
        FIELD(ShowDelay),
        FIELD(HideDelay),
        ACTION(GoWindowed),
        ACTION(GoFullScreen),
        FIELD(ToolBarIsActive, .Access = kRead),
        FIELD(DrovaBarIsActive),
        FIELD(DrovaBarForceOpen),
        FIELD(ToolTip),
        NODE(DrovalinkBrowser, CGameDrovalinkBrowser, .Access = kRead),
        NODE(ScriptDebugger, CGameScriptDebugger, .Access = kRead),
        ACTION(ThrobberOnAction),
        ACTION(IconDrovaSphereOnAction),
        NODE(Plugins, CGameDrovaspherePlugin, .Access = kRead),
        FIELD_AS(TavokLiveSubPageUrl, TavokLiveSubPageAddress.Url, SET(SetTavokLiveSubPageUrl)),
    },
};
// clang-format on

// Creates an object of the class `className`. Returns null if the program lacks this class.
static CMwNodRef<CMwNod> NewPart(std::string_view className)
{
    const CMwClassInfo* const info = FindClassInfoByName(className);
    return info && info->Factory ? info->Factory() : nullptr;
}

CGameSystemOverlay::CGameSystemOverlay()
{
    // Both parts are made by class name, and a program without such a class leaves the member
    // empty. GetBrowser and GetDebugger then return null, so their callers check the result.
    DrovalinkBrowser.SetNod(NewPart("CGameDrovalinkBrowser").Get());
    ScriptDebugger.SetNod(NewPart("CGameScriptDebugger").Get());
}

// Covers an owner that has not called Shutdown. After an earlier call, or without Init, m_Host is
// null and nothing happens.
CGameSystemOverlay::~CGameSystemOverlay() { Shutdown(); }

SGameOverlayPanel* CGameSystemOverlay::GetBrowser() const
{
    // The member is known as a node, while the overlay talks to it as a panel. The cast crosses
    // between the two and gives null for an empty member or for a class that is no panel.
    return dynamic_cast<SGameOverlayPanel*>(DrovalinkBrowser.Nod());
}

SGameOverlayPanel* CGameSystemOverlay::GetDebugger() const
{
    return dynamic_cast<SGameOverlayPanel*>(ScriptDebugger.Nod());
}

SGameOverlayPlugin* CGameSystemOverlay::GetPlugin(u32 index) const
{
    // An index past the end gives null, so callers can ask for plug-in 0 while the buffer is
    // empty.
    return index < Plugins.size() ? dynamic_cast<SGameOverlayPlugin*>(Plugins[index].Nod()) : nullptr;
}

bool CGameSystemOverlay::IsBrowserOpen() const { return GetBrowser() && GetBrowser()->IsOpen(); }
bool CGameSystemOverlay::IsDebuggerOpen() const { return GetDebugger() && GetDebugger()->IsOpen(); }

CControlContainer* CGameSystemOverlay::FindFrame(std::string_view name) const
{
    return FindNamed<CControlContainer>(m_Root.Get(), name);
}

// Beginning and end.

void CGameSystemOverlay::Init(SGameOverlayHost& host)
{
    // Comes first, because BindBars, SetTavokLiveSubPage and InitBulletinBoard use the host.
    m_Host = &host;
    if (Overlay) {
        CHmsZoneOverlay& zone = *Overlay->GetZone();
        zone.UseZBuffer = false;
        zone.PickEnableMode = CHmsZoneOverlay::Disabled;
        if (CHmsViewport* viewport = host.GetViewport()) viewport->AddOverlayZone(zone, 11);
        const auto root = std::ranges::find(Overlay->Mobils, CMwId("FrameSystemOverlay"),
                                            [](const CMwNodRef<CSceneMobil>& mobil) { return mobil->Id; });
        // FindFrame searches below this control, so the name and the type must match, or the
        // overlay finds none of its frames.
        m_Root = root != Overlay->Mobils.end() ? NodAs<CControlContainer>(root->Get()) : nullptr;
        Overlay->SetVisible(true);
    }
    ToolBarIsActive = DrovaBarIsActive = false;
    BindBars();
    if (SGameOverlayPanel* browser = GetBrowser()) browser->Attach(FindFrame("FrameDrovalinkBrowser"));
    if (SGameOverlayPanel* debugger = GetDebugger()) debugger->Attach(FindFrame("FrameScriptDebugger"));
    // Loads an address that was set before Init, when there was no frame for it, or that is left
    // from before a Shutdown. A copy is passed, because the function takes a reference and assigns
    // to this very member.
    SetTavokLiveSubPage(SPageAddress(TavokLiveSubPageAddress));
    InitBulletinBoard();
}

void CGameSystemOverlay::BindBars()
{
    CMwNod *const app = m_Host->GetNod(), *const browser = DrovalinkBrowser.Nod();
    // Each row ties a control, found by its name within a frame, to a named member of its owner.
    // These names are plain text, so renaming a member or a control in one place is not noticed
    // when the program is built.
    const struct {
        const char *Frame, *Control;
        CMwNod* Owner;
        const char* Member;
    } parts[] = {
        { "FrameToolBar", "ButtonGraphicSettings", app, "OnGraphicSettings" },
        { "FrameToolBar", "ButtonStereoscopy", app, "StereoscopyEnable" },
        { "FrameToolBar", "SliderSoundVolume", CAudioEngine::GetPort(), "SoundVolume" },
        { "FrameToolBar", "SliderMusicVolume", CAudioEngine::GetPort(), "MusicVolume" },
        { "FrameToolBar", "ButtonWindowed", this, "GoWindowed" },
        { "FrameToolBar", "ButtonMessages", app, "OpenMessenger" },
        { "FrameToolBar", "EntryMessagesCount", app, "MessagesCount" },
        { "FrameToolBar", "EntryLocalTime", app, "OSLocalTime" },
        { "FrameToolBar", "EntryMoney", app, "Money" },
        { "FrameToolBar", "ButtonBrowser", browser, "Drovalink_Active" },
        { "FrameToolBar", "ButtonIconDrovaSphere", this, "IconDrovaSphereOnAction" },
        { "FrameDrovaSphereBar", "ButtonBrowser", browser, "Drovalink_Active" },
        { "FrameDrovaSphereBar", "ButtonOptions", app, "OnGraphicSettings" },
        { "FrameToolTip", "EntryToolTip", this, "ToolTip" },
        { "FrameThrobber", "ButtonThrobberCancel", this, "ThrobberOnAction" },
    };
    for (const auto& [frame, control, owner, member] : parts)
        BindControlMember(FindControlByName(FindFrame(frame), control), owner, member);
    UpdateBindingsForOwner(m_Root.Get(), *this, true);
    m_ToolBar = FindFrame("FrameToolBar");
    m_DrovaBar = FindFrame("FrameDrovaSphereBar");
    BindControlCommandAndState(FindControlByName(m_ToolBar.Get(), "ButtonEditPlugins"),
                               MwBind<&CGameSystemOverlay::DropPlugin>(*this), {});
    if (CControlBase* icon = FindControlByName(m_ToolBar.Get(), "ButtonIconDrovaSphere")) icon->IsReadOnly = true;
    // hides the bar's back button, because pages have their own
    SetControlVisible(FindControlByName(m_DrovaBar.Get(), "ButtonBack"), false);
    for (const char* frame : { "FrameToolBar", "FrameDrovaSphereBar", "FrameDrovaDropDown", "FrameToolTip",
                               "FrameThrobber", "FrameTavokLive" })
        SetControlVisible(FindFrame(frame), false);
}

void CGameSystemOverlay::Shutdown()
{
    if (!m_Host) return;
    // Needs the host's viewport to take the board's zone out of it, so it must run before m_Host
    // is cleared.
    CloseBulletinBoard();
    m_News = nullptr;
    if (SGameOverlayPanel* browser = GetBrowser()) browser->Attach(nullptr);
    if (SGameOverlayPanel* debugger = GetDebugger()) debugger->Attach(nullptr);
    // The plug-ins leave while m_ToolBar and m_Root are still set, because Load gave them frames
    // that lie below these.
    for (u32 i = 0; i < Plugins.size(); ++i)
        if (SGameOverlayPlugin* plugin = GetPlugin(i)) plugin->Unload();
    Plugins.clear();
    if (CControlBase* button = FindControlByName(m_ToolBar.Get(), "ButtonEditPlugins"))
        // Unbinds the button, which would otherwise call an object that is gone.
        button->GetCommandTarget()->ClearCommand(kCommandAction);
    if (CHmsViewport* viewport = m_Host->GetViewport(); viewport && Overlay)
        viewport->RemoveOverlayZone(*Overlay->GetZone());
    m_Root = nullptr;
    m_ToolBar = m_DrovaBar = nullptr;
    m_Host = nullptr;
}

// What happens in each frame.

void CGameSystemOverlay::Update(u32 nowMs)
{
    if (!m_Host) return;
    // What has come up below the overlay gets the keys, once no browser and no debugger covers it.
    const u32 screens = SGameMenuInputWatcher::s_ScreensShownSoFar;
    // The counter is compared only while no panel is open, so a change below an open browser is
    // not lost. If 3 was seen and the counter rises to 4 meanwhile, the first frame after closing
    // compares 3 with 4 and drops the focus.
    if (!IsBrowserOpen() && !IsDebuggerOpen() && std::exchange(m_ScreensSeen, screens) != screens)
        Unfocus(m_Root.Get());
    if (SGameOverlayPanel* debugger = GetDebugger()) debugger->Update(nowMs);
    const bool hasOtherToolTip = GetBrowser() && GetBrowser()->HasToolTip();
    SetControlVisible(FindFrame("FrameToolTip"), !ToolTip.empty() && !hasOtherToolTip);
    SetControlVisible(FindFrame("FrameThrobber"), s_BusyCount > 0);
    if (m_ToolBar) UpdateToolBar(nowMs);
    if (m_DrovaBar) UpdateDrovaBar(nowMs);
    UpdatePages();
    UpdatePicking();
}

void CGameSystemOverlay::UpdateToolBar(u32 nowMs)
{
    bool isForced = false;
    for (u32 i = 0; i < Plugins.size(); ++i) isForced |= GetPlugin(i) && GetPlugin(i)->ForcesToolBar();
    // Just below the top, a part of the width opens the bar; at the very top, the whole width
    // does. At y 0.96, x 0.3 opens it and x 0.5 does not, while at y 0.995 both do.
    const bool isAtEdge = isForced || (m_Pointer.y > 0.95f && m_Pointer.x < 0.35f) || m_Pointer.y > 0.99f;
    CControlBase* const browserFrame = GetBrowser() ? GetBrowser()->GetHeader() : nullptr;
    // While one of these holds, the time until the bar hides starts anew in each frame. A system
    // dialog and the browser's header count as if the pointer were on the bar.
    const bool isPointed =
        isForced || IsPointerOver(m_ToolBar.Get()) || m_Host->IsSystemDialogShown() || IsPointerOver(browserFrame);
    if (isPointed) m_ToolBarLastHovered = nowMs;
    // Without a messenger, new messages are no reason to open the bar, but the other bits stay:
    // reasons 5 become 4. The stored reasons are left alone, so the bit counts again once there is
    // a messenger.
    const u32 wanted = m_Host->HasMessenger() ? m_ToolBarForceReasons : m_ToolBarForceReasons & ~kForcedByNewMessages;
    // The top edge opens the bar even in the triangle editor, the callers' reasons do not. If
    // neither branch applies, the bar stays as it is. The difference of unsigned times is right
    // even when the clock wraps around. Reasons do not renew the hover time, so a bar that only
    // they held open can close in the first frame without them.
    if (isAtEdge || (wanted != 0 && !m_Host->IsTriangleEditorOpen()))
        ToolBarIsActive = true;
    else if (!isPointed && nowMs - m_ToolBarLastHovered > HideDelay)
        ToolBarIsActive = false;
    SetControlVisibleAndDraw(m_ToolBar.Get(), ToolBarIsActive);
    SetControlVisible(browserFrame, ToolBarIsActive);
    // Stands before the early return, because plug-ins are updated while the bar is hidden, too,
    // and one of them may force it open.
    UpdatePlugins(nowMs);
    if (!ToolBarIsActive) return;
    const std::pair<const char*, bool> parts[] = {
        { "ButtonWindowed", true },
        { "ButtonMessages", m_Host->HasMessenger() && ShowsMessageButton },
        { "EntryMessagesCount", m_Host->HasMessenger() && ShowsMessageButton },
        { "EntryMoney", m_Host->IsCurrencyAvailable() },
        { "ButtonIconMoney", m_Host->IsCurrencyAvailable() },
        { "ButtonBrowser", false },
    };
    for (const auto& [name, isShown] : parts)
        SetControlVisibleAndDraw(FindControlByName(m_ToolBar.Get(), name), isShown);
}

// Loads the plug-in that the master server names, as the first of `Plugins`, and removes it once none is named. Then
// updates all plug-ins.
void CGameSystemOverlay::UpdatePlugins(u32 nowMs)
{
    if (const CFastStringInt url = m_Host->GetPluginUrl(); !url.empty()) {
        if (Plugins.empty())
            if (const CMwNodRef<CMwNod> plugin = NewPart("CGameDrovaspherePlugin"))
                Plugins.emplace_back().SetNod(plugin.Get());
        // The address tells whether the wanted plug-in is already there. Load therefore runs when
        // the address changes and not in each frame, and the old content is unloaded first.
        if (SGameOverlayPlugin* plugin = GetPlugin(0); plugin && plugin->GetUrl() != url) {
            plugin->Unload();
            plugin->Load(url, FindNamed<CControlContainer>(m_ToolBar.Get(), "FramePlugins"), FindFrame("FramePlugins"));
        }
    } else if (SGameOverlayPlugin* plugin = GetPlugin(0); plugin && !plugin->GetUrl().empty())
        DropPlugin();
    // The two calls to the host form a pair: EndPluginUpdate follows even when the plug-ins may
    // not run.
    const bool mayRun = m_Host->BeginPluginUpdate();
    for (u32 i = 0; mayRun && i < Plugins.size(); ++i)
        if (SGameOverlayPlugin* plugin = GetPlugin(i)) plugin->Update(nowMs);
    m_Host->EndPluginUpdate();
}

void CGameSystemOverlay::DropPlugin()
{
    // Comes before the erase, which may release the last reference to the plug-in. Later plug-ins
    // move down by one place.
    if (SGameOverlayPlugin* plugin = GetPlugin(0)) plugin->Unload();
    // the next frame loads the plug-in anew, if the master server still names one
    if (!Plugins.empty()) Plugins.erase(Plugins.begin());
}

void CGameSystemOverlay::UpdateDrovaBar(u32 nowMs)
{
    const bool isPointed = IsPointerOver(m_DrovaBar.Get());
    if (isPointed) m_DrovaBarLastHovered = nowMs;
    // The order of the branches is the order of precedence: suppression and an open browser win
    // over the edge and over DrovaBarForceOpen. The bar starts out suppressed, so it stays hidden
    // until SetDrovaBarMode allows it.
    if (m_IsDrovaBarSuppressed || IsBrowserOpen())
        DrovaBarIsActive = false;
    else if (m_Pointer.y < -0.98f || DrovaBarForceOpen)
        DrovaBarIsActive = true;
    else if (!isPointed && nowMs - m_DrovaBarLastHovered > HideDelay)
        DrovaBarIsActive = false;
    SetControlVisible(m_DrovaBar.Get(), DrovaBarIsActive);
}

// Lets the pointer through to what lies below while the overlay is not in use, or while a dialog needs the pointer.
void CGameSystemOverlay::UpdatePicking()
{
    if (!Overlay) return;
    const bool isOverlayOnTop = IsOverlayOnTop(), isBrowserOpen = IsBrowserOpen(), isDebugging = IsDebuggerOpen();
    CHmsZoneOverlay::EPickEnableMode mode = CHmsZoneOverlay::Disabled;
    // A dialog comes first, so that it wins over an open debugger or browser. An open browser that
    // is not on top falls through to the last test, where an active bar still makes the overlay
    // pickable.
    if (IsBelowDialog())
        mode = CHmsZoneOverlay::Disabled;
    else if (isDebugging || (isBrowserOpen && isOverlayOnTop))
        mode = CHmsZoneOverlay::Foreground;
    else if (ToolBarIsActive || DrovaBarIsActive || (isOverlayOnTop && IsNewsShown()))
        mode = CHmsZoneOverlay::Always;
    Overlay->GetZone()->PickEnableMode = mode;
}

// Input.

// Returns whether a dialog needs pointer and keys, and the overlay gets neither.
bool CGameSystemOverlay::IsBelowDialog() const
{
    // A system dialog counts in any case, a basic dialog only while the browser is open. The host
    // must be set: OnInputEvent and Update check that before they get here.
    return m_Host->IsSystemDialogShown() || (IsBrowserOpen() && m_Host->IsBasicDialogShown());
}

bool CGameSystemOverlay::IsOverlayOnTop() const
{
    const CHmsViewport* const viewport = m_Host->GetViewport();
    return viewport && Overlay && viewport->IsOverlayOnTop(*Overlay->GetZone());
}

bool CGameSystemOverlay::IsPointerOver(CControlBase* control) const
{
    if (!control || !control->IsInScene) return false;
    GmBoxAligned box = control->ComputeBox();
    if (box.IsEmpty()) return false;
    // A control in use counts as pointed at wherever the pointer is, so its bar does not hide in
    // the meantime.
    if (control->HasFocus() && control->IsSelected) return true;
    // The box is relative to the control until it is moved to where the control stands. The
    // borders belong to it: with centre 0.95 and half height 0.05, y from 0.9 to 1 is inside.
    box.Transform(control->GetLocation());
    return std::fabs(m_Pointer.x - box.Center.x) <= box.HalfDiag.x &&
           std::fabs(m_Pointer.y - box.Center.y) <= box.HalfDiag.y;
}

bool CGameSystemOverlay::OnInputEvent(const SInputValue& event)
{
    if (!m_Host) return false;
    // The position is stored before any return below. Otherwise a hidden bar would not learn that
    // the pointer has reached its edge, and could not open.
    if (event.Input == Input("_MouseX")) m_Pointer.x = event.BitsAsReal();
    if (event.Input == Input("_MouseY")) m_Pointer.y = event.BitsAsReal();
    const bool isOverlayOnTop = IsOverlayOnTop(), hasBar = ToolBarIsActive || DrovaBarIsActive;
    SGameOverlayPanel *const debugger = GetDebugger(), *const browser = GetBrowser();
    const bool isDebugging = IsDebuggerOpen();
    if ((!isOverlayOnTop && !hasBar && !isDebugging) || IsBelowDialog()) return false;

    // The key stands in the upper 16 bits of a text event, and the lower bits must be 0 for a
    // match. Key 0x22, for example, matches the value 0x00220000.
    const auto isKey = [&event](u32 key) { return event.Input == Input("_TextChar") && event.Value == key << 16; };
    if (debugger && (isKey(SInputKey("G")) || isKey(SInputKey("GRAVE"))) && m_Host->IsKeyDown(SInputKey("LCONTROL")))
        return debugger->CycleVisibility(), true;
    if (isDebugging && isKey(SInputKey("ESCAPE"))) return debugger->SetOpen(false), true;

    // These local references keep the root and the pages alive until the function returns, even if
    // a handler replaces a page or shuts the overlay down.
    const auto root = Hold(m_Root.Get());
    const auto news = m_News, bulletin = m_Bulletin;
    // The comma discards the result of the handlers: an open debugger swallows the event even if
    // nobody has used it. It sees the event itself only if no control below the root took it.
    if (root && isDebugging) return root->HandleActionOrUrlLink(event) || debugger->OnInputEvent(event), true;
    if (IsNewsShown() && news->OnInputEvent(event)) return true;
    if (root && (hasBar || IsNewsShown() || s_BusyCount > 0) && root->HandleActionOrUrlLink(event)) return true;
    // An arrow key or the tab key chooses a control below the overlay. The overlay loses the focus, because the next
    // keys are then meant for that control. Below an open browser, there is nothing to choose.
    const bool isChoice = event.Input == Input("_Up") || event.Input == Input("_Down") ||
                          event.Input == Input("_Left") || event.Input == Input("_Right") || isKey(SInputKey("TAB"));
    if (root && isChoice && event.Value != 0 && !(IsBrowserOpen() && root->HasCapturedFocus())) Unfocus(root.Get());
    // A click on a bar is taken even where no control has used it, so that it does not reach what
    // lies behind the bar.
    if (event.Value != 0 && AsSingleClick(event).Input == Input("_MouseButLeft"))
        for (CControlBase* bar : { m_ToolBar.Get(), m_DrovaBar.Get(), browser ? browser->GetHeader() : nullptr })
            if (IsPointerOver(bar)) return true; // IsPointerOver is false for a hidden bar
    if (isOverlayOnTop && browser && browser->OnInputEvent(event)) return true;
    return bulletin && bulletin->OnInputEvent(event);
}

bool CGameSystemOverlay::HasFocus() const
{
    // An open browser counts as focused without a look at its controls. Otherwise the focus counts
    // only while some part of the overlay is in use, since a hidden control may still hold it.
    if (IsBrowserOpen()) return true;
    return (ToolBarIsActive || DrovaBarIsActive || IsNewsShown() || IsDebuggerOpen()) && m_Root && m_Root->HasFocus();
}

// A slider of the tool bar captures the focus, too, while it is dragged. It does not count.
bool CGameSystemOverlay::IsTyping() const
{
    const CControlBase* const focused = m_Root ? m_Root->GetDeepestFocused() : nullptr;
    return focused && focused->IsKindOf(ClassIdOf<CControlEntry>) && focused->HasCapturedFocus();
}

void CGameSystemOverlay::SetToolBarForced(bool isForced, u32 mask)
{
    // Only the caller's bits change. With reasons 5, releasing mask 1 leaves 4, and the bar stays
    // wanted.
    m_ToolBarForceReasons = isForced ? m_ToolBarForceReasons | mask : m_ToolBarForceReasons & ~mask;
}

void CGameSystemOverlay::SetDrovaBarMode(bool isForcedOpen, bool isSuppressed)
{
    DrovaBarForceOpen = isForcedOpen;
    m_IsDrovaBarSuppressed = isSuppressed;
    // Takes effect at once, without HideDelay. The next UpdateDrovaBar may still change it, for
    // example when the browser is open.
    DrovaBarIsActive = isForcedOpen && !isSuppressed;
}

// Full screen and window.

bool CGameSystemOverlay::IsFullScreen() const
{
    const CHmsViewport* const viewport = m_Host ? m_Host->GetViewport() : nullptr;
    return viewport && viewport->Device.IsFullScreen;
}

void CGameSystemOverlay::GoWindowed()
{
    if (CHmsViewport* viewport = m_Host ? m_Host->GetViewport() : nullptr) viewport->SetFullScreen(!IsFullScreen());
}

void CGameSystemOverlay::GoFullScreen()
{
    if (CHmsViewport* viewport = m_Host ? m_Host->GetViewport() : nullptr) viewport->SetFullScreen(true);
}

// Pages.

void CGameSystemOverlay::SetTavokLiveSubPage(const SPageAddress& address)
{
    // Stored even if no page can be made now, because Init loads this address later.
    TavokLiveSubPageAddress = address;
    const bool isEmpty = address.Url.empty();
    // An existing page is kept and only gets the new address. The local pointer holds it during
    // Load, in case Load leads to its replacement.
    if (const auto news = m_News; news && !isEmpty) return news->Load(address);
    m_News = nullptr;
    CControlContainer* const frame = FindFrame("FrameTavokLive");
    // Hidden at once for a removed page. For a new one, UpdatePages shows the frame when the page
    // reports that it is shown.
    SetControlVisible(frame, false);
    auto* const place = FindNamed<CControlContainer>(frame, "FrameDrovalinkPageContainer");
    if (isEmpty || !place) return;
    // The frame was found below m_Root, which is set only between Init and Shutdown, so the host
    // is there as well. It may still return null, and then there are no news.
    m_News = m_Host->CreatePage(SGameOverlayHost::EPage::News, *place);
    if (m_News) m_News->Load(address);
}

CControlContainer* CGameSystemOverlay::FindBulletinFrame() const
{
    auto* const root = NodAs<CControlBase>(BulletinScene ? BulletinScene->GetInterfaceRoot() : nullptr);
    return FindNamed<CControlContainer>(root, "FrameBulletinBoard");
}

void CGameSystemOverlay::InitBulletinBoard()
{
    // BulletinScene must be set before Init and stay set while m_Bulletin exists, because
    // UpdatePages and ShowBulletinZone use the scene without a check.
    if (!BulletinScene) return;
    BulletinScene->GetZone()->UseZBuffer = false;
    BulletinScene->GetZone()->PickEnableMode = CHmsZoneOverlay::Foreground;
    BulletinScene->SetVisible(false);
    m_IgnoresBulletinClicks = true;
    CControlContainer* const frame = FindBulletinFrame();
    SetControlVisible(frame, false);
    if (auto* const place = FindNamed<CControlContainer>(frame, "FrameDrovalinkPageContainer"))
        m_Bulletin = m_Host->CreatePage(SGameOverlayHost::EPage::BulletinBoard, *place);
}

void CGameSystemOverlay::UpdatePages()
{
    const auto news = m_News, bulletin = m_Bulletin;
    if (news) news->Update();
    // A page that was replaced during its own Update must not overwrite the address of its
    // successor. Storing the address makes the overlay remember where the player has gone within
    // the news.
    if (news && news == m_News && news->IsShown()) TavokLiveSubPageAddress = news->GetWantedAddress();
    SetControlVisible(FindFrame("FrameTavokLive"), IsNewsShown() && !IsBrowserOpen());
    // If the board has no page of its own, its pick mode stays as InitBulletinBoard has set it.
    if (!bulletin) return;
    bulletin->Update();
    SetControlVisible(FindBulletinFrame(), bulletin->IsShown());
    const bool isUsable = bulletin->IsShown() && !m_IgnoresBulletinClicks && !m_Host->IsBasicDialogShown() &&
                          !IsBrowserOpen() && !IsDebuggerOpen();
    BulletinScene->GetZone()->PickEnableMode = isUsable ? CHmsZoneOverlay::Always : CHmsZoneOverlay::Disabled;
}

void CGameSystemOverlay::ShowBulletinZone(bool isShown, bool isExclusive)
{
    BulletinScene->SetVisible(isShown);
    CHmsViewport* const viewport = m_Host->GetViewport();
    if (!viewport) return;
    CHmsZoneOverlay& zone = *BulletinScene->GetZone();
    // The zone may be in the viewport as a plain overlay or through the pushed set. Both are
    // undone first, so repeated calls and changes between the two ways do not add it twice. The
    // set is emptied only after it was popped.
    viewport->PopLayerSet(m_BulletinOnlyLayers);
    viewport->RemoveOverlayZone(zone);
    m_BulletinOnlyLayers.Overlays.clear();
    if (!isShown) return;
    if (!isExclusive) return viewport->AddOverlayZone(zone, 6);
    m_BulletinOnlyLayers.Overlays.emplace_back(&zone);
    viewport->PushLayerSet(m_BulletinOnlyLayers);
}

void CGameSystemOverlay::ShowBulletinBoard(bool isShownWithNews)
{
    if (!m_Host || !BulletinScene || m_Bulletin) return;
    CControlContainer* const frame = FindBulletinFrame();
    // The news go into the board's frame, or back to their own frame in the overlay.
    auto* const place = FindNamed<CControlContainer>(isShownWithNews ? frame : FindFrame("FrameTavokLive"),
                                                     "FrameDrovalinkPageContainer");
    SetControlVisible(frame, isShownWithNews);
    if (m_News && place) m_News->MoveTo(*place);
    // The pointer serves as a bool here: the board replaces the other layers only if the frame for
    // the news was found.
    ShowBulletinZone(isShownWithNews, place);
}

void CGameSystemOverlay::SetBulletinPage(const CFastStringInt& url, bool isExclusive)
{
    if (!m_Bulletin) return;
    m_Bulletin->Load(url);
    // An empty address removes the page and takes the board out of the viewport.
    ShowBulletinZone(!url.empty(), isExclusive);
}

void CGameSystemOverlay::FollowBulletinLink(const SPageAddress& address)
{
    if (const auto bulletin = m_Bulletin) bulletin->Load(address);
}

void CGameSystemOverlay::CloseBulletinBoard()
{
    // Must come before the page is released, because SetBulletinPage returns early without one and
    // would leave the zone in the viewport.
    SetBulletinPage({}, false);
    m_Bulletin = nullptr;
}
