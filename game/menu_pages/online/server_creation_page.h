#pragma once

#include "game/menus/menus_part.h"

#include <array>

// How a server is to be that the player makes: its name, its places, who may join. What he has set is in the session,
// and in his profile from one server to the next. Then he chooses the maps.
class CServerCreationPage : public CGameMenusPart {
    MW_PART(CServerCreationPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void CreateServer();                 // at once when its maps are chosen already
    void Forget() { m_IsBegun = false; } // the next server is another one

private:
    void MenuMultiPlayerNetworkCreate();
    void MenuMultiPlayerNetworkCreate_ShowPasswords();
    void MenuMultiPlayerNetworkCreate_UpdateFrame();
    void MenuMultiPlayerNetworkCreate_LoadFromProfile();
    bool MenuMultiPlayerNetworkCreate_SaveToProfile(); // false: something does not fit
    void MenuMultiPlayerNetworkCreate_OnBack();
    void MenuMultiPlayerNetworkCreate_OnAdvanced();
    void MenuMultiPlayerNetworkCreate_OnStart();

    CGameMenuFrame* GetFrame() const { return Menus.FindPage("FrameNetworkCreate"); }
    CGameCtnNetServerInfo* GetServerInfo() const;

    std::array<CFastStringInt, 3> m_ShownPasswords; // as the page began
    bool m_IsBegun = false;                         // its maps are still to be chosen
};
