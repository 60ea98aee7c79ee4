#pragma once

#include "game/menus/menus_part.h"

#include <optional>

class CGameControlGridCard;
class CGameRemoteBuffer;

// The ladder on the Internet page: it ranks the zones inside a zone, or the players there. If there are no zones
// inside, it changes to the players by itself.
class CLadderLists : public CGameMenusPart {
    MW_PART(CLadderLists, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void SetUp(bool reset);
    bool IsZonesLadder() const { return m_IsZonesLadder; }
    CFastStringInt MenuInternet_LadderZonePath;

private:
    void SetUpLadder(const char* frame, bool reset);
    void SetLadderZoneForReload(const CFastStringInt& path);
    void MenuInternetLeague_ShowLadder(bool isZonesLadder);
    void MenuInternetLeague_SwitchLeaguesPlayersLadder();
    void MenuInternetLeague_OnLadderZoneSelected();
    void MenuInternetLeague_OnLadderHierarchyUp();
    void MenuInternetLeague_OnZonesLadderPage(bool isArrivedPageShown);
    void MenuInternetLeague_OnPlayersLadderPage(bool isArrivedPageShown);
    void CorrectRankingCurve(const CGameRemoteBuffer& list);
    CGameControlGridCard* FindGrid(const char* frame) const;
    CFastStringInt GetZoneName() const;

    bool m_IsZonesLadder = true;
    // Whether the ladder showed zones before it changed to the players by itself. Without a value, the ladder has not
    // changed by itself.
    std::optional<bool> m_WasZonesBeforeAutoSwitch;
};
