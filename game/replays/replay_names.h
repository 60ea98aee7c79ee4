#pragma once

#include "core/id.h"

class CGameCtnReplayRecord;

// How replays are called.

CFastString FormatReplayVersion(u32 version);
bool IsPlayableReplayFormat(u32 version, CMwId collection); // by this program

struct SReplayNameParts {
    CFastStringInt Prefix = {};
    bool WithPlayerName = false, WithDate = false, WithMapName = false;
};
// Of a file. Empty for a replay without a map.
CFastStringInt BuildReplayName(const CGameCtnReplayRecord& replay, const SReplayNameParts& parts);
