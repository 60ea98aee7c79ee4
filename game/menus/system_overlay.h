#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/page_address.h"
#include "hms/view/layer_set.h"

struct SInputValue;

// A page from the net that stands in a frame, such as the news and the bulletin board of the overlay.
class SGameOverlayPage {
public:
    virtual ~SGameOverlayPage() = default;
    virtual CGameDrovalinkPage* GetPage() const { return nullptr; }
    // Returns the address of the next page while that is loading, else of the shown one.
    virtual SPageAddress GetWantedAddress() const = 0;
    virtual void Load(const SPageAddress& address) = 0; // an empty address removes the page
    virtual void MoveTo(CControlContainer& frame) = 0;
    virtual void Update() = 0;
    virtual bool IsShown() const = 0;
    virtual bool OnInputEvent(const SInputValue& event) = 0;
};

// The browser and the script debugger, as the overlay sees them. Each stands in a frame of the overlay.
class SGameOverlayPanel {
public:
    virtual void Attach(CControlContainer* frame) = 0; // null: the panel leaves its frame
    virtual void Update(u32 nowMs) = 0;
    virtual bool IsOpen() const = 0;
    virtual void SetOpen(bool isOpen) = 0;
    virtual void CycleVisibility() { SetOpen(!IsOpen()); } // called when the panel's key is pressed
    virtual bool OnInputEvent(const SInputValue& event) = 0;
    virtual bool HasToolTip() const { return false; }           // true: the panel shows a tool tip of its own
    virtual CControlBase* GetHeader() const { return nullptr; } // null: none

protected:
    ~SGameOverlayPanel() = default;
};

class SGameOverlayPlugin {
public:
    virtual void Load(const CFastStringInt& url, CControlContainer* barFrame, CControlContainer* frame) = 0;
    virtual void Unload() = 0;
    virtual const CFastStringInt& GetUrl() const = 0; // the address that Load was given
    virtual void Update(u32 nowMs) = 0;
    virtual bool ForcesToolBar() const = 0;

protected:
    ~SGameOverlayPlugin() = default;
};

// What the overlay needs from the application. The overlay can do without anything that the application does not have.
class SGameOverlayHost {
public:
    virtual CMwNod* GetNod() { return nullptr; } // some controls of the bars are bound to members of this object
    virtual CHmsViewport* GetViewport() { return nullptr; }
    virtual bool IsSystemDialogShown() const { return false; }
    virtual bool IsBasicDialogShown() const { return false; }
    virtual bool HasMessenger() const { return false; }
    virtual bool IsCurrencyAvailable() const { return false; }
    virtual bool IsTriangleEditorOpen() const { return false; }
    virtual bool IsKeyDown(u32 /*key*/) const { return false; }
    virtual CFastStringInt GetPluginUrl() const { return {}; } // empty unless the player is online
    // Called in each frame, before the plug-ins run. Returns whether they may run.
    virtual bool BeginPluginUpdate() { return false; }
    virtual void EndPluginUpdate() {}
    virtual CGameScriptBuddiesManager* GetBuddies() const { return nullptr; } // the friends to whom plugins can write
    enum class EPage { News = 2, BulletinBoard };
    virtual std::unique_ptr<SGameOverlayPage> CreatePage(EPage, CControlContainer& /*frame*/) { return nullptr; }

protected:
    ~SGameOverlayHost() = default;
};

// A layer above the game and its menus: a tool bar that comes when the pointer reaches the top, a bar at the bottom, a
// tool tip, a sign that the program is busy, and the frames of browser, debugger, plugins and pages.
class CGameSystemOverlay : public CMwNod {
    MW_CLASS(CGameSystemOverlay, CMwNod)

    CGameSystemOverlay();
    ~CGameSystemOverlay() override;

    void Init(SGameOverlayHost& host);
    void Update(u32 nowMs);                      // each frame
    bool OnInputEvent(const SInputValue& event); // gets events before the menus, unless a dialog needs them
    void Shutdown();

    bool HasBrowser() const { return bool(DrovalinkBrowser); }
    const CMwNodRef<CGameDrovalinkBrowser>& GetDrovalinkBrowser() const { return DrovalinkBrowser; }
    bool HasFocus() const;
    bool IsTyping() const; // whether the player types into an entry of the overlay
    bool IsToolBarActive() const { return ToolBarIsActive; }
    CGameScriptBuddiesManager* GetBuddies() const { return m_Host ? m_Host->GetBuddies() : nullptr; }
    // `mask` is the caller's own bit, so that several callers can keep the tool bar open
    static constexpr u32 kForcedByNewMessages = 1, kForcedByStartPage = 4;
    void SetToolBarForced(bool isForced, u32 mask);
    void SetDrovaBarMode(bool isForcedOpen, bool isSuppressed);
    bool IsFullScreen() const;
    void GoWindowed(); // toggles between window and full screen
    void GoFullScreen();

