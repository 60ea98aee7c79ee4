#pragma once

#include "core/camera_keys.h"
#include "core/id.h"
#include "game/clips/block_bases.h"

// Shows the race through one of the game's own cameras, such as one that follows a player of the clip.
class CGameCtnMediaBlockCameraGame : public CGameCtnMediaBlockRange<CGameCtnMediaBlockCamera> {
    MW_CLASS(CGameCtnMediaBlockCameraGame, CGameCtnMediaBlockCamera)

    void Apply(const SMediaBlockTime& time) override;
    void TransformPositions(const SMediaPlacement& place) override;
    void RenumberGhosts(std::span<const s32> numbers) override { RenumberGhost(numbers, GhostId); }

    CMwId GameCamId{ "<Default>" };
    u32 GhostId = 0;    // 0: the local player
    SCameraFree Free{}; // the view that is shown if GameCamId is "CameraFree"

private:
    void OnAttach() override;

    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 m_OldCamIndex = kNone;
};
