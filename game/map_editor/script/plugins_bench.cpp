#include "game/map_editor/script/plugin_handler.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "tests/map_placement.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how many seconds 10,000 frames take with ten plug-ins that only wait, on a map with `blockCount` blocks.
static double MeasureWaitingPlugins(u32 blockCount)
{
    SMapEditorStage stage({ 255, 40, 255 });
    stage.Engines.RegisterEngine(std::make_unique<CScriptEngine>());
    for (u32 i = 0; i < blockCount; ++i)
        stage.Map->Grid->CreateBlock(*stage.Environment.House,
                                     { .Coord = { i % 250 + 1, 2 + i / 62500 * 2, i / 250 % 250 + 1 } });
    EmptySceneQueues(stage.Map->Grid->Scene);
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}";
    for (u32 i = 0; i < 10; ++i) {
        const auto& plugin = stage.Editor->EditorPlugins.emplace_back(new CGameCtnEditorPluginScriptHandler);
        if (!plugin->Start(*stage.Editor, *script)) std::abort();
    }
    stage.Frames(10);
    return MeasureProcessorTime([&] { stage.Frames(10000); });
}

// Ten plug-ins that only wait, on a map with 100,000 blocks. "growth" is how many times as long this takes as on an
// empty map.
static void WaitingPlugins(benchmark::State& state)
{
    for (auto _ : state) {
        const double full = MeasureWaitingPlugins(100000);
        state.SetIterationTime(full);
        state.counters["growth"] = full / MeasureWaitingPlugins(0);
    }
}
BENCHMARK(WaitingPlugins)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();

// A script that builds 2,000 houses at once, each on a hill of its own. "limit" is the part of its time limit that the
// script uses.
static void HousesOnHills(benchmark::State& state)
{
    for (auto _ : state) {
        SPlacementStage stage({ 200, 20, 200 });
        stage.Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        CGameCtnBlockInfo& house = *stage.Environment.House;
        CGameCtnBlockInfoVariantGround& ground = *house.VariantBaseGround;
        ground.AutoTerrainPlaceType = EAutoTerrainPlace::Force;
        ground.AutoTerrains = { new CGameCtnAutoTerrain };
        ground.AutoTerrains[0]->Offset = {};
        ground.AutoTerrains[0]->CreateGenealogy(CMwId("Cliff"), 9, kNorth);
        stage.Edit->SelectBlockModel(&house);
        const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
        script->Text = R"(#RequireContext CGameCtnEditorPluginScriptHandler
            main() {
                declare House <=> CursorBlockModel;
                for (I, 0, 1999) {
                    declare Ok = PlaceBlock(House, <2 + I % 45 * 3, 2, 2 + I / 45 * 3>,
                                            CGameCtnEditorPluginScriptHandler::CardinalDirections::North);
                }
            })";
        const auto& plugin = stage.Edit->EditorPlugins.emplace_back(new CGameCtnEditorPluginScriptHandler);
        if (!plugin->Start(*stage.Edit, *script)) std::abort();
        const double time = MeasureProcessorTime([&] { stage.Frame(); });
        state.SetIterationTime(time);
        state.counters["limit"] = time * 1e9 / double(CScriptExecutionContext::s_MaxTime);
    }
}
BENCHMARK(HousesOnHills)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();
