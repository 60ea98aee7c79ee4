/*
 * Tests blocks both on their own and in a clip that is played without the game's user interface.
 * Most tests build a block, add it to an SPlayedClip, start the clip, look at chosen moments with
 * SeeAt, and then read the block's private nodes by name through Member. Setting clip.Player to
 * null ends the playing, after which nothing of the block may be left in the scene. Several tests
 * fill the global CurrentGame or g_MediaBlockServices, so they must do this before the block needs
 * them.
 */
#include "core/class_registry.h"
#include "game/clips/block_kinds.h"
#include "game/clips/block_services.h"
#include "game/clips/blocks/camera_map.h"
#include "game/clips/blocks/drovalink.h"
#include "game/clips/blocks/image.h"
#include "game/clips/blocks/skel.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/blocks/text.h"
#include "game/clips/blocks/triangles.h"
#include "game/clips/blocks/ui.h"
#include "game/clips/blocks/vehicle_light.h"
#include "game/clips/cameras/camera_game.h"
#include "game/current_game.h"
#include "game/resources.h"
#include "hms/view/camera_map_array.h"
#include "plug/anim/skel.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "system/packs/pack_manager.h"
#include "tests/allocations.h"
#include "tests/car_scene.h"
#include "tests/controls.h"
#include "tests/fixtures.h"
#include "tests/game_stage.h"
#include "tests/installation.h"
#include "tests/nearly.h"
#include "tests/played_clip.h"
#include "tests/tiny_picture.h"

#include <thread>

// Runs each kind through its whole life with a context that has no scene, no owner and no players.
// Blocks must cope with all of these being null.
TEST(MediaBlocks, PlayInAnEmptyContext)
{
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        if (kind.ClassId == ClassIdOf<CGameCtnMediaBlockTriangles>) continue; // an abstract base class
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(kind.ClassId);
        SCOPED_TRACE(nod->GetClassInfo().Name);
        auto& block = static_cast<CGameCtnMediaBlock&>(*nod);
        // The first pass uses the block as constructed, the second the same block after OnCreate
        // has given it its starting content.
        for (const bool isNew : { false, true }) {
            if (isNew) block.OnCreate();
            // Taken after OnCreate, which may change what is saved. Playing must not change it.
            const std::vector<u8> before = Save(block);
            SMediaBlockContext nothing;
            // The block has no context at all yet, so this covers a call of Apply before
            // AttachContext.
            block.Apply({});
            block.AttachContext(nothing);
            block.Install();
            block.SwitchOn();
            for (const float time : { 0.f, 0.5f, 9.f }) block.Apply({ time, 1, 0.01f });
            // Also switches the block off and uninstalls it. The block holds a plain pointer to
            // `nothing`, so it must be detached before that goes out of scope.
            block.DetachContext();
            EXPECT_EQ(ToHex(Save(block)), ToHex(before));
        }
    }
}

// Every kind of block needs ExtendTo, because replays extend the last block of a track that keeps playing, until the
// next clip of the map begins or the replay ends.
TEST(MediaBlocks, AllKindsCanBeExtended)
{
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        // an abstract base class, which has no objects
        if (kind.ClassId == ClassIdOf<CGameCtnMediaBlockTriangles>) continue;
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(kind.ClassId);
        auto& block = static_cast<CGameCtnMediaBlock&>(*nod);
        block.OnCreate();
        // In CGameCtnMediaBlock, ExtendTo does nothing and GetEnd returns 1, so a kind that
        // overrides neither fails here with 1 instead of 20.
        block.ExtendTo(20);
        EXPECT_EQ(block.GetEnd(), 20) << nod->GetClassInfo().Name;
    }
}

TEST(MediaBlocks, MoveWithTheirMap)
{
    // The angles stay zero, so the placement is a pure move: 10 + 500 gives the 510 expected
    // below.
    const SMediaPlacement place{ .Position = { 500, 0, 0 } };
    const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
    camera->Free.Key.Position = { 10, 0, 0 };
    camera->TransformPositions(place);
    EXPECT_EQ(camera->Free.Key.Position.x, 510);
    const CMwNodRef<CGameCtnMediaBlockSound> sound = new CGameCtnMediaBlockSound;
    sound->Keys.Keys[0].Position = { 10, 5, 0 };
    // The second key holds a pan between the loudspeakers, not a place on the map, so it must not move with the map.
    sound->Keys.Keys[1].Position = { 0.5f, 0, 0 };
    sound->TransformPositions(place);
    EXPECT_EQ(sound->Keys.Keys[0].Position.x, 510);
    EXPECT_EQ(sound->Keys.Keys[1].Position.x, 0.5f);
}

