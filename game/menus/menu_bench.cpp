/*
 * Measures how the time to show a menu, to move its focus or to hide it grows with the number of
 * buttons. SMenuOfButtons prepares the menus and MenuFrame times one step on them. The global
 * command buffer has to exist first, because both run program frames through it.
 */
#include "control/button.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "input/desc.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "tests/growth.h"

enum EStep { kShow, kMoveFocus, kHide };

// A menu with `count` buttons, ready for the step that is measured: to be shown, to move the focus, or to be hidden.
template <EStep Step> struct SMenuOfButtons {
    explicit SMenuOfButtons(u32 count)
    {
        for (u32 i = 0; i < count; ++i) {
            const CMwNodRef<CControlButton> button = CreateControl<CControlButton>();
            button->SetSize({ 0.01f, 0.01f });
            // A row holds 100 buttons, 0.02 apart: button 250 is in column 50 of row 2, at (0,
            // 0.96).
            Frame->AddControl(*button, { 1 - 0.02f * float(i % 100), 1 - 0.02f * float(i / 100), 0 });
        }
        Menu->AddFrame(Frame.Get());
        for (const bool isVisible : { true, false }) {
            // Before showing is measured, the frame has been shown and hidden once. For the other
            // steps it stays shown.
            if (!isVisible && Step != kShow) break;
            Frame->SetIsVisible(isVisible);
            CMwCmdBufferCore::s_Instance->Frame();
        }
    }

    const CMwNodRef<CGameMenu> Menu = new CGameMenu;
    const CMwNodRef<CGameMenuFrame> Frame = CreateControl<CGameMenuFrame>();
};

template <EStep Step> static void MenuFrame(benchmark::State& state)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    TellGrowth<SMenuOfButtons<Step>>(state, 10000, 10, [&](const auto& menus) {
        for (const auto& [menu, frame] : menus)
            if (Step == kMoveFocus)
                menu->OnInputEvent({ Input("_Down"), 1 });
            else
                frame->SetIsVisible(Step == kShow);
        // Showing and hiding include one program frame, moving the focus only the input event.
        if (Step != kMoveFocus) core->Frame();
    });
}
BENCHMARK(MenuFrame<kShow>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(MenuFrame<kMoveFocus>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
BENCHMARK(MenuFrame<kHide>)->UseManualTime()->Repetitions(5)->ReportAggregatesOnly();
