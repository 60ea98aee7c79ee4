#include "control/label.h"
#include "game/drovalink/page_budget.h"
#include "game/playground/player_pages.h"
#include "tests/pages.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

namespace {

// A guest's screen, with the pages of a mode.
struct ModePages : PageScene {
    ModePages() { Layers.emplace_back(new CGamePlaygroundUILayer(0)); }
    void ShowLayers()
    {
        Pages.Show(Layers, {});
        Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    // Returns the texts that are seen, and how often each of them is seen.
    std::map<std::string, size_t> GetSeen() const
    {
        std::map<std::string, size_t> seen;
        std::vector<CControlBase*> controls;
        Root->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, controls);
        for (CControlBase* const each : controls)
            if (!each->IsActuallyHidden() && std::abs(each->GetLocation().Transl.x) < 10)
                ++seen[ToUtf8(static_cast<CControlLabel*>(each)->Label)];
        return seen;
    }
    static CFastString MakeTable(const char* text)
    {
        CFastString page;
        for (int i = 0; i < 9000; ++i) page += CFastString("<label text='") + text + "'/>";
        return page;
    }

    const std::shared_ptr<CPageBudget> Budget = std::make_shared<CPageBudget>(true);
    std::vector<CMwNodRef<CGamePlaygroundUILayer>> Layers;
    CPlayerPages Pages{ { .ScriptHandler = Handler.Get(), .Budget = Budget }, Root.Get() };
};

} // namespace

// Pages are only shown once they are read to the end, however long that takes. A page that was hidden and gets another
// text does not come back with the old one.
TEST_F(ModePages, AreShownOnlyOnceTheyAreFullyRead)
{
    using FSeen = std::map<std::string, size_t>;
    const auto change = [&](const char* text, const FSeen& before) {
        const FSeen after = { { text, 9000 } };
        Layers[0]->SetPage(MakeTable(text));
        UseUpTime(*Budget);
        u32 frames = 0;
        for (; GetSeen() != after && frames < 1000; ++frames) {
            EXPECT_EQ(GetSeen(), before);
            ShowLayers();
        }
        EXPECT_GT(frames, 1u);
        EXPECT_EQ(GetSeen(), after);
    };
    ShowLayers();
    change("one", {});
    change("two", { { "one", 9000 } });
    Layers[0]->SetIsVisible(false);
    ShowLayers();
    EXPECT_EQ(GetSeen(), FSeen());
    Layers[0]->SetIsVisible(true);
    change("three", {});
    EXPECT_EQ(Budget->ControlCount, 9001);
}

// A page is only shown after its script has begun, so that nobody sees what the script hides or fills in.
TEST_F(ModePages, AreNotSeenBeforeTheirScriptHasBegun)
{
    Layers.emplace_back(new CGamePlaygroundUILayer(1));
    for (const CFastString text : { "one", "two", "three" }) {
        Layers[0]->SetPage("<label id='l' text='?'/><script>main() { declare L &lt;=&gt; (Page.GetFirstChild(\"l\") as "
                           "CYvLabel); L.Value = \"" +
                           text + "\"; }</script>");
        Layers[1]->SetPage(MakeTable("table"));
        UseUpTime(*Budget);
        for (u32 frames = 0; !GetSeen().contains(text) && frames < 1000; ++frames) {
            ShowLayers();
            EXPECT_FALSE(GetSeen().contains("?"));
        }
        EXPECT_TRUE(GetSeen().contains(text));
        for (int i = 0; i < 100; ++i) ShowLayers();
    }
}

// The pages of the mode and those of the tools take turns, because on a slow machine one of them could take all the
// time.
TEST_F(ModePages, TakeTurnsWithThePagesOfTools)
{
    std::string order;
    for (u32 frames = 0; order.size() < 5 && frames < 1000; ++frames) {
        for (const auto author : { CPageBudget::kTools, CPageBudget::kMode }) {
            if (!Budget->HasTurn(author)) continue;
            UseUpTime(*Budget);
            order += author == CPageBudget::kTools ? 't' : 'm';
        }
        ShowLayers();
    }
    EXPECT_EQ(order, "tmtmt");
}

TEST(PageTurns, NextFrameStartsWhereTheLastOneStopped)
{
    CPageRotation turns;
    std::string order;
    for (int frame = 0; frame < 4; ++frame) {
        u32 left = 2;
        turns.ForEachFromFirstWaiting(3, [&](size_t i) {
            if (left == 0) return false;
            --left;
            order += char('a' + i);
            return true;
        });
    }
    EXPECT_EQ(order, "abcabcab");
}
