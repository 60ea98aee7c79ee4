#pragma once

#include "core/text/text.h"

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

std::vector<SProfileChunkInfo> ReadProfileChunkInfos(const CGameMasterAnswer& answer);
