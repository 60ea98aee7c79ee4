#pragma once

#include "game/online/master_server.h"

struct SGameRemotePageRequest;

// The master server of games on maps. It lists servers, players, zones and rankings by pages.
class CGameCtnMasterServer : public CGameMasterServer {
    MW_CLASS(CGameCtnMasterServer, CGameMasterServer)

    CGameCtnMasterServer();
    CMwNodRef<CNetMasterHost> CreateHost() const override;

private:
    void GetSearchPage(SGameRemotePageRequest& page);
    void GetFindPage(SGameRemotePageRequest& page);
    void GetRankingPage(SGameRemotePageRequest& page);
    void GetGroupPage(SGameRemotePageRequest& page);
};
