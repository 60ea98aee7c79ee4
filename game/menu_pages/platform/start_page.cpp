/*
 * Drives the start page, on which titles are loaded into stations and launched, and the home page
 * of a title. Keys and buttons act on the scene or leave a request, and scene events are turned
 * into requests as well. A routine takes one request at a time and sees it through, questions
 * included, until a menu result ends the page. Filling a station takes two requests, linked by
 * `m_StationForNextTitle`: the first remembers the empty station, the second installs the chosen
 * title in it. The scene may be missing, so code that waits or runs later tests it again.
 */
#include "game/menu_pages/platform/start_page.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/menu_sounds.h"
#include "game/application/translated.h"
#include "game/menu_pages/main_page.h"
#include "game/menu_pages/net_pages.h"
#include "game/menu_pages/platform/station_grid.h"
#include "game/menu_pages/title_dialog.h"
#include "game/menus/dialog_answers.h"
#include "game/menus/menu.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/menus/system_overlay.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "game/resources.h"
#include "game/user_folders.h"
#include "input/desc.h"
#include "input/keys.h"
#include "system/engine.h"
#include "system/machine/shell.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CStartPage, MenusPart<CStartPage>) = { 0xA00, {
    ACTION(MenuDrovaSphere_Show),
    ACTION(MenuDrovaSphere_AskQuit),
    ACTION(MenuDrovaSphere_OnButtonBack),
    ACTION(MenuDrovaSphere_OnOpenInExplorer),
    ACTION(MenuDrovaSphere_OnTitlesEditor),
    ACTION(MenuHome),
    ACTION(HomePage_Open),
    ACTION(HomePage_OnBack),
    FIELD(MenuDrovaSphere_IsEditMenuVisible),
    VALUE(bool, MenuDrovaSphere_IsEditingStations, GET(GetIsEditing), SET(SetIsEditing)),
} };
// clang-format on

// The scene of the page.

void CStartPage::CreateScene()
{
    if (!m_Scene && !GetMenuPage(Menus.CurrentPage).HasOwnScene) m_Scene = CPlatformScene::Create(GetMenus());
    // Input is watched even if no scene was created, because Escape on the home page is handled in
    // `OnInputBefore` without one.
    WatchedMenu = Menus.Menus.Get();
    SGameMenuInputWatcher::s_Current = this;
}

void CStartPage::DestroyScene()
{
    // The routine goes first: it may be in the middle of a question or a zoom that relies on the
    // members cleared below.
    m_Routine.Abort();
    m_Request = {};
    m_StationForNextTitle = nullptr;
    // Once both are cleared, a further call leaves the overlay alone.
    if (m_Scene || m_Frame) ShowNews(false);
    m_Frame = {};
    // The registration is withdrawn only if it is still this page's own.
    if (SGameMenuInputWatcher::s_Current == this) SGameMenuInputWatcher::s_Current = nullptr;
    m_Scene = nullptr;
    // Without this, the first update of the next scene would advance it by all the time that
    // passed in between.
    m_LastUpdate.reset();
}

void CStartPage::Update()
{
    if (!m_Scene) return;
    const u32 now = MwGetTime(EMwClock::Computer);
    // The scene gets seconds: 16 ms since the last update become 0.016. The first update has no
    // predecessor and advances by 0.
    m_Scene->MenuScene.Update(now, float(now - m_LastUpdate.value_or(now)) / 1000);
    m_LastUpdate = now;
    // The routine runs only while the start page is in use, so its buttons are left alone at other
    // times.
    if (!m_Routine.IsIdle()) RefreshButtons();
}

void CStartPage::RefillScene()
{
    if (!m_Scene) return;
    m_Scene->FillBoxCases();
    m_Scene->FillStations();
}

