/*
 * Tests advertising from the settings to the reports, mostly on a scene with one panel before a
 * camera. The fixture writes a picture to disk, lists it in Files and puts it on the panel. Frames
 * then drives commands and drawing together, while FramesUntil drives commands and web transfers
 * without drawing. Some tests go through CGameAdvertising, and others give elements directly to a
 * CGameAdvertisingTavok that talks to a local web server. Time is simulated by fixed steps, so the
 * number of frames decides whether an advertisement was seen long enough.
 */
#include "game/online/advertising/advertising.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/members/member_path.h"
#include "hms/item.h"
#include "hms/view/camera.h"
#include "hms/zone_overlay.h"
#include "platform/web.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/crypto/blowfish_key.h"
#include "system/packs/pack_manager.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/recording_viewport.h"
#include "tests/web_server.h"

#include <gtest/gtest.h>

namespace {

constexpr std::array<u8, 16> kKey = { 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15 };

// A panel of 2 x 2 that looks along -z. Its image is not mirrored.
CMwNodRef<CPlugTree> NewPanel(const CMwNodRef<CPlugBitmap>& bitmap)
{
    constexpr GmVec3 kCorners[] = { { -1, -1, 0 }, { 1, -1, 0 }, { 1, 1, 0 }, { -1, 1, 0 } };
    const CMwNodRef<CPlugVisualIndexedTriangles> visual = new CPlugVisualIndexedTriangles;
    visual->SetVertexCount(4);
    visual->AddTexCoordLayer();
    for (u32 i = 0; i < 4; ++i) {
        visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position)[i] = kCorners[i];
        // u runs against x: the corner at x = -1 gets u = 1, and the one at x = 1 gets u = -1.
        // This is what keeps the image unmirrored for a viewer on the -z side.
        visual->FindVertexData<GmVec2>(EPlugVertexUsage::TexCoord0)[i] = { -kCorners[i].x, kCorners[i].y };
    }
    // Two triangles share the diagonal from corner 0 to corner 2. Their order makes the normal
    // point along -z: for 0, 3, 2 the edges (0, 2, 0) and (2, 2, 0) have the cross product (0, 0,
    // -4). The reverse order would turn the panel away from the camera.
    for (const u16 index : { 0, 3, 2, 0, 2, 1 }) visual->GetIndices().push_back(index);
    // Has to follow the loop above, because the box is computed from the positions.
    visual->ComputeBBox();
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0)->Name.SetName("Diffuse");
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(visual.Get(), shader.Get());
    return tree;
}

// A scene with an advertising image at a distance of 5 before the camera.
struct Advertising : testing::Test {
    Advertising()
    {
        Core->IsEnabled = true;
        // With a fixed step, a count of frames stands for a time: 14 frames are 1400 and 16 frames
        // are 1600.
        Core->SetFixedStep(true, 100);
        // This is kForced in CGameAdvertising::IsAllowed, so the player's own setting has no
        // influence on the tests.
        Config->Advertising_Enabled = 2;
        // IsAllowed reads the settings through this pointer. The destructor resets it, because
        // Config belongs to the fixture.
        CSystemConfig::s_Instance = Config.Get();
        Packs->SetCacheFolder(&Files->GetUserFolder()->GetOrCreateFolderByPath(u"Cache"), 1 << 20);

        CPlugBitmap picture;
        picture.SetGeneratedImage({ 1, 0, 0, 1 }, 4, 4);
        EXPECT_TRUE(picture.SaveImageToFile(u":user:\\Vehicles+CarCommon+RaceAd2x1A.dds"));
        // The bytes are kept because later tests use the same picture as the content of an
        // advertisement.
        Picture = Files.Disk.Read("user/Vehicles+CarCommon+RaceAd2x1A.dds");
        ReplaceableImage = Files->GetFidByPath(u":user:\\Vehicles+CarCommon+RaceAd2x1A.dds");
        Bitmap->SetImage(LoadNodRefFromFid<CPlugFileImg>(*ReplaceableImage));
        SMwMemberPath path;
        path.SetFromText(*Ads, "Files");
        // Adding through the member path ends in AddFile, which also rebuilds the index. So the
        // image is known before any test registers a tree.
        EXPECT_EQ(Ads->ParamAddByPath(path, Bitmap->Image.Get()), kParamDone);

        Camera.PlaceInZone(&Zone, {});
        Camera.Activate();
        // The window reaches 1 to each side and 0.75 up and down at distance 1. At the panel's
        // distance of 5, that is 5 and 3.75.
        Camera.Projection.SetRect({ -1, -0.75f, 1, 0.75f });
        Viewport.AddCamera(Camera);
        Viewport.DrawsItems = true;
        Panel.CreateDefaultSolid();
        Panel.GetSolid()->AddChildTree(NewPanel(Bitmap).Get());
        Zone.AddItem(Panel, { {}, { 0, 0, 5 } });
    }
    ~Advertising() override { CSystemConfig::s_Instance = nullptr; }

