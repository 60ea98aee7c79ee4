#pragma once

#include "game/drovalink/host.h"
#include "game/menus/system_overlay.h"

#include <functional>

class CGameCtnApp;
struct SUrlLinkInfo;

// Gives Drovalink pages access to the application. This object lives as long as the application. The session sets
// `s_Web`.
class CGamePageHost final : public SGameDrovalinkHost {
public:
    explicit CGamePageHost(CGameCtnApp& app) : m_App(app) { s_Current = this; }

    // Handles a click on a link to another page. Returns false if the link needs the browser, but the browser is
    // disabled at the moment.
    bool OpenPage(const SUrlLinkInfo& link);

    // The code in game/flow/account/friends.cpp sets this hook, because it knows the player's friends.
    std::function<CMwRoutineOf<SBuddyResult>(EBuddyAction action, CFastString login, bool isSilent)> BuddyDoHook;

    CSystemData* FindSystemData(const CFastString& url) override;
    void AddSystemData(CSystemData& data) override;
    void PausePageDownloads() override;
    CMwRoutineOf<SDocument> GetDrovaNetResource(SRequest request) override;
    void EndPageTime() override;
    std::vector<SNamedUrl> GetUrlsFromMasterServer() const override;
    CMwRoutineOf<SBuddyResult> BuddyDo(EBuddyAction action, CFastString login, bool isSilent) override;
    CMwRoutineOf<bool> AskAboutBuddyAction(EBuddyAction action, CFastString login) override;
    CMwRoutine AskAndAddBuddy() override; // defined in game/dialogs/player/add_buddy.cpp
    void ShowCurMapCard() override;
    SMenus GetMenus() const override;
    u32 GetGameWill() const override; // the EMenuResult with which the menus ended, as a number; 0: the menus go on
    CGameSystemOverlay* GetSystemOverlay() const override;
    bool AllowsBrowser() const override { return s_Web; }
    CFastStringInt GetHomeUrl() const override;
    std::shared_ptr<void> KeepMenuKeysActive() override;

private:
    CGameCtnApp& m_App;
};

// Creates a Drovalink page in `frame`. Returns null if there is no page host.
std::unique_ptr<SGameOverlayPage> CreateOverlayPage(CInputPort* port, SGameOverlayHost::EPage page,
                                                    CControlContainer& frame);
