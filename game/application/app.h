#pragma once

#include "core/buffer.h"
#include "core/commands/routine.h"
#include "game/application/content/media_list.h"
#include "game/application/process.h"
#include "game/current_game.h"

class CGameInputRouting;
class CGameLinkHandler;
class CGameMenuSounds;
class CGameRemoteControl;
struct SGameServerRequest;
struct SInputValue;
struct SUrlLinkInfo;

// The base of every game. Holds the window, the viewport, the ports for sound and input, the dialogs and the stack of
// menus. Also has the functions that links and tools call. The code that creates an application gives it viewport,
// ports and settings, starts it, and runs the frames of the engine. The application also works without a viewport and
// without ports.
class CGameApp : public CGameProcess {
    MW_CLASS(CGameApp, CGameProcess)

    CGameApp();
    ~CGameApp() override;

    virtual void SetConfig(CSystemConfig* config);
    virtual void Start();
    virtual void TerminateGame() { TerminateTarget(); }
    virtual void Shutdown();
    bool IsStarted() const { return bool(m_StateBeforeStart); }
    virtual CMwRoutine InitAfterProfiles() { return {}; } // called during the start, after a profile was chosen

    // Showing and hiding menus. A menu that is shown already stays as it is, and a single call of HideMenu hides it.
    void ShowMenu(CGameMenu* menu, bool playSound);
    void HideMenu(CGameMenu* menu, bool playSound); // null: hides the top menu
    CGameMenu* GetTopMenu() const;
    virtual void OnMenuShown(CGameMenu& menu, bool isFirst);
    virtual void OnMenuHidden(CGameMenu& menu, bool isLast);
    virtual bool FilterInputEvent(const SInputValue& event, CGameMenu& menu); // true: the menu has used the event
    virtual bool IsBasicDialogsMenu(const CGameMenu& menu) const;
    // Returns whether menus get events first: before the overlay, the loading screen, and code that waits for a key.
    virtual bool IsMenuInputFirst() const { return false; }

    // Links.

    // Writes the target of the link `clicked` to `link`. Called for a link that was clicked or is under the pointer,
    // while the control that holds it still exists.
    virtual void ResolveLink(const SUrlLinkInfo& clicked, SUrlLinkInfo* link);
    virtual bool ProcessLink(const SUrlLinkInfo&) { return true; } // false: called again in the next frame
    virtual void OnLinkJoinServer(const SGameServerRequest&) {}
    virtual void OnLinkAddBuddy(const CFastString& /*login*/) {}
    virtual void OnLinkInviteBuddy(const CFastString& /*address*/) {}
    virtual void OnLinkMailTo(const CFastString& /*login*/) {}
    virtual void OnLinkAddFavourite(const CFastString& /*server*/) {}
    virtual void OnLinkScore(const CFastString& /*text*/, CMwId /*target*/) {}
    virtual void OnLinkOpponent(const CFastString& /*text*/, CMwId /*target*/) {}
    virtual void OnPendingWideLink() {}

    virtual void OpenMessenger(const CFastString& /*login*/) {}
    virtual void OnGraphicSettings() {}
    virtual bool IsMessengerAvailable() const { return false; }
    virtual bool IsCurrencyAvailable() const { return false; }
    virtual void UpdatePacksAvailabilityAndUse(bool releaseUnused);
    virtual void UpdatePacksAvailabilityAndUseNow() { UpdatePacksAvailabilityAndUse(false); }

    // For the class table. Returns null while an application runs, so that an application from a file cannot displace
    // the running one.
    template <class App> static CMwNod* NewUnlessOneRuns()
    {
        return s_Newest && s_Newest->IsStarted() ? nullptr : new App;
    }

    void SetResources(CMwNod* resources) { Resources.SetNod(resources), Game.Resources.SetNod(resources); }

    static inline CGameApp* s_Newest = nullptr;
    SCurrentGame Game; // the state of the running game, which other code reads through CurrentGame()

    // The code that creates the application sets these members.
    CMwNodLink<CSystemWindow> Window;
    CMwNodLink<CHmsViewport> Viewport;
    CMwNodLink<CAudioPort> AudioPort;
    CMwNodLink<CInputPort> InputPort;
    CMwNodCall<> TerminateTarget; // called when the game quits: has to end the loop that runs the frames
    class CWindowFrame {
    public:
        virtual bool HasBorder() const = 0;
        virtual void Change(u32 width, u32 height, bool hasBorder) = 0;

    protected:
        ~CWindowFrame() = default;
    };
    CWindowFrame* ChangeableWindowFrame = nullptr; // null: the player cannot change the window

    CMwNodRef<CSystemConfig> Config;
    CMwNodRef<CGameResources> Resources;
    CMwNodRef<CGameDialogs> BasicDialogs;
    CMwNodRef<CGameSystemOverlay> SystemOverlay;
    CMwNodRef<CGameLoadProgress> LoadProgress;
    CFastBuffer<CMwNodRef<CGameMenu>> ActiveMenus; // the menu on top is the last one
    CMwNodRef<CGameNetwork> Network;
    CMwNodRef<CNetXmpp> Xmpp;
    CMwNodRef<CGameScene> GameScene; // the scene of the current map
    CMwNodRef<CGameCamera> GameCamera;
    CMwNodLink<CGameDrovalinkScriptHandler> ScriptHandlerAppMainLoop;
    CMediaList AvatarFids; // the pictures that players may choose
    CFastStringInt BenchLoadingFolderName;

    const std::unique_ptr<CGameInputRouting> InputRouting; // game/application/input_routing.h
    const std::unique_ptr<CGameLinkHandler> LinkHandler;   // game/application/links.h
    const std::unique_ptr<CGameMenuSounds> Sounds;         // declared in game/application/menu_sounds.h

private:
    struct SOverlayHost;
    struct SFormerState;

    void ShowMenuWithSound(CGameMenu* menu) { ShowMenu(menu, true); }
    void HideMenuWithSound(CGameMenu* menu) { HideMenu(menu, true); }
    void OpenMessengerWithoutReceiver() { OpenMessenger({}); }
    CFastString GetOSUTCDate() const;
    CFastString GetOSLocalDate() const;
    CFastString GetOSUTCTime() const;
    CFastString GetOSLocalTime() const;
    const CFastString& GetCmdLineUrl() const;
    void SetCmdLineUrl(const CFastString& link);
    void UpdateSystemOverlay();

    const std::unique_ptr<SOverlayHost> m_OverlayHost; // gives dialogs and overlay access to the application
    std::unique_ptr<SFormerState> m_StateBeforeStart;  // null unless the application runs
};
