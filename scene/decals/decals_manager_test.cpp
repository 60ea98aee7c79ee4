/*
 * Checks the decals of a scene: which draw arrays and sprite trees the manager fills, how it
 * orders its layers, which bytes a layer writes and reads, and where a decal meets the geometry.
 * The drawing tests put decals into layers, call DrawSync, and then look for flat decals in the
 * arrays of the zone and for sprites in the trees of a mobil. The archive tests use a layer that
 * belongs to no manager, so nothing is drawn there.
 */
#include "scene/decals/decals_manager.h"

#include "core/archive_fields.h"
#include "core/log.h"
#include "hms/item.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_apply.h"
#include "scene/decals/decal_projection.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"
#include "system/config/config.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/scenery.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

CMwNodRef<CPlugBitmap> NewAtlas(const char* sprite)
{
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->Atlas = new CPlugBitmapAtlas;
    bitmap->Atlas->Sprites.push_back({ .Id = CMwId(sprite), .GroupId = {} });
    return bitmap;
}

// Gives each test a fresh scene with an empty manager. A model with DiffuseA makes a decal flat,
// and one without it makes a sprite, so the two models lead through both ways of drawing.
class SceneDecals : public testing::Test {
protected:
    SceneDecals()
    {
        Scene->OnCreate();
        Decals = static_cast<CSceneDecalsManager*>(Scene->CreateManager(ClassIdOf<CSceneDecalsManager>));
        FlatModel->DiffuseA = NewAtlas("Arrow");
        SpriteModel->SpriteBitmap3d = NewAtlas("Grass");
    }
    SBitmapDecal Flat(const GmVec3& at = {}) const { return { { FlatModel, CMwId("Arrow") }, PlaceAt(at) }; }
    SBitmapDecal Sprite(const GmVec3& at = {}) const { return { { SpriteModel, CMwId("Grass") }, PlaceAt(at) }; }
    // The group is a value of SDecalLayer::EGroup, 0 for Static and 1 for Dynamic, and picks a
    // child of the mobil's root tree. The trees below it hold the visuals.
    auto Trees(u32 group = 0) const
    {
        return Member<CMwNodRef<CSceneMobil>>(*Decals, "Decal3dMobil")->GetTree()->GetChilds()[group]->GetChilds();
    }

    // Declared first and so destroyed last: it still listens while the other members are torn
    // down.
    const CLogCapture Log; // catches what the manager logs about the memory
    const CMwNodRef<CPlugDecalModel> FlatModel = new CPlugDecalModel, SpriteModel = new CPlugDecalModel;
    const CMwNodRef<CScene3d> Scene = new CScene3d;
    CSceneDecalsManager* Decals;
};

// Writes with an empty list of models, so no path is stored and each decal gets the index that
// stands for no model.
std::vector<u8> SaveLayer(SDecalLayer& layer, CSystemFids& folder)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    std::vector<CMwNodRef<CPlugDecalModel>> models;
    layer.Archive(archive, folder, models);
    return buffer.Bytes;
}

void LoadLayer(SDecalLayer& layer, std::vector<u8> bytes, CSystemFids& folder)
{
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    std::vector<CMwNodRef<CPlugDecalModel>> models;
    layer.Archive(archive, folder, models);
}

} // namespace

