/*
 * Measures how the processor time of two jobs, building the catalogue and finding skins, grows
 * with the amount of content. Each run function sets up an installation of its own, fills it, and
 * times nothing but the last call. `Grow` runs the function at full size and at a tenth of it. A
 * growth near 10 thus means linear time, and one near 100 quadratic time.
 */
#include "game/application/content/catalog.h"
#include "game/application/content/skins.h"
#include "game/application/ctn_app.h"
#include "game/map/catalog/catalog.h"
#include "game/map/catalog/collection.h"
#include "game/map/object_info.h"
#include "game/user_folders.h"
#include "plug/skin/game_skin.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// Returns the processor time for building a catalogue of `itemCount` items in eight collections, which share a folder.
static double BuildWith(u32 itemCount)
{
    CInstallation files;
    CreateUserFolders();
    CSystemFids& data = *files->GetDataFolder();
    CSystemFids& blocks = *UserFolders().GetFolder(SSystemStdFolders::kInData, kBlocksFolder);
    constexpr u32 kCollectionCount = 8;
    // Item 13 belongs to collection "C5", as 13 % 8 is 5. The loop over collections uses the same
    // function, so every item finds its collection.
    const auto getName = [](u32 i) { return "C" + std::to_string(i % kCollectionCount); };
    for (u32 i = 0; i < kCollectionCount; ++i) {
        const CMwNodRef<CGameCtnCollection> collection = new CGameCtnCollection;
        collection->CollectionId = CMwId(getName(i));
        CSystemArchiveNod::SaveNodToFile(u"Collections\\" + Widen(getName(i)) + u".Collection.kvz", *collection, &data);
    }
    for (u32 i = 0; i < itemCount; ++i) {
        const CMwNodRef<CGameCtnObjectInfo> item = new CGameCtnObjectInfo;
        const std::string name = "Item" + std::to_string(i);
        item->Ident = { CMwId(name), CMwId(getName(i)), {} };
        CSystemArchiveNod::SaveNodToFile(Widen(getName(i) + "\\" + name + ".kvz"), *item, &blocks);
    }
    // The user folders have to be created again after the restart. `data` and `blocks` date from
    // before it and must not be used below.
    files.Restart();
    CreateUserFolders();
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    return MeasureProcessorTime([&] { BuildCatalog(*app); });
}

// Returns the processor time for finding `count` skins, each for another article.
static double ScanWith(u32 count)
{
    CInstallation files;
    files->OnRegistered();
    CreateUserFolders();
    CSystemPackManager::s_Instance->SetStdFolders(UserFolders());
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    CGameCtnCatalog& catalog = *app->GlobalCatalog;
    catalog.Chapters.push_back(CGameCtnChapter::CreateForCollectionId(CMwId("Vorrit")));
    for (u32 i = 0; i < count; ++i) {
        const std::string name = std::to_string(i);
        // Article 7 looks for its skin in "Vorrit\7\", which is where the file
        // "user/Skins/Vorrit/7/Skin.zip" is written below.
        const auto article = CGameCtnArticle::CreateFromIdent(nullptr, { CMwId(name), CMwId("Vorrit"), {} }, "");
        article->GameSkin = new CPlugGameSkin;
        article->GameSkin->DirName = "Vorrit\\" + name + "\\";
        catalog.AddArticle(*article);
        files.Disk.Write("user/Skins/Vorrit/" + name + "/Skin.zip", name);
    }
    return MeasureProcessorTime([&] { ScanSkinsAndMusics(*app); });
}

// "growth" is the time for `kCount` items or skins, divided by the time for a tenth of them.
template <double (*Run)(u32 count), u32 kCount> static void Grow(benchmark::State& state)
{
    for (auto _ : state) {
        const double all = Run(kCount);
        // With manual time, the library reports what is set here. The smaller run enters only the
        // counter.
        state.SetIterationTime(all);
        state.counters["growth"] = all / Run(kCount / 10);
    }
}
BENCHMARK(Grow<BuildWith, 20000>)
    ->Name("BuildCatalog")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
BENCHMARK(Grow<ScanWith, 10000>)
    ->Name("ScanSkins")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->Repetitions(5)
    ->ReportAggregatesOnly();