    void SetTavokLiveSubPage(const SPageAddress& address);
    const SPageAddress& GetTavokLiveSubPageAddress() const { return TavokLiveSubPageAddress; }
    CGameDrovalinkPage* GetTavokLiveSubPage() const { return m_News ? m_News->GetPage() : nullptr; }
    // Moves the news into the bulletin board, or back. Does nothing if the board has a page of its own.
    void ShowBulletinBoard(bool isShownWithNews);
    void SetBulletinPage(const CFastStringInt& url, bool isExclusive);
    void FollowBulletinLink(const SPageAddress& address); // loads a page, but neither shows nor hides the board
    // Only decides whether the bulletin board takes clicks. In spite of the function's name, the board stays visible.
    void SetBulletinHidden(bool isHiddenFromClicks) { m_IgnoresBulletinClicks = isHiddenFromClicks; }
    void CloseBulletinBoard();

    CMwNodRef<CScene2d> Overlay, BulletinScene;
    u32 InactivityDelay = 10000, ShowDelay = 1000; // kept for tools: no other code reads them
    u32 HideDelay = 2500;                          // in ms: how long a bar stays after the pointer has left it
    bool DrovaBarForceOpen = false;
    CFastStringInt ToolTip;
    bool ShowsMessageButton = true;

    static inline s32 s_BusyCount = 0; // the busy sign is shown while this is above 0
    static inline bool s_IsCancelRequested = false;

private:
    SGameOverlayPanel* GetBrowser() const;
    SGameOverlayPanel* GetDebugger() const;
    SGameOverlayPlugin* GetPlugin(u32 index) const;
    bool IsBrowserOpen() const;
    bool IsDebuggerOpen() const;
    bool IsPointerOver(CControlBase* control) const;
    bool IsOverlayOnTop() const;
    bool IsBelowDialog() const;
    bool IsNewsShown() const { return m_News && m_News->IsShown(); }
    CControlContainer* FindFrame(std::string_view name) const;

    void BindBars();
    void InitBulletinBoard();
    CControlContainer* FindBulletinFrame() const;
    void UpdateToolBar(u32 nowMs);
    void UpdatePlugins(u32 nowMs);
    void UpdateDrovaBar(u32 nowMs);
    void UpdatePages();
    void UpdatePicking();
    void ShowBulletinZone(bool isShown, bool isExclusive);
    void DropPlugin();
    void ThrobberOnAction() { s_IsCancelRequested = true; }
    void IconDrovaSphereOnAction() {}
    void SetTavokLiveSubPageUrl(const CFastStringInt& url) { SetTavokLiveSubPage(url); }

    SGameOverlayHost* m_Host = nullptr;
    bool ToolBarIsActive = false, DrovaBarIsActive = false;
    CMwNodRef<CGameDrovalinkBrowser> DrovalinkBrowser;
    CMwNodRef<CGameScriptDebugger> ScriptDebugger;
    CFastBuffer<CMwNodRef<CGameDrovaspherePlugin>> Plugins;
    SPageAddress TavokLiveSubPageAddress;

    GmVec2 m_Pointer; // where the pointer is, as controls are placed: x grows to the left, y to the top
    u32 m_ToolBarLastHovered = 0, m_DrovaBarLastHovered = 0; // HideDelay counts from these times, in ms
    u32 m_ToolBarForceReasons = 0;
    u32 m_ScreensSeen = 0; // the value of `s_ScreensShownSoFar` when the overlay last looked
    bool m_IsDrovaBarSuppressed = true;
    CMwNodLink<CControlContainer> m_Root;
    CMwNodLink<CControlBase> m_ToolBar, m_DrovaBar;

    // The pointers are shared, so that a page outlives a call in which it is replaced.
    std::shared_ptr<SGameOverlayPage> m_News, m_Bulletin;
    bool m_IgnoresBulletinClicks = true;
    SHmsLayerSet m_BulletinOnlyLayers; // shows the bulletin board in place of all other layers of the viewport
};
