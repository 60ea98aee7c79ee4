/*
 * Turns arbitrary bytes into a character's state and a few events, runs one frame of the scene and
 * aborts if a joint of the resulting pose is not finite. The first bytes overwrite the state, and
 * the rest become events. The scene and its character are built once and live on between inputs,
 * so a result can also depend on the inputs before.
 */
#include "plug/character/char_phy_model.h"
#include "plug/sound/sound.h"
#include "scene/characters/animation/mgr_anim.h"
#include "scene/characters/mgr_char_vis.h"
#include "scene/characters/toy_character.h"
#include "scene/scene3d.h"
#include "tests/character_model.h"

#include <cstdlib>
#include <cstring>

namespace {

struct SStage {
    SStage()
    {
        Scene->OnCreate();
        for (const u32 id : { ClassIdOf<CSceneSoundManager>, ClassIdOf<CSceneMgrParticle>, ClassIdOf<CSceneMgrAnim>,
                              ClassIdOf<CSceneMgrCharVis> })
            Scene->CreateManager(id);
        const CMwNodRef<CPlugCharVisModel> model = MakeCharVisModel();
        model->Sound_Notice_Jump = model->Sound_WalkBody = model->Sound_Breathe = new CPlugSound;
        Toy->CharVisModelHandle = CSceneGlobalMgrCharVis::Get().GetHandle(*model);
        Toy->CharPhyModel = new CMwRefBuffer;
        Toy->CharPhyModel->Add(new CPlugCharPhyModel);
        Scene->GetManager<CSceneMgrCharVis>()->SetWeapons({ {}, { .IsAlwaysAimed = true } });
        Scene->AddObject(*Toy);
    }

    const CMwNodRef<CScene3d> Scene = new CScene3d;
    const CMwNodRef<CSceneToyCharacter> Toy = new CSceneToyCharacter;
};

} // namespace

// Checks that the pose of a character stays finite, whatever states and events a recording holds.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    // Allocated and never freed, so no destructor of the scene runs when the process exits.
    static SStage& s_Stage = *new SStage;
    static u32 s_Time = 1000;
    CSceneMgrCharVis& manager = *s_Stage.Scene->GetManager<CSceneMgrCharVis>();
    SCharVisInstance& instance = *s_Stage.Toy->GetCharVis();
    // Copies at most what is left of the input. If it runs out, the rest of the target keeps its
    // earlier value, so short inputs work too.
    const auto take = [&](void* target, size_t count) {
        count = std::min(count, size);
        std::memcpy(target, data, count);
        data += count;
        size -= count;
    };
    s_Stage.Scene->BeginFrame(s_Time += 25, 0.025f);
    take(&instance.State, sizeof instance.State);
    while (size > 0 && manager.Events.Events.size() < 8) {
        SSceneEvent event;
        u8 type = 0, destroysShield = 0;
        take(&type, 1);
        take(&event.Time, sizeof event.Time);
        take(event.Vectors, sizeof event.Vectors);
        take(&event.Speed, sizeof event.Speed);
        take(&event.SurfaceOrWeapon, 1);
        take(&destroysShield, 1);
        // There are 27 kinds of events, so the numbers 27 to 29 also reach the range check in
        // ApplyEvent.
        event.Type = type % 30;
        event.DestroysShield = destroysShield & 1;
        event.Id = instance.State.Id;
        manager.Events.Events.push_back(event);
    }
    s_Stage.Scene->UpdateSim();
    s_Stage.Scene->UpdateVis();
    // NaN or infinity in either part makes the sum not finite, so one test covers the rotation
    // element and the position.
    if (instance.VisCst)
        for (const GmIso4& joint : instance.VisCst->Visual.JointData)
            if (!std::isfinite(joint.RotL1C1 + SquaredLength(joint.Transl))) std::abort();
    return 0;
}
