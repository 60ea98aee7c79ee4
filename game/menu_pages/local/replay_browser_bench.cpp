#include "game/cards/grid_card.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menu_pages/local/replay_browser.h"
#include "game/user_folders.h"
#include "tests/installation.h"
#include "tests/menus.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns how long it takes to open the browser over `count` replays in folders of a thousand each, to list them as one
// folder, and to select them all.
static double BrowseReplays(u32 count)
{
    const CInstallation files;
    CreateUserFolders();
    CSystemFids& replays = *UserFolders().GetFolder(SSystemStdFolders::kOfUser, kReplaysFolder);
    std::vector<CSystemFid*> fids;
    for (u32 i = 0; i < count; ++i)
        fids.push_back(&replays.GetOrCreateFolderByPath(Widen(std::to_string(i / 1000)) + u'\\')
                            .AddFid(Widen(std::to_string(1'000'000 + i)) + u".Replay.Kvz"));
    ReplayRecordInfos().UpdateReplayInfos(fids);
    const CMwNodRef<CGameCtnMenus> menus = new CGameCtnMenus;
    menus->Menus = NewMenu("FrameViewReplay2: Button CardOk");
    const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
    grid->Id = CMwId("GridReplays");
    menus->FindPage("FrameViewReplay2")->AddControl(*grid);
    const double time = MeasureProcessorTime([&] {
        menus->ShowPage(EMenuPage::Replays);
        menus->SetMemberText("MenuReplay_Flatten", u"1");
        menus->RunAction("MenuReplay_OnSelectAll");
    });
    ReplayRecordInfos().DeleteAll();
    return time;
}

// "growth" is how many times as long it takes with ten times as many replays.
static void ReplayBrowser(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = BrowseReplays(100'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / BrowseReplays(10'000);
    }
}
BENCHMARK(ReplayBrowser)->Iterations(1)->UseManualTime()->Repetitions(9)->ReportAggregatesOnly();
