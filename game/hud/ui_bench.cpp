#include "game/hud/ui_config_mgr.h"
#include "game/players/player_info.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

// 200 players see 30 pages of 20 KB: a frame without changes, as a part of one that changed every page.
static void FramesWithoutChanges(benchmark::State& state)
{
    struct : SGameUISession {
        bool IsOnline() const override { return true; }
        void SendUI(u8, const SGameUIDifference&) override {}
        void SendServerChat(u8, const CFastStringInt&) override {}
        void SendNotice(u8, const SGameUINotice&) override {}
    } session;
    const CMwNodRef<CGamePlaygroundUIConfigMgr> manager = new CGamePlaygroundUIConfigMgr(&session);
    manager->SetMode(true);
    std::vector<CMwNodRef<CGamePlayerInfo>> players(200);
    for (u8 id = 0; auto& player : players) {
        player = new CGamePlayerInfo;
        player->SetPlayerId(id++);
        manager->AddPlayer(*player);
    }
    std::vector<CGamePlaygroundUILayer*> layers(30);
    for (auto& layer : layers) {
        manager->UILayerCreate(layer);
        manager->GetUIAll().AddLayer(layer);
    }
    u32 now = 0;
    char letter = 'a';
    for (auto _ : state) {
        for (auto* const layer : layers) layer->SetPage(CFastString(20'000, letter));
        ++letter;
        const double changed = ProcessorTime([&] { manager->SyncToPlayers(now); });
        manager->SyncToPlayers(now += 300); // sent
        const double quiet = ProcessorTime([&] {
            for (u32 i = 0; i < 100; ++i) manager->SyncToPlayers(++now);
        });
        state.counters["milliseconds"] = changed * 1000;
        state.counters["part"] = quiet / 100 / changed;
    }
    manager->Session = nullptr;
}
BENCHMARK(FramesWithoutChanges)->Iterations(5);