    // Core runs before the viewport, so what the last frame draws is met by Core only in the next
    // call. A test that wants a result must therefore run more frames after the ones it counts.
    void Frames(u32 count, bool isSeen = true)
    {
        Panel.SetIsVisible(isSeen);
        Panel.GetTree()->Flags.IsVisible = isSeen;
        while (count--) {
            Core->Frame();
            Viewport.Frame();
        }
    }
    // ZoneElements is private, so it is read by its member name. The scene has only one
    // advertising image, whose element is the first.
    CGameAdvertisingElement& GetElement() const
    {
        return *Member<CFastBuffer<CMwNodRef<CGameAdvertisingElement>>>(*Ads, "ZoneElements").at(0);
    }
    // Checks the condition before each step and gives up after 20000 steps. The failure does not
    // end the test, so callers must cope with a condition that never came true. The step stays at
    // 1 afterwards.
    template <class Condition> void FramesUntil(Condition isTrue)
    {
        // short steps, because a server that falls silent for 30 s within its answer is given up
        Core->SetFixedStep(true, 1);
        for (int i = 0; i < 20000; ++i) {
            if (isTrue()) return;
            PerformWebTransfers(1);
            Core->Frame();
        }
        ADD_FAILURE() << "it takes too long";
    }

    CInstallation Files;
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    const CMwNodRef<CSystemConfig> Config = new CSystemConfig;
    const CMwNodRef<CSystemPackManager> Packs = new CSystemPackManager;
    std::string Picture;
    CMwNodRef<CSystemFid> ReplaceableImage;
    const CMwNodRef<CPlugBitmap> Bitmap = new CPlugBitmap;
    CRecordingViewport Viewport;
    CHmsZone Zone;
    CHmsCamera Camera;
    CHmsItem Panel;
    // Declared last and therefore released first: its destructor calls Destroy, which still clears
    // a callback in Viewport.
    const CMwNodRef<CGameAdvertising> Ads = new CGameAdvertising;
};

} // namespace

