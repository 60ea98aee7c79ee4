#pragma once

#include "game/menus/menus_part.h"
#include "game/online/request_params.h"

class CGameControlCard;

// The lists of the Internet page, which the master server fills page by page as the player looks at them: servers,
// players and zones of the present zone, and favourite servers from anywhere.
class CInternetLists : public CGameMenusPart {
    MW_PART(CInternetLists, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void SetUp(bool reset);
    // Gives the present zone and filter to the lists of zones, players and servers, and returns these to their first
    // page. MenuInternetLeague_OnRefresh then loads them.
    void MenuInternetLeague_UpdateRequests();
    void MenuInternetLeague_ShowServersOrPlayers(bool servers);
    void MenuInternetLeague_ShowServersSimple(bool showsSuggested);
    void MenuInternetLeague_RefreshServersSimple();
    void MenuInternetLeague_HideFocusedServer();
    void MenuInternetLeague_CleanGrids();

private:
    enum EList : u32 { kZones, kServers, kPlayers, kSimpleServers, kListCount };
    struct SList;
    static const SList kLists[kListCount];
    void SetUpList(EList list, bool reset);
    void SetUpFrame(EList list);
    CGameMasterServerRequestParams MakeParams(EList list) const;

    void OnZonePicked();
    template <EList List> void OnPicked();
    void MenuInternetLeague_SwitchServersPlayers();

    // The Browse functions open a dialog in which the player searches for a server or for a player.
    void MenuInternetLeague_BrowseServers();
    void MenuInternetLeague_BrowsePlayers();
    using FSetSearchText = void (*)(CGameMasterServerRequestParams& params, const CFastStringInt& text);
    void ShowSearchDialog(EList list, const char* type, FSetSearchText setSearchText);

    // The cards of servers and players.
    void MenuInternetLeague_SetupServerCard(CControlBase* serverOrPlayerCard);
    void MenuInternetLeague_OnServerCardFocused(CGameControlCard* serverOrPlayerCard);
    void HidePlayerDetails(CGameControlCard*) { MenuInternetLeague_HideFocusedServer(); }
    void MenuInternetLeague_OnChangeBuddyState(CGameCtnNetServerInfo* player, bool);
    void MenuInternetLeague_OnChangeFavouriteState(CGameCtnNetServerInfo* server, bool);
    CGameControlCard* FindPlayerDetailsCard() const;

    bool m_ShowsSuggested = false; // no page asks for suggested servers
};
