#include "game/application/content/start_up.h"

#include "game/application/content/countries.h"
#include "game/application/content/media.h"
#include "game/application/ctn_app.h"
#include "game/menus/system_overlay.h"

CMwRoutine LoadStartUpData(CMwNodRef<CGameCtnApp> app)
{
    ScanAvatars(*app);
    app->Countries->Load();
    co_await NextFrame();
    constexpr u32 kWhileLoading = 2;
    app->SystemOverlay->SetToolBarForced(false, kWhileLoading);
}