void CStartPage::OnTitleRemoved(const CGameDrovaTitle* title)
{
    // A null title stands for all titles. A waiting offer for a removed title must go, or the
    // routine would still offer it afterwards.
    if (m_Request.Kind == ERequest::OfferToLoadTitle && (!title || m_Request.Target.Get() == title)) m_Request = {};
    if (!title || GetMenus().TitleToLaunch.Get() == title) GetMenus().TitleToLaunch = nullptr;
    RefillScene();
}

bool CStartPage::IsOnStations() const
{
    // Without a scene the answer is yes. The back button then reads "Quit", and `GoBack` relies on
    // this answer to keep away from the missing scene.
    return !m_Scene || m_Scene->MenuScene.GetCurrentGroup() == m_Scene->GetStations();
}

void CStartPage::SetIsEditing(const bool& isEditing)
{
    if (m_Scene) m_Scene->MenuScene.IsEditing = isEditing;
}

// The page.

void CStartPage::MenuDrovaSphere_Show()
{
    GetMenus().TitleToLaunch = nullptr;
    SGameMenusPlatform* const platform = GetPlatform();
    // A title under test came from the editor of packs, so the result leads back there and the
    // start page is not shown.
    if (platform && platform->IsTitleTested()) {
        Menus.MenuResult = EMenuResult::EditPacks;
        return;
    }
    // With a single title there is nothing to choose, so its home page takes the place of the
    // start page.
    if (platform && platform->OffersOnlyOneTitle()) return MenuHome();
    Menus.CurrentPage = EMenuPage::Start;
    // Both flags are reset together. If they differed, the next `RefreshButtons` would play a
    // sound although nobody touched the menu.
    MenuDrovaSphere_IsEditMenuVisible = m_WasEditMenuVisible = false;
    ShowFrame();
    ShowStationsOrTitles();
    // The action can come while the routine is still running, and then that one carries on.
    // Without the page's frame no routine is started.
    if (m_Frame && m_Routine.IsIdle()) m_Routine.Start(Run(), kMomentMainLoop);
}

void CStartPage::ShowFrame()
{
    CGameMenuFrame* const frame = Menus.FindPage("FrameDrovaSphereMain");
    m_Frame = frame;
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    const SGameNamedValue* const packages = server ? server->FindNamedUrl("CreditedPackagesAdd") : nullptr;
    // Editing titles needs a named address from the master server that is not empty, and a program
    // that is not locked.
    const bool canEditTitles = packages && !packages->Text.empty() && !IsLocked();
    SetControlText(FindControlByName(frame, "LabelBuildInfo"),
                   FormatArgs(u"Build: %1", { Widen(CSystemEngine::kBuildDate) }));
    Menus.SetupCardHeader(frame, {}, {}, {});
    BindMenuControls(Menus, frame,
                     { { "ButtonBack", "MenuDrovaSphere_OnButtonBack" },
                       { "ButtonEdit", "MenuDrovaSphere_IsEditMenuVisible" },
                       { "ButtonCustomize", "MenuDrovaSphere_IsEditingStations" },
                       { "ButtonOpenInExplorer", "MenuDrovaSphere_OnOpenInExplorer" },
                       { "ButtonTitlesEditor", "MenuDrovaSphere_OnTitlesEditor", { .IsDisabled = !canEditTitles } } });
    // `RefreshButtons` shows one of the two edit frames again when the edit menu is switched on.
    for (const char* name : { "FrameEditStations", "FrameEditTitles", "FrameServersRacks" })
        SetControlVisible(FindControlByName(frame, name), false);
    Menus.ShowPageFrame(frame);
}

