#pragma once

#include "game/clips/keyed_block.h"

struct SMediaFocusKey {
    void SetInterpolated(const SMediaFocusKey& a, const SMediaFocusKey& b, float t);
    void Archive(CClassicArchive& archive, u32 layout);
    bool operator==(const SMediaFocusKey&) const = default;

    float Time = 0;
    float FocusZ = 10, LensSize = 0.05f;
    s32 GhostId = -1; // the player to focus on, numbered as in SMediaBlockContext::GetPlayerLocation; -1: FocusZ counts
    GmVec3 TargetPos{}; // the point to focus on, from the player GhostId along the player's own axes
};

// Sets what is in focus, whichever camera block shows the scene.
class CGameCtnMediaBlockDOF : public CGameCtnMediaBlockKeyed<SMediaFocusKey> {
    MW_CLASS(CGameCtnMediaBlockDOF, CGameCtnMediaBlock)

    CGameCtnMediaBlockDOF() { Keys.Keys = { { 0 }, { 1 } }; }
    void Apply(const SMediaBlockTime& time) override;
    void RenumberGhosts(std::span<const s32> numbers) override
    {
        for (SMediaFocusKey& key : Keys.Keys) RenumberGhost(numbers, key.GhostId);
    }

protected:
    void OnSwitchOn() override { SetFxActive(true); }
    void OnSwitchOff() override { SetFxActive(false); }

private:
    void SetFxActive(bool isActive) const; // switches the effect, which all such blocks share
    float GetFocus(const SMediaFocusKey& key) const;
};
