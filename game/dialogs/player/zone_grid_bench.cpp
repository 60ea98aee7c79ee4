#include "game/cards/grid_card.h"
#include "game/current_game.h"
#include "game/dialogs/player/zone_grid.h"
#include "game/scores/league_manager.h"
#include "tests/menus.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// A page that shows so many zones.
static double FillZones(u32 count)
{
    const CMwNodRef<CGameLeagueManager> zones = new CGameLeagueManager;
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CGameLeague> zone = new CGameLeague;
        zone->Name = Widen(std::to_string(i));
        zones->AddLeague(zone);
    }
    CurrentGame().Zones = zones.Get();
    const CMwNodRef<CGameCtnMenus> menus = new CGameCtnMenus;
    const CMwNodRef<CControlFrame> page = CreateControl<CControlFrame>();
    const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    grid->Id = CMwId("GridZones");
    page->AddControl(*grid);
    return ProcessorTime([&] { menus->Part<CZoneGrid>().ZoneGrid_Fill(page.Get(), {}, {}); });
}

// "growth" is how many times as long it takes with ten times as many.
static void ZoneGridFill(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = FillZones(10'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / FillZones(1'000);
    }
}
BENCHMARK(ZoneGridFill)->Iterations(1)->UseManualTime()->Repetitions(15)->ReportAggregatesOnly();