TEST(MediaBlocks, PlayWithoutAskingForMemory)
{
    // Declared before the clip, so that it is destroyed after it and the scene outlives the blocks
    // that play in it.
    SGameStage stage;
    SPlayedClip clip;
    clip.Context->GameScene = stage.Game;
    for (const SMediaBlockKind& kind : GetMediaBlockKinds()) {
        // Unlike the tests above, this one does not skip the abstract class by its id. The null
        // check below leaves out any kind that yields no object.
        const CMwNodRef<CMwNod> block = CreateNodByClassId(kind.ClassId);
        // Texts and pictures are left out, because they make controls, which may allocate memory.
        if (!block || dynamic_cast<CGameCtnMediaBlockOnScreen*>(block.Get())) continue;
        block->OnCreate();
        clip.Add(static_cast<CGameCtnMediaBlock&>(*block));
    }
    clip.Start(1);
    // Blocks may allocate memory while they start and in their first frame. Counting begins only
    // after that, so the test is about the frames that follow.
    clip.SeeAt(0.1f);
    const CAllocations allocations;
    for (const float time : { 0.2f, 0.5f, 0.9f }) clip.SeeAt(time);
    EXPECT_EQ(allocations.GetRequestedBytes(), 0u);
}

TEST(MediaSkel, InterpolatesPosesBetweenKeys)
{
    SGameStage stage;
    SPlayedClip clip;
    clip.Context->GameScene = stage.Game;
    const CMwNodRef<CGameCtnMediaBlockSkel> skel = new CGameCtnMediaBlockSkel;
    // The clip is seen at 1, halfway between the keys at 0 and 2. The block's place is then (2, 0,
    // 0) with a turn of a quarter of pi, and the first joint's pose lies at (2, 0, 0), between 1
    // and 3. The two poses write their turns differently, as {} and { -1 }, but no turn is
    // expected halfway between them.
    skel->Keys.Keys = { { 0, {}, 0, { { {}, { 1, 0, 0 } } } },
                        { 2, { 4, 0, 0 }, kPi / 2, { { { -1 }, { 3, 0, 0 } } } } };
    skel->Skeleton = new CPlugSkel;
    skel->Skeleton->AddJoint(CMwId("Hip"), kNoJoint, {});
    // The parent is joint 0, and the keys hold a pose for that joint only. This one keeps its rest
    // offset from its parent: (2, 0, 0) + (0, 5, 0) gives the (2, 5, 0) expected below.
    skel->Skeleton->AddJoint(CMwId("Hand"), 0, { {}, { 0, 5, 0 } });
    skel->Skeleton->UpdateDerived();
    const std::vector<u8> before = Save(*skel);
    clip.Add(*skel);
    clip.Start(1);
    clip.SeeAt(1);
    ASSERT_EQ(skel->JointMatrices.size(), 2u);
    EXPECT_EQ(skel->JointMatrices[1], (GmIso4{ {}, { 2, 5, 0 } })) << "a joint without a pose rests";
    // Keeps a reference of its own, so that the object can still be examined after the player has
    // gone.
    const auto mobil = Member<CMwNodRef<CSceneMobil>>(*skel, "Mobil");
    EXPECT_NEARLY(mobil->GetLocation(), (GmIso4{ GmMat3().RotateY(kPi / 4), { 2, 0, 0 } }));
    clip.Player = nullptr;
    EXPECT_FALSE(mobil->Scene);
    EXPECT_EQ(ToHex(Save(*skel)), ToHex(before));
}

