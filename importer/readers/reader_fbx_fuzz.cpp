// No bytes may crash the import of a model, a skeleton or clips. Start the fuzzing with the files in
// importer/readers/fbx/seeds, because chance alone hardly finds a file with a skin or an animation.
#include "core/log.h"
#include "importer/readers/reader_fbx.h"
#include "plug/anim/import/fbx_import.h"
#include "plug/fbx/takes.h"

#include <algorithm>

// Makes a skeleton from the first take, then clips from the takes. Does nothing if one of them would take long.
static bool ImportAnimation(const CFbxScene& scene)
{
    const CFbxTakes takes(scene);
    const auto isLong = [&](const SFbxTake& take) { // whether a take would be imported, but would take long
        const s64 frameCount = (take.Stop - take.Start) / takes.TicksPerFrame;
        return frameCount > 40 && frameCount <= SPlugAnimTiming::kMaxNewFrameCount;
    };
    if (takes.List.empty() || std::ranges::any_of(takes.List, isLong)) return false;
    const CMwId first(takes.List.front().Name), last(takes.List.back().Name);
    CPlugAnimFile file;
    CFastStringInt log;
    if (!ImportFbxSkel(file, scene, first, first, &log) || file.Skels.empty()) return false;
    file.JointGroups[file.AddJointGroup(first, 0)].SetFullSkeleton(*file.Skels[0]);
    SPlugAnimClip& clip = file.Clips[file.AddClip(last)];
    clip.JointGroupIndex = 0;
    clip.Params.RootRotation = true;
    return ImportFbxClips(file, scene, 0, first, true, &log);
}

extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    const CLogCapture quiet;
    const std::string_view file(reinterpret_cast<const char*>(data), size);
    const auto has = [&](const char* word) { return file.find(word) != file.npos; };
    CFastStringInt error;
    ReadFbxModel(file, u"", &error);
    if (has("Deformer")) {
        const auto mode = has("Hips") ? SFbxImportParams::FromHips : SFbxImportParams::ByPrefix;
        ImportFbxModel(file, u"", { 3, 4, mode, "B", -1 }, &error);
    }
    if (has("Take") || has("AnimationStack")) ReadFbxScene(file, u"", &error, ImportAnimation);
    return 0;
}
