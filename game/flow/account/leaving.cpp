#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/drovalink/browser.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/system_overlay.h"
#include "game/session/ctn_network.h"
#include "game/session/web/web_resources.h"
#include "platform/web.h"

// Clears what the running game keeps for an account, so that the player who signs in next finds nothing of it. If new
// code keeps something for an account, clear that here, too. Pages and dialogs override CGameMenusPart::ForgetAccount
// instead.
void CGameFlow::OnSignedOut(const CFastStringInt& reason)
{
    App.UpdateBuddiesTask.Abort(); // this task is about the friends of the player who leaves
    App.BuddySwitchTask.Abort();
    if (App.Menus) App.Menus->ForgetAccount();
    App.SystemOverlay->SetToolBarForced(false, CGameSystemOverlay::kForcedByNewMessages);
    if (const auto& browser = App.SystemOverlay->GetDrovalinkBrowser()) browser->ForgetPages();
    App.SystemOverlay->SetTavokLiveSubPage({}); // the news may greet the player by name
    if (const auto* const session = GetSession(App); session && session->WebResources)
        session->WebResources->ForgetAccount();
    ForgetWebCookies();
    if (!reason.empty()) ShowSignedOut(reason);
}
