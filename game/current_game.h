#pragma once

#include "core/nod_link.h"
#include "game/identifier.h"

// What the running game holds. A link is null if there is nothing. The application has an instance, and makes it the
// current one. Without an application there is an empty one, which tests fill.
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
    CMwNodLink<CGameLeagueManager> WorldZones = {}; // where players and authors come from
    CMwNodLink<CGameDialogs> Dialogs = {};
    CMwNodLink<CGameMasterServer> MasterServer = {};
    CMwNodLink<CGameAdvertising> Advertising = {};

    CMwNodLink<CGameResources> Resources = {};
    // Shown for players, and for their awards (CGamePlayerTagData), that have no picture of their own. If it is null,
    // their own pictures are not shown either.
    CMwNodLink<CPlugBitmap> DefaultAvatar = {};
    CMwNodLink<CSystemFid> PlaceholderMusic = {}; // heard on maps until their own music has arrived
    SGameCtnIdentifier DefaultVehicle = {};       // driven on maps that have no vehicle of their own

    bool IsDedicatedServer = false; // runs without graphics: no player sits here
    bool IsConnectedToMasterServer = false;
    bool RefusesCustomData = false; // refuses custom data of other players

private:
    friend SCurrentGame& CurrentGame();
    static inline SCurrentGame* s_Current = nullptr;
};

inline SCurrentGame& CurrentGame()
{
    static SCurrentGame s_None;
    return SCurrentGame::s_Current ? *SCurrentGame::s_Current : s_None;
}