// Shows the stations, or the titles if there are no stations. The station of the loaded title gets the focus. When the
// program shows the page for the first time, no station gets the focus, and the middle one is in view. But if the
// profile is new, the station after the platform's own one gets the focus that time.
void CStartPage::ShowStationsOrTitles()
{
    const CGameStations* const stations = GetPlatform() ? GetPlatform()->GetStations() : nullptr;
    // Taken before the test of the scene, so the first show counts as used up even if there is no
    // scene to place the focus in.
    const bool isFirst = std::exchange(m_IsFirstShow, false);
    if (!m_Scene) return;
    if (!stations || stations->empty()) return m_Scene->MenuScene.SetCurrentGroup(*m_Scene->GetBoxCases());
    // Returns the index of the first match, or -1 for none, which below means that no station gets
    // the focus.
    const auto find = [stations](const auto& isMeant) {
        const auto station = std::ranges::find_if(*stations, isMeant);
        return station == stations->end() ? -1 : s32(station - stations->begin());
    };
    s32 index = -1;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const CGameDrovaTitle* const loaded = CurrentGame().Title.Get();
    if (isFirst && profile) {
        auto& chunk = *profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
        const s32 own = find([](const auto& station) { return station->HasFixedTitle(); });
        // With the fixed title at index 0, the focus goes to index 1. The exchange comes first in
        // the condition, so the profile stops counting as new even if no station has a fixed
        // title.
        if (std::exchange(chunk.IsFirstLaunch, false) && own != -1) index = own + 1;
    } else if (loaded)
        index = find([loaded](const auto& station) {
            // `HasTitle` has to be tested before the profile record is read.
            return station->HasTitle() && station->ProfileRecord->TitleId == loaded->Id;
        });
    // A newly created scene has no current group to move from, so the group is set directly, also
    // on later shows.
    if (m_Scene->MenuScene.GetCurrentGroup() && !isFirst)
        m_Scene->MenuScene.FocusGroup(m_Scene->GetStations(), index);
    else
        m_Scene->MenuScene.SetCurrentGroup(*m_Scene->GetStations(), index, isFirst);
}

void CStartPage::RefreshButtons()
{
    const bool isOnStations = IsOnStations(), isEditing = MenuDrovaSphere_IsEditMenuVisible;
    const auto find = [this](const char* name) { return FindControlByName(m_Frame.Get(), name); };
    SetControlText(find("ButtonBack"), Translated(isOnStations ? u"Quit" : u"Back"));
    // On the stations this button quits, which a locked program forbids. On the titles it only
    // leads back to the stations and stays usable.
    SetControlReadOnly(find("ButtonBack"), isOnStations && IsLocked());
    // The edit menu has one frame for titles and one for stations. The group in view decides which
    // of them appears, so they are not visible together.
    SetControlVisible(find("FrameEditTitles"), isEditing && !isOnStations);
    SetControlVisible(find("FrameEditStations"), isEditing && isOnStations);
    SetControlSelected(find("ButtonEdit"), isEditing);
    SetControlSelected(find("ButtonCustomize"), GetIsEditing());
    // The exchange stores the new state while comparing it with the old one, so the sound plays
    // once per change and not in each frame.
    if (isEditing != std::exchange(m_WasEditMenuVisible, isEditing) && Menus.App)
        Menus.App->Sounds->PlayInterfaceSound(isEditing ? kSoundDrovaSphereMenuDisplayed : kSoundDrovaSphereMenuHidden);
}

// Goes one step back: from the titles to the stations if there are some, otherwise towards
// quitting, and from another group back within the menu. Returns whether the input has been used.
// `canQuit` separates Escape, which may lead to the question about quitting, from the mouse and
// Backspace, which may not.
bool CStartPage::GoBack(bool canQuit)
{
    const CGameStations* const stations = GetPlatform() ? GetPlatform()->GetStations() : nullptr;
    const CMenuSceneGroup* const group = m_Scene ? m_Scene->MenuScene.GetCurrentGroup() : nullptr;
    const bool isOnTitles = group && group == m_Scene->GetBoxCases();
    if (isOnTitles && stations && !stations->empty())
        m_Scene->MenuScene.FocusGroup(m_Scene->GetStations());
    else if (isOnTitles || IsOnStations()) {
        // The request only leads to a question, which the routine asks later. Without `canQuit`
        // nothing happens, yet the input still counts as used.
        if (canQuit) m_Request = { ERequest::Quit };
    } else
        return m_Scene->IsMenuPageInView() && Menus.Menus->Back();
    return true;
}

