#include "control/button.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "input/desc.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/processor_time.h"

#include <benchmark/benchmark.h>

enum EStep { kShow, kMoveFocus, kHide };

// Of a frame with so many buttons.
template <EStep Step> static double Measure(u32 count)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const CMwNodRef<CGameMenu> menu = new CGameMenu;
    const CMwNodRef<CGameMenuFrame> frame = CreateControl<CGameMenuFrame>();
    for (u32 i = 0; i < count; ++i) {
        const CMwNodRef<CControlButton> button = CreateControl<CControlButton>();
        button->SetSize({ 0.01f, 0.01f });
        frame->AddControl(*button, { 1 - 0.02f * float(i % 100), 1 - 0.02f * float(i / 100), 0 });
    }
    menu->AddFrame(frame.Get());
    const auto show = [&] {
        frame->SetIsVisible(true);
        core->Frame();
    };
    const auto hide = [&] {
        frame->SetIsVisible(false);
        core->Frame();
    };
    show();
    if (Step == kMoveFocus)
        return ProcessorTime([&] {
            for (int i = 0; i < 10; ++i) menu->OnInputEvent({ Input("_Down"), 1 });
        });
    if (Step == kHide) return ProcessorTime(hide);
    hide();
    return ProcessorTime(show);
}

// "growth" is how many times as long it takes with ten times as many controls.
template <EStep Step> static void MenuFrame(benchmark::State& state)
{
    for (auto _ : state) {
        const double large = Measure<Step>(10000);
        state.SetIterationTime(large);
        state.counters["growth"] = large / Measure<Step>(1000);
    }
}
BENCHMARK(MenuFrame<kShow>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(MenuFrame<kMoveFocus>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(MenuFrame<kHide>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