TEST_F(SceneDecals, PlacedDecalsAreDrawnWhileEnabled)
{
    const auto layer = Decals->CreateLayer(0), editor = Decals->CreateLayer(1);
    editor->SetGroup(SDecalLayer::Dynamic);
    layer->AddBitmapDecal(Flat({ 1, 2, 3 }));
    layer->AddBitmapDecal(Sprite());
    editor->AddBitmapDecal(Flat());
    Decals->DrawSync();
    const CHmsZone& zone = *Scene->GetDefaultZone();
    ASSERT_EQ(zone.StaticDecalArrays.size(), 1u);
    EXPECT_EQ(zone.StaticDecalArrays[0]->Source.Get(), FlatModel.Get());
    EXPECT_EQ(zone.StaticDecalArrays[0]->Decals.size(), 1u);
    EXPECT_EQ(zone.DynamicDecalArrays.size(), 1u);
    ASSERT_EQ(Trees().size(), 1u);
    EXPECT_EQ(Trees()[0]->GetChilds()[0]->Visual->GetVertexCount(), 1u);
    EXPECT_EQ(Member<u32>(*Decals, "DrawnCount2d"), 2u);

    for (const char* helper : { "EdShowHelpers", "ShowOverflows" }) {
        Decals->SetMemberText(helper, u"True");
        EXPECT_EQ(Scene->Mobils.size(), 2u); // the mobil of the decals, and that of the debug view
        const CPlugTree& shown = *Scene->Mobils[1]->GetTree();
        EXPECT_TRUE(std::ranges::any_of(shown.GetChilds(), [](const auto& tree) { return tree->Flags.IsVisible; }));
        // Switching off hides the trees but leaves the mobil, so the count above is still 2 for
        // the second helper.
        Decals->SetMemberText(helper, u"False");
        EXPECT_TRUE(std::ranges::none_of(shown.GetChilds(), [](const auto& tree) { return tree->Flags.IsVisible; }));
    }

    Decals->SetMemberText("EnableDecals2d", u"False");
    EXPECT_TRUE(zone.StaticDecalArrays.empty());
    layer->SetDrawsPlaced(false);
    Decals->DrawSync();
    EXPECT_TRUE(Trees().empty());
    Scene->DeleteManager(ClassIdOf<CSceneDecalsManager>);
    EXPECT_TRUE(zone.DynamicDecalArrays.empty());
    layer->ClearBitmapDecals(); // a layer can still be changed after the manager is gone
}

// The settings are read when a manager is created, so the fixture's manager is replaced while the
// config is installed. The two settings differ, so that mixing them up would show.
TEST_F(SceneDecals, AreDrawnAsTheDisplaySettingsSay)
{
    CSystemConfig config;
    config.Display->TextureDecals_2D = false;
    config.Display->TextureDecals_3D = true;
    CSystemConfig::s_Instance = &config;
    Scene->DeleteManager(ClassIdOf<CSceneDecalsManager>);
    CMwNod& decals = *Scene->CreateManager(ClassIdOf<CSceneDecalsManager>);
    // The config is a local object, so the global pointer must not outlive it.
    CSystemConfig::s_Instance = nullptr;
    EXPECT_FALSE(Member<bool>(decals, "EnableDecals2d"));
    EXPECT_TRUE(Member<bool>(decals, "EnableDecals3d"));
}

TEST_F(SceneDecals, LayersAreSortedByPriority)
{
    std::vector<std::unique_ptr<SDecalLayer>> layers;
    for (s32 priority : { 5, 3, 5, 1 }) layers.push_back(Decals->CreateLayer(priority));
    // The wanted order by priority is 1, 3, 5, 5. The two layers of priority 5 stay in the order
    // of their creation, index 0 before index 2.
    const SDecalLayer* const wanted[] = { layers[3].get(), layers[1].get(), layers[0].get(), layers[2].get() };
    EXPECT_TRUE(std::ranges::equal(Decals->GetLayers(), wanted, {}, [](const auto& entry) { return entry.second; }));
    layers[0] = nullptr;
    EXPECT_EQ(Decals->GetLayers().size(), 3u);
    layers[1]->RemoveBitmapDecal(-1); // does nothing, because the layer has no decal
    layers[1]->SetBitmapDecal(0, Flat());
    EXPECT_TRUE(layers[1]->GetBitmapDecals().empty());
}

