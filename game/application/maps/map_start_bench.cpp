#include "core/log.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/map_start.h"
#include "game/map/object_info.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/anim/anim_file.h"
#include "plug/physics/map_object_models.h"
#include "tests/staged_map.h"

#include <benchmark/benchmark.h>

namespace {

struct SBenchGame : SStagedEnvironment {
    explicit SBenchGame(const GmNat3& size) : SStagedEnvironment(size)
    {
        App->GlobalCatalog->Chapters.push_back(Chapter);
        Map->InitChallenge({}, false); // the map has its terrain from now on
        Map->ClearBlocks(false);
    }
    void Start()
    {
        CMwRoutine start = StartChallengeMinimal(*App, Map, false);
        while (start.Resume()) {
        }
    }

    const CLogCapture Quiet;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    const CMwNodRef<CGameCtnChallenge> Map = NewMap();
};

void Report(benchmark::State& state)
{
    state.counters["PerObject"] = benchmark::Counter(
        double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

} // namespace

// Starts and unloads a map of many blocks. "PerObject", the time for each block, should hardly grow with their number.
static void StartMapWithBlocks(benchmark::State& state)
{
    const u32 side = 100, height = u32(state.range(0)) / (side * side);
    SBenchGame game({ side, height + 3, side });
    for (u32 y = 0; y < height; ++y)
        for (u32 x = 0; x < side; ++x)
            for (u32 z = 0; z < side; ++z) SMapEnvironment::AddBlock(*game.Map, CMwId("Road"), { x, 2 + y, z });
    for (auto _ : state) {
        game.Start();
        game.App->UnloadChallenge();
    }
    Report(state);
}
BENCHMARK(StartMapWithBlocks)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// Does the same as StartMapWithBlocks, with items that characters can touch. Each item has a spot for an animation.
static void StartMapWithItems(benchmark::State& state)
{
    SBenchGame game({ 8, 16, 8 });
    const CMwNodRef<CGameCtnObjectInfo> lamp = new CGameCtnObjectInfo;
    const CMwNodRef<CPlugMapObjectPhyModel> touched = new CPlugMapObjectPhyModel;
    touched->Surface = new CPlugSurface;
    touched->Surface->OnCreate();
    touched->AnimPlacements.push_back({ .ClipName = CMwId("Lean") });
    lamp->PhyModel = touched.Get();
    lamp->VisModelStatic = SStagedEnvironment::MakeSolid(6).Get();
    lamp->ObjectInfoType = EObjectInfoType::Ornament;
    lamp->Ident = SMapEnvironment::Ident(CMwId("Lamp"));
    game.AddArticle(*lamp, lamp->Ident);
    for (s64 i = 0; i < state.range(0); ++i) {
        CGameCtnAnchoredObject& item = *game.Map->AnchoredObjects.emplace_back(new CGameCtnAnchoredObject);
        item.Identifier = lamp->Ident;
        item.BlockUnitCoord = CGameCtnAnchoredObject::kNoCell;
        item.RelativeOrAbsolutePosition = { float(i % 200), 0, float(i / 200) };
    }
    for (auto _ : state) {
        game.Start();
        game.App->UnloadChallenge();
    }
    Report(state);
}
BENCHMARK(StartMapWithItems)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);

// Places a block and removes it again, each time with the update of the scene.
static void ShowNewBlock(benchmark::State& state)
{
    const u32 side = u32(state.range(0));
    SBenchGame game({ side, 16, side });
    game.Start();
    CMapStage& stage = *game.App->GameScene->Stage;
    CMapGrid& grid = *game.Map->Grid;
    stage.UpdateChallengeBlockMobils();
    for (auto _ : state) {
        CGameCtnBlock* const house = grid.CreateBlock(*game.House, { .Coord = { 4, 8, 4 } });
        stage.UpdateChallengeBlockMobils();
        grid.RemoveBlock(house);
        stage.UpdateChallengeBlockMobils();
    }
}
BENCHMARK(ShowNewBlock)->Arg(20)->Arg(200)->Unit(benchmark::kMicrosecond);

// Updates the scene of a map in which nothing has changed. Maps of both sizes should take the same time.
static void UpdateUnchangedMap(benchmark::State& state)
{
    const u32 side = u32(state.range(0));
    SBenchGame game({ side, 16, side });
    game.Start();
    for (auto _ : state) game.App->GameScene->Stage->UpdateChallengeBlockMobils();
}
BENCHMARK(UpdateUnchangedMap)->Arg(20)->Arg(200);