static bool IsCancelled(const SInputValue& event) { return event.Input == Input("_Escape") && event.Value != 0; }

bool CStartPage::OnInputBefore(const SInputValue& event)
{
    Menus.Part<CDrovalinkPages>().OnInputEvent(event);
    const CGameMenuFrame* const page = Menus.Menus->GetCurrentFrame();
    // The frame in front must be the page itself, so that Escape is not taken away from another
    // frame lying over it.
    const bool isAtHome = Menus.CurrentPage == EMenuPage::WebHome && page && page == Menus.CurrentFrame.Get();
    // On the home page, Escape does the same as the link "back", unless the player is typing a text there.
    if (isAtHome && IsCancelled(event) && !page->HasCapturedFocus()) return HomePage_OnBack(), true;
    return m_Scene && m_Scene->MenuScene.OnKey(event);
}

bool CStartPage::OnInputAfter(const SInputValue& event)
{
    if (!m_Scene) return false;
    // The scene gets the pointer first. A right click that it uses does not also go back.
    if (m_Scene->MenuScene.OnPointer(event)) return true;
    const bool isCancelled = IsCancelled(event);
    // The key of a text event is compared in the upper 16 bits of the value, hence the shift.
    const bool isBack = (event.Input == Input("_MouseButRight") && event.Value != 0) ||
                        (event.Input == Input("_TextChar") && event.Value == SInputKey("BACK") << 16);
    // Only Escape passes true, so a right click or Backspace on the stations does not bring up the
    // question about quitting.
    return (isCancelled || isBack) && GoBack(isCancelled);
}

void CStartPage::MenuDrovaSphere_OnOpenInExplorer()
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kPacksFolder);
    if (!folder) return;
    CGameSystemOverlay* const overlay = Menus.App ? Menus.App->SystemOverlay.Get() : nullptr;
    // Leaves full screen first, since the game would otherwise cover the window that is about to
    // open.
    if (overlay && overlay->IsFullScreen()) overlay->GoWindowed();
    ShellShowInExplorer(folder->GetFullDirName());
}

// The news.

CFastStringInt GetNewsAddress(std::string_view address, std::string_view titleId)
{
    CFastString result(address);
    // Appends the title to a query that may already exist: "news" and the id "T" give
    // "news?titleId=T", while "news?x=1" gives "news?x=1&titleId=T". An empty address stays empty,
    // so that no page is requested with only a parameter.
    if (!address.empty() && !titleId.empty())
        result += (address.find('?') == address.npos ? "?titleId=" : "&titleId=") + CFastString(titleId);
    return Widen(result);
}

void CStartPage::ShowNews(bool isShown) const
{
    CGameSystemOverlay* const overlay = Menus.App ? Menus.App->SystemOverlay.Get() : nullptr;
    if (!overlay) return;
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    // The board needs its tablet among the resources. Without it, or when hiding, no link is
    // looked up and the bulletin gets an empty page.
    const bool hasBoard = isShown && CurrentGame().Resources && CurrentGame().Resources->BulletinBoardTabletFid.Fid;
    const SGameNamedValue* const link = hasBoard && server ? server->FindLinkEntry("TavokLiveNews") : nullptr;
    const CGameDrovaTitle* const title = CurrentGame().Title.Get();
    overlay->SetDrovaBarMode(isShown, !isShown);
    overlay->SetToolBarForced(isShown, CGameSystemOverlay::kForcedByStartPage);
    overlay->SetBulletinHidden(!isShown);
    overlay->ShowBulletinBoard(hasBoard);
    overlay->SetBulletinPage(link ? GetNewsAddress(link->Text, title ? title->GetTitleId() : CFastString()) : u"",
                             false);
}

// The player's requests.

