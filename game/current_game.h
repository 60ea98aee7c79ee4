#pragma once

#include "core/nod_link.h"
#include "game/identifier.h"

// What the running game holds, for all who only look: links that are empty where there is nothing. The application has
// one and makes it the current one. Without an application there is an empty one, which tests fill.
struct SCurrentGame {
    ~SCurrentGame()
    {
        if (s_Current == this) s_Current = nullptr;
    }
    void MakeCurrent() { s_Current = this; }

    CMwNodLink<CGamePlayerProfile> Profile = {};
    CMwNodLink<CGamePlayerInfo> LocalPlayer = {};
    CMwNodLink<CGameCtnChallenge> Map = {};
    CMwNodLink<CGameDrovaTitle> Title = {};
    CMwNodLink<CGameCtnCatalog> Catalog = {};
    CMwNodLink<CGameLeagueManager> Zones = {}; // of players and authors
    CMwNodLink<CGameDialogs> Dialogs = {};
    CMwNodLink<CGameMasterServer> MasterServer = {};
    CMwNodLink<CGameAdvertising> Advertising = {};

    CMwNodLink<CGameResources> Resources = {};
    CMwNodLink<CPlugBitmap> DefaultAvatar = {}; // also the likeness of tags; without it players have no pictures
    CMwNodLink<CSystemFid> DefaultMusic = {};   // of maps, until their own has arrived
    SGameCtnIdentifier DefaultVehicle = {};     // of maps without their own

    bool IsServer = false; // nobody sits before it
    bool IsConnectedToMasterServer = false;
    bool RefusesCustomData = false; // of other players

private:
    friend SCurrentGame& CurrentGame();
    static inline SCurrentGame* s_Current = nullptr;
};

inline SCurrentGame& CurrentGame()
{
    static SCurrentGame s_None;
    return SCurrentGame::s_Current ? *SCurrentGame::s_Current : s_None;
}
