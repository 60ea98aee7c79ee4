#include "game/cards/grid_card.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/user_folders.h"
#include "tests/installation.h"
#include "tests/menus.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long the map browser takes to filter `count` maps when the player types a letter that a tenth of them
// contain.
static double FilterMaps(u32 count)
{
    const CInstallation files;
    CreateUserFolders();
    CSystemFids& folder = *UserFolders().GetFolder(SSystemStdFolders::kOfUser, kMapsFolder);
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CGameCtnChallengeInfo> map = new CGameCtnChallengeInfo;
        const CFastStringInt name = Widen(std::to_string(1'000'000 + i)); // the names ascend, as in a folder
        map->SetFid(&folder.AddFid(name + u".Map.Kvz"));
        map->Name = u"$f00Map $s" + name + char16_t(u'q' + i % 10);
        MapInfoCache().AddToCache(*map);
    }
    MapInfoCache().SortAndRefreshCache();
    const CMwNodRef<CGameCtnMenus> menus = new CGameCtnMenus;
    menus->Menus = NewMenu("FramePlayChallenge2: Button ButtonOk");
    const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    grid->Id = CMwId("GridChallenges");
    menus->FindPage("FramePlayChallenge2")->AddControl(*grid);
    auto& browser = menus->Part<CMapBrowser>();
    browser.SetSource(CMapBrowser::kDefaultMaps);
    browser.MenuChooseChallenge_Show();
    SMwMemberPath path;
    path.SetFromText(*menus, "MenuChooseChallenge_FilterString");
    CFastStringInt text = u"x";
    const double time = MeasureProcessorTime([&] { menus->ParamSetByPath(path, &text); });
    MapInfoCache().ClearCache();
    return time;
}

// "growth" is the time for 100,000 maps, divided by the time for 10,000.
static void MapBrowserFilter(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = FilterMaps(100'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / FilterMaps(10'000);
    }
}
BENCHMARK(MapBrowserFilter)->Iterations(1)->UseManualTime()->Repetitions(9)->ReportAggregatesOnly();