TEST_F(SceneDecals, SpritesBeyondTheLimitUseASecondVisual)
{
    FlatModel->DiffuseA = nullptr;
    SpriteModel->SpriteBitmap3d->SpriteParam = new CPlugSpriteParam;
    SpriteModel->SpriteBitmap3d->SpriteParam->SetFlags({ .RenderMode = CPlugSpriteParam::Quad });
    const auto layer = Decals->CreateLayer(0);
    layer->SetGroup(SDecalLayer::Dynamic);
    // 65537 is one more than the first visual takes. Size 0 comes up 66 times, for 0, 1000 and so
    // on to 65000. With the largest sprites first, those from 65471 on have size 0, so the last
    // one of the first visual does too.
    for (u32 i = 0; i < 65537; ++i) layer->Decals3d.push_back({ SpriteModel.Get(), float(i % 1000), 1, {}, 0, {}, {} });
    // Repeated builds must give the same two visuals and not add to those of the build before.
    for (u32 build = 0; build < 3; ++build) {
        // Decals3d is filled directly, which tells the manager nothing, so the layer has to be
        // invalidated by hand.
        layer->Invalidate();
        Decals->DrawSync();
        ASSERT_EQ(Trees(1).size(), 1u);
        const auto& visuals = Trees(1)[0]->GetChilds();
        ASSERT_EQ(visuals.size(), 2u);
        const auto& first = static_cast<const CPlugVisualSprite&>(*visuals[0]->Visual);
        EXPECT_EQ(first.GetVertexCount(), 65536u);
        EXPECT_EQ(first.GetSprite(0).Size, 999);
        EXPECT_EQ(first.GetSprite(65535).Size, 0);
        EXPECT_EQ(visuals[1]->Visual->GetVertexCount(), 1u);
    }
}

TEST_F(SceneDecals, KeepTheirStoredLayout)
{
    const CInstallation system;
    CSystemFids& folder = *system->GetDataFolder();
    SDecalLayer layer(0);
    // An empty layer is three numbers of 4 bytes: version 2, no paths and no decals.
    EXPECT_EQ(ToHex(SaveLayer(layer, folder)), ToHex(Hex("02 00 00 00  00 00 00 00  00 00 00 00")));
    layer.AddBitmapDecal({});
    // A decal takes 76 bytes: 4 for the model's index, 4 for the id, 48 for the location, 12 for
    // the size, 4 for the opacity and 4 for the mirroring. The first one takes 4 more, which come
    // with the first id.
    EXPECT_EQ(SaveLayer(layer, folder).size(), 12u + 80);
    layer.AddBitmapDecal({});
    const std::vector<u8> bytes = SaveLayer(layer, folder);
    EXPECT_EQ(bytes.size(), 12u + 80 + 76);
    LoadLayer(layer, bytes, folder);
    ASSERT_EQ(layer.GetBitmapDecals().size(), 2u);
    // the decal was saved without a model, and the model that stands in for it is flat
    EXPECT_TRUE(layer.GetBitmapDecals()[1].IsFlat());
    // A count of 65535 decals calls for at least 65535 * 68 bytes, but the buffer ends right after
    // the count.
    EXPECT_THROW(LoadLayer(layer, Hex("02 00 00 00  00 00 00 00  FF FF 00 00"), folder), CClassicBufferException);
}

// Older maps may name the file of a decal's model in the folder "projects", where it is no longer.
TEST_F(SceneDecals, FindModelsThatHaveLeftTheProjectsFolder)
{
    const CInstallation system;
    CSystemFids& folder = *system->GetDataFolder();
    SpriteModel->SpriteBitmap3d = nullptr;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFid(*folder.GetOrCreateFidByPath(u"Grass.Kvz"), *SpriteModel));
    // The second path has the old folder in another letter case, and must lead to the same file as
    // the first.
    for (const std::u16string path : { u"Grass.Kvz", u":DATA:\\projects\\Grass.Kvz" }) {
        CClassicBufferMemory buffer;
        CClassicArchive writer(buffer, CClassicArchive::Writes);
        // Version 1 holds an opacity but no mirroring, so FlipU must keep its default.
        u32 version = 1, one = 1, index = 0;
        std::vector<CFastStringInt> paths = { path };
        DoFields(writer, version, one, paths[0], one, index, CMwId(), GmIso4(), GmVec3(), 0.5f);
        SDecalLayer layer(0);
        LoadLayer(layer, buffer.Bytes, folder);
        ASSERT_EQ(layer.GetBitmapDecals().size(), 1u);
        const SBitmapDecal& decal = layer.GetBitmapDecals()[0];
        EXPECT_EQ(decal.Model->Fid, folder.GetFidByPath(u"Grass.Kvz"));
        EXPECT_EQ(decal.Opacity, 0.5f);
        EXPECT_FALSE(decal.FlipU);
    }
}

