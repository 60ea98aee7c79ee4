#pragma once

#include "control/frame.h"
#include "core/commands/cmd.h"
#include "game/drovalink/host.h"
#include "game/drovalink/page.h"
#include "game/menus/system_overlay.h"

#include <optional>

class CAudioSound;

// The in-game browser, which lies in the system overlay: one page at a time, with an address line, a history and music.
// When it is hidden, it releases everything but the history.
class CGameDrovalinkBrowser : public CMwNod, public SGameOverlayPanel {
    MW_CLASS(CGameDrovalinkBrowser, CMwNod)

    CGameDrovalinkBrowser();
    ~CGameDrovalinkBrowser() override;

    void Attach(CControlContainer* frame) override;
    void Update(u32) override {} // does nothing, because `FiberCmd` updates the browser
    bool IsOpen() const override { return Frame && m_PageFrame && Drovalink_Enabled && Drovalink_Active; }
    void SetOpen(bool isOpen) override;
    void CloseTemporarily();            // closes the browser, for example while an action of its page runs
    void ReopenIfWanted(bool isWanted); // does nothing unless CloseTemporarily has closed the browser
    bool OnInputEvent(const SInputValue& event) override;
    CControlBase* GetHeader() const override;

    // Enables the browser, but disables it if `isAllowed` is false, or if AllowsBrowser of the host returns false.
    void UpdateEnabled(bool isAllowed = true);
    void OpenUrl(const CFastStringInt& url);
    bool OnLinkClicked(const SUrlLinkInfo& link); // false: the browser is disabled
    void GoHome();                                // also forgets the history
    void ForgetPages();                           // also closes the browser
    CGameDrovalinkPage* GetPage() const { return CurrentPage.Get(); }

    // true: the player cannot go back, forward or home, and GetHeader returns null
    bool IsNavigationLocked = false;

private:
    struct SAddress {
        CFastStringInt Url;
        bool IsPost = false;
        CFastStringInt PostData = {};
        bool IsPostDataFile = false;
        // Set if the script of a page has opened the address without a click or key of the player: the host of that
        // page.
        std::optional<CFastString> OpenerWebHost = {};
        // Set when the player goes back or forward: the index in the history to return to if the page cannot be loaded.
        std::optional<s32> HistoryIndexIfFailed = {};
    };
    struct SVisit {
        CFastStringInt Url, ShownUrl; // the address that was asked for, and the text for the address line
    };
    void SetEnabled(const bool&) { UpdateEnabled(); }
    void SetActive(const bool& isActive) { SetOpen(isActive); }
    void SetLink(const CFastStringInt& url);
    void DrovalinkBrowser_OnHome();
    void DrovalinkBrowser_OnQuit() { SetOpen(false); }
    void DrovalinkBrowser_OnBack() { GoTo(m_HistoryIndex - 1); }
    void DrovalinkBrowser_OnForward() { GoTo(m_HistoryIndex + 1); }
    void OnPageAction(const SDrovalinkAction& action);

    void BindFrame();
    void ApplyVisibility();
    void CountTime();
    void StartNavigationIfOpen(SAddress address);
    void GoTo(s32 historyIndex);
    SVisit GetVisit() const; // returns the current entry of the history, or an empty one
    CMwRoutine Navigate(SAddress address);
    void ShowDocument(CGameDrovaNetResource& resource);
    void AddToHistory(const SVisit& visit);
    void Step(); // called in each frame
    void StartMusicIfLoaded();
    void StopMusic();
    void ReleasePage();

    CMwNodLink<CControlFrame> Frame;
    CMwNodRef<CMwCmdFastCall> FiberCmd;
    bool Drovalink_Enabled = false, Drovalink_Active = false;
    CFastStringInt DrovalinkBrowser_Link; // the text in the address line
    CMwNodRef<CGameDrovalinkPage> CurrentPage;
    CMwNodLink<CControlBase> m_PageFrame, m_Header, m_Background, m_BackButton, m_ForwardButton;
    CMwNodLink<CControlFrame> m_PageContainer;
    CMwNodRef<CGameDrovalinkScriptHandler> m_ScriptHandler;
    CMwRoutine m_Routine; // runs while a page is loading

    std::vector<SVisit> m_History;
    s32 m_HistoryIndex = -1;
    CFastString m_MusicUrl;
    CMwNodRef<CSystemData> m_MusicToStart;
    CMwNodLink<CAudioSound> m_MusicSound; // belongs to the audio port
    u32 m_OpenSince = 0;                  // when the browser was opened, in ms; 0: it is closed
    bool m_IsTemporarilyClosed = false;
    // Held while the browser is open, also over a race or an editor, because pages use the keys of the menus.
    std::shared_ptr<void> m_MenuKeys;
};