TEST_F(Advertising, IsConfiguredByTheStartUpAnswer)
{
    // Differs from the 2 that the complete answer brings, so an answer that was wrongly accepted
    // would show.
    Config->Advertising_Enabled = 1;
    CGameAdvertisingTavok::SSettings service;
    std::vector<u8> answer = Hex("00 00 00 00 00 00 00 00  ED 79 DA 23 94 D5 FD 2D");
    const auto apply = [&] {
        Ads->ApplyStartUpAnswer({ reinterpret_cast<const char*>(answer.data()), answer.size() }, kKey, &service);
    };
    // The complete answer has 16 bytes. One that is cut to 8 or 15 bytes, or has a byte too many,
    // must leave the settings alone.
    for (const size_t size : { 8, 15, 17 }) {
        std::vector<u8> whole = answer;
        answer.resize(size);
        apply();
        answer = whole;
        EXPECT_EQ(Config->Advertising_Enabled, 1u) << size;
    }
    apply();
    EXPECT_EQ(Config->Advertising_Enabled, 2u);
    EXPECT_EQ(Config->Advertising_TunningCoef, 0.5f);

    // Contains values beyond their range and an empty one: the size 1.5 is cut to 1, and the empty
    // field after "/ads" leaves port 80. The list of ads comes last and must arrive whole,
    // although "&amp;" contains the separator.
    const CFastString all = "0;7;-3;Night;1;2000;reports;/ads;;0xAB;900;1.5;0.25;Tavok;<tavok_ad>&amp;</tavok_ad>";
    Ads->ApplyStartUpAnswer(CBlowfishKey(kKey).EncryptString(all), kKey, &service);
    EXPECT_EQ(Config->Advertising_Enabled, 1u);
    EXPECT_EQ(Config->Advertising_TunningCoef, -1);
    EXPECT_EQ(service.ReportServer + service.ReportPath, "reports/ads");
    EXPECT_EQ(service.ReportPort, 80u);
    EXPECT_EQ(service.AdXml, "<tavok_ad>&amp;</tavok_ad>");
    EXPECT_EQ(Member<CFastString>(*Ads, "DefaultAdvertisingSuffix"), "Night");
    ExpectMembers(*Ads, "Impression_Time=900 Impression_Size=1 Impression_CosAngle=0.25");
}

TEST_F(Advertising, CountsOnlyAdsThatAreSeenLongEnough)
{
    Ads->Init(&Viewport, "bob", u"World|France", nullptr);
    // Gives the commands that Init has started a frame to run in before the zone is set.
    Frames(1);
    Ads->SetZone({ .Name = "Z1" });
    Ads->RegisterTree(*Panel.GetTree());
    // The limit lies between the two counts. A run is judged only when it ends, so the panel is
    // hidden for two frames before the result is read.
    for (const u32 frames : { 14, 16 }) {
        Frames(frames);
        Frames(2, false);
        EXPECT_EQ(GetElement().Tavok_MaxImpression > 0, frames == 16);
    }
    // The image is 2 x 2. At its distance, half the window is 5 x 3.75. CollectImpressions divides the sum of the sizes
    // in 16 frames by 17.
    EXPECT_NEAR(GetElement().Tavok_MaxImpression, 0.25f * (2 / 5.f) * (2 / 3.75f) * 16 / 17, 1e-4f);

    // Once advertising is off, RegisterTree must leave a new tree untouched, but SetZone must
    // still undo what was done to the panel in the former zone.
    Config->Advertising_Enabled = 0;
    const CMwNodRef<CPlugTree> other = NewPanel(Bitmap);
    Ads->RegisterTree(*other);
    EXPECT_FALSE(other->Flags.UseRenderBefore);
    Ads->SetZone({ .Name = "Z1", .PlaceNameSuffix = "none" });
    EXPECT_TRUE(Member<CFastBuffer<CMwNodRef<CGameAdvertisingElement>>>(*Ads, "ZoneElements").empty());
    EXPECT_FALSE(Panel.GetTree()->GetChilds()[0]->Flags.UseRenderBefore);

    // Advertising is allowed again, but the game is in a zone without it. So no advertisement is chosen or counted for
    // trees that are registered now.
    Config->Advertising_Enabled = 2;
    Ads->RegisterTree(*Panel.GetTree());
    Frames(16);
    Frames(2, false);
    // The same 16 frames were enough above, so only the zone can be the reason for the zero.
    EXPECT_EQ(GetElement().Tavok_MaxImpression, 0);
    EXPECT_EQ(GetElement().Tavok_ContentId, CGameAdvertisingElement::kNotChosen);
}

