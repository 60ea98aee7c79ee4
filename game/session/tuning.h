#pragma once

#include "net/form/session_config.h"
#include "net/transfer/params.h"

// Values for networked games. CGameNetwork::ApplyNetworkTuning can replace them, but no code here calls it.
struct SGameNetTuning {
    float ClockThreshold = 2500, UnusedClockSmoothing = 0.8f;
    u32 ClockCatchUpTime = 4000;
    u32 RelayDelay = 1000; // in ms: how much later players of a relay see the game; not used if `Settings.AreApplied`
    u32 PlayerInfosPerForm = 10;
    u32 TimeSyncInterval = 300;  // ms
    u32 SearchPortInterval = 10; // in ms: how long a search for servers waits before it asks the next port
    // In ms: how long a mode's script waits at most until all players have reached a barrier. ShortBarrierTimeOut is
    // for players who are in the game already, or who want to watch, BarrierTimeOut for those still in the menus.
    u32 BarrierTimeOut = 15000, ShortBarrierTimeOut = 4000;
    u32 MaxMapSize = 0x100000; // in bytes; each player has to fetch the map
    u32 MapStallTime = 75000;  // in ms: how long players wait for the map's files without any progress
    CFastString MinClientBuild, MinServerBuild;

    // Settings for everything that the program does on the network.
    SNetSettings Network;
    SNetFileTransferParams Transfers;
    u32 WebStallTime = 30000; // in ms: how long an answer from the web may bring no new data before it fails
    // players who sign in, and players who make an account, wait in line while the master server is busy
    bool HasSignInQueue = true, HasRegistrationQueue = true;
    bool SkipsQueueOncePassed = true; // players who have waited once need not wait again to sign in
};
inline SGameNetTuning g_GameNetTuning;

// `oldest` may be shorter than `build`, such as only the date. The rest of `build` is then not compared.
inline bool IsOlderBuild(std::string_view build, std::string_view oldest)
{
    return build.substr(0, oldest.size()) < oldest;
}
