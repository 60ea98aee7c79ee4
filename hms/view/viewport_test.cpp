/*
 * Checks a viewport by comparing what its recording subclass notes during drawing with expected
 * values. The fixture builds a small scene, which the tests change before they look mainly at the
 * words returned by Frame(). Those words cover one frame, and so do the lists Zones and Tiles, so
 * the results must be read before the next frame. The last test does not use the fixture: it
 * destroys a set of linked objects in each possible order and draws in between.
 */
#include "hms/view/viewport.h"

#include "hms/config.h"
#include "hms/item.h"
#include "hms/view/precalc_render.h"
#include "plug/geometry/tree_light.h"
#include "tests/chunk_words.h"
#include "tests/installation.h"
#include "tests/nearly.h"
#include "tests/portals.h"
#include "tests/recording_viewport.h"

namespace {

// A camera in a room. There is a door at a distance of 8 in front of the camera. Once the door is opened, it leads into
// a yard.
struct HmsViewport : testing::Test {
    HmsViewport()
    {
        Viewport.Names = { { &Room, "Room" }, { &Yard, "Yard" }, { &Camera, "A" }, { Door.Get(), "Door" } };
        Camera.PlaceInZone(&Room, {});
        Camera.Activate();
        Viewport.AddCamera(Camera);
        // At depth 1 the view reaches from -1 to 1 both ways, so the edge of an opening in the
        // view is its coordinate divided by its depth.
        Camera.Projection.SetRect({ -1, -1, 1, 1 });
        // AddItem() ignores an item without a solid, so the solid has to exist before the house is
        // placed in the room.
        House.CreateDefaultSolid();
        House.GetSolid()->AddChildTree(Door.Get());
        Room.AddItem(House, { {}, { 0, 0, 8 } });
        Tree.PlaceInZone(&Yard, {});
    }

    // The portal uses the tree of the door as its geometry, so the same door is drawn when the
    // portal is not entered. The zone behind it is the one that holds the target, here the yard
    // because Tree was placed there.
    CHmsPortal& OpenDoor()
    {
        House.AddPortal(new CHmsPortal);
        House.Portals[0]->SetGeometry(Door.Get());
        House.Portals[0]->Target = &Tree;
        return *House.Portals[0];
    }

    template <class T> std::string NamesOf(const CFastBuffer<CMwNodLink<T>>& layers)
    {
        std::string names;
        for (const CMwNodLink<T>& layer : layers) names += Viewport.Names[layer.Get()];
        return names;
    }

    CRecordingViewport Viewport;
    CHmsZone Room, Yard;
    CHmsCamera Camera;
    CHmsItem House;
    CHmsPoc Tree;
    // The sizes are measured from the center: the door reaches from -2 to 2 in x and from -4 to 4
    // in y.
    const CMwNodRef<CPlugTree> Door = Doorway(2, 4);
};

} // namespace

TEST_F(HmsViewport, KeepsItsLayersInOrder)
{
    CHmsZoneOverlay overlays[4];
    // Each name joins the order of adding with the priority: a5, b3, c5, d1. Overlays are sorted
    // by rising priority, and those with equal priority keep the order of adding, so a5 comes
    // before c5.
    for (u32 i = 0; u32 priority : { 5, 3, 5, 1 }) {
        Viewport.Names[&overlays[i]] = std::string(1, char('a' + i)) + std::to_string(priority);
        Viewport.AddOverlayZone(overlays[i++], priority);
    }
    EXPECT_EQ(NamesOf(Viewport.GetLayerSet().Overlays), "d1b3a5c5");
    ExpectMembers(Viewport, "Overlays[1].SortOrder=3");
    EXPECT_FALSE(Viewport.IsOverlayOnTop(overlays[0]));
    // Overlays that cannot be picked do not count as covering others, so a5 is on top once c5 is
    // disabled, although c5 still comes after it.
    overlays[2].PickEnableMode = CHmsZoneOverlay::Disabled;
    EXPECT_TRUE(Viewport.IsOverlayOnTop(overlays[0]));

    CHmsCamera b, c;
    Viewport.Names.insert({ { &b, "B" }, { &c, "C" } });
    Viewport.AddCamera(b);
    Viewport.AddCamera(c);
    EXPECT_FLOAT_EQ(b.GetRatioXY(), 4.f / 3);
    EXPECT_TRUE(Viewport.RemoveCamera(Camera));
    EXPECT_FALSE(Viewport.RemoveCamera(Camera) || Camera.Viewport);
    // A new camera goes to the front of the list, so C, added last, comes before B.
    EXPECT_EQ(NamesOf(Viewport.GetLayerSet().Cameras), "CB");
    EXPECT_EQ(Viewport.Calls, "Removed:A");

    SHmsLayerSet dialogs[2];
    for (SHmsLayerSet& dialog : dialogs) {
        Viewport.PushLayerSet(dialog);
        Viewport.AddOverlayZone(overlays[0], 5);
    }
    EXPECT_FALSE(Viewport.IsOverlayOnTop(overlays[0]));
    EXPECT_TRUE(Viewport.RemoveOverlayZone(overlays[0]));
    EXPECT_FALSE(Viewport.FindOverlayZone(overlays[0]) || Viewport.RemoveOverlayZone(overlays[0]));
    // The sets are popped in the order in which they were pushed, so the first one leaves while
    // another still lies above it. The single removal above has also taken a5 out of the lowest
    // set.
    for (SHmsLayerSet& dialog : dialogs) Viewport.PopLayerSet(dialog);
    EXPECT_EQ(NamesOf(Viewport.GetLayerSet().Overlays), "d1b3c5");
}

