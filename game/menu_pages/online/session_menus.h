#pragma once

#include "game/menus/menus_part.h"
#include "game/session/rounds/surroundings.h"

class CGameCtnNetwork;

// What the session asks of the menus while the player looks for a game, or makes one. Its pages give their results
// here.
class CSessionMenus : public CGameMenusPart, public SGameNetMenus {
    MW_PART(CSessionMenus, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // The session has the menus for as long as this lives.
    class CUse {
    public:
        CUse(CGameCtnMenus& menus, CGameNetwork& network);
        CUse(const CUse&) = delete;
        ~CUse();

    private:
        const CMwNodRef<CGameCtnMenus> m_Menus;
        CMwNodRef<CGameCtnNetwork> m_Session;
    };

    // Where servers are looked for, else in the local network. Whoever is online may do either.
    static bool IsOnInternet();
    void ShowServers(); // again

    void Join(CGameNetServerInfo& server);
    void ForgetResult();
    CGameCtnMenus::CAnswer OpenSearch; // of a server or a player, while it is open

    void ShowInternetPage(bool searchesAnew) override;
    void ShowLanPage() override;
    void SetSearching(bool isSearching) override;
    void OnServersChanged() override;
    EMenuResult TakeResult() override;
    CMwNodRef<CGameNetServerInfo> GetSelectedServer() override { return MenuResultServer; }
    CMwRoutineOf<EMenuResult> ShowServerInfoCard() override;
    CMwRoutineOf<std::optional<EGameRole>> AskHowToJoin(CMwNodRef<CGameNetServerInfo> server, EGameRole wanted,
                                                        bool isOnInternet) override;
    void ShowLoadingPage(bool isShown) override;

private:
    static constexpr u32 kAsSpectator = 3;
    void ForgetServer(); // that the player has begun to make

    CMwNodRef<CGameNetServerInfo> MenuResultServer;
};
