#include "scene/pocs/picker_manager.h"

#include "hms/item.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

namespace {
CFastString s_Events;

struct CNamedMobil : CSceneMobil {
    explicit CNamedMobil(char name) : Name(name) { SetSolid(NewSolid().Get()); }
    void OnPickEnter(const SScenePickInfo& info) override
    {
        s_Events += { '+', Name };
        EXPECT_TRUE(info.Sector && info.Pick.Corpus);
        EXPECT_EQ(info.Extras[1], 8u);
        if (!info.HasPointerMoved) s_Events += '?';
    }
    void OnPickMove(const SScenePickInfo&) override { s_Events += Name; }
    void OnPickLeave(const SScenePickInfo& info) override
    {
        s_Events += { '-', Name };
        if (!info.HasPointerMoved) s_Events += '?';
    }
    const char Name;
};

struct ScenePicker : testing::Test {
    ScenePicker()
    {
        s_Events.clear();
        Scene->AddObject(*A);
        Scene->AddObject(*B);
    }

    // Returns what the mobils are told in a frame in which the viewport finds `found` under the pointer.
    CFastString Frame(CSceneMobil* found, float x = 0, bool hasMoved = true)
    {
        s_Events.clear();
        Manager->Picker->Result.Corpus = found ? found->Item->GetCorpora()[0] : nullptr;
        Manager->Picker->Result.Tree = found ? found->GetTree() : nullptr;
        Manager->SetInput({ .Position = { x, 0 }, .HasPointerMoved = hasMoved, .Extras = { 7, 8, 9 } });
        Manager->ProcessHover();
        return s_Events;
    }

    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CMwNodRef<CNamedMobil> A = new CNamedMobil('a'), B = new CNamedMobil('b');
    const CMwNodRef<CScenePickerManager> Manager = new CScenePickerManager;
};
} // namespace

TEST_F(ScenePicker, TellsMobilsOfThePointer)
{
    EXPECT_EQ(Frame(A.Get()), "+a");
    EXPECT_EQ(Frame(A.Get()), "a");
    EXPECT_EQ(Frame(A.Get()), "a");
    EXPECT_EQ(Frame(B.Get()), "-a+b");
    EXPECT_EQ(Frame(B.Get(), 1), "-b");
    EXPECT_EQ(Frame(B.Get(), -1), "");
    EXPECT_EQ(Frame(B.Get()), "+b");
    EXPECT_EQ(Frame(nullptr), "-b");
}

// Mobils are told whether the player has moved the pointer, or the picture has changed below the pointer.
TEST_F(ScenePicker, SaysWhetherThePointerHasMoved)
{
    EXPECT_EQ(Frame(A.Get(), 0, false), "+a?");
    EXPECT_EQ(Frame(B.Get()), "-a+b");
    EXPECT_EQ(Frame(nullptr, 0, false), "-b?");
}

// If the pointer leaves a mobil without being moved, for example because a dialog covers the mobil, the mobil gets
// OnPickLeave twice: at once, and when the pointer next moves. The second one is left out if the pointer is back on the
// mobil by then.
TEST_F(ScenePicker, RepeatsALeaveAtTheNextPointerMove)
{
    Frame(A.Get());
    EXPECT_EQ(Frame(nullptr, 0, false), "-a?");
    EXPECT_EQ(Frame(nullptr, 0, false), "");
    EXPECT_EQ(Frame(B.Get()), "-a+b");
    EXPECT_EQ(Frame(nullptr, 0, false), "-b?");
    EXPECT_EQ(Frame(B.Get(), 0, false), "+b?");
    EXPECT_EQ(Frame(B.Get()), "b");
    Manager->Reset(false);
    EXPECT_EQ(Frame(nullptr), "-b");
}

TEST_F(ScenePicker, RemovedMobilsAreNoLongerHovered)
{
    Frame(A.Get());
    A->SetTree(new CPlugTree); // a mobil may get a new tree while the pointer is on it
    EXPECT_EQ(Manager->GetHoveredMobil(), A.Get());
    EXPECT_EQ(Frame(A.Get()), "a");
    Scene->RemoveObject(*A);
    EXPECT_EQ(Frame(nullptr, 0, false), "-a?");
    Manager->ProcessHover();
    EXPECT_EQ(s_Events, "-a?") << "once";

    Frame(B.Get());
    Scene->RemoveObject(*B);
    B = nullptr;
    EXPECT_FALSE(Manager->GetHoveredMobil());

    Scene->AddObject(*A);
    Frame(A.Get());
    s_Events.clear();
    Manager->Reset(true);
    Manager->ProcessHover();
    EXPECT_EQ(s_Events, "");
}
