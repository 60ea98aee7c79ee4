#include "game/map/catalog/article.h"
#include "game/titles/packs.h"
#include "tests/processor_time.h"
#include "tests/title_game.h"

#include <benchmark/benchmark.h>

// Loads a title whose environment has `count` articles, and whose pack has as many files. Returns the processor time of
// the loading, in seconds.
static double LoadTitle(u32 count)
{
    STitleGame game(new CGameDrovaTitleCore);
    const auto name = [](u32 i) { return std::to_string(1'000'000 + i); };
    std::vector<CMwNodRef<CGameCtnObjectInfo>> items(count); // the items are held until they are saved
    for (u32 i = 0; i < count; ++i) {
        items[i] = new CGameCtnObjectInfo;
        game.Environment.AddArticle(*items[i], game.Environment.Ident(CMwId(name(i).c_str())));
    }
    CSystemFids& user = *CSystemEngine::s_Instance->GetUserFolder();
    CSystemFid& text = *user.GetOrCreateFidByPath(u"Tmp\\Text.txt");
    text.WriteContent("text");
    CPlugFilePack pack;
    pack.Header.UsageSubDir = "TitlePack";
    pack.OpenForWriting(*user.GetOrCreateFidByPath(u"Packs\\Racing.Title.Pack.Kvz"));
    for (u32 i = 0; i < count; ++i) pack.AddFile(text, u"Media\\Texts\\" + Widen(name(i)) + u".txt");
    pack.CloseWriting();
    game.Open();
    game.Title->Pack.Fid = user.GetFidByPath(u"Packs\\Racing.Title.Pack.Kvz");
    const double time = MeasureProcessorTime([&] {
        if (!game.Launch()) throw std::runtime_error(game.GetState());
    });
    if (!user.GetFidByPath(u"Media\\Texts\\" + Widen(name(0)) + u".txt")) throw std::runtime_error("no files came");
    return time;
}

// "growth" is how many times as long a title with 20,000 files takes to load as one with 2,000.
static void LoadedTitle(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = LoadTitle(20'000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / LoadTitle(2'000);
    }
}
BENCHMARK(LoadedTitle)->Iterations(1)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
