#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/system_overlay.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"
#include "platform/web.h"

// Whoever signs in next finds nothing of the one before. All who keep something for an account stand here; pages and
// dialogs say it themselves: CGameMenusPart::ForgetAccount.
void CGameFlow::OnSignedOut(const CFastStringInt& reason)
{
    App.BuddiesTask.Abort(); // the next one tells his own friends
    App.BuddySwitchTask.Abort();
    if (App.Menus) App.Menus->ForgetAccount();
    App.SystemOverlay->SetToolBarForced(false, CGameSystemOverlay::kNewMessages);
    if (const auto* const session = GetSession(App); session && session->WebResources)
        session->WebResources->ForgetAccount();
    ForgetWebCookies();
    if (!reason.empty()) TellSignedOut(reason);
}
