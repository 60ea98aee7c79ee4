/*
 * Keeps the shown menus in a list sorted by priority, together with their overlays, sounds and
 * input. ShowMenu and HideMenu change the list first and then call OnMenuShown or OnMenuHidden,
 * which switch what depends on whether menus are open at all. Since these calls can change the
 * list again, both methods look at the menu's state once more afterwards.
 */
#include "audio/port.h"
#include "control/base.h"
#include "game/application/app.h"
#include "game/application/input_routing.h"
#include "game/application/links.h"
#include "game/application/menu_sounds.h"
#include "game/menus/dialogs.h"
#include "game/menus/load_progress.h"
#include "game/menus/menu.h"
#include "hms/view/viewport.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// A dialog lies above a menu, whichever was shown first.
static u32 GetOverlayPriority(const CGameMenu& menu)
{
    switch (menu.MenuOrder) {
    case CGameMenu::EMenuOrder::GameDialog:
        return 8;
    case CGameMenu::EMenuOrder::SystemDialog:
        return 12;
    case CGameMenu::EMenuOrder::BasicDialog:
        return 13;
    default:
        return 6;
    }
}

CGameMenu* CGameApp::GetTopMenu() const { return ActiveMenus.empty() ? nullptr : ActiveMenus.back().Get(); }

// Showing and hiding menus. ShowMenu and HideMenu call code that may show and hide menus itself.

void CGameApp::ShowMenu(CGameMenu* menu, bool playSound)
{
    if (!menu) return;
    // Keeps the menu alive while the calls below run, even if one of them hides it.
    const CMwNodRef<CGameMenu> held = menu;
    const bool isShownAlready = std::ranges::count(ActiveMenus, held) > 0;
    if (playSound) Sounds->OnShow(*menu, isShownAlready);
    if (isShownAlready) return;
    menu->IsDisplayed = true;
    menu->Viewport = Viewport;
    // ActiveMenus is sorted by priority, so that the menu above all others is the last one, which gets the input.
    const auto getPriority = [](const CMwNodRef<CGameMenu>& each) { return GetOverlayPriority(*each); };
    // The place is after all menus of the same priority, so the newest of them is on top. With
    // priorities 6, 6 and 13, a new menu of 8 comes third, below the 13.
    ActiveMenus.insert(std::ranges::upper_bound(ActiveMenus, getPriority(held), {}, getPriority), held);
    Sounds->StartMusicOf(*menu);
    OnMenuShown(*menu, ActiveMenus.size() == 1);
    CHmsZoneOverlay& zone = *menu->Overlay->GetZone();
    // OnMenuShown may have hidden the menu again, or its zone may be in the viewport already. In
    // both cases, no zone must be added.
    if (!menu->IsDisplayed || !Viewport || Viewport->FindOverlayZone(zone)) return;
    Viewport->AddOverlayZone(zone, GetOverlayPriority(*menu));
    menu->Overlay->SetVisible(true);
}

void CGameApp::HideMenu(CGameMenu* menu, bool playSound)
{
    // Without a menu, the topmost one is hidden. The reference is needed because the list may have
    // held the last one.
    const CMwNodRef<CGameMenu> held = menu ? menu : GetTopMenu();
    if (!held || std::erase(ActiveMenus, held) == 0) return;
    held->IsDisplayed = false;
    held->Overlay->SetVisible(false);
    if (Viewport) Viewport->RemoveOverlayZone(*held->Overlay->GetZone());
    if (playSound) Sounds->OnHide(*held);
    Sounds->StopMusicOf(*held);
    OnMenuHidden(*held, ActiveMenus.empty());
    // If OnMenuHidden has shown the menu again, its frames have to stay open.
    if (!held->IsDisplayed) held->CloseFrames();
    // The list is read anew here, since a menu may have been shown in the meantime.
    if (ActiveMenus.empty() && AudioPort) AudioPort->DestroyOneShotSounds(false);
}

bool CGameApp::IsBasicDialogsMenu(const CGameMenu& menu) const { return &menu == BasicDialogs->Dialogs.Get(); }

void CGameApp::OnMenuShown(CGameMenu&, bool isFirst)
{
    if (isFirst) Sounds->ApplyMenuBalance();
    // The list decides, not the mere fact that a menu was shown, so the input matches what is open
    // now.
    InputRouting->SetHasMenus(!ActiveMenus.empty());
    InputRouting->StartPicker();
    if (LoadProgress) LoadProgress->Finish();
    if (Viewport) CHmsViewport::s_IsDrawingDisabled = false;
}

void CGameApp::OnMenuHidden(CGameMenu&, bool isLast)
{
    if (isLast) Sounds->RemoveMenuBalance();
    LinkHandler->PointedAddress.clear();
    InputRouting->SetHasMenus(!ActiveMenus.empty());
}
