#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/undo_stack.h"
#include "tests/humanoid.h"

#include <benchmark/benchmark.h>

// A frame of the clip editor, over a clip of 10 s with all joints keyed. It takes the same time however many steps can
// be undone. The counter shows the memory of these steps, which stays below 20 MB for 500 steps.
static void ClipEditorFrame(benchmark::State& state)
{
    const CMwNodRef<CPlugAnimFile> file = new CPlugAnimFile;
    const CMwNodRef<CPlugSkel> skel = MakeHumanoid();
    file->AppendSkel(skel);
    file->AddClip(CMwId("Clip"), kNoAnimIndex, file->AddEditionClip(0));
    SPlugAnimPose pose;
    pose.InitFromSkel(*skel);
    for (u32 key = 0; key <= 300; ++key)
        file->EditionClips[0].AddPoseKeys(*skel, SPlugAnimEditionClip::JointLayer, float(key) / 30, pose);
    file->EditionClips[0].Duration = 10;

    const CMwNodRef<CGameEditorAnimClip> editor = new CGameEditorAnimClip;
    const auto undo = std::make_shared<SUndoStack>([&](CClassicArchive& archive) { editor->ArchiveState(archive); });
    editor->Setup({ .UndoStack = undo }, {}, {}, *file, 0);
    for (u32 step = 0; step < u32(state.range(0)); ++step) {
        editor->State.Options.DrawGrid = step % 2 == 0;
        editor->SetTime(float(step % 100) / 10);
        editor->Update(0, 0.01f);
    }
    for (auto _ : state) editor->Update(0, 0.01f);
    state.counters["MB"] = double(undo->GetMemorySize()) / (1 << 20);
    editor->Release();
}
BENCHMARK(ClipEditorFrame)->ArgName("steps")->Arg(10)->Arg(500)->Unit(benchmark::kMicrosecond);