TEST_F(HmsViewport, DrawsAFrameFromBackToFront)
{
    CHmsZoneOverlay sky, menu, hidden, late;
    Viewport.Names.insert({ { &sky, "Sky" }, { &menu, "Menu" } });
    Viewport.AddUnderlay(sky);
    for (CHmsZoneOverlay* overlay : { &menu, &hidden }) Viewport.AddOverlayZone(*overlay, 1);
    Viewport.AddOverlayZone(late, 2);
    // The limit itself is still drawn: Menu has sort order 1 and appears, while `late` with 2 does
    // not.
    Viewport.MaxOverlaySortOrder = 1;
    hidden.IsVisible = false;
    OpenDoor().ThroughTransform.Transl.x = 100;
    Viewport.Picker->Result.IsEnable = true;

    EXPECT_EQ(Viewport.Frame(), "Frame Pass Underlay:Sky Camera:A Zone:Room "
                                "Scissor:240,120+160x240 Zone:Yard After:Yard Lights:Yard NoScissor AfterPortal "
                                "After:Room Lights:Room EndCamera Overlay:Menu End");
    const CHmsViewport::STraversal &room = Viewport.Zones[0], &yard = Viewport.Zones[1];
    EXPECT_TRUE(room.IsPickingWhileDrawing && !yard.IsPickingWhileDrawing);
    // This is the default mask 0x8338 of SHmsVIdFilter with kVIdHideOnlyDirect, 0x4000, added for
    // the direct view of a camera.
    EXPECT_EQ(room.ItemFilter.Mask, 0xC338);
    // The door edges at depth 8 give 2 / 8 = 0.25 and 4 / 8 = 0.5. The near plane moves to the
    // door, so nothing in front of the opening is drawn from the yard.
    EXPECT_EQ(yard.Frustum, (GmFrustum{ false, -0.25f, -0.5f, 8, 0.25f, 0.5f, 1500 }));
    EXPECT_EQ(yard.Transform.LocalToView.Transl.x, -100);
}

TEST_F(HmsViewport, DrawsClosedOpenAndRecursivePortals)
{
    CHmsPortal& portal = OpenDoor();
    Viewport.EntersPortals = false;
    EXPECT_EQ(Viewport.Frame(), "Frame Pass Camera:A Zone:Room Shut:Door After:Room Lights:Room EndCamera End");
    // From 0.1 before the door the eye counts as standing in the opening. The yard is then entered
    // although EntersPortals is still false, and the closing steps of the room are left out.
    Camera.SetLocationNow({ {}, { 0, 0, 7.9f } });
    EXPECT_EQ(Viewport.Frame(), "Frame Pass Camera:A Zone:Room Scissor:0,0+640x480 Zone:Yard After:Yard Lights:Yard "
                                "NoScissor EndCamera End");

    Viewport.EntersPortals = portal.IsMirror = true;
    Camera.SetLocationNow({});
    // The camera is itself in the room, so the portal now leads back into the room it belongs to.
    portal.Target = &Camera;
    portal.ThroughTransform.Transl.z = -8;
    Viewport.PortalMaxRecur = 3;
    Viewport.Frame();
    // The room is drawn at portal depths 0, 1, 2 and 3. Each passage puts the door 8 further away,
    // giving near planes of 8, 16 and 24, and flips the mirroring, so depths 1 and 3 are mirrored
    // but depth 2 is not.
    ASSERT_EQ(Viewport.Zones.size(), 4u);
    EXPECT_EQ(Viewport.Zones[3].Frustum.ZNear, 24);
    EXPECT_TRUE(Viewport.Zones[3].Transform.IsMirrored && !Viewport.Zones[2].Transform.IsMirrored);
}

