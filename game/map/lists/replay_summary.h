#pragma once

#include "core/stream.h"
#include "game/identifier.h"

// A summary of a replay, in the header of its file. Replays write the summary, and lists read it without loading the
// replay.
struct SGameCtnReplaySummary {
    static constexpr u32 kChunkId = 0x03093000, kAuthorChunkId = 0x03093002;

    void Archive(CClassicArchive& archive) { DoFieldsOf(archive, true); }
    bool Read(CClassicBufferMemory& chunk); // returns false, and changes nothing, if the chunk is damaged

    u32 ReplayFormat = 8; // the version of the replay's own format
    SGameCtnIdentifier Map;
    u32 BestTime = 0xFFFFFFFF; // the best time in ms; PlayerNickname and PlayerLogin name the player who drove it
    CFastStringInt PlayerNickname;
    CFastString PlayerLogin;
    CMwId TitleId;

private:
    void DoFieldsOf(CClassicArchive& archive, bool hasLogin);
};