CMwRoutine CStartPage::Run()
{
    ShowNews(true);
    GetMenus().TitleToLaunch = nullptr;
    // A station that was picked on an earlier visit must not receive a title chosen on this one.
    m_StationForNextTitle = nullptr;
    // The next request is taken only after the current one has been handled, including its
    // dialogs. What arrives meanwhile waits in `m_Request`, which holds one request, or in the
    // scene's queue. Handling a launch sets the menu result and so ends the loop.
    for (; Menus.MenuResult == EMenuResult::None; co_await NextFrame()) co_await Handle(TakeRequest());
}

CStartPage::SRequest CStartPage::TakeRequest()
{
    // A waiting request goes before the events of the scene, which stay queued. Without a scene or
    // events this hands out the empty request.
    if (m_Request.Kind != ERequest::None || !m_Scene || !m_Scene->MenuScene.HasEvents())
        return std::exchange(m_Request, {});
    const SMenuSceneEvent event = m_Scene->MenuScene.PopEvent();
    if (event.Group == m_Scene->GetBoxCases() && event.Kind == SMenuSceneEvent::Select)
        return { ERequest::OfferToLoadTitle, event.Node };
    // Events that belong to neither group, and those on titles other than a selection, are used up
    // without effect.
    if (event.Group != m_Scene->GetStations()) return {};
    if (event.Kind == SMenuSceneEvent::Select) return { ERequest::UseStation, event.Node };
    if (event.Kind == SMenuSceneEvent::Clear) return { ERequest::Unload, event.Node };
    CGameStations* const stations = GetPlatform()->GetStations();
    const auto isListed = [&event](const auto& station) { return station.Get() == event.Node.Get(); };
    // The station may have left the list since the event was queued. Finding it there also shows
    // that the node is a station, as the cast below requires.
    if (event.Kind == SMenuSceneEvent::Edit && stations && std::ranges::any_of(*stations, isListed)) {
        MoveStation(*stations, static_cast<CGameStation&>(*event.Node), { event.X, event.Y, event.Size });
        m_Scene->FillStations();
        // Filling the scene again may give the station another index, so it is looked up anew
        // before it gets the focus.
        m_Scene->MenuScene.FocusGroup(m_Scene->GetStations(), m_Scene->GetStations()->FindItemByNode(event.Node.Get()));
    }
    return {};
}

CMwRoutine CStartPage::Handle(SRequest request)
{
    // The cast is unchecked, so the kind of a request must fit its target: a station for `Unload`
    // and `UseStation`, a title for `OfferToLoadTitle`. The result is a reference of its own,
    // which the started routine keeps after `request` is gone.
    const auto as = [&request]<class T>(T*) { return CMwNodRef<T>(static_cast<T*>(request.Target.Get())); };
    // These null pointers are not read. They only tell `as` which type to return.
    constexpr CGameStation* kStation = nullptr;
    constexpr CGameDrovaTitle* kTitle = nullptr;
    switch (request.Kind) {
    case ERequest::None:
        return {};
    case ERequest::Quit:
        return QuitIfConfirmed();
    case ERequest::EditTitles:
        // The request may be handled some time after it was made, so lock and group are tested
        // now. Titles can be edited only while they are in view.
        if (!IsLocked() && m_Scene && m_Scene->MenuScene.GetCurrentGroup() == m_Scene->GetBoxCases())
            Menus.MenuResult = EMenuResult::EditPacks;
        return {};
    case ERequest::Unload:
        return UnloadIfConfirmed(as(kStation));
    case ERequest::UseStation:
        return LaunchOrChooseTitle(as(kStation));
    case ERequest::OfferToLoadTitle:
        return OfferToLoadTitle(as(kTitle));
    }
    return {};
}

static constexpr const char16_t* kQuitQuestion = u"Are you sure you want to quit?";

CMwRoutine CStartPage::QuitIfConfirmed()
{
    if (!IsLocked() && co_await AskYesNo(Menus.BasicDialogs, { .Message = kQuitQuestion })) QuitNow();
}

void CStartPage::SaveProfile() const
{
    if (Menus.App) Menus.App->SaveCurrentProfile();
}

