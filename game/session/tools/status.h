#pragma once

#include "platform/types.h"

class CGameNetwork;

// What the game does at the moment, as tools know it.
struct SGameServerStatus {
    u32 Code = 0;
    const char* Name = "Unknown";
};
SGameServerStatus GetServerStatus(const CGameNetwork& session);
void ReportStatusChange(CGameNetwork& session); // calls Listener->OnStatusChanged if the status has changed
