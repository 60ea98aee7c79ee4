#include "game/hud/ui_config_mgr.h"
#include "game/players/player_info.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

namespace {

// Players who see the same pages.
struct SAudience : SGameUISession {
    SAudience(u32 playerCount, u32 pageCount)
    {
        Manager->SetMode(true);
        for (u32 id = 0; id < playerCount; ++id) {
            Players.emplace_back(new CGamePlayerInfo)->SetPlayerId(u8(id));
            Manager->AddPlayer(*Players.back());
        }
        for (u32 i = 0; i < pageCount; ++i) {
            Manager->UILayerCreate(Layers.emplace_back());
            Manager->GetUIAll().AddLayer(Layers.back());
        }
    }
    ~SAudience() { Manager->Session = nullptr; }
    bool IsOnline() const override { return true; }
    void SendUI(u8, const SGameUIDifference&) override {}
    void SendServerChat(u8, const CFastStringInt&) override {}
    void SendNotice(u8, const SGameUINotice&) override {}

    // Returns how many seconds the frame takes in which the players are told of a change.
    double Tell()
    {
        Manager->SyncToPlayers(Now);
        return MeasureProcessorTime([&] { Manager->SyncToPlayers(Now += 300); });
    }

    const CMwNodRef<CGamePlaygroundUIConfigMgr> Manager = new CGamePlaygroundUIConfigMgr(this);
    std::vector<CMwNodRef<CGamePlayerInfo>> Players;
    std::vector<CGamePlaygroundUILayer*> Layers;
    u32 Now = 1000;
};

} // namespace

// 200 players see 30 pages of 20 KB. Measures how long a frame without changes takes, compared to a frame in which
// every page has changed.
static void FramesWithoutChanges(benchmark::State& state)
{
    SAudience audience(200, 30);
    char letter = 'a';
    for (auto _ : state) {
        for (auto* const layer : audience.Layers) layer->SetPage(CFastString(20'000, letter));
        ++letter;
        const double changed = audience.Tell();
        const double quiet = MeasureProcessorTime([&] {
            for (u32 i = 0; i < 100; ++i) audience.Manager->SyncToPlayers(++audience.Now);
        });
        state.counters["milliseconds"] = changed * 1000;
        state.counters["part"] = quiet / 100 / changed;
    }
}
BENCHMARK(FramesWithoutChanges)->Iterations(5);

// One of five pages of 20 KB has a table that changes. Measures the frame that tells all players of this change, as a
// multiple of the time that it takes for 4 players.
static void TablesForMany(benchmark::State& state)
{
    SAudience few(4, 5), many(u32(state.range(0)), 5);
    CFastString table;
    for (u32 i = 0; table.size() < 20'000; ++i) table += "<label text='" + std::to_string(i * i) + "'/>";
    for (u32 number = 0; auto _ : state) {
        ++number;
        double time[2];
        for (SAudience* const audience : { &few, &many }) {
            for (auto* const layer : audience->Layers)
                layer->SetPage(layer == audience->Layers[0] ? std::to_string(number) + table : table);
            time[audience == &many] = audience->Tell();
        }
        state.counters["milliseconds"] = time[1] * 1000;
        state.counters["times"] = time[1] / time[0];
    }
}
BENCHMARK(TablesForMany)->Arg(32)->Arg(128)->Iterations(50);