CMwRoutine CStartPage::UnloadIfConfirmed(CMwNodRef<CGameStation> station)
{
    if (!station->HasTitle()) co_return;
    const CMwNodRef<CGameDialogs> dialogs = Menus.BasicDialogs;
    if (station->HasFixedTitle()) co_return co_await ShowMessage(dialogs, u"This station cannot be unloaded.");
    const auto* const titles = GetPlatform()->GetKnownTitles();
    const CFastStringInt name = station->GetTitleDisplayText(titles ? *titles : CGameDrovaTitle::List());
    const CFastStringInt warning =
        FormatArgs(Translated(u"$oWARNING:$o\n\nAll of your progression, rankings, medals, and any persistent data for "
                              u"the title %1 will be erased.\n\nAre you sure you want to unload the station?"),
                   { name });
    // Two questions follow each other, first a plain one and then the warning that names what will
    // be lost. Answering "Keep" to either ends the routine with nothing changed.
    for (const CFastStringInt& question :
         { CFastStringInt(u"Do you want to unload the title from this station?"), warning })
        if (!co_await AskConsent(dialogs, { .Message = question, .Yes = u"Unload", .No = u"Keep" })) co_return;
    // The list is refreshed before the scene is filled from it. If the removal fails, the scene
    // stays as it is, but the profile is saved all the same.
    if (co_await GetPlatform()->RemoveTitleFromStation(station)) {
        GetPlatform()->RefreshStations();
        RefillScene();
    }
    SaveProfile();
}

// Launches the title, after the station has flown to the camera.
CMwRoutine CStartPage::Launch(CMwNodRef<CGameStation> station, CMwNodRef<CGameDrovaTitle> title)
{
    // The scene can disappear during the flight, so the loop below tests it in each frame, and the
    // launch then goes ahead without the rest of the zoom.
    if (m_Scene) {
        CMenuSceneGroup* const stations = m_Scene->GetStations();
        m_Scene->MenuScene.StartZoom(SCoverFlowZoom::Out, stations, stations->FindItemByNode(station.Get()));
    }
    while (m_Scene && !m_Scene->MenuScene.IsZoomIdle()) co_await NextFrame();
    // The title must be in place before the result is set, because the result is what ends the
    // page.
    GetMenus().TitleToLaunch = title;
    Menus.MenuResult = EMenuResult::UseTitle;
}

CMwRoutine CStartPage::LaunchOrChooseTitle(CMwNodRef<CGameStation> station)
{
    if (station->HasTitle()) {
        CMwNodRef<CGameDrovaTitle> title = GetPlatform()->FindTitle(station->ProfileRecord->TitleId);
        if (!title) { // the title's pack is not here, so an empty title stands in for it
            title = new CGameDrovaTitle;
            title->Id = station->ProfileRecord->TitleId;
            title->Name = Widen(title->Id.GetText());
            title->Pack.IsWithoutContent = true;
            if (auto* const titles = GetPlatform()->GetKnownTitles()) titles->push_back(title);
        }
        co_return co_await Launch(station, title);
    }
    const bool isWanted = co_await AskYesNo(
        Menus.BasicDialogs,
        { .Message = u"Do you want to choose a title to load into this station?", .Yes = u"Choose", .No = u"Cancel" });
    if (!isWanted) co_return;
    if (CGamePlayerProfile* const profile = CurrentGame().Profile.Get())
        profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->IncrementStationsCounter();
    // The station stays remembered while the player browses the titles. `OfferToLoadTitle` reads
    // it to learn where the title goes.
    m_StationForNextTitle = station;
    if (m_Scene) m_Scene->MenuScene.FocusGroup(m_Scene->GetBoxCases());
}

