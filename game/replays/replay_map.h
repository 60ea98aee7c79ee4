#pragma once

#include "core/nod.h"
#include "game/identifier.h"

#include <optional>

// The map within a replay. It is kept as the bytes of its file, and loaded only when somebody asks for it. So if the
// map contains replays, the maps within these are not loaded. The same bytes are saved again if the map was not loaded,
// or if parts of it are missing on this machine, so that nothing is lost.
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
