#include "game/map_editor/script/plugin_handler.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "tests/map_editor.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Of frames with ten plug-ins that only wait, on a map with so many blocks.
static double MeasureWaitingPlugins(u32 blockCount)
{
    SMapEditorStage stage({ 255, 40, 255 });
    stage.Engines.RegisterEngine(std::make_unique<CScriptEngine>());
    for (u32 i = 0; i < blockCount; ++i)
        stage.Map->Grid->CreateBlock(*stage.Environment.House,
                                     { .Coord = { i % 250 + 1, 2 + i / 62500 * 2, i / 250 % 250 + 1 } });
    UpdateScene(stage.Map->Grid->Scene);
    const CMwNodRef<CPlugFileTextScript> script = new CPlugFileTextScript;
    script->Text = "#RequireContext CGameCtnEditorPluginScriptHandler\n\nwhile(True)\n{\n\tyield;\n}";
    for (u32 i = 0; i < 10; ++i) {
        const auto& plugin = stage.Editor->EditorPlugins.emplace_back(new CGameCtnEditorPluginScriptHandler);
        if (!plugin->Start(*stage.Editor, *script)) std::abort();
    }
    stage.Frames(10);
    return ProcessorTime([&] { stage.Frames(10000); });
}

// "growth" is how many times as long they take as on an empty map.
static void WaitingPlugins(benchmark::State& state)
{
    for (auto _ : state) {
        const double full = MeasureWaitingPlugins(100000);
        state.SetIterationTime(full);
        state.counters["growth"] = full / MeasureWaitingPlugins(0);
    }
}
BENCHMARK(WaitingPlugins)->UseManualTime()->Iterations(1)->Repetitions(5)->ReportAggregatesOnly();
