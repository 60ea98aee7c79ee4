/*
 * Shows the load screen on a real application object with a built-up overlay, and observes it
 * through its controls, the profile's counters and reference counts. The fixture supplies what
 * ShowForMap would otherwise miss, namely an overlay, a viewport and a profile, and a page host
 * that records which page was asked for. Its Show method runs a whole cycle from ShowForMap to
 * Finish, so each call stands for one loading.
 */
#include "game/application/maps/load_screen.h"

#include "control/values/ui_range.h"
#include "core/text/xml_tree.h"
#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/online/drova_net_resource.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/profile/profile.h"
#include "plug/file/bitmap.h"
#include "tests/fixtures.h"
#include "tests/menus.h"
#include "tests/pages.h"
#include "tests/recording_viewport.h"

namespace {

using enum CGameCtnLoadProgress::ETips;

struct MapLoadScreen : ControlScene {
    MapLoadScreen()
    {
        Scene->RemoveObject(*Root);
        Root->Id = CMwId("InterfaceRoot");
        Scene->AddObject(*Root);
        const auto tips = Add<CControlFrame>("FrameTips");
        // Solo has a frame for the suffix "Race" only, so that another suffix leads to a page.
        for (const char* name : { "FrameTipsSoloRace", "FrameTipsEditor" }) Tips.emplace_back(Add(*tips, name).Get());
        // As the overlay is set, ShowForMap does not load one from the game's resources.
        Screen.Overlay = Scene;
        Document->Content.Document = std::make_shared<CXmlTree>();
        Document->Content.Document->LoadFromMemory("<drovalink version='1'><label text='Brake'/></drovalink>");
        Map->OnCreate();
        Profile->InterfaceSettings = new CGamePlayerProfileChunk_InterfaceSettings;
        App->Game.Profile = Profile.Get();
        App->Viewport = &Viewport;
    }
    // Shows the loading screen, and returns what the player has seen on it.
    std::string Show(CGameCtnLoadProgress::ETips tips, const char* tipsFrameSuffix = "")
    {
        std::string seen;
        Screen.ShowForMap(*Map, tips, nullptr, tipsFrameSuffix);
        EXPECT_TRUE(Screen.IsShown());
        for (const auto& each : Tips)
            if (each->GetIsVisible()) seen += each->GetIdName();
        // This must be read before Finish, which takes the page out of the container.
        if (!Container->GetChilds().empty()) seen += Pages.Number;
        Screen.Finish();
        EXPECT_FALSE(Screen.IsShown());
        EXPECT_TRUE(Container->GetChilds().empty());
        EXPECT_TRUE(Viewport.GetLayerSet().Overlays.empty());
        return seen;
    }

    const CMwNodRef<CControlUiRange> Bar = Add<CControlUiRange>("UiRangeLoadingProgress");
    const CMwNodRef<CControlFrame> Container = Add<CControlFrame>("FrameDrovalinkPageContainer");
    std::vector<CMwNodRef<CControlBase>> Tips;
    // Declared before App, which refers to it, and therefore destroyed after the fixture's
    // reference to App.
    CRecordingViewport Viewport;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    CGameCtnLoadProgress& Screen = static_cast<CGameCtnLoadProgress&>(*App->LoadProgress);
    const CMwNodRef<CGameCtnChallenge> Map = new CGameCtnChallenge;
    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    const CMwNodRef<CGameDrovaNetResource> Document = new CGameDrovaNetResource;
    struct CPages : CTestPageHost {
        explicit CPages(CGameDrovaNetResource& document) : Document(document) {}
        CGameDrovaNetResource* FindResourceByUrl(const CFastString& url) const override
        {
            // The last five characters are the digit and ".xml", so "loadscreen2.xml" gives "2".
            // The comparison with the whole address below rejects numbers of several digits, such
            // as 11.
            Number = url.substr(url.size() - 5, 1);
            const bool isThere = Number >= "1" && Number <= "3" &&
                                 url == "file://Media/Drovalinks/loadscreens/loadscreen" + Number + ".xml";
            return isThere ? &Document : nullptr;
        }
        CGameDrovaNetResource& Document;
        mutable CFastString Number; // the number of the page that was requested last
    } Pages{ *Document };
};

} // namespace

TEST_F(MapLoadScreen, ShowsTipsFiveTimesAndThenPages)
{
    for (int i = 0; i < 5; ++i) EXPECT_EQ(Show(Editor), "FrameTipsEditor");
    EXPECT_EQ(Show(Editor), "1");
    EXPECT_EQ(Show(Solo, "Race"), "FrameTipsSoloRace");
    // There is no frame "FrameTipsSoloOther", so the page after the one shown above appears,
    // although the solo tips were seen only once.
    EXPECT_EQ(Show(Solo, "Other"), "2");
    EXPECT_EQ(Show(None), "");
    u32& next = Profile->InterfaceSettings->DynamicLoadScreenIndex;
    // Page 4 does not exist: the series starts again with page 1, and 2 is stored as the next one.
    next = 4;
    EXPECT_EQ(Show(OnlyPages), "1");
    EXPECT_EQ(next, 2u);
    // Without a profile there are no counters, so neither tips nor a page can be chosen.
    App->Game.Profile = nullptr;
    EXPECT_EQ(Show(Editor), "");
}

TEST_F(MapLoadScreen, MeasuresProgressByTheBytesOfTheEnvironment)
{
    const struct {
        const char* Collection;
        u64 Bytes;
    } cases[] = { { "Brevik", 73'400'320 }, { "Nowhere", 157'286'400 } };
    for (const auto& [collection, bytes] : cases) {
        Map->DecorationIdentifier.Collection = CMwId(collection);
        Screen.ShowForMap(*Map, None);
        // Half of the estimate must give exactly half a bar: 36,700,160 of 73,400,320 bytes for
        // "Brevik", which counts as 70 MiB.
        Screen.OnFileRead(bytes / 2);
        EXPECT_EQ(Member<float>(*Bar, "Ratio"), 0.5f);
        Screen.OnFileRead(bytes - bytes / 1024);
        EXPECT_LT(Member<float>(*Bar, "Ratio"), 1);
        // Without this, the next ShowForMap would return early and keep the estimate of the
        // previous collection.
        Screen.Finish();
    }
}

TEST_F(MapLoadScreen, ReleasesItsPictureWhenAMenuIsShown)
{
    const CMwNodRef<CPlugBitmap> picture = new CPlugBitmap;
    const CMwNodRef<CGameMenu> menu = NewMenu("FrameMain:");
    Screen.ShowForMap(*Map, None, picture.Get());
    // More than one reference means that the screen holds the picture, too. The count is compared
    // after the second call, which must not add another.
    const u32 count = picture->GetRefCount();
    EXPECT_GT(count, 1u);
    Screen.ShowForMap(*Map, None, picture.Get());
    EXPECT_EQ(picture->GetRefCount(), count) << "it is shown already";
    App->ShowMenu(menu.Get(), false);
    EXPECT_FALSE(Screen.IsShown()) << "menus end it";
    // Only the test's own reference is left, so closing the screen has released the picture
    // completely.
    EXPECT_EQ(picture->GetRefCount(), 1u);
}
