/*
 * Measures whether the time to turn pages in a grid of cards grows with the length of its list. It
 * builds a small scene around one grid, times 2000 page turns, and does this for 1000 and for
 * 100,000 items. A ratio near 1 means that a turn costs the same for both.
 */
#include "game/cards/card_generic.h"
#include "game/cards/grid_card.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how many seconds of processor time it takes to turn 2000 pages, in a scene, with an entry in each card.
static double TurnCardPages(u32 rowCount)
{
    const CMwNodRef<CControlBase> entry = CreateControl(ClassIdOf<CControlEntry>);
    entry->Id = CMwId("EntryNat1");
    const CMwNodRef<CGameControlCardGeneric> card = CreateControl<CGameControlCardGeneric>();
    card->AddControl(*entry);
    const CMwNodRef<CGameControlCardManager> manager = new CGameControlCardManager;
    manager->DataTypes.emplace_back(new CGameControlDataType);
    manager->DataTypes[0]->CardTemplate = card.Get();
    manager->UseFirstAsDefault = true;

    const CMwNodRef<CScene2d> scene = new CScene2d;
    scene->OnCreate();
    const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    scene->AddObject(*grid);
    const CMwNodRef<CControlListItem> row = new CControlListItem;
    grid->Setup(CGameControlGrid::kLocalItems, manager.Get(), std::vector(rowCount, row));
    const double seconds = MeasureProcessorTime([&] {
        // Even steps go near the end and odd steps near the start, so each turn lands on another
        // page. With 100 pages the order is 99, 1, 97, 3 and so on.
        for (u32 i = 0; i < 2000; ++i) grid->SetCurrentPage(i % 2 ? i % 50 : grid->GetPageCount() - 1 - i % 50);
    });
    grid->RemoveFromScene();
    return seconds;
}

static void GridOfAHundredThousandCards(benchmark::State& state)
{
    for (auto _ : state) {
        const double seconds = TurnCardPages(1000);
        state.counters["seconds"] = seconds;
        state.counters["ratio"] = TurnCardPages(100'000) / seconds;
    }
}
BENCHMARK(GridOfAHundredThousandCards)->Iterations(5);
