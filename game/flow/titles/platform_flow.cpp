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

// His stations may have come with it.
CMwRoutine CPlatformFlow::GetOnlineProfileFromInternet()
{
    co_await CGameFlow::GetOnlineProfileFromInternet();
    if (!m_App.Stations.empty()) m_App.RefreshStations();
}

CMwRoutineOf<bool> CPlatformFlow::LocalLoopPrepare()
{
    m_App.MapOverrides = nullptr; // of a game that the player has hosted
    return m_App.LoadedCore ? m_App.LoadedCore->LocalLoopPrepare() : CGameFlow::LocalLoopPrepare();
}
CMwRoutineOf<CGameFlow::SPlayed> CPlatformFlow::LocalLoopAfterPlay()
{
    return m_App.LoadedCore ? m_App.LoadedCore->LocalLoopAfterPlay(*this) : CGameFlow::LocalLoopAfterPlay();
}

// Results of the start page and the title's own.
enum ETitleResult : u32 {
    kJoin = 39,
    kLeave = 60,
    kEditPacks,
    kUseTitle = 62,
    kSolo,
    kLocal,
    kOnline,
    kEditors,
    kProfile
};

// The page where the player chose it said which; on those of a title it is that one.
CMwRoutineOf<bool> CPlatformFlow::GetTitleReady()
{
    auto& menus = static_cast<CGameCtnMenusDrovaSphere&>(*m_App.Menus);
    FTitle title = menus.TitleToLaunch ? menus.TitleToLaunch : m_App.LoadedDrovaTitle;
    if (!title) {
        co_await Tell(m_App, u"Title not found.");
        co_return false;
    }
    if (title != m_App.LoadedDrovaTitle && !FindStation(m_App, title->Id)) {
        const auto name = CGameDrovaTitle::GetTitleDisplayText(title->Id, m_App.DrovaTitles);
        co_await Tell(m_App, u"The title %1 is not installed into a station.", name);
        co_return false;
    }
    const bool isReady = co_await LoadAndSetupDrovaTitle(m_App, title);
    menus.TitleToLaunch = isReady ? title : nullptr;
    co_return isReady;
}

CMwRoutineOf<EMenuNext> CPlatformFlow::UpdateGame_ExecMenuResult(u32 result)
{
    auto& menus = static_cast<CGameCtnMenusDrovaSphere&>(*m_App.Menus);
    if (result == kLeave) {
        ApplyTitleMenuSkin(m_App, nullptr);
        menus.CurrentPage = 31;
        co_return EMenuNext::MainMenu;
    }
    if (result == kEditPacks) {
        co_await EditPacks(m_App);
        co_return EMenuNext::MainMenu;
    }
    if (result != kJoin && (result < kUseTitle || result > kProfile))
        co_return co_await CGameFlow::UpdateGame_ExecMenuResult(result);
    // The session asks the server, and comes back for its title.
    const bool hasTitle = menus.TitleToLaunch || m_App.LoadedDrovaTitle;
    if (result == kJoin && !hasTitle && m_App.ServerRequest.Kind == SGameServerRequest::Join)
        co_return EMenuNext::NotHandled;
    const bool isBack = menus.TitleToLaunch && menus.TitleToLaunch == m_App.LoadedDrovaTitle;
    if (!co_await GetTitleReady()) {
        m_App.RefuseTitleRequest();
        co_return EMenuNext::MainMenu;
    }
    if (result == kUseTitle) {
        if (isBack) ApplyTitleMenuSkin(m_App, m_App.LoadedDrovaTitle.Get());
        menus.CurrentPage = 30;
        co_return EMenuNext::MainMenu;
    }
    if (result == kSolo && m_App.TitleCampaign) {
        menus.Part<CCampaignPage>().OpenCampaign(m_App.TitleCampaign.Get(), CCampaignPage::EForm::Solo);
        co_return EMenuNext::MainMenu;
    }
    if (result == kLocal && !(m_App.LoadedCore && m_App.LoadedCore->WithLocalMultiplayer)) {
        menus.MenuResult = 33; // in the local network
        co_return EMenuNext::NextResult;
    }
    co_return EMenuNext::NotHandled; // as in other games
}