TEST(MediaTriangles, MoveFromKeyToKey)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockTriangles2D> shape = new CGameCtnMediaBlockTriangles2D;
    shape->VertexColors.assign(3, { 1, 0, 0, 0.5f });
    shape->Triangles = { { 0, 1, 2 } };
    shape->OnCreate();
    // The first key keeps the positions that OnCreate gave it. At 0.25 the third vertex has gone a
    // quarter of the way to (8, 8, 0), which is (2, 2, 0).
    shape->Keys.Keys[1].Positions = { { 4, 0, 0 }, { 0, 4, 0 }, { 8, 8, 0 } };
    clip.Add(*shape);
    clip.Start(1);
    clip.SeeAt(0.25f);
    const auto mobil = Member<CMwNodRef<CSceneMobil>>(*shape, "Mobil");
    ASSERT_TRUE(mobil && mobil->GetIsVisible());
    const auto& mesh = static_cast<const CPlugVisualIndexedTriangles&>(*mobil->GetTree()->Visual);
    EXPECT_EQ(mesh.GetVertexArray()[2].Pos, (GmVec3{ 2, 2, 0 }));
    EXPECT_EQ(mesh.GetVertexArray()[2].Color, (GmVec4{ 1, 0, 0, 0.5f }));
    EXPECT_TRUE(mesh.GetFlags().UseVertexColor) << "otherwise the shape is drawn in white";
    // The box reaches to the positions of the last key although the shape has only come to (2, 2,
    // 0), so it need not follow the shape in each frame.
    EXPECT_EQ(mesh.GetBBox().Max(), (GmVec3{ 8, 8, 0 }));

    // The new key lands between the two others, hence index 1. It takes the shape of that moment:
    // halfway to (4, 0, 0) is (2, 0, 0).
    EXPECT_EQ(shape->InsertKeyAt(0.5f), 1);
    EXPECT_EQ(shape->Keys.Keys[1].Positions[0], (GmVec3{ 2, 0, 0 }));
    // A shape that loses its triangles while it plays must be hidden in the next frame.
    shape->Triangles.clear();
    clip.SeeAt(0.25f);
    EXPECT_FALSE(mobil->GetTree()->Flags.IsVisible);
}

using MediaTexts = ControlScene;

TEST_F(MediaTexts, AreMovedByTheirEffects)
{
    const CMwNodRef<CGameResources> resources = new CGameResources;
    // The text needs a font from the game's resources, so these must be in place before the clip
    // starts.
    resources->InterfaceFont = NewFont();
    CurrentGame().Resources = resources.Get();
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockText> text = new CGameCtnMediaBlockText;
    text->Text = u"Hello";
    text->GetEffect().Keys.Keys[1].Value.Pos = { 1, 0 };
    clip.Add(*text);
    clip.Start(1);
    const auto label = Member<CMwNodRef<CControlBase>>(*text, "Mobil");
    ASSERT_TRUE(label);
    EXPECT_EQ(label->Scene, clip.Player->GetBlockContext().Scene2d.Get());
    // The box is brought up to date first, because its centre serves as the measured place of the
    // label.
    const auto findPlace = [&](float time) {
        clip.SeeAt(time);
        label->GetTree()->UpdateBBox();
        return label->GetTree()->BBox.Center.x;
    };
    const float start = findPlace(0);
    EXPECT_TRUE(label->GetIsVisible());
    // Halfway to the key with position 1, the label has moved by 0.5. Only the distance counts
    // here, not the direction along x.
    EXPECT_NEAR(std::fabs(findPlace(0.5f) - start), 0.5f, 1e-4f);
    clip.SeeAt(2);
    EXPECT_FALSE(label->GetIsVisible());
    clip.Player = nullptr;
    EXPECT_FALSE(label->Scene);

    text->GetEffect().Keys.Keys = { {}, {}, {} };
    // Puts the three keys at 0, 2 and 4. The range from -1 to 5 holds them all, so the first crop
    // keeps all three. Cropping to 1 and 3 then moves the outer keys to the new borders and leaves
    // the middle one, which gives 1, 2 and 3.
    for (u32 i = 0; i < 3; ++i) text->SetKeyTime(i, 2.f * float(i));
    text->CropToRange(-1, 5);
    EXPECT_EQ(text->GetKeyCount(), 3u);
    text->CropToRange(1, 3);
    ASSERT_EQ(text->GetKeyCount(), 3u);
    for (u32 i = 0; i < 3; ++i) EXPECT_EQ(text->GetKeyTime(i), float(i + 1));
}

