#pragma once

#include "game/menus/menus_part.h"

#include <optional>

class CGameControlGridCard;

// The page on which players find each other on the Internet. They go from zone to zone and see who is there, or they
// only see their favourite servers or the ladder.
//   internet_lists.h   servers, players and zones
//   server_filters.h   which servers, players and zones the lists show
//   ladder_lists.h     the ladder
class CInternetPage : public CGameMenusPart {
    MW_PART(CInternetPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;
    void OnScoresChanged() override { MenuInternetLeague_UpdateRankings(); }
    void ForgetAccount() override { MenuInternet_ZoneStack.clear(); } // else the next player would start in these zones

    // Shows the page. If `startsAtInitialZones` is false, the page shows the same zone as at the last visit.
    void MenuInternetLeague_Init(bool startsAtInitialZones);
    // Loads the visible lists again, except favourite and suggested servers.
    void MenuInternetLeague_OnRefresh();
    void MenuInternetLeague_UpdateRankings();
    bool MenuInternetLeague_JoinServer(CMwNod& item); // false if `item` is no server or player

    CControlBase* Find(const char* control) const;
    CGameControlGridCard* FindGrid(const char* list) const;
    bool IsListVisible(const char* list) const;
    void ReloadIfVisible(const char* list);

    CFastStringInt MenuInternet_RootZonePath, MenuInternet_BrowseZonePath;
    float LadderPoints = 0; // the player's points on the ladder

private:
    enum class EView : s32 { Rankings = -1, All, Favourites };
    void MenuInternetLeague();
    void MenuInternetLeague_OnAll();
    void MenuInternetLeague_OnFavorites();
    void MenuInternetLeague_OnRankings();
    void MenuInternetLeague_OnCreate();
    void MenuInternetLeague_OnBack();
    void MenuInternetLeague_OnRefreshSimple();
    void MenuInternetLeague_OnHierarchyUp();
    void MenuInternetLeague_OnHierarchyItemSelected();
    void MenuInternetLeague_SetView(EView view);
    void RememberView() const;
    void SetInitialZones();
    void BrowseZone();
    CFastStringInt GetZoneName() const;
    CFastStringInt GetZoneDescription() const;
    CGameMenuFrame* GetFrame() const { return Menus.FindPage("FrameInternetLeague"); }

    struct SZoneLevel {
        CFastStringInt Name, Description;
    };
    std::vector<SZoneLevel> MenuInternet_ZoneStack; // the zones that lead to the present one, which is the last
    CFastStringInt MenuInternet_Path;               // the path of the present zone, as players read it
    EView m_View = EView::All;
    // The time of the last click that opened a zone, in ms. Further clicks are ignored for ZoneClickInterval seconds.
    std::optional<u32> m_LastAcceptedZoneClick;
};
