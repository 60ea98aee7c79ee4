/*
 * Times one ListFids call over the script folder plus two FilterFids calls on its result, one by
 * folder and one flat. The files are written and the folder is refreshed before the timed loop, so
 * the setup on the disk is not measured.
 */
#include "game/files/game_fid.h"
#include "game/user_folders.h"
#include "tests/installation.h"

#include <benchmark/benchmark.h>

// Lists ten files in each of `folderCount` folders. "PerFile", the time for each file, should hardly grow with the
// number of folders.
static void ListAndFilter(benchmark::State& state)
{
    constexpr u32 kFilesPerFolder = 10;
    const u32 folderCount = u32(state.range(0));
    CInstallation files;
    for (u32 i = 0; i < folderCount; ++i)
        for (u32 file = 0; file < kFilesPerFolder; ++file)
            files.Disk.Write("user/Scripts/" + std::to_string(i / 100) + "/" + std::to_string(i) + "/" +
                             std::to_string(file) + ".txt");
    CreateUserFolders();
    UserFolders().Refresh(kScriptsFolder);
    for (auto _ : state) {
        const CGameFid::List all = CGameFid::ListFids(kScriptsFolder, 0xFFFFFFFF);
        benchmark::DoNotOptimize(CGameFid::FilterFids(all, {}));
        benchmark::DoNotOptimize(CGameFid::FilterFids(all, { .IsFlat = true }));
    }
    state.counters["PerFile"] =
        benchmark::Counter(double(folderCount) * kFilesPerFolder,
                           benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}
BENCHMARK(ListAndFilter)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
