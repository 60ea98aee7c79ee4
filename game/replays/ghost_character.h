#pragma once

#include "game/replays/ghost_frame.h"

class CSceneToyCharacter;

// Shows by a character of a scene what a ghost has recorded of one.
class CGhostCharacter {
public:
    explicit CGhostCharacter(const CGameGhost& ghost);

    struct SLook {
        u8 Player = 255;        // whose id it has, unlike all others in the scene
        bool ShowsBody = false; // also where the recording saw with its eyes
        bool NoLight = false;
        const GmColor* TeamColor = nullptr; // null: as recorded
    };
    // False while there is nothing to be seen.
    bool Show(CSceneToyCharacter& toy, const SGhostSamples& samples, s64 nowNs, const SLook& look);
    static void Hide(const CSceneToyCharacter& toy); // nor is anything heard of him

private:
    void KnowModels(std::span<const CMwId> bulletModels);

    SGameGhostRecordFormat m_Format;
    std::vector<CMwId> m_BulletModels; // of the scene, which the format has met
    SGameGhostFrame m_Frame;
    s64 m_LastNs = SGameGhostFrame::kUnset;
};
