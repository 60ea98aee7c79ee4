#pragma once

#include "net/form/session_config.h"
#include "net/transfer/params.h"

// What titles and the master server may set differently.
struct SGameNetTuning {
    float ClockThreshold = 2500, ClockSmoothing = 0.8f;
    u32 ClockLookahead = 4000;
    u32 RelayDelay = 1000; // ms: by so much the players of a relay are behind
    u32 PlayerInfosPerForm = 10;
    u32 TimeSyncInterval = 300; // ms
    u32 SearchInterval = 10;    // ms, between the ports of a search
    u32 BarrierTimeOut = 15000,
        BarrierExcuse = 4000;  // ms, of modes: from then on nobody, or who only watches, is awaited
    u32 MaxMapSize = 0x100000; // bytes that each player has to fetch
    u32 MapWait = 75000;       // ms, for that
    CFastString MinClientBuild, MinServerBuild;

    // For all that the program does on the network
    SNetSettings Network;
    SNetFileTransferParams Transfers;
    u32 WebTimeout = 30000;                          // ms
    bool HasQueue = true, HasQueueToRegister = true; // players wait in line where the master server is busy
    bool HasQueueOnce = true;                        // and not again when they come back
};
inline SGameNetTuning GameNetTuning;

// Only as many characters count as the oldest build has that may still take part.
inline bool IsOlderBuild(std::string_view build, std::string_view oldest)
{
    return build.substr(0, oldest.size()) < oldest;
}
