#pragma once

#include "core/nod_link.h"
#include "game/clips/block.h"

class CGameCtnGhost;
class CGameGhost;
class CGameScene;
class CGhostCharacter;

// Shows a recorded run.
class CGameCtnMediaBlockGhost : public CGameCtnMediaBlockRange<> {
    MW_CLASS(CGameCtnMediaBlockGhost, CGameCtnMediaBlock)

    ~CGameCtnMediaBlockGhost() override;
    void Apply(const SMediaBlockTime& time) override;
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const override;
    void Reattach();                     // call it when GhostModel has changed
    CGameMobil* GetSceneGhost() const;   // also returns a hidden ghost; null without a clip player
    CGameCtnGhost* GetRaceGhost() const; // returns `GhostModel` if it is a CGameCtnGhost, otherwise null

    CMwNodRef<CGameGhost> GhostModel;
    float StartOffset = 0; // how much of the run has passed when the block starts, in seconds
    bool NoDamage = false, NoLight = false, ForceTeamColor = false;
    bool SkinFlag = false;
    bool HideWhenInactive = true;
    bool IsFromMapClip = false; // in the clip of a replay: the ghost comes from a clip of the map, not from the race

protected:
    void OnAttach() override;
    void OnDetach() override;
    void OnInstall() override;
    void OnUninstall() override;

private:
    void ShowVehicle(CSceneMobil& mobil, bool isVisible) const;
    void ShowCharacter(CSceneMobil& mobil, s64 timeNs);

    CMwNodRef<CGameCtnGhost> m_GhostCopy; // a copy of `GhostModel`
    CMwNodLink<CGameScene> m_Game;
    std::shared_ptr<CGhostCharacter> m_Character; // null unless the run is that of a character
    u8 m_ReservedPlayerId = 255;                  // the id of the character in the scene, or CSceneGhosts::kNoPlayer
};
