#pragma once

#include "plug/anim/std_joints.h"
#include "plug/character/team_hues.h"
#include "plug/geometry/solid2_model.h"

class CSystemFids;

// A player's body as the game shows it, put together from the files of a skin. It is never saved.
class CPlugSkinnedPlayerModel : public CMwNod {
    MW_CLASS(CPlugSkinnedPlayerModel, CMwNod)

    struct SOptions {
        bool WithFakeShadow, WithShieldAndTeleport;
    };
    // Loads a body. Each file comes from the first folder that has it. Returns null if the skin cannot be used. The
    // reasons, and warnings, are added to `messages`.
    static CMwNodRef<CPlugSkinnedPlayerModel> Load(std::span<CSystemFids* const> searchPath, SOptions options,
                                                   CFastStringInt& messages);
    static CMwNodRef<CPlugSkinnedPlayerModel> LoadFromFolder(CSystemFids& folder, SOptions options,
                                                             CFastStringInt& messages);

    // The body at one stage of a character's growth. Stages that cannot be loaded share the first one that can.
    struct SEvolution {
        CMwNodRef<CPlugSolid2Model> Source; // as loaded from its file
        CMwNodRef<CPlugSolid2Model> Model;  // made from `Source`, with materials and a skeleton of its own
        s32 MuzzleSocket = -1;
        u16 RightHandJoint = kNoJoint;
    };
    SEvolution Evolutions[3];
    CMwNodRef<CPlugAnimFile> AnimFile;
    SPlugTeamHues Hues;
    CMwNodRef<CPlugMaterial> ShieldMaterial, TeleportMaterial;
};
