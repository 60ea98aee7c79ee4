// The part of CGameCtnApp that deals with its menus.
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/application/ctn_app.h"
#include "game/application/input_routing.h"
#include "game/application/module.h"
#include "game/application/switcher.h"
#include "game/menus/ctn_menus.h"
#include "game/menus/menu.h"
#include "game/online/master_server.h"
#include "input/port.h"

void CGameCtnApp::ShowMenus()
{
    if (!Menus || !Menus->Menus) return;
    ShowMenu(Menus->Menus.Get(), true);
    InputRouting->StartPicker();
}

void CGameCtnApp::CloseMenus()
{
    // If the main menu is not displayed, this returns before the current frame and the background
    // are touched.
    if (!Menus || !Menus->Menus || !Menus->Menus->IsDisplayed) return;
    HideMenu(Menus->Menus.Get(), true);
    Menus->CurrentFrame = {};
    if (Menus->Background) Menus->Background->SetEnabled(false);
}

void CGameCtnApp::CloseMenusDialogs()
{
    if (!Menus) return;
    // Each menu is tested first, since HideMenu takes null as the top menu and would close
    // something else.
    for (const auto& dialogs : { Menus->Dialogs, Menus->SystemDialogs })
        if (dialogs && dialogs->IsDisplayed) HideMenu(dialogs.Get(), true);
}

// Uses content that has newly arrived, in menus and on maps. While menus are shown, it also releases unused content, at
// most once in `kPeriod` milliseconds.
void CGameCtnApp::UpdateShownContent()
{
    constexpr u32 kPeriod = 15000;
    if (Game.IsDedicatedServer || (ActiveMenus.empty() && !GetChallenge())) return;
    const u32 now = MwGetTime(EMwClock::Computer);
    // Without menus, or within the period, content is only taken into use. The first call with
    // menus always goes on to the release, as no time is stored yet. The unsigned difference stays
    // right when the clock wraps: from 4294962296 to 5000 it is 10000, still below 15000.
    if (ActiveMenus.empty() || (m_LastContentCleanUpTime && now - *m_LastContentCleanUpTime < kPeriod))
        return UpdatePacksAvailabilityAndUseNow();
    m_LastContentCleanUpTime = now;
    // Lag is allowed just for this slow step, and the former value is put back at the end. A
    // return added in between would leave the flag changed.
    const bool isLagForbidden = std::exchange(CMwCmdBufferCore::s_Instance->IsLagForbidden, false);
    InputRouting->SyncDevices();
    UpdatePacksAvailabilityAndUse(true);
    CMwCmdBufferCore::s_Instance->IsLagForbidden = isLagForbidden;
}

void CGameCtnApp::OnMenuShown(CGameMenu& menu, bool isFirst)
{
    if (Game.IsDedicatedServer) return;
    // Only the first menu pauses the game, before the base class reacts. OnMenuHidden mirrors
    // this: the base class comes first, and the game resumes with the last menu.
    if (isFirst && Switcher && !Switcher->GetIsPaused()) Switcher->Pause();
    CGameApp::OnMenuShown(menu, isFirst);
}

void CGameCtnApp::OnMenuHidden(CGameMenu& menu, bool isLast)
{
    if (Game.IsDedicatedServer) return;
    CGameApp::OnMenuHidden(menu, isLast);
    if (isLast && Switcher && Switcher->GetIsPaused()) Switcher->Resume();
}

bool CGameCtnApp::IsBasicDialogsMenu(const CGameMenu& menu) const
{
    const bool isDialog = Menus && (&menu == Menus->SystemDialogs.Get() || &menu == Menus->Dialogs.Get());
    return isDialog || CGameApp::IsBasicDialogsMenu(menu);
}

bool CGameCtnApp::IsMenuInputFirst() const
{
    // Without the test for null, a missing SystemDialogs would equal the null top menu when
    // nothing is shown.
    return Menus && Menus->SystemDialogs && GetTopMenu() == Menus->SystemDialogs.Get();
}

bool CGameCtnApp::IsCurrencyAvailable() const
{
    const CGameMasterServer* const server = Game.MasterServer.Get();
    return server && server->IsConnected && server->HasFeature("Money");
}
