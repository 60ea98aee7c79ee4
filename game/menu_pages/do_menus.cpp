#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/pending_actions.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/menu_background.h"
#include "game/drovalink/browser.h"
#include "game/map/document/challenge.h"
#include "game/menu_pages/launch_actions.h"
#include "game/menu_pages/main_page.h"
#include "game/menu_pages/net_pages.h"
#include "game/menu_pages/online/session_menus.h"
#include "game/menu_pages/platform/skin_pages.h"
#include "game/menu_pages/platform/start_page.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/resources.h"
#include "game/titles/title.h"

// If a networked game waits to be joined or started, sets TitleToLaunch to the title that the game names, or else to
// the loaded one. Returns false if no game waits, or if the game is refused because its title is missing.
static bool TakeTitleRequest(CGameCtnMenusDrovaSphere& menus)
{
    const auto request = menus.Platform ? menus.Platform->GetWaitingGame() : SGameMenusPlatform::SWaitingGame();
    if (!request.IsThere) return false;
    menus.TitleToLaunch =
        request.Title.IsAssigned() ? menus.Platform->FindTitle(request.Title) : menus.Platform->GetLoadedTitle();
    if (menus.TitleToLaunch || (request.MayServerTellTitleOnJoin && !request.Title.IsAssigned())) return true;
    menus.Platform->RefuseWaitingGame();
    CleanUpAfterAction(menus);
    if (request.Title.IsAssigned())
        menus.BasicDialogs->DoMessage(
            FormatArgs(Translated(u"Could not find the title %1."), { Widen(request.Title.GetText()) }), u"OK");
    return false;
}

static void EnterMenus(CGameCtnMenusDrovaSphere& menus)
{
    if (menus.Part<CMainPage>().JoinPendingServer()) {
        menus.MenuResult = EMenuResult::PlayAsAsked;
        return;
    }
    menus.CurrentFrame = {};
    if (IsMainPage(menus.CurrentPage) && menus.Part<CStartPage>().GetScene() && !CurrentGame().Title)
        menus.CurrentPage = EMenuPage::Start;
    menus.ShowPage(menus.CurrentPage);
    if (!menus.CurrentFrame && menus.MenuResult == EMenuResult::None)
        menus.ShowPage(EMenuPage::Main); // CurrentPage could not be shown
    menus.Part<CMainPage>().WarnOfNewerAccount();
}

// Chooses what is shown behind the menus.
static void ChooseBackground(CGameCtnMenusDrovaSphere& menus)
{
    auto& background = menus.Part<CMenuBackground>();
    if (!menus.Background) menus.Background = &background;
    const CGameDrovaTitle* const title = CurrentGame().Title.Get();
    const CGameResources* const resources = CurrentGame().Resources.Get();
    CSystemFids* const own = title ? title->MenuBgFolder.Get() : nullptr;
    if (own) own->Browse(true);
    CSystemFid* picture = title ? title->MenuBgFid.Fid.Get() : nullptr;
    if (title && !picture && menus.Platform) picture = menus.Platform->GetUsualTitleBackground();
    background.SetPicture(own ? nullptr : picture);
    background.SetFolder(own ? own : resources ? resources->MenuBackgroundsFolder.Get() : nullptr);
    if (menus.Platform)
        background.SetMap(menus.Platform->GetBackgroundMap(), menus.Platform->GetBackgroundReplay());
    else
        background.SetMap({});
}

// The scene of the start page, for as long as the menus run.
class CSceneInMenus {
public:
    explicit CSceneInMenus(CGameCtnMenusDrovaSphere& menus) : m_Page(menus.Part<CStartPage>()) { m_Page.CreateScene(); }
    CSceneInMenus(const CSceneInMenus&) = delete;
    ~CSceneInMenus() { m_Page.DestroyScene(); }
    void Update() { m_Page.Update(); }

private:
    CStartPage& m_Page;
};

static CMwRoutineOf<EMenuResult> RunMenus(CMwNodRef<CGameCtnMenusDrovaSphere> menus)
{
    ChooseBackground(*menus);
    CleanUpAfterAction(*menus);
    menus->MenuResult = EMenuResult::None;
    CSceneInMenus scene(*menus);
    bool isEntered = false;
    for (;; co_await NextFrame()) {
        if (menus->Background) menus->Background->Update();
        menus->Part<CDrovalinkPages>().Update();
        scene.Update();
        const CGameCtnApp* const app = menus->App.Get();
        const bool hasAction = app && app->DrovaCodeIdle && !app->PendingDrovaCodeActions.empty();
        // If the player has changed something on the profile page, the menus first end with the result SaveProfile.
        if (hasAction && menus->CurrentPage == EMenuPage::Profile) menus->RunAction("MenuProfile_OnCheckModifications");
        if (TakeTitleRequest(*menus))
            menus->MenuResult = EMenuResult::PlayAsAsked;
        else if (hasAction && menus->MenuResult == EMenuResult::None)
            co_await LaunchFirstPendingAction(menus);
        else if (!std::exchange(isEntered, true))
            EnterMenus(*menus);
        if (menus->MenuResult == EMenuResult::None) continue;
        menus->Part<CDrovalinkPages>().StopLoading();
        co_return menus->MenuResult;
    }
}
CMwRoutineOf<EMenuResult> CGameCtnMenusDrovaSphere::DoMenus() { return RunMenus(this); }

bool CGameCtnMenusDrovaSphere::ResumeMenus()
{
    if (!Menus || !App || !App->Game.Profile) return false;
    const auto held = Hold(this);
    if (const auto browser = App->SystemOverlay->GetDrovalinkBrowser()) browser->CloseTemporarily();
    if (Part<CSkinPages>().HoldsUnsavedSkin()) {
        RunAction("MenuPaintVehicle_OnBackConfirm"); // asks the player whether to leave without saving
        return false;
    }
    if (App->Editor || (IsBeyondMenus(*App) && CurrentPage != EMenuPage::SkinEditor)) {
        if (CurrentPage != EMenuPage::Servers) CurrentPage = EMenuPage::Main;
        // Tells the editor to quit. The map editor asks about unsaved changes first. During a test drive, the editor is
        // not told: it quits by itself after the drive, because it sees that a request waits.
        const bool isTested = App->Switcher && App->Switcher->GetMode() == CGameSwitcher::EMode::Playground;
        if (App->Editor && !isTested) RunMemberAction(*App->Editor.Nod(), "Quit");
        return true;
    }
    const SMenuPage page = GetMenuPage(CurrentPage);
    if (CurrentPage == EMenuPage::Servers) {
        QuitMenus(); // closes the dialog for which the session may be waiting
        RunAction(CSessionMenus::IsInternetPlayChosen() ? "MenuInternetLeague_OnBack"
                                                        : "MenuMultiPlayerNetworkLan_OnBack");
    }
    // What is still being typed on the page counts, as if the player had left it by a button.
    if (CGameMenuFrame* const frame = Menus->GetCurrentFrame()) frame->FocusChild(nullptr);
    for (const char* const action : page.ActionsToLeave)
        if (action) RunAction(action);
    if (!page.ActionsToLeave[0] && page.Next == SMenuPage::MainPage) CleanAllPages();
    if (page.Next == SMenuPage::MainPage && Menus->IsDisplayed) ShowPage(EMenuPage::Main);
    return true;
}
