#include "control/button.h"
#include "control/label.h"
#include "control/style/style.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/engine.h"
#include "core/log.h"
#include "game/drovalink/page_budget.h"
#include "game/drovalink/script_handler.h"
#include "game/playground/player_pages.h"
#include "plug/font/font_bitmap.h"
#include "scene/engine.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "script/engine.h"
#include "tests/processor_time.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <fstream>
#include <thread>

namespace {

class CFullServer : public CGameDrovalinkScriptHandler {
public:
    CFullServer()
    {
        for (u32 i = 0; i < 128; ++i) {
            Players.push_back({ .Player = new CGamePlayerInfo });
            Players.back().Player->Name = WidenLatin1("Player " + std::to_string(i));
        }
    }
    SDrovalinkPlayerLayout GetPlayerListLayout(const CFastString&, const CFastString&, EAlignHorizontal,
                                               EAlignVertical) override
    {
        const CMwNodRef<CControlFrame> cell = CreateControl<CControlFrame>();
        for (const char* const name : { "Button", "IconPlayerAvatar", "LabelPlayerName" }) {
            const CMwNodRef<CControlBase> part =
                CreateControl(*name == 'B' ? ClassIdOf<CControlButton> : ClassIdOf<CControlLabel>);
            part->Id = CMwId(name);
            part->SetSize({ 0.1f, 0.06f });
            cell->AddControl(*part);
        }
        return { .Cell = cell.Get(), .CellSize = { 0.5f, 0.06f } };
    }
    std::vector<SDrovalinkPlayer> QueryPlayers(const SDrovalinkPlayerFilter&) override { return Players; }

    std::vector<SDrovalinkPlayer> Players;
};

// The screen of a guest on a server, with pages.
struct SGuestScreen {
    explicit SGuestScreen(u32 layerCount)
    {
        Core->IsEnabled = true;
        Engines.RegisterEngine(std::make_unique<CSceneEngine>());
        Engines.RegisterEngine(std::make_unique<CScriptEngine>());
        const CMwNodRef<CPlugFontBitmap> font = new CPlugFontBitmap;
        for (char16_t c = ' '; c <= 'z'; ++c) font->Glyphs[c] = { 1, { 0, 0, 1, 1 }, { 0, 0, 1, 1 } };
        Style->Font = font.Get();
        Scene->OnCreate();
        Scene->AddObject(*Root);
        for (u32 i = 0; i < layerCount; ++i) Layers.emplace_back(new CGamePlaygroundUILayer(u16(i)));
    }
    ~SGuestScreen() { Root->RemoveFromScene(); }

