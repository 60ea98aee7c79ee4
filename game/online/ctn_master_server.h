#pragma once

#include "game/online/master_server.h"

struct SGameRemotePageRequest;

// The client of the master server for games on maps. It fetches lists of servers, players, zones and rankings, page by
// page.
class CGameCtnMasterServer : public CGameMasterServer {
    MW_CLASS(CGameCtnMasterServer, CGameMasterServer)

    CGameCtnMasterServer();
    CMwNodRef<CNetMasterHost> CreateHost() const override;

private:
    void GetServerOrZoneSearchPage(SGameRemotePageRequest& page);
    void GetFindPage(SGameRemotePageRequest& page);
    void GetRankingPage(SGameRemotePageRequest& page);
    void GetPlayersInGroupPage(SGameRemotePageRequest& page);
};