TEST_F(HmsViewport, NeverDrawsAZoneWithinItself)
{
    House.SetChildZone(&Room);
    EXPECT_EQ(Viewport.Frame(), "Frame Pass Camera:A Zone:Room After:Room Lights:Room EndCamera End");

    // Now the cycle has two steps: the room holds the yard, and the shed in the yard holds the
    // room again. The walk must stop at the shed, and the yard is drawn before the room around it.
    House.SetChildZone(&Yard);
    CHmsItem shed;
    shed.CreateDefaultSolid();
    shed.SetChildZone(&Room);
    Yard.AddItem(shed, {});
    Camera.SetLocationNow({ GmMat3().SetRotYQuarterTurns(2), { 0, 1, 0 } });
    EXPECT_EQ(Viewport.Frame(),
              "Frame Pass Camera:A Zone:Yard After:Yard Lights:Yard Zone:Room After:Room Lights:Room EndCamera End");
    // The house lies at (0, -1, 8) from the raised camera. The half turn about y negates x and z,
    // which gives (0, -1, -8).
    EXPECT_EQ(Viewport.Zones[0].Transform.LocalToView.Transl, (GmVec3{ 0, -1, -8 }));
}

TEST_F(HmsViewport, HiddenLightTreesStillShine)
{
    CPlugTreeLight* const lamp = new CPlugTreeLight;
    Door->AddChild(lamp);
    lamp->OnCreate();
    lamp->Flags.IsVisible = false;
    // This doorway hangs below the hidden lamp, so it must not appear as a second visual after the
    // light.
    lamp->AddChild(Doorway(1, 1).Get());
    Viewport.DrawsItems = true;
    EXPECT_EQ(Viewport.Frame(),
              "Frame Pass Camera:A Zone:Room Visual:Door Light AfterItems After:Room Lights:Room EndCamera End");
}

TEST_F(HmsViewport, ScreenshotTilesTogetherCoverTheView)
{
    // The view is 6 wide and 2 high at depth 1, so each of the 3 by 2 tiles is 2 wide and 1 high.
    // Tile 0 covers x from 1 to 3 and y from 0 to 1, and tile 5 covers x from -3 to -1 and y from
    // -1 to 0.
    Camera.Projection.SetRect({ -3, -1, 3, 1 });
    Viewport.ScreenShotTileX = 3;
    Viewport.ScreenShotTileY = 2;
    SMwMemberPath capture;
    capture.SetFromText(Viewport, "ScreenShotDoCaptureBMP");
    ASSERT_EQ(Viewport.ParamSetByPath(capture, nullptr), kParamDone);
    Viewport.Frame();
    ASSERT_EQ(Viewport.Tiles, (std::vector<SHmsNat2>{ { 0, 0 }, { 1, 0 }, { 2, 0 }, { 0, 1 }, { 1, 1 }, { 2, 1 } }));
    for (u32 i = 0; i < 6; ++i) { // the first tile is the one at the top left, where x and y are largest
        const float x = 3 - 2 * float(i % 3), y = 1 - float(i / 3);
        EXPECT_NEARLY(Viewport.Zones[i].Frustum.GetWindowAtDepth(1), (GmRect{ x - 2, y - 1, x, y }));
    }
    EXPECT_FALSE(Camera.FovRectEnable);

    // A tile count of 0 works like 1, which leaves 3 * 1 = 3 tiles.
    Viewport.ScreenShotTileY = 0;
    Viewport.Frame();
    EXPECT_EQ(Viewport.Tiles.size(), 3u);
    Viewport.ScreenShotForceRes = true;
    Viewport.ScreenShotTile = { 2, 0 };
    Viewport.Frame();
    EXPECT_EQ(Viewport.Tiles, (std::vector<SHmsNat2>{ { 2, 0 } }));

    CInstallation files;
    files.Disk.Write("user/ScreenShot01_0_0.png");
    files.Disk.Write("user/ScreenShot02.png");
    Viewport.MakeScreenShotName(*files->GetUserFolder(), CHmsViewport::ECapture::Png);
    Viewport.MakeScreenShotName(*files->GetUserFolder(), CHmsViewport::ECapture::Exr);
    EXPECT_EQ(Viewport.ScreenShotFullName, files->GetUserFolder()->GetFullDirName() + u"ScreenShot02.png");
}