// A player who lacks the file of a model saves its name all the same.
TEST_F(SceneDecals, KeepTheNamesOfMissingModels)
{
    const CInstallation system;
    CClassicBufferMemory buffer, saved;
    CClassicArchive writer(buffer, CClassicArchive::Writes), rewriter(saved, CClassicArchive::Writes);
    DoFields(writer, u32(2), u32(1), CFastStringInt(u"Gone.Kvz"), u32(1), u32(0), CMwId(), GmIso4(), GmVec3(), 0.5f,
             false);
    CClassicBufferMemory file(buffer.Bytes);
    CClassicArchive reader(file, CClassicArchive::Reads);
    std::vector<CMwNodRef<CPlugDecalModel>> models;
    SDecalLayer layer(0);
    layer.Archive(reader, *system->GetDataFolder(), models);
    layer.Archive(rewriter, *system->GetDataFolder(), models);
    EXPECT_EQ(ToHex(saved.Bytes), ToHex(buffer.Bytes));
}

// Decals of old macroblocks hold neither opacity nor mirroring: they are opaque, and not mirrored.
TEST_F(SceneDecals, DecalsOfOldFilesAreOpaqueAndNotMirrored)
{
    const CInstallation system;
    // These are 15 floats: nine for the rotation, three for the translation, whose x is 2, and
    // three for the size.
    const std::string placement = "0000803F 00000000 00000000 00000000 0000803F 00000000 00000000 00000000 0000803F"
                                  "00000040 00000000 00000000  0000803F 0000803F 0000803F";
    CClassicBufferMemory buffer(Hex("01000000 03000000 3C3F7D  01000000  00000000" + placement)), converted;
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    ConvertLegacyDecals(0, archive, converted);
    SDecalLayer layer(0);
    LoadLayer(layer, converted.Bytes, *system->GetDataFolder());
    ASSERT_EQ(layer.GetBitmapDecals().size(), 1u);
    EXPECT_EQ(layer.GetBitmapDecals()[0].Opacity, 1);
    EXPECT_EQ(layer.GetBitmapDecals()[0].Location.Transl.x, 2);
    EXPECT_FALSE(layer.GetBitmapDecals()[0].FlipU);
}

TEST_F(SceneDecals, ProjectOntoTheNearestTriangle)
{
    CHmsZone& zone = *Scene->GetDefaultZone();
    zone.SetupVertexPacker(kSmallMapCells);
    std::mt19937 random(1);
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    std::vector<CMwNodRef<CHmsItem>> items;
    std::vector<std::array<GmVec3, 3>> triangles;
    for (u32 i = 0; i < 40; ++i) {
        const auto mesh = RandomMesh(30, 8, i + 1);
        const auto node = NodeOf(mesh, *shader);
        node->Flags.IsPickable = true;
        const GmIso4 place = PlaceAt(RandomPoint(random, 40), float(i));
        items.push_back(StaticItemOf(node));
        zone.AddItem(*items.back(), place);
        for (u32 k = 0; k < 30; k += 3) {
            auto& corners = triangles.emplace_back();
            for (u32 c = 0; c < 3; ++c) corners[c] = GmVec3(mesh->GetVertexArray()[k + c].Pos).MultIso4(place);
        }
    }
    u32 hitCount = 0;
    for (u32 i = 0; i < 2000; ++i) {
        SBitmapDecal decal = Flat(RandomPoint(random, 45));
        decal.Location.SetFromDir(RandomPoint(random, 1));
        decal.Size.z = float(i % 10);
        // The ray starts Size.z before the decal and ends Size.z behind it. With a Size.z of 3 it
        // is 6 long and has the decal in its middle.
        const GmVec3 direction = decal.Location.GetAxisZ(), start = decal.Location.Transl - direction * decal.Size.z;
        float nearest = 2 * decal.Size.z;
        bool isHit = false;
        for (const auto& [a, b, c] : triangles) {
            const GmVec3 normal = Cross(b - a, c - a);
            // A ray parallel to the triangle divides by zero. The infinity or NaN that results
            // fails the comparisons with dist below, so it counts as a miss.
            const float dist = Dot(a - start, normal) / Dot(direction, normal);
            const GmVec3 point = start + direction * dist;
            // The normal follows the same winding as the edges, so a point inside passes whichever
            // side the ray comes from.
            const bool isInside = Dot(Cross(b - a, point - a), normal) >= 0 &&
                                  Dot(Cross(c - b, point - b), normal) >= 0 &&
                                  Dot(Cross(a - c, point - c), normal) >= 0;
            // The nearest distance begins as the length of the ray, so it is both the limit and
            // the best result so far.
            if (isInside && dist >= 0 && dist <= nearest) nearest = dist, isHit = true;
        }
        const auto surface = ProjectBitmapDecal(zone, decal);
        ASSERT_EQ(bool(surface), isHit) << i;
        if (surface) ASSERT_LT(Length(surface->Position - (start + direction * nearest)), 0.01f) << i;
        hitCount += isHit;
    }
    EXPECT_GT(hitCount, 100u);
}

