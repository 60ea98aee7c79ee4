#pragma once

#include "plug/character/char_vis_model.h"
#include "plug/character/skinned_player_model.h"
#include "tests/animated_character.h"

// Returns the look of a character that stands still, with a body for each stage of its growth.
inline CMwNodRef<CPlugCharVisModel> MakeCharVisModel()
{
    const CMwNodRef<CPlugCharVisModel> model = new CPlugCharVisModel;
    const CMwNodRef<CPlugSkinnedPlayerModel> player = new CPlugSkinnedPlayerModel;
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    AddRestClip(*file, "Idle", 2, true);
    AddGraph(*file, { MakeClipState("Idle", "Idle") });
    for (CPlugSkinnedPlayerModel::SEvolution& skin : player->Evolutions) {
        skin.Model = new CPlugSolid2Model;
        skin.Model->Kind = CPlugSolid2Model::kCharacter;
        skin.Model->Skel = MakeHumanoidOfFile();
        skin.RightHandJoint = skin.Model->Skel->GetJointIndex("RightHand");
    }
    player->AnimFile = file;
    model->SkinnedPlayerModel = player;
    return model;
}