    void Frame()
    {
        Pages.Show(Layers, { .Scores = true });
        Core->Frame();
    }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CMwEngineMain Engines;
    const CMwNodRef<CControlStyle> Style = LoadDefaultControlStyle();
    const CMwNodRef<CScene2d> Scene = new CScene2d;
    const CMwNodRef<CControlFrame> Root = CreateControl<CControlFrame>();
    std::vector<CMwNodRef<CGamePlaygroundUILayer>> Layers;
    CPlayerPages Pages{ { .ScriptHandler = new CFullServer, .Budget = std::make_shared<CPageBudget>(true) },
                        Root.Get() };
};

double ReadMegabytes()
{
    size_t whole = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident;
    return double(resident) * 4096 / 1e6;
}

// Shows pages for 300 frames, and measures their time and memory. `change` is called before each frame, and writes
// texts into the layers.
template <class F> void ShowPages(benchmark::State& state, u32 layerCount, const F& change)
{
    const CLogCapture quiet;
    for (auto _ : state) {
        const double before = ReadMegabytes();
        double most = before;
        SGuestScreen screen(layerCount);
        // Shows a first page without timing it, because the first one may take longer. In a real game, the menus have
        // already shown pages.
        screen.Layers[0]->SetPage("<label text='a'/>");
        screen.Frame();
        std::vector<double> times;
        auto next = std::chrono::steady_clock::now();
        for (u32 frame = 0; frame < 300; ++frame) {
            change(screen.Layers, frame);
            times.push_back(MeasureProcessorTime([&] { screen.Frame(); }) * 1000);
            most = std::max(most, ReadMegabytes());
            next = std::max(next + std::chrono::microseconds(16'667), std::chrono::steady_clock::now());
            std::this_thread::sleep_until(next);
        }
        std::ranges::sort(times);
        state.counters["median_ms"] = times[times.size() / 2];
        state.counters["percent99_ms"] = times[times.size() * 99 / 100];
        state.counters["longest_ms"] = times.back();
        state.counters["megabytes"] = most - before;
    }
}

CFastString Repeat(std::string_view element, size_t length)
{
    CFastString text;
    while (text.size() + element.size() <= length) text += element;
    return text;
}

} // namespace

// A table with the scores of 128 players, and a list of them, beside ten small pages with scripts.
static void HonestPages(benchmark::State& state)
{
    ShowPages(state, 12, [](const auto& layers, u32 frame) {
        if (frame % 60 != 0) return;
        CFastString table;
        for (u32 row = 0; row < 128; ++row) {
            table += "<frame posn='0 " + std::to_string(row) + "'><quad sizen='80 4' bgcolor='123f'/>";
            for (u32 cell = 0; cell < 9; ++cell)
                table += "<label posn='" + std::to_string(9 * cell) + " 0 1' sizen='9 4' text='" +
                         std::to_string(frame + row * cell) + "'/>";
            table += "</frame>";
        }
        layers[0]->SetPage(table);
        layers[1]->SetPage("<playerlist/>");
        for (size_t i = 2; i < layers.size(); ++i)
            layers[i]->SetPage(Repeat("<label sizen='9 4' text='Lap'/>", 1000) +
                               "<script><!-- main() { while (True) yield; } --></script>");
    });
}
BENCHMARK(HonestPages)->Iterations(1);

// As many layers as a screen can have, each with a text about as long as allowed. In each frame, some megabytes of text
// are written into 20 of these layers.
static void HostilePages(benchmark::State& state, const char* element)
{
    constexpr size_t kLongest = 0x20000;
    const CFastString texts[] = { Repeat(element, kLongest), Repeat(element, kLongest - 1000) };
    ShowPages(state, 255, [&](const auto& layers, u32 frame) {
        for (u32 i = 0; i < 20; ++i) layers[(20 * frame + i) % layers.size()]->SetPage(texts[frame % 2]);
    });
}
BENCHMARK_CAPTURE(HostilePages, labels, "<label/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, texts, "<label text='abc def'/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, quads, "<quad/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, entries, "<entry/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, frames, "<frame/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, lists, "<playerlist/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, unknown, "<a/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, formats, "<format textsize='3'/>")->Iterations(1);
BENCHMARK_CAPTURE(HostilePages, scripts, "<script>main() { while (True) {} }</script>")->Iterations(1);

// The layers of HostilePages, but their texts are written only once, and then shown in each frame.
static void StillPages(benchmark::State& state, const char* element)
{
    const CFastString text = Repeat(element, 0x20000);
    ShowPages(state, 255, [&](const auto& layers, u32 frame) {
        if (frame == 0)
            for (const auto& layer : layers) layer->SetPage(text);
    });
}
BENCHMARK_CAPTURE(StillPages, texts, "<label text='abc def'/>")->Iterations(1);
BENCHMARK_CAPTURE(StillPages, lists, "<playerlist/>")->Iterations(1);

// Measures pages that hold one long text each. The text of `whole` is as long as a page can be, and that of `shown` as
// long as may be shown. Both have lines as narrow as a letter. The text of `word` is a single word in wide lines.
static void LongTexts(benchmark::State& state, const char* size, const char* word, size_t length)
{
    const CFastString words = Repeat(word, length);
    ShowPages(state, 255, [&](const auto& layers, u32 frame) {
        for (u32 i = 0; i < 20; ++i)
            layers[(20 * frame + i) % layers.size()]->SetPage(
                CFastString("<label autonewline='1' textsize='1' sizen='") + size + "' text='" + words + "'/>");
    });
}
BENCHMARK_CAPTURE(LongTexts, whole, "1 9", "a ", 0x1FF00)->Iterations(1);
BENCHMARK_CAPTURE(LongTexts, shown, "1 9", "a ", 9900)->Iterations(1);
BENCHMARK_CAPTURE(LongTexts, word, "1000 90", "a", 0x1FF00)->Iterations(1);
