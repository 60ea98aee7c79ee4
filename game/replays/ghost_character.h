#pragma once

#include "game/replays/ghost_frame.h"

class CSceneToyCharacter;

// Lets a character of a scene show again what a ghost has recorded.
class CGhostCharacter {
public:
    explicit CGhostCharacter(const CGameGhost& ghost);

    struct SLook {
        u8 ReservedPlayerId = 255; // the player id of the shown character: CSceneGhosts::ReservePlayerId
        bool IsDimmed = false;
        bool NoLight = false;
        const GmColor* ForcedTeamColor = nullptr; // null: as recorded
    };
    // Returns whether the character is to be seen.
    bool ShowIfVisible(CSceneToyCharacter& toy, const SGhostSamples& samples, s64 nowNs, const SLook& look);
    static void Hide(const CSceneToyCharacter& toy); // also silences the character

private:
    void MatchBulletModels(std::span<const CMwId> sceneBulletModels);

    SGameGhostRecordFormat m_Format;
    std::vector<CMwId> m_SceneBulletModels; // the models with which m_Format.BuildRemap was last called
    SGameGhostFrame m_Frame;
    s64 m_LastNs = SGameGhostFrame::kUnset;
    float m_LastPeriod = 0; // the scene's period in the last call of ShowIfVisible
};
