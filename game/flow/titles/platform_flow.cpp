#include "game/flow/titles/platform_flow.h"

#include "game/application/title_core.h"
#include "game/flow/main_loop.h"
#include "game/flow/titles/edit_packs.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/load.h"
#include "game/flow/titles/menu_look.h"
#include "game/flow/titles/stations.h"
#include "game/map/lists/campaign.h"
#include "game/menu_pages/solo/campaign_page.h"
#include "game/session/network.h"

#include <algorithm>

// Gets the profile, and then renews the list of stations if there is one, because new stations may have come with the
// profile.
CMwRoutine CPlatformFlow::GetOnlineProfileFromInternet()
{
    co_await CGameFlow::GetOnlineProfileFromInternet();
    if (!m_App.Stations.empty()) m_App.RefreshStations();
}

// Loads StartupDrovaTitle if the program offers only this title. Otherwise unloads the title that the slides of the
// intro may have left loaded.
CMwRoutineOf<bool> CPlatformFlow::AfterStartUp()
{
    FTitle own = m_App.StartupDrovaTitle.IsAssigned() ? m_App.FindTitle(m_App.StartupDrovaTitle) : nullptr;
    if (own)
        co_await LoadAndSetupDrovaTitle(m_App, own);
    else if (m_App.LoadedDrovaTitle)
        co_await UnloadAndTeardownDrovaTitle(m_App);
    co_return false;
}

CMwRoutineOf<bool> CPlatformFlow::LocalLoopPrepare()
{
    return m_App.LoadedCore ? m_App.LoadedCore->LocalLoopPrepare() : CGameFlow::LocalLoopPrepare();
}
CMwRoutineOf<CGameFlow::SPlayed> CPlatformFlow::LocalLoopAfterPlay()
{
    return m_App.LoadedCore ? m_App.LoadedCore->LocalLoopAfterPlay(*this) : CGameFlow::LocalLoopAfterPlay();
}

// Loads TitleToLaunch: the title that the player has chosen on a page, or that a waiting network game needs. If there
// is none, the loaded title counts.
CMwRoutineOf<bool> CPlatformFlow::GetTitleReady()
{
    auto& menus = static_cast<CGameCtnMenusDrovaSphere&>(*m_App.Menus);
    FTitle title = menus.TitleToLaunch ? menus.TitleToLaunch : m_App.LoadedDrovaTitle;
    if (!title) {
        co_await Tell(m_App, u"Title not found.");
        co_return false;
    }
    if (title != m_App.LoadedDrovaTitle && !FindStation(m_App, title->Id)) {
        menus.TitleToLaunch = nullptr;
        const auto name = CGameDrovaTitle::GetTitleDisplayText(title->Id, m_App.DrovaTitles);
        co_await Tell(m_App, u"The title %1 is not installed into a station.", name);
        co_return false;
    }
    const bool isReady = co_await LoadAndSetupDrovaTitle(m_App, title);
    menus.TitleToLaunch = isReady ? title : nullptr;
    co_return isReady;
}

CMwRoutineOf<EMenuNext> CPlatformFlow::UpdateGame_ExecMenuResult(EMenuResult result)
{
    using enum EMenuResult;
    auto& menus = static_cast<CGameCtnMenusDrovaSphere&>(*m_App.Menus);
    if (result == LeaveTitle) {
        ApplyTitleMenuSkin(m_App, nullptr);
        menus.CurrentPage = EMenuPage::Start;
        co_return EMenuNext::MainMenu;
    }
    if (result == EditPacks) {
        SetGameState(kStateSkinEditor); // as in the skin editor, links that the player opens wait until it is left
        co_await ::EditPacks(m_App);
        co_return EMenuNext::MainMenu;
    }
    constexpr EMenuResult kOfTitles[] = { PlayAsAsked, UseTitle, Solo, LocalGames, Online, Editors, Profile };
    if (std::ranges::find(kOfTitles, result) == std::end(kOfTitles))
        co_return co_await CGameFlow::UpdateGame_ExecMenuResult(result);
    // Without a title, the session first asks the server which title it plays. The result PlayAsAsked then comes once
    // more, to load this title and to join the server.
    const bool hasTitle = menus.TitleToLaunch || m_App.LoadedDrovaTitle;
    if (result == PlayAsAsked && !hasTitle && m_App.ServerRequest.Kind == SGameServerRequest::Join)
        co_return EMenuNext::NotHandled;
    const bool isBack = menus.TitleToLaunch && menus.TitleToLaunch == m_App.LoadedDrovaTitle;
    // A tool may make another request while the title is being loaded. The new request then replaces this one.
    SGameServerRequest request = std::exchange(m_App.ServerRequest, {});
    if (!co_await GetTitleReady()) {
        if (m_App.Network) m_App.Network->PendingJoin.reset();
        co_return EMenuNext::MainMenu;
    }
    if (m_App.ServerRequest.Kind == SGameServerRequest::None) m_App.ServerRequest = std::move(request);
    if (result == UseTitle) {
        if (isBack) ApplyTitleMenuSkin(m_App, m_App.LoadedDrovaTitle.Get());
        menus.CurrentPage = EMenuPage::Home;
        co_return EMenuNext::MainMenu;
    }
    if (result == Solo && m_App.TitleCampaign) {
        menus.Part<CCampaignPage>().OpenCampaign(m_App.TitleCampaign.Get(), CCampaignPage::EForm::Solo);
        co_return EMenuNext::MainMenu;
    }
    if (result == LocalGames && !(m_App.LoadedCore && m_App.LoadedCore->WithLocalMultiplayer)) {
        menus.MenuResult = PlayInLan;
        co_return EMenuNext::NextResult;
    }
    co_return EMenuNext::NotHandled; // the title is loaded, so RunMenuResult can carry out `result`
}
