#pragma once

#include "game/session/network.h"

class CGamePlaygroundScript;
class CSystemPackDesc;
class SGameModeServices;

// Networked games on maps.
class CGameCtnNetwork : public CGameNetwork {
    MW_CLASS(CGameCtnNetwork, CGameNetwork)

    using CGameNetwork::CGameNetwork;
    ~CGameCtnNetwork() override;

    CMwNodRef<CGameNetPlayerInfo> CreatePlayerInfo() override;
    CMwNodRef<CGameNetServerInfo> CreateServerInfo() override;

    CFastString CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const override;
    CFastString CheckPlayer(const CGameNetPlayerInfo& player) const override;
    CFastString CheckMap(const CSystemPackDesc& map) const; // why players could not fetch it; empty: they can
    bool AdmitPlayer(CGameNetPlayerInfo& player) override;
    void OnPlayerLeft(CGameNetPlayerInfo& player) override;
    void UpdatePlayerCounts();

    void Tick() override;

    CMwNodRef<CGamePlaygroundScript> ModeScript; // while one rules the game
    SGameModeServices* ModeServices = nullptr;   // null: no ladder, no teams, no editor

private:
    void SendTimeSync();
};
