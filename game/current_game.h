#pragma once

#include "core/nod_link.h"
#include "game/identifier.h"

// What the running game holds. A link is null if the game has no such object. The application has an instance of
// SCurrentGame, and makes it the current one. Without an application, the current instance is an empty one, which tests
// fill.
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
    CMwNodLink<CGameLeagueManager> WorldZones = {}; // countries and other zones of the world in which players live
    CMwNodLink<CGameDialogs> Dialogs = {};
    CMwNodLink<CGameMasterServer> MasterServer = {};
    CMwNodLink<CGameAdvertising> Advertising = {};

    CMwNodLink<CGameResources> Resources = {};
    // The picture of players and awards (CGamePlayerTagData) that have none of their own. If DefaultAvatar is null, the
    // own pictures of players and awards are not shown either.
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
