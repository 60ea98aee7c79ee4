#include "core/class_registry.h"
#include "core/log.h"
#include "game/clips/block_kinds.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/played_clip.h"

// Loads a block, plays it, cuts it and saves it. The first byte of `data` chooses the kind of block, the rest is its
// file.
extern "C" int LLVMFuzzerTestOneInput(const u8* data, size_t size)
{
    static SGameStage s_Stage;
    if (size < 1) return 0;
    const CLogCapture quiet;
    const std::span<const SMediaBlockKind> kinds = GetMediaBlockKinds();
    const CMwNodRef<CMwNod> nod = CreateNodByClassId(kinds[data[0] % kinds.size()].ClassId);
    if (!nod || !Load(*nod, std::vector<u8>(data + 1, data + size))) return 0;
    auto& block = static_cast<CGameCtnMediaBlock&>(*nod);
    {
        SPlayedClip clip;
        clip.Context->GameScene = s_Stage.Game;
        clip.Add(block);
        clip.Start(1);
        clip.Player->SetLocalPlayerGameMobilId(s_Stage.MobilId);
        for (const float time : { block.GetStart(), (block.GetStart() + block.GetEnd()) / 2, block.GetEnd(), 1.f })
            clip.SeeAt(time);
        clip.Frame(0.1f);
    }
    block.CropToRange(0.25f, 0.75f);
    block.InsertKeyAt(0.5f);
    Save(block);
    return 0;
}
