#pragma once

#include "core/id.h"

class CGameCtnReplayRecord;

// The names of replays and of their versions.

CFastString FormatReplayVersion(u32 version);
bool IsPlayableReplayFormat(u32 version, CMwId collection); // whether this program can play a replay of this format

struct SReplayNameParts {
    CFastStringInt Prefix = {};
    bool WithPlayerName = false, WithDate = false, WithMapName = false;
};
// Returns a name for the replay's file, without its ending, or an empty text for a replay without a map.
CFastStringInt BuildReplayName(const CGameCtnReplayRecord& replay, const SReplayNameParts& parts);
