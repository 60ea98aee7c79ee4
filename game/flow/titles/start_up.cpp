// How the platform begins and ends.
#include "core/log.h"
#include "core/text/format.h"
#include "game/application/switcher.h"
#include "game/application/title_core.h"
#include "game/flow/main_loop.h"
#include "game/flow/titles/compute_shadows.h"
#include "game/flow/titles/install.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/load.h"
#include "game/flow/titles/platform_flow.h"
#include "game/flow/titles/stations.h"
#include "game/menus/system_overlay.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/downloads.h"

CGameDrovaSphere::CGameDrovaSphere()
{
    const CMwNodRef<CGameCtnMenusDrovaSphere> menus = new CGameCtnMenusDrovaSphere;
    menus->Platform = this;
    Menus = menus.Get();
    UseListedCollectionsOnly = true; // titles bring their collections, so the data folder is not searched for others
    Switcher = new CGameSwitcher(*this);
    Flow = std::make_shared<CPlatformFlow>(*this);
}

CGameDrovaSphere::~CGameDrovaSphere()
{
    CGameDrovaSphere::Shutdown();
    static_cast<CGameCtnMenusDrovaSphere&>(*Menus).Platform = nullptr;
    // The switcher is destroyed here and not by the base class, because it ends modules that may still use this class.
    Switcher = {};
}

void CGameDrovaSphere::Start()
{
    CGameCtnApp::Start();
    if (const auto downloads = GetDownloads(*this))
        downloads->MountPack = [this](CSystemFid& file) { return MountPack(file); };
}

void CGameDrovaSphere::Shutdown()
{
    m_AddFavouriteTask.Abort();
    CGameCtnApp::Shutdown();
    NewPackOfTitle = {};
    UnloadTitle(*this);
    TestedTitle = {};
    Stations.clear();
    DrovaTitles.clear();
    TitleData.Uninstall();
    Packs.UninstallAll();
}

// Saves all that the player has reached, and then unloads the title.
CMwRoutine CGameDrovaSphere::ResetSessionForProfile()
{
    co_await CGameCtnApp::ResetSessionForProfile();
    UnloadTitle(*this);
}

static CMwRoutine QuitWithoutTitle(CGameDrovaSphere& app, CFastString id)
{
    if (app.Game.IsDedicatedServer) Log("The title " + id + " cannot be played: the server ends.");
    co_await QuitGame(app);
}

// Loads StartupDrovaTitle, the title that the program is for. The program quits if this title cannot be played.
static CMwRoutine LoadStartupTitle(CGameDrovaSphere& app)
{
    FTitle title = app.FindTitle(app.StartupDrovaTitle);
    const CFastString id = app.StartupDrovaTitle.GetText();
    if (title)
        co_await LoadAndSetupDrovaTitle(app, title);
    else {
        co_await Tell(app, u"Could not find the title %1.", Widen(id));
        app.StartupDrovaTitle = {};
    }
    if (!IsTitlePlayable(app)) co_await QuitWithoutTitle(app, id);
}

// Loads the only title that there is. The program is then for this title, as if the command line had named it. If
// loading fails, a dedicated server ends, and players go on with the start page.
static CMwRoutine LoadOnlyTitle(CGameDrovaSphere& app)
{
    FTitle title = app.DrovaTitles[0];
    if (co_await LoadAndSetupDrovaTitle(app, title))
        app.StartupDrovaTitle = title->Id;
    else if (app.Game.IsDedicatedServer)
        co_await QuitWithoutTitle(app, title->GetTitleId());
}

static CMwRoutine LoadTitles(CGameDrovaSphere& app, CMwRoutine scanContent)
{
    const CFastStringInt named = app.CommandLine.GetOptionText("/title");
    if (!named.empty()) app.StartupDrovaTitle.SetText(ToUtf8(named));
    app.Packs.ScanAndInstall(); // packs come first, because they bring maps and blocks
    co_await std::move(scanContent);
    app.ScanDiskForDrovaTitles();
    app.SystemOverlay->HideDelay = 500;
    if (app.CommandLine.FindOption("/computeallshadows")) {
        co_await ComputeAllChallengeShadowsByTitle(app);
        co_await QuitGame(app);
    }
    AddTitlesFromPacks(app);
    if (app.StartupDrovaTitle.IsAssigned()) {
        co_await LoadStartupTitle(app);
        co_return;
    }
    co_await FetchTitlesOfStations(app);
    CreateStations(app);
    if (app.DrovaTitles.size() == 1) co_await LoadOnlyTitle(app);
}
CMwRoutine CGameDrovaSphere::InitAfterProfiles() { return LoadTitles(*this, CGameCtnApp::InitAfterProfiles()); }
