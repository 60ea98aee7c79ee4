#pragma once

#include "core/nod.h"
#include "game/identifier.h"

#include <optional>

// The map within a replay. Until somebody asks for it, it stays as it was read: then nothing of it is lost, and replays
// in maps in replays end with the first one. So it does when this machine cannot show all of it.
class CReplayMap {
public:
    CGameCtnChallenge* Get() const;
    void Set(CGameCtnChallenge* map);
    void Archive(CClassicArchive& archive, bool withoutClips);

    struct SSummary {
        SGameCtnIdentifier Identifier;
        u32 NbCheckpoints = 1; // of a lap, with the finish
    };
    SSummary GetSummary() const; // without asking for the map

private:
    CMwNodRef<CGameCtnChallenge> Load() const;
    static SSummary Summarize(const CGameCtnChallenge* map);

    mutable CMwNodRef<CGameCtnChallenge> m_Map;
    mutable std::vector<u8> m_Image; // of a resource file
    std::vector<CMwNodRef<CSystemPackDesc>> m_MadeWith;
    mutable std::optional<SSummary> m_ImageSummary;
    mutable bool m_IsNoMap = false; // but something else
};