TEST_F(HmsViewport, StereoDrawsEachEyeAndRestoresTheCamera)
{
    Viewport.IsStereo = true;
    // On a 4:3 screen the diagonal is 5/4 of the width, so this makes the screen 0.613 wide.
    Viewport.Stereo.SetScreenDiagonal(0.613f * 5 / 4, Viewport.GetSize());
    Camera.StereoScreenDist = 2;
    Camera.NextLocation.Transl.y = 5;
    Viewport.Frame();
    ASSERT_EQ(Viewport.Zones.size(), 2u);
    EXPECT_FLOAT_EQ(Viewport.Zones[0].Transform.ViewToLocal.Transl.x, 0.2f);
    // The eye is shifted by 0.2 and the screen is at distance 2, so the window at depth 1 moves by
    // 0.2 / 2 = 0.1 and its edge goes from 1 to 1.1.
    EXPECT_FLOAT_EQ(Viewport.Zones[1].Frustum.XMax, 1.1f);
    EXPECT_EQ(Camera.Location, GmIso4());
    // The pending location must survive both eyes without being applied to Location.
    EXPECT_EQ(Camera.NextLocation.Transl.y, 5);
    EXPECT_EQ(Camera.Projection.XMax, 1);
}

TEST_F(HmsViewport, CamerasUseTextureTargetsAndPrecalcRenders)
{
    CHmsCamera second;
    Viewport.Names[&second] = "B";
    second.PlaceInZone(&Yard, {});
    second.Activate();
    Viewport.AddCamera(second);
    struct : CHmsPostEffects {
        void RenderEffects(CHmsTextureTarget& target) override { EXPECT_EQ(target.PixelRect.Width, 640u); }
    } effects;
    Camera.PostEffects = &effects;
    const std::string rest = "Matrices Target Overlapping:B Zone:Yard After:Yard Lights:Yard EndCamera End";
    EXPECT_EQ(Viewport.Frame(), "Frame Pass NewTarget " + rest);
    // The texture target is made in the first frame and used again in the second, so only
    // NewTarget is missing.
    EXPECT_EQ(Viewport.Frame(), "Frame Pass " + rest);

    CHmsPrecalcRender* const picture = new CHmsPrecalcRender;
    Yard.PrecalcRenders.push_back(picture);
    picture->SetBitmaps(new CPlugBitmap, new CPlugBitmap);
    // Numbers start at 1 for the first entry of PrecalcRenders. There is no second entry, so with
    // 2 the camera falls back to its own projection.
    for (u32 number : { 1, 2 }) {
        second.iPrecalcRender = CHmsCamera::EPrecalcRender(number);
        Viewport.Frame();
        EXPECT_EQ(Viewport.Zones[0].Frustum, number == 1 ? picture->Frustum : second.Projection);
    }

    ASSERT_EQ(Viewport.SetMemberText("TextureRender", u"None"), kParamDone);
    second.Deactivate();
    Viewport.Calls.clear();
    Viewport.RenderCameraAlone(second);
    EXPECT_EQ(Viewport.Calls, "Frame Pass Camera:A Zone:Room After:Room Lights:Room EndCamera End Solo:B");
    EXPECT_FALSE(second.IsActive);
}

TEST_F(HmsViewport, LevelOfDetailFollowsTheFrameRate)
{
    constexpr u64 kStart = 1'000'000'000'000, kFrame = 20'000'000;
    Viewport.TargetFpsEnable = Camera.TargetFpsEnable = true;
    Viewport.TargetFps = 0;
    // Frames 20 ms apart make 1 / 0.02 = 50 frames per second.
    for (u32 frame = 0; frame <= 20; ++frame) Viewport.Frame(kStart + frame * kFrame);
    EXPECT_FLOAT_EQ(Viewport.AverageFps, 50);
    EXPECT_EQ(Camera.ZClipValue, 200);
    EXPECT_EQ(CHmsViewport::s_LodCoarseness, 1);

    Viewport.TargetFps = 100;
    Viewport.TargetFpsSpeed = 1;
    Viewport.Frame(kStart + 21 * kFrame);
    const GmVec4 spheres[] = { { 0, 0, 10, 1 }, { 0, 0, 1, 5 } };
    float distances[2];
    EXPECT_FALSE(Viewport.ComputeLodDistances(Yard, spheres, distances));
    EXPECT_TRUE(Viewport.ComputeLodDistances(Room, spheres, distances));
    // At 50 of 100 wanted frames per second the coarseness is 2. The first sphere starts at 10 - 1
    // = 9, which gives 9 * 2 = 18. The eye is inside the second one, so its distance is 0.
    EXPECT_NEARLY(std::bit_cast<GmVec2>(distances), (GmVec2{ 18, 0 }));
    EXPECT_FLOAT_EQ(Camera.GetLodInfo().GetScreenSize({ 0, 0, 10 }, 1), 24);

    // Each state is set twice because a repeated call must not save the overridden values as the
    // ones to restore.
    for (bool isOn : { true, true, false, false }) {
        Viewport.SetQualityOverride(isOn, true);
        EXPECT_FLOAT_EQ(CHmsViewport::s_LodCoarseness, isOn ? 0.5f : 2);
        ExpectMembers(Viewport, isOn ? "MaxFiltering=3 AnisotropicLevel=16" : "MaxFiltering=2 AnisotropicLevel=1");
    }
}

