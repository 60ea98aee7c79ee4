#include "game/application/content/start_up.h"

#include "game/application/content/caches.h"
#include "game/application/content/catalog.h"
#include "game/application/content/countries.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/translated.h"
#include "game/menus/dialogs.h"
#include "game/menus/system_overlay.h"

CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app)
{
    ScanAvatars(*app);
    app->Countries->Load();
    co_await NextFrame();
    constexpr u32 kWhileLoading = 2;
    app->SystemOverlay->SetToolBarForced(false, kWhileLoading);
}

CMwRoutine ScanContent(CMwNodRef<CGameCtnApp> app)
{
    constexpr struct {
        float Progress; // before it
        const char16_t* Text;
        void (*Scan)(CGameCtnApp&);
    } kSteps[] = {
        { 0.2f, u"|LoadingProgress|(scanning blocks)", BuildCatalog },
        { 0.4f, u"|LoadingProgress|(scanning skins)", ScanUserMedia },
        { 0.45f, u"|LoadingProgress|(scanning lightmaps)", [](CGameCtnApp&) { ScanLightMapCache(); } },
    };
    CGameDialogs& dialogs = *app->BasicDialogs;
    for (const auto& [progress, text, scan] : kSteps) {
        dialogs.SetWaitProgress(progress, Translated(text));
        co_await NextFrame();
        scan(*app);
    }
    dialogs.SetWaitProgress(1, {});
}
