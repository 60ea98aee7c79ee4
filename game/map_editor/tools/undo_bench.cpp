#include "core/text/format.h"
#include "game/application/maps/undo_stack.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/clip_group.h"
#include "game/clips/track.h"
#include "game/map/catalog/article.h"
#include "game/map_editor/placement/items.h"
#include "game/replays/race_ghost.h"
#include "system/engine.h"
#include "system/fids.h"
#include "tests/map_placement.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

class CUndoingEditor : public CTestMapEditor {
public:
    void AutoSave() override { CGameCtnEditorCommon::AutoSave(); }
    void UndoRedo(bool isUndo) override { CGameCtnEditorCommon::UndoRedo(isUndo); }
};

// Adds clips that each show a recorded run of a minute.
void AddFilms(CGameCtnChallenge& map, u32 count)
{
    const CMwNodRef<CGameCtnMediaClipGroup> films = new CGameCtnMediaClipGroup;
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CGameCtnGhost> run = new CGameCtnGhost;
        run->EditSamples().Period = 100;
        for (u32 sample = 0; sample < 600; ++sample) run->EditSamples().Add(std::vector<u8>(40, u8(sample * i)));
        const CMwNodRef<CGameCtnMediaBlockGhost> shown = new CGameCtnMediaBlockGhost;
        shown->GhostModel = run.Get();
        const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
        track->Blocks.push_back(shown.Get());
        const CMwNodRef<CGameCtnMediaClip> film = new CGameCtnMediaClip;
        film->Tracks.push_back(track);
        films->AddClip(film.Get());
    }
    map.ClipGroupInGame = films;
}

// Adds models of items, each with a file in the user's folder.
std::vector<CMwNodRef<CGameCtnObjectInfo>> AddOwnItems(SPlacementStage& stage, u32 count)
{
    std::vector<CMwNodRef<CGameCtnObjectInfo>> items;
    for (u32 i = 0; i < count; ++i) {
        const CFastString name = Format("Lamp%u", i);
        const auto& item = items.emplace_back(stage.AddItem(name.c_str(), {}));
        CSystemArchiveNod::SaveNodToFile(FromUtf8(name) + u".Item.Kvz", *item,
                                         CSystemEngine::s_Instance->GetUserFolder());
        stage.Environment.Catalog->FindArticle(item->Ident)->CollectorFid = item->Fid;
    }
    return items;
}

struct STimes {
    double Click = 0, Undo = 0;
};
// Returns how many seconds it takes to commit a change, and to undo it, on a map with `count` blocks and as many items.
STimes Measure(u32 count, u32 ownItemCount, u32 filmCount)
{
    SPlacementStage stage({ 160, 40, 160 });
    stage.Use(new CUndoingEditor);
    const auto lamps = AddOwnItems(stage, ownItemCount);
    for (u32 i = 0; i < count; ++i)
        stage.Grid().CreateBlock(*stage.Environment.Road, { .Coord = { i % 150 + 5, i / 22500 + 5, i / 150 % 150 } });
    for (u32 i = 0; i < count; ++i)
        PlaceAnchoredObject(stage.Edit->Map, *lamps[i % ownItemCount],
                            { .Position = { float(i % 1000), 300, float(i / 1000) } });
    AddFilms(*stage.Map, filmCount);
    stage.App->UndoStack->Reset();
    stage.Edit->AutoSave();
    STimes times;
    for (u32 i = 0; i < 10; ++i) {
        stage.Place(*stage.Environment.House, { 1, 30, 2 * i + 1 });
        times.Click += MeasureProcessorTime([&] { stage.Edit->CommitChange(); }) / 10;
    }
    for (u32 i = 0; i < 10; ++i) times.Undo += MeasureProcessorTime([&] { stage.Edit->UndoRedo(true); }) / 10;
    return times;
}

} // namespace

// Measures how long it takes to commit the change after a click has placed a block. "undo" is how many times as long it
// takes to undo the click. "films" is how many times as long the commit takes with a hundred clips on the map. "own
// items" is how many times as long it takes if the map's items come from three hundred files of the user, and not from
// one.
static void StepsOfUndo(benchmark::State& state)
{
    const u32 count = u32(state.range(0));
    for (auto _ : state) {
        const STimes times = Measure(count, 1, 0);
        state.SetIterationTime(times.Click);
        state.counters["undo"] = times.Undo / times.Click;
        state.counters["films"] = Measure(count, 1, 100).Click / times.Click;
        state.counters["own items"] = Measure(count, 300, 0).Click / times.Click;
    }
}
BENCHMARK(StepsOfUndo)
    ->Arg(5'000)
    ->Arg(20'000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