TEST_F(HmsViewport, DrawsNothingWhileItsDeviceIsUnavailable)
{
    Viewport.Device.IsTemporarilyUnavailable = true;
    Viewport.Device.WindowSize = { 800, 400 };
    EXPECT_EQ(Viewport.Frame(), "Resized Unavailable");
    // The new size is reported once, even though no frame could be drawn with it.
    EXPECT_EQ(Viewport.Frame(), "Unavailable");
    EXPECT_EQ(Camera.GetRatioXY(), 2);
    Viewport.SetConfig(new CHmsConfig);
    Viewport.Config->FreezeViewportRun = true;
    EXPECT_EQ(Viewport.Frame(), "");
    Viewport.Device.IsLost = true;
    // A lost device is still dealt with while FreezeViewportRun is set.
    EXPECT_EQ(Viewport.Frame(), "Restore Lost");

    const SGraphicsAdapter adapter = GraphicsAdapter;
    Viewport.NextMeasurements = { 1, 2, 2.1f, 9 };
    Viewport.RemeasureDevice(true);
    Viewport.RemeasureDevice(false);
    // GraphicsAdapter is global, so the saved copy is put back in the same step that reads the
    // measured speed.
    EXPECT_EQ(std::exchange(GraphicsAdapter, adapter).Speeds[2], 2.1f);

    Camera.SetMemberText("ClearZBuffer", u"1");
    EXPECT_TRUE(Viewport.CameraClearDesc.IsClearStencilEnable);
    EXPECT_EQ(CHmsViewport::ClassInfo.Members.size(), 66u);
}

TEST(HmsViewportLinks, BecomeNullInAnyOrderOfDestruction)
{
    std::array order = { 0, 1, 2, 3, 4, 5 };
    // The order starts sorted, so the loop runs through all 6! = 720 permutations. Objects not yet
    // destroyed must keep working after each step.
    do {
        auto viewport = std::make_unique<CRecordingViewport>();
        auto set = std::make_unique<SHmsLayerSet>();
        CMwNodRef<CHmsZoneOverlay> zone = new CHmsZoneOverlay;
        CMwNodRef<CHmsCamera> camera = new CHmsCamera;
        CMwNodRef<CHmsItem> item = new CHmsItem;
        CMwNodRef<CHmsLight> light = new CHmsLight;
        item->CreateDefaultSolid();
        zone->AddItem(*item, {});
        light->PlaceInZone(zone.Get(), {});
        light->ItemContainer = item.Get();
        camera->PlaceInZone(zone.Get(), {});
        camera->Activate();
        viewport->PushLayerSet(*set);
        viewport->AddCamera(*camera);
        viewport->AddOverlayZone(*zone, 0);
        viewport->DrawsItems = true;
        for (int which : order) {
            if (which == 0) viewport.reset();
            if (which == 1) set.reset();
            if (which == 2) zone = {};
            if (which == 3) camera = {};
            if (which == 4) item = {};
            if (which == 5) light = {};
            if (viewport) {
                viewport->Frame();
                // The camera was added after the push and is listed in `set`, so its zone is drawn
                // only while the set, the zone and the camera all exist.
                ASSERT_EQ(viewport->Zones.size(), size_t(set && zone && camera));
            }
            if (camera) {
                camera->UpdateLocation();
                ASSERT_EQ(camera->Zone, zone.Get());
                ASSERT_EQ(camera->Viewport.Get(), viewport.get());
            }
        }
    } while (std::ranges::next_permutation(order).found);
}
