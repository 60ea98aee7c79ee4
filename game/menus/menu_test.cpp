#include "control/button.h"
#include "control/lookup.h"
#include "control/style/effect_master.h"
#include "control/style/style_sheet.h"
#include "input/desc.h"
#include "plug/file/bitmap.h"
#include "scene/objects/location.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/recording_viewport.h"

#include <random>

namespace {

// A menu without frames, as its constructor makes it.
constexpr const char* kNewMenu = R"(
    03 90 00 03  00 00 00 00  FF FF FF FF  FF FF FF FF      // no frames, no main frame, no music
    07 90 00 03  FF FF FF FF                                // no styles
    08 90 00 03  0A D7 A3 3C  0A D7 A3 3C                   // grid step 0.02
    09 90 00 03  00 00 00 00  01 00 00 00                   // a flat view
        00 00 00 00  00 00 00 00  00 00 00 00  00 00 80 3F  00 00 80 3F  00 00 80 3F
        02 00 00 00                                         // among the menus
    0B 90 00 03  FF FF FF FF  FF FF FF FF  00 00 F0 41  00 00 80 3F  00 80 BB 44
    0C 90 00 03  00 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF  FF FF FF FF
    01 DE CA FA)";

struct Menus : ControlScene {
    // Buttons in rows, read like a text.
    CMwNodRef<CGameMenu> NewGrid()
    {
        const CMwNodRef<CGameMenu> menu = NewMenu("Grid:");
        CGameMenuFrame& frame = *menu->GetFrames()[0];
        for (int i = 0; i < 9; ++i) {
            const char name[] = { char('1' + i), 0 };
            Add<CControlButton>(frame, name, { 0.5f - 0.5f * float(i % 3), 0.5f - 0.5f * float(i / 3), 0 },
                                { 0.1f, 0.1f });
        }
        return menu;
    }
    static void Press(CGameMenu& menu, const SInputDesc* input) { menu.OnInputEvent({ input, 1 }); }
    static CGameMenuFrame& FrameOf(CGameMenu& menu, const char* name) { return *menu.FindFrame(CMwId(name)); }
};

} // namespace

TEST_F(Menus, SaveWhatTheyLoad)
{
    const std::vector<u8> stored = Hex(kNewMenu);
    EXPECT_EQ(stored.size(), 128u);
    CGameMenu menu;
    EXPECT_EQ(ToHex(Save(menu)), ToHex(stored));
    ASSERT_TRUE(Load(menu, stored));
    EXPECT_EQ(ToHex(Save(menu)), ToHex(stored));

    CGameMenuFrame frame;
    const std::vector<u8> saved = Save(frame);
    EXPECT_EQ(saved.size(), 236u);
    EXPECT_NE(ToHex(saved).find(ToHex(Hex("06 B0 00 03  00 00 00 40  08 00 00 00  43 61 72 64 42 61 63 6B"))),
              std::string::npos);
    ASSERT_TRUE(Load(frame, saved));
    EXPECT_EQ(ToHex(Save(frame)), ToHex(saved));
}

TEST_F(Menus, TheFocusGoesThroughRowsAndColumns)
{
    const struct {
        const SInputDesc* Input;
        const char* Order;
    } cases[] = {
        { Input("_Down"), "1472583691" },
        { Input("_Right"), "1234567891" },
        { Input("_Up"), "1963852741" },
        { Input("_Left"), "1987654321" },
    };
    for (const auto& [input, order] : cases) {
        SCOPED_TRACE(input->Name);
        const CMwNodRef<CGameMenu> menu = NewGrid();
        menu->GetFrames()[0]->SetIsVisible(true);
        std::string path;
        for (int i = 0; i < 10; ++i) {
            ASSERT_NE(menu->GetCurrentFocusedControl(), nullptr);
            path += menu->GetCurrentFocusedControl()->GetIdName();
            Press(*menu, input);
        }
        EXPECT_EQ(path, order);
    }
}

TEST_F(Menus, GoBackThroughTheirStackOrByAButton)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Button CardBack\n B: Button CardBack");
    u32 clicks = 0;
    CGameMenuFrame &a = FrameOf(*menu, "A"), &b = FrameOf(*menu, "B");
    SetControlUserCallCommand(
        FindControlByName(&b, "CardBack"), kCommandAction, &clicks,
        [](void* count, u32) { ++*static_cast<u32*>(count); }, 0);
    a.SetIsVisible(true), b.SetIsVisible(true);
    EXPECT_TRUE(menu->Back());
    EXPECT_EQ(clicks, 1u);
    EXPECT_EQ(menu->GetCurrentFrame(), &b);
    b.AutoBackButtonId = {};
    EXPECT_FALSE(menu->Back());

    menu->CloseFrames();
    EXPECT_FALSE(menu->Back());
    menu->EnableFrameStack = true;
    a.SetIsVisible(true), b.SetIsVisible(true);
    a.SetIsVisible(false); // it lies below
    EXPECT_TRUE(menu->Back());
    EXPECT_EQ(menu->GetCurrentFrame(), &a);
    EXPECT_TRUE(a.GetIsVisible() && !b.GetIsVisible());
    EXPECT_FALSE(menu->Back());
    EXPECT_TRUE(a.GetIsVisible());
}

