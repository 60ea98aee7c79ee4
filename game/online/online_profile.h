#pragma once

#include "core/text/text.h"
#include "system/packed_date_time.h"

#include <optional>

class CGameMasterAnswer;

// A part of the player's profile, as the master server has it.
struct SProfileChunkInfo {
    u32 ClassId = 0;
    CFastString ChunkName, GameName;
    CFastString Checksum; // 64 digits, of its bytes without their frame
    u32 TimeStamp = 0;
    CFastString Url;
    bool IsDeleted = false;
};

// What the player wants to be otherwise there. The rest is sent as the master server has told it, and not at all where
// it has told nothing.
struct SOnlineProfileChange {
    std::optional<CFastString> EMail = {};
    std::optional<bool> AcceptsNews = {};
    SPackedDateTime Date = {}; // local time
};

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer);
