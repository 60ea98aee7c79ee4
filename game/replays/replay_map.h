#pragma once

#include "core/nod.h"
#include "game/identifier.h"

#include <optional>

// The map within a replay. Its file stays as it was read until somebody asks for the map. So nothing is lost, and if
// maps hold replays that hold maps, only the first one is loaded. The file is also saved as it was read if this machine
// cannot show all that the map contains.
class CReplayMap {
public:
    CGameCtnChallenge* Get() const;
    void Set(CGameCtnChallenge* map);
    void Archive(CClassicArchive& archive, bool withoutClips);

    struct SSummary {
        SGameCtnIdentifier Identifier;
        u32 NbCheckpoints = 1; // the checkpoints of one lap, including the finish
    };
    SSummary GetSummary() const; // loads the map if need be, but does not keep it

private:
    CMwNodRef<CGameCtnChallenge> Load() const;
    static SSummary Summarize(const CGameCtnChallenge* map);

    mutable CMwNodRef<CGameCtnChallenge> m_Map;
    mutable std::vector<u8> m_FileBytesAsRead; // the map's file
    std::vector<CMwNodRef<CSystemPackDesc>> m_MadeWith;
    mutable std::optional<SSummary> m_FileSummary;
    mutable bool m_HasLoadFailed = false; // m_FileBytesAsRead cannot be loaded as a map
};