// Blocks show pictures from the user's folder. If the game refuses custom data, an image block shows the default
// picture instead.
TEST_F(MediaTexts, ImageBlocksShowPicturesOfTheUser)
{
    CInstallation files;
    files.Disk.Write("user/Tiny.tga", TinyPicture());
    CSystemPackManager packs;
    const CMwNodRef<CPlugBitmap> model = new CPlugBitmap;
    // The default is 4 pixels wide and the user's picture 1, so the width alone tells which of
    // them is shown.
    model->SetGeneratedImage({ 1, 1, 1, 1 }, 4, 4);
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->DefaultMTBlockBitmapFid.Nod = model;
    CurrentGame().Resources = resources.Get();
    const CMwNodRef<CGameCtnMediaBlockImage> image = new CGameCtnMediaBlockImage;
    image->SetImageFile(&packs.GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(u"Tiny.tga")));
    // Plays the block in a new clip each time, so that it is installed again and picks its picture
    // under the present setting of RefusesCustomData.
    const auto seeWidth = [&] {
        SPlayedClip clip;
        clip.Add(*image);
        clip.Start(1);
        clip.SeeAt(0.5f);
        return Member<CMwNodRef<CPlugBitmap>>(*image, "Bitmap")->Image->Layout().Width;
    };
    EXPECT_EQ(seeWidth(), 1u);
    CurrentGame().RefusesCustomData = true;
    EXPECT_EQ(seeWidth(), 4u);
    // The camera map below shows the same file and needs custom data to be allowed again.
    CurrentGame().RefusesCustomData = false;

    SGameStage stage;
    const CMwNodRef<CGameCtnMediaBlockFxCameraMap> map = new CGameCtnMediaBlockFxCameraMap;
    map->ImageFile = image->GetImageFile();
    {
        // The clip lives only in this scope. When it ends, the block must take its picture out of
        // the scene again, which the check after the scope relies on.
        SPlayedClip clip;
        clip.Context->GameScene = stage.Game;
        clip.Add(*map);
        clip.Start(1);
        ASSERT_TRUE(stage.Scene->PicturesWithCameras);
        ASSERT_EQ(stage.Scene->PicturesWithCameras->Maps.size(), 1u);
        EXPECT_EQ(stage.Scene->PicturesWithCameras->Maps[0].Bitmap->Image->Layout().Width, 1u);
    }
    EXPECT_TRUE(stage.Scene->PicturesWithCameras->Maps.empty());
}

// The user draws a picture anew while the clip is edited, and then chooses it again.
TEST_F(MediaTexts, ImageBlocksReloadChangedPictures)
{
    CInstallation files;
    CSystemPackManager packs;
    const CMwNodRef<CPlugBitmap> model = new CPlugBitmap;
    const CMwNodRef<CGameResources> resources = new CGameResources;
    resources->DefaultMTBlockBitmapFid.Nod = model;
    CurrentGame().Resources = resources.Get();
    const CMwNodRef<CGameCtnMediaBlockImage> image = new CGameCtnMediaBlockImage;
    SPlayedClip clip;
    clip.Add(*image);
    clip.Start(1);
    // The clip is not restarted between the rounds, so SetImageFile itself must replace the bitmap
    // of a block that is already playing.
    for (const u32 width : { 1, 2, 3 }) {
        std::string picture = TinyPicture() + "efghijkl";
        // Byte 12 of a TGA header is the low byte of the width. The bytes added above give the
        // wider pictures enough pixel data.
        picture[12] = char(width);
        // Waits, because disks store file times coarsely, and the changed file needs a later time.
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        files.Disk.Write("user/Media/Tiny.tga", picture);
        image->SetImageFile(&packs.GetPackDescForFid(*files->GetUserFolder()->GetFidByPath(u"Media\\Tiny.tga")));
        EXPECT_EQ(Member<CMwNodRef<CPlugBitmap>>(*image, "Bitmap")->Image->Layout().Width, width);
    }
}

