#include "game/menus/list_rows.h"

#include "control/button.h"
#include "control/entry.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long it takes to fill a list 20 times with `count` files, of which one page is seen.
static double ListFiles(u32 count)
{
    CGameFid::List files;
    for (u32 i = 0; i < count; ++i) {
        files.emplace_back(new CGameFid);
        files.back()->Name = WidenLatin1("File " + std::to_string(i));
    }
    const CMwNodRef<CControlFrame> model = CreateControl<CControlFrame>();
    const CMwNodRef<CControlEntry> name = CreateControl<CControlEntry>();
    name->Id = CMwId("EntryFileName");
    model->AddControl(*name);
    const CMwNodRef<CControlButton> button = CreateControl<CControlButton>();
    button->Id = CMwId("ButtonSelection");
    model->AddControl(*button);

    const CMwNodRef<CScene2d> scene = new CScene2d;
    scene->OnCreate();
    const CMwNodRef<CControlListCard> list = CreateControl<CControlListCard>();
    list->CardsModels.emplace_back(model.Get());
    list->NbLinesPerPage = 10;
    list->NbColumnsPerPage = 1;
    scene->AddObject(*list);
    const double time = MeasureProcessorTime([&] {
        for (int i = 0; i < 20; ++i) FillFileRows(*list, files, {});
    });
    list->RemoveFromScene();
    return time;
}

// The counter "growth" tells how many times as long it takes to list ten times as many files.
static void FileRows(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = ListFiles(10'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / ListFiles(1'000);
    }
}
BENCHMARK(FileRows)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