CMwRoutine CStartPage::OfferToLoadTitle(CMwNodRef<CGameDrovaTitle> title)
{
    const CGameStations* const stations = GetPlatform()->GetStations();
    const auto holdsIt = [&title](const auto& station) {
        return station->HasTitle() && station->ProfileRecord->TitleId == title->Id;
    };
    const bool hasStations = stations && !stations->empty();
    // A title can be loaded if there is a place for it, that is a station picked before or no
    // stations at all, and if no station holds it yet. With stations but none picked, the dialog
    // opens without the option to load.
    const bool canLoad =
        (m_StationForNextTitle || !hasStations) && !(hasStations && std::ranges::any_of(*stations, holdsIt));
    const u32 answer = co_await WaitForAnswer(&Menus, Menus.Part<CTitleDialog>().DialogDrovaTitle(*title, canLoad));
    if (answer != CDialogLayer::kOk) co_return;
    // The station is null if there are no stations. After a refusal or a failure, the picked
    // station stays remembered, so the player can try another title for it.
    if (!co_await GetPlatform()->InstallTitleInStation(title, m_StationForNextTitle)) co_return;
    GetPlatform()->RefreshStations();
    m_StationForNextTitle = nullptr;
    RefillScene();
    if (m_Scene) m_Scene->MenuScene.FocusGroup(m_Scene->GetStations());
    SaveProfile();
}

// The home page of a title.

// Leaves the title for the start page. If that is not possible, asks whether the player wants to quit the program.
void CStartPage::MenuDrovaSphere_AskQuit()
{
    // Leaving needs somewhere to go: a platform with a choice of titles and a start page among the
    // menus. With a single title, only quitting remains.
    if (GetPlatform() && !GetPlatform()->OffersOnlyOneTitle() && Menus.FindPage("FrameDrovaSphereMain"))
        Menus.MenuResult = EMenuResult::LeaveTitle;
    else if (!IsLocked() && Menus.BasicDialogs)
        Menus.BasicDialogs->DoAskYesNo({ .Message = kQuitQuestion, .OnYes = { *this, &CStartPage::QuitNow } });
}

void CStartPage::MenuHome()
{
    const CGameDrovaTitle* const title = CurrentGame().Title.Get();
    if (title && !title->MenuMainDrovalinkUrl.empty()) return HomePage_Open();
    Menus.Part<CMainPage>().ShowUsualMainPage();
    Menus.CurrentPage = EMenuPage::Home;
}

void CStartPage::HomePage_Open()
{
    const CGameDrovaTitle* const title = CurrentGame().Title.Get();
    // This is also an action of its own and can be called without the test in `MenuHome`.
    if (!title || title->MenuMainDrovalinkUrl.empty()) return;
    if (!Menus.Part<CDrovalinkPages>().ShowDrovalinkPage(CDrovalinkPages::kHome,
                                                         { Widen(title->MenuMainDrovalinkUrl), "" }))
        return Menus.Part<CMainPage>().ShowUsualMainPage(); // the home page could not be shown
    Menus.Part<CMainPage>().ResetMenuState();
    // `OnInputBefore` goes by this value when it decides whether Escape means "back" on the home
    // page.
    Menus.CurrentPage = EMenuPage::WebHome;
}

// Inside the scene, the header shows the game's logo instead of texts.
void CGameCtnMenusDrovaSphere::SetupCardHeader(CGameMenuFrame* frame, const CFastStringInt& title,
                                               const CFastStringInt& subtitle, const CFastString& iconName)
{
    CGameCtnMenus::SetupCardHeader(frame, title, subtitle, iconName);
    CControlBase* const header = FindControlByName(frame, "CardHeader");
    // A missing frame counts as inside the scene if there is one, and then gets the logo.
    const bool hasTexts = !Part<CStartPage>().GetScene() || (frame && CPlatformScene::IsInFrontOfScene(*frame));
    // The base class has already filled in the texts. Only their visibility changes here, and the
    // logo below gets the opposite one, so the header does not show both.
    for (const char* name : { "EnumNat1", "EntryStrInt1", "EntryStrInt2", "QuadBg", "QuadBgHeaderTitle" })
        SetControlVisible(FindControlByName(header, name), hasTexts);
    SetControlVisible(FindControlByName(header, "QuadGameLogo"), !hasTexts);
}