// An advertisement on a menu's label counts as seen, wherever the camera of the scene looks.
TEST_F(Advertising, CountsAdsOnMenuLabels)
{
    CHmsZoneOverlay layer;
    CHmsItem label;
    label.CreateDefaultSolid();
    label.GetSolid()->AddChildTree(NewPanel(Bitmap).Get());
    layer.AddItem(label, {});
    Ads->Init(&Viewport, "bob", u"", nullptr);
    Frames(1);
    Ads->SetZone({ .Name = "Menus" });
    Ads->RegisterTree(*label.GetTree());
    for (int i = 0; i < 16; ++i) {
        // Draws the label straight into the overlay. Viewport.Frame is not called, so the
        // fixture's camera and panel take no part in the result.
        Viewport.RenderTreeInZone(*label.GetTree(), &label, nullptr, &layer);
        Core->Frame();
    }
    // Nothing was drawn since the last Core frame, so this one ends the run. Only an ended run can
    // count.
    Core->Frame();
    EXPECT_GT(GetElement().Tavok_MaxImpression, 0);
}

TEST(AdSurface, ComputesItsShareOfTheWindow)
{
    GmFrustum view;
    view.SetPerspectiveRect({ -1, -0.75f, 1, 0.75f }, 0.1f, 100);
    // Each box has a center and half sizes. At depth 10, half the window is 10 x 7.5, so a box of
    // 2 x 2 measures 2 / 10 * 2 / 7.5 = 0.0533. At x = 10 it reaches from 9 to 11 across the edge
    // at 10, which halves both results. At x = 20 it lies wholly outside. The last box begins at
    // depth 0.05, before the near plane at 0.1.
    const struct {
        GmBoxAligned Box;
        float Size, Inside;
    } cases[] = {
        { { { 0, 0, 10 }, { 1, 1, 0 } }, 0.0533f, 1 },
        { { { 10, 0, 10 }, { 1, 1, 0 } }, 0.0267f, 0.5f }, // half of the box lies beyond the edge of the screen
        { { { 20, 0, 10 }, { 1, 1, 0 } }, 0, 0 },
        { { { 0, 0, 1 }, { 1, 1, 0.95f } }, 0, 0 }, // the box comes nearer to the camera than the near plane
    };
    for (const auto& [box, size, inside] : cases) {
        const SScreenCoverage coverage = ComputeScreenCoverage(box, view);
        EXPECT_NEAR(coverage.Size, size, 1e-4f) << box.Center.x;
        EXPECT_NEAR(coverage.Inside, inside, 1e-4f) << box.Center.x;
    }
}

TEST_F(Advertising, ReportsSeenAdsWithTheirZone)
{
    CScriptedWebServer server([](const std::string&) { return WebAnswer("200 OK", "0;5000"); });
    CGameAdvertisingTavok service({ .ReportServer = "127.0.0.1",
                                    .ReportPath = "/ads",
                                    .ReportPort = server.Port,
                                    .ReportKey = "0x000102030405060708090A0B0C0D0E0F" },
                                  nullptr);
    CGameAdvertisingElement element("RaceAd2x1A", *ReplaceableImage, *ReplaceableImage, {});
    ASSERT_TRUE(element.StoreContent(0x1F, Picture, u"Ad.dds"));
    // Makes one finished run for each time: the first Update counts a frame of that length, and
    // the second ends the run because nothing was measured since. The limit of 1 lets all these
    // times pass.
    const auto see = [&](std::initializer_list<u32> times) {
        element.Impressions.Limits.Time = 1;
        for (const u32 time : times) {
            element.Impressions.AddMeasure(1, 0.5f, 1);
            element.Impressions.Update(time);
            element.Impressions.Update(0);
        }
        service.CollectImpressions(element);
    };
    const auto takeReport = [&] {
        std::vector<std::string> requests;
        // The requests are kept by the condition itself, because they are taken from the server
        // when they are read. If none comes in time, the report is an empty text and the
        // comparison fails.
        FramesUntil([&] { return !(requests = server.TakeRequests()).empty(); });
        CFastString report = requests.empty() ? "" : requests[0].substr(0, requests[0].find(" HTTP"));
        Replace(report, "%7c", "|", 0, kReplaceAll);
        return report;
    };
    service.SetZone({ "Z1", "ann", "", "bob" });
    see({ 1500, 1400 });
    // The change of zone sends what was collected before it, so the report must still name Z1. Two
    // views of 2900 ms together are reported as 2|3.
    service.SetZone({ "A & B", "", "", "" });
    EXPECT_EQ(takeReport(), "GET /ads/ad_report.php?protocol=4&s=7d42c97&author=ann&login=bob&zone=Z1"
                            "&v0=RaceAd2x1A|1f|2|3");
    see({ 1499 });
    service.SendReport();
    const std::string report = takeReport();
    // 1499 ms become 1 and the 2900 above became 3, so times are rounded to the nearest second.
    // The zone's name is escaped for the address.
    EXPECT_EQ(report.substr(report.find("&zone")), "&zone=A+%26+B&v0=RaceAd2x1A|1f|1|1");

    // This run is still open when the content changes. StoreContent shows the new file, which ends
    // the run under the old content, so the 2000 ms belong to 1f and not to 2a.
    element.Impressions.AddMeasure(1, 0.5f, 1);
    element.Impressions.Update(2000);
    ASSERT_TRUE(element.StoreContent(0x2A, Picture, u"Ad.dds"));
    service.CollectImpressions(element);
    service.Update({}, false); // reads the answers to the former reports
    service.SendReport();
    EXPECT_TRUE(takeReport().ends_with("&v0=RaceAd2x1A|1f|1|2")) << "nobody has seen the new one";
}