TEST_F(Menus, TheBackButtonMayBeACard)
{
    const CMwNodRef<CGameMenu> menu = NewMenu("A: Frame CardBack");
    CGameMenuFrame& frame = *menu->GetFrames()[0];
    const auto card = static_cast<CControlFrame*>(FindControlByName(&frame, "CardBack"));
    const auto inner = Add<CControlFrame>(*card, "Inner");
    const auto near = Add(*inner, "Near");
    const auto innermost = Add<CControlFrame>(*inner, "Innermost");
    const auto far = Add(*innermost, "Far");
    EXPECT_TRUE(frame.IsActionHandledByRoot(*card));
    EXPECT_TRUE(frame.IsActionHandledByRoot(*near));
    EXPECT_FALSE(frame.IsActionHandledByRoot(*far));
}

// Whatever happens, the overlay holds the frame that is shown, and those that are still being hidden.
TEST_F(Menus, HoldWhatIsSeen)
{
    struct CWait : CControlEffect {
        explicit CWait(float length) : Length(length) {}
        bool AcceptsControl(const CControlBase&) const override { return true; }
        std::unique_ptr<SParamEffect> NewParam(CControlBase&) override { return std::make_unique<SParamEffect>(); }
        bool Evaluate(CControlBase&, SParamEffect&, float seconds) override { return seconds >= Length; }
        const float Length;
    };
    std::mt19937 random(1);
    for (const bool hasStack : { false, true }) {
        const CMwNodRef<CGameMenu> menu = NewMenu("A: Quad 1, Quad 2\n B: Quad 1\n C:\n D: Quad 1, Quad 2");
        menu->EnableFrameStack = hasStack;
        std::vector<CMwNodRef<CGameMenuFrame>> all(menu->GetFrames().begin(), menu->GetFrames().end());
        for (const auto& frame : all)
            for (const auto& control : frame->GetChilds()) {
                const CMwNodRef<CControlStyle> style = new CControlStyle;
                style->EffectMaster = new CControlEffectMaster;
                if (random() % 2) style->EffectMaster->ShowingEffect = new CWait(float(random() % 5) * 0.01f);
                if (random() % 4) style->EffectMaster->HidingEffect = new CWait(float(random() % 8) * 0.01f);
                control->SetStyle(style.Get());
            }
        std::vector<CGameMenuFrame*> stack;
        CGameMenuFrame* shown = nullptr;
        std::map<CGameMenuFrame*, bool> hiding;
        u32 pendingCount = 0;
        for (int step = 0; step < 2000; ++step) {
            CGameMenuFrame& frame = *all[random() % all.size()];
            const bool isListed = bool(frame.Menu);
            switch (random() % 8) {
            case 0:
            case 1:
                frame.SetIsVisible(true);
                if (!isListed) break;
                shown = &frame;
                if (!hasStack) stack.clear();
                if (stack.empty() || stack.back() != &frame) stack.push_back(&frame);
                break;
            case 2:
                frame.SetIsVisible(false);
                if (shown != &frame) break;
                shown = nullptr;
                stack.pop_back();
                break;
            case 3:
                EXPECT_EQ(menu->Back(), hasStack && stack.size() > 1);
                if (!hasStack || stack.size() < 2) break;
                stack.pop_back();
                shown = stack.back();
                break;
            case 4:
                if (random() % 4) break;
                isListed ? menu->RemoveFrame(frame) : menu->AddFrame(&frame);
                std::erase(stack, &frame);
                if (shown == &frame) shown = nullptr;
                break;
            default:
                for (const auto& each : all) hiding[each.Get()] = each->PendingCount > 0;
                Frame();
            }
            ASSERT_EQ(menu->GetCurrentFrame(), stack.empty() ? nullptr : stack.back()) << step;
            for (const auto& each : all) {
                const bool isShown = each.Get() == shown, isHiding = each->PendingCount > 0;
                pendingCount += isHiding;
                ASSERT_EQ(each->GetIsVisible(), isShown) << step;
                // One whose last effect has ended leaves at the beginning of the next frame.
                const bool mayStay = isShown || isHiding || hiding[each.Get()];
                ASSERT_TRUE(each->IsInScene ? mayStay : !isShown && !isHiding) << step;
            }
        }
        EXPECT_GT(pendingCount, 100u);
        menu->CloseFrames();
        for (int i = 0; i < 100; ++i) Frame();
        EXPECT_TRUE(menu->Overlay->Mobils.empty());
    }
}
