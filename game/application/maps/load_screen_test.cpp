#include "game/application/maps/load_screen.h"

#include "control/values/ui_range.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "plug/file/bitmap.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/recording_viewport.h"

namespace {

using enum CGameCtnLoadProgress::ETips;

struct MapLoadScreen : ControlScene, SGameLoadScreenPages {
    MapLoadScreen()
    {
        Scene->RemoveObject(*Root);
        Root->Id = CMwId("InterfaceRoot");
        Scene->AddObject(*Root);
        const auto tips = Add<CControlFrame>("FrameTips");
        for (const char* name : { "FrameTipsSoloRace", "FrameTipsEditor" }) Tips.emplace_back(Add(*tips, name).Get());
        Add<CControlFrame>("FrameDrovalinkPageContainer");
        Screen.Overlay = Scene;
        Screen.BindControls();
        Screen.Pages = this;
        Map->OnCreate();
        Profile->InterfaceSettings = new CGamePlayerProfileChunk_InterfaceSettings;
        App->Game.Profile = Profile.Get();
        App->Viewport = &Viewport;
    }
    CMwNodRef<CMwNod> ShowPage(const CFastString& address, CControlContainer&) override
    {
        const CFastString number = address.substr(address.size() - 5, 1);
        if (address != "file://Media/Drovalinks/loadscreens/loadscreen" + number + ".xml" || number[0] < '1' ||
            number[0] > '3')
            return nullptr;
        Seen += number;
        return Page;
    }
    // What the player sees, until it ends.
    std::string Show(CGameCtnLoadProgress::ETips tips, const char* suffix = "")
    {
        Seen.clear();
        Screen.ShowForMap(*Map, tips, nullptr, suffix);
        EXPECT_TRUE(Screen.IsShown());
        for (const auto& each : Tips)
            if (each->GetIsVisible()) Seen += each->GetIdName();
        Screen.Finish();
        EXPECT_FALSE(Screen.IsShown());
        EXPECT_EQ(Page->GetRefCount(), 1u);
        EXPECT_TRUE(Viewport.GetLayerSet().Overlays.empty());
        return Seen;
    }

    const CMwNodRef<CControlUiRange> Bar = Add<CControlUiRange>("UiRangeLoadingProgress");
    std::vector<CMwNodRef<CControlBase>> Tips;
    CRecordingViewport Viewport;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CGameCtnLoadProgress& Screen = static_cast<CGameCtnLoadProgress&>(*App->LoadProgress);
    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CMwNod> Page = new CMwNod;
    std::string Seen;
};

} // namespace

TEST_F(MapLoadScreen, GivesAdviceThatChanges)
{
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Show(Editor), "FrameTipsEditor");
    EXPECT_EQ(Show(Editor), "1");
    EXPECT_EQ(Show(Solo, "Race"), "FrameTipsSoloRace");
    EXPECT_EQ(Show(Solo, "Other"), "2");
    EXPECT_EQ(Show(None), "");
    u32& next = Profile->InterfaceSettings->DynamicLoadScreenIndex;
    next = 4;
    EXPECT_EQ(Show(OnlyPages), "1");
    EXPECT_EQ(next, 2u);
    App->Game.Profile = nullptr;
    EXPECT_EQ(Show(Editor), "");
}

TEST_F(MapLoadScreen, ExpectsWhatTheEnvironmentTakes)
{
    const struct {
        const char* Collection;
        u64 Bytes;
    } cases[] = { { "Brevik", 73'400'320 }, { "Nowhere", 157'286'400 } };
    for (const auto& [collection, bytes] : cases) {
        Map->DecorationIdentifier.Collection = CMwId(collection);
        Screen.ShowForMap(*Map, None);
        Screen.OnFileRead(bytes / 2);
        EXPECT_EQ(Member<float>(*Bar, "Ratio"), 0.5f);
        Screen.OnFileRead(bytes - bytes / 1024);
        EXPECT_LT(Member<float>(*Bar, "Ratio"), 1);
        Screen.Finish();
    }
}

TEST_F(MapLoadScreen, ShowsAPictureBehindItsControls)
{
    const CMwNodRef<CPlugBitmap> picture = new CPlugBitmap;
    const CMwNodRef<CGameMenu> menu = NewMenu("FrameMain:");
    Screen.ShowForMap(*Map, None, picture.Get());
    const u32 count = picture->GetRefCount();
    EXPECT_GT(count, 1u);
    Screen.ShowForMap(*Map, None, picture.Get());
    EXPECT_EQ(picture->GetRefCount(), count) << "it is shown already";
    App->ShowMenu(menu.Get(), false);
    EXPECT_FALSE(Screen.IsShown()) << "menus end it";
    EXPECT_EQ(picture->GetRefCount(), 1u);
}
