#pragma once

#include "game/session/network.h"

class CGameInputRelay;
class CGamePlaygroundScript;
class CSystemPackDesc;
class SGameModeServices;

// Networked games on maps.
class CGameCtnNetwork : public CGameNetwork {
    MW_CLASS(CGameCtnNetwork, CGameNetwork)

    CGameCtnNetwork(CGameMasterServer* masterServer, CGameCtnApp* app);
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
    void OnPlaygroundSyncForm(CGameNetFormPlaygroundSync& form, u8 sender) override;

    std::unique_ptr<CGameInputRelay> InputRelay; // kinds of games may have their own: play/input_relay.h

    CMwNodRef<CGamePlaygroundScript> ModeScript; // while one rules the game
    SGameModeServices* ModeServices = nullptr;   // null: no ladder, no teams, no editor

private:
    void SendTimeSync();
};