TEST_F(Advertising, ShowsTheAdsOfTheCurrentZone)
{
    CScriptedWebServer server([this](const std::string&) { return WebAnswer("200 OK", Picture); });
    const CMwNodRef<CNetMasterServer> master = new CNetMasterServer;
    const std::string item = "<item><name>RaceAd2x1A</name><url>" + server.GetUrl() + "/Ad.dds?a=1</url>";
    // Three ads compete for one image, and the zone decides. "day?" fits none of the zones used
    // here, so content 8 must not appear. The last item has no content id.
    const std::string list = "<tavok_ad>" + item + "<contentid>7</contentid><zone>Night*</zone></item>" + item +
                             "<contentid>8</contentid><zone>day?</zone></item>" + item +
                             "<zone>Dusk</zone></item></tavok_ad>";
    CGameAdvertisingTavok service({ .AdXml = list }, master.Get());
    const CMwNodRef<CGameAdvertisingElement> elements[] = {
        new CGameAdvertisingElement("RaceAd2x1A", *ReplaceableImage, *ReplaceableImage, {}),
        new CGameAdvertisingElement("RaceAd2x1A", *ReplaceableImage, *ReplaceableImage, {}),
    };
    // Only the first element owns the bitmap, so the bitmap shows what happens to that element
    // alone.
    elements[0]->AddOwner(Bitmap.Get());
    service.SetZone({ "Dusk" });
    service.ChooseContent(*elements[1]);
    EXPECT_EQ(elements[1]->Tavok_ContentId, 0u);
    // "Night*" must fit this name too, though nothing is left for the star.
    service.SetZone({ "Night" });
    service.ChooseContent(*elements[0]);
    // The advertisement must first be downloaded, so choosing it does not show it at once.
    FramesUntil([&] {
        service.Update(elements, false);
        return elements[0]->GetContentId() == 7;
    });
    EXPECT_EQ(Bitmap->Image->Fid, elements[0]->GetShownFile());
    EXPECT_EQ(elements[1]->GetShownFile(), ReplaceableImage.Get()); // an ad without content is the game's own image

    // When the map is shown again, the bitmap still has the ad. `Ads` must find the game's own image, which the ad has
    // replaced, so that this image comes back if no ad is chosen.
    Ads->RegisterTree(*Panel.GetTree());
    // The new element starts with a shown file that is not its base file, so its content counts as
    // unknown and not as 0.
    EXPECT_NE(GetElement().GetContentId(), 0u);
    // Init was not called here, so `Ads` has no service that could choose an ad.
    Ads->UpdatePacks();
    EXPECT_EQ(Bitmap->Image->Fid, ReplaceableImage.Get());
}
