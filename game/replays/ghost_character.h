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

private:
    SGameGhostRecordFormat m_Format;
    SGameGhostFrame m_Frame;
    s64 m_LastNs = SGameGhostFrame::kUnset;
};