TEST(MediaUi, ShowsItsInterfaceWhileItLasts)
{
    SPlayedClip clip;
    const CMwNodRef<CGameCtnMediaBlockUi> block = new CGameCtnMediaBlockUi;
    const CMwNodRef<CControlBase> frame = CreateControl(ClassIdOf<CControlFrame>);
    block->SetUserInterface(frame.Get());
    // Starts the block at 1, so that there is a moment before it, at 0, as well as one after it,
    // at 5.
    block->MoveTo(1);
    clip.Add(*block);
    clip.Start(1);
    // The frame joins the scene as soon as the clip starts. Only its visibility follows the
    // block's time.
    EXPECT_TRUE(frame->Scene);
    for (const auto& [time, isVisible] : { std::pair{ 0.f, false }, { 2.f, true }, { 5.f, false } }) {
        clip.SeeAt(time);
        EXPECT_EQ(frame->GetIsVisible(), isVisible) << time;
    }
    clip.Player = nullptr;
    EXPECT_FALSE(frame->Scene);
}

TEST(MediaPages, ShowOnlyWebPagesAndCloseWithTheirBlocks)
{
    std::vector<CFastStringInt> asked;
    // Does not keep the page open, so it expires as soon as the block gives up its hold. That
    // shows whether the block closes its page.
    std::weak_ptr<void> page;
    g_MediaBlockServices.ShowPage = [&](const CFastStringInt& url, CScene2d&) {
        asked.push_back(url);
        const auto shown = std::make_shared<int>();
        page = shown;
        return shown;
    };
    SMediaBlockContext context;
    context.Scene2d = new CScene2d;
    const CMwNodRef<CGameCtnMediaBlockDrovalink> block = new CGameCtnMediaBlockDrovalink;
    // Install is left out, since SwitchOn depends only on whether the block is active already.
    block->AttachContext(context);
    for (const char16_t* url : { u"HTTPS://a.b/c", u"club.example/intro.xml", u"club", u"file://secret", u"c:\\x",
                                 u"\\\\host\\x", u"#join", u"drovasphere://#join", u"mailto:a@b.c", u"" }) {
        block->Url = url;
        block->SwitchOn();
        // A second call must not open the page again, or `asked` would list its address twice.
        block->SwitchOn();
        EXPECT_EQ(page.expired(), asked.empty() || CFastStringInt(url) != asked.back()) << ToUtf8(url);
        block->SwitchOff();
        EXPECT_TRUE(page.expired());
    }
    // Upper case in the scheme and a missing scheme are both accepted. Local paths, network
    // shares, other schemes, bare fragments and an empty address never reach ShowPage.
    EXPECT_EQ(asked, (std::vector<CFastStringInt>{ u"HTTPS://a.b/c", u"club.example/intro.xml", u"club" }));
    // The function set above refers to local variables of this test, so it must not outlive them.
    g_MediaBlockServices = {};
}

TEST(MediaVehicles, ShowLightsAndTrailsDuringTheirBlocks)
{
    SCarScene cars;
    const auto car = cars.AddCar();
    SPlayedClip clip;
    clip.Context->GameScene = new CGameScene;
    clip.Context->GameScene->Setup(cars.Scene.Get(), {}, {});
    const CMwNodRef<CGameMobil> player = new CGameMobil;
    // The car is taken out of the scene first, because from here on it belongs to the player's
    // entry, which is then added to the game scene.
    car->RemoveFromScene();
    player->SceneMobil = car.Get();
    clip.Context->GameScene->AddGameMobil(*player, {});
    clip.Add(*CMwNodRef(new CGameCtnMediaBlockVehicleLight));
    clip.Add(*CMwNodRef(new CGameCtnMediaBlockTrails));
    clip.Start(1);
    // Names the car's entry as the local player, so that the blocks have a vehicle to act on.
    clip.Player->SetLocalPlayerGameMobilId(player->GameMobilId);
    // At 0.5 both blocks are on. At 2 both have ended, and the lights and the trail must be off
    // again, not stay as they were last set.
    for (const auto& [time, isOn] : { std::pair{ 0.5f, true }, { 2.f, false } }) {
        clip.SeeAt(time);
        const SVehicleVisState& state = car->GetVis()->NextState;
        EXPECT_EQ(state.LightsOn, isOn);
        EXPECT_EQ(state.LightTrailOn, isOn);
    }
}