// While decals are generated, their light may become invalid, and items may leave the scene.
TEST_F(SceneDecals, GeneratedDecalsNeedTheirItemAndAValidLightmap)
{
    CHmsZone& zone = *Scene->GetDefaultZone();
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    std::vector<CMwNodRef<CHmsItem>> items;
    for (u32 i = 0; i < 3; ++i) {
        items.push_back(StaticItemOf(NodeOf(RandomMesh(3), *shader)));
        zone.AddItem(*items.back(), PlaceAt({ float(i), 0, 0 }));
    }
    // Each call spins for 160 ms and adds one decal, so the routine is still unfinished after its
    // first Resume, and the test can step in between.
    Decals->SceneryDecalGenerator = [this](const SDecalCarrier& carrier, SGeneratedDecals& decals) {
        const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(160);
        while (std::chrono::steady_clock::now() < until) {
        }
        decals.Decals2d.push_back({ FlatModel.Get(), { {}, { 1, 1, 1 } }, 1, 0, false, carrier.Location });
    };
    CMwRoutine build = Decals->OnLightmapChange();
    ASSERT_TRUE(build.Resume());
    Decals->SetLightmapInvalid(); // the light map becomes invalid while the decals are generated, so none may be shown
    while (build.Resume()) {
    }
    EXPECT_TRUE(zone.StaticDecalArrays.empty());

    build = Decals->OnLightmapChange();
    ASSERT_TRUE(build.Resume());
    // The item leaves the zone, and the reference held here goes too, so the routine must not
    // count on the item being there when it resumes.
    zone.RemoveItem(*items[0]);
    items.erase(items.begin());
    while (build.Resume()) {
    }
    ASSERT_EQ(zone.StaticDecalArrays.size(), 1u);
    EXPECT_EQ(zone.StaticDecalArrays[0]->Decals.size(), 2u);
}

TEST(DecalGrid, PutsOutsidePositionsIntoTheFirstOrLastCell)
{
    // The cells are 10 wide, four along x and four along y: 15 falls into cell 1 and 39 into cell
    // 3. Outside, -5 gives cell 0 but -15 gives the last one, 3, as does 1e9, while NaN gives 0.
    const SDecalGrid grid{ { 10, 10, 0 }, 4, 4, 0xFFFFFFFF, {} };
    const float none = std::numeric_limits<float>::quiet_NaN();
    const struct {
        GmVec3 At;
        GmNat3 Cell;
    } cases[] = {
        { { 15, 39, 0 }, { 1, 3, 0 } },
        { { -5, -15, 0 }, { 0, 3, 0 } },
        { { 1e9f, none, 0 }, { 3, 0, 0 } },
    };
    for (const auto& [at, cell] : cases) EXPECT_EQ(grid.GetCell(at), cell) << at.x;
}
