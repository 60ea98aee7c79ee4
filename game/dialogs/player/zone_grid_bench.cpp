/*
 * Measures how the time to fill the zone grid grows with the number of zones. Each prepared page
 * has its own zones, menus and grid, and the benchmark fills the grids one after the other.
 */
#include "game/cards/grid_card.h"
#include "game/current_game.h"
#include "game/dialogs/player/zone_grid.h"
#include "game/scores/league_manager.h"
#include "tests/growth.h"
#include "tests/menus.h"

// A page that is about to show `count` zones.
struct SPageOfZones {
    explicit SPageOfZones(u32 count)
    {
        for (u32 i = 0; i < count; ++i) {
            const CMwNodRef<CGameLeague> zone = new CGameLeague;
            zone->Name = Widen(std::to_string(i));
            Zones->AddLeague(zone);
        }
        const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
        grid->Id = CMwId("GridZones");
        Page->AddControl(*grid);
    }

    // The benchmark unpacks these members by position, so their order must match its structured
    // binding.
    const CMwNodRef<CGameLeagueManager> Zones = new CGameLeagueManager;
    const CMwNodRef<CGameCtnMenus> Menus = new CGameCtnMenus;
    const CMwNodRef<CControlFrame> Page = CreateControl<CControlFrame>();
};

static void ZoneGridFill(benchmark::State& state)
{
    TellGrowth<SPageOfZones>(state, 10'000, 10, [](const auto& pages) {
        for (const auto& [zones, menus, page] : pages) {
            // The grid takes its zones from the current game, so they are exchanged before each
            // fill.
            CurrentGame().WorldZones = zones.Get();
            menus->template Part<CZoneGrid>().ZoneGrid_Fill(page.Get(), {}, {});
        }
    });
}
BENCHMARK(ZoneGridFill)->Iterations(1)->UseManualTime()->Repetitions(15)->ReportAggregatesOnly();
