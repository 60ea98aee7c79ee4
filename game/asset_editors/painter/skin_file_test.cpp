/*
 * Checks that a character shows the colour of the skin it wears, from writing the skin's file to
 * the finished look. The fixture builds a character whose own skin is a red pack; the tests write
 * further skins, with WriteSkin or straight to the disk, and compare the colour that Wear reads
 * from the body's material. `Looks` lives on between the calls of Wear within a test, so a stale
 * look would show as a wrong colour.
 */
#include "game/asset_editors/painter/skin_file.h"

#include "core/log.h"
#include "game/map/object_info.h"
#include "game/mobils/skins.h"
#include "game/scene/mobil_skin_desc.h"
#include "game/scene/stage/vis_models.h"
#include "game/scene/vis_model_cache.h"
#include "plug/character/char_vis_model.h"
#include "plug/container/file_pack.h"
#include "plug/file/block_compression.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"
#include "plug/skin/game_skin.h"
#include "scene/characters/char_vis_handle.h"
#include "system/packs/pack_manager.h"
#include "tests/application.h"
#include "tests/player_files.h"
#include "tests/write_zip.h"

namespace {

constexpr u32 kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

// Encodes 8 x 8 opaque pixels of one colour; pixel 13, for example, lies at x = 5, y = 1. Pure
// red, green and blue have parts of 0 or 255, which block compression keeps exactly, so the tests
// may compare colours for equality.
std::vector<u8> Paint(u32 color)
{
    CPlugFileImg picture;
    picture.SetPixels({ EPlugImgFormat::Bgra, 4, 8, 8 }, {});
    for (u32 i = 0; i < 64; ++i) picture.SetPixel(i % 8, i / 8, 0xFF000000 | color);
    return EncodeSkinPicture(picture, true);
}

// A character whose own skin is a pack with its body and a red texture.
struct PaintedCharacter : testing::Test, SGameProgram, SPlayerBodyFiles {
    PaintedCharacter() : SPlayerBodyFiles(static_cast<CPlugEngine&>(*Engines->GetEngine(CPlugEngine::kId)))
    {
        const CMwNodRef<CPlugCharVisModel> look = new CPlugCharVisModel;
        look->DummySkinnableFid = StoreEvolution(u"Body\\Player_1", "Diff_Energy");
        StoreAnim(u"Body");
        Store(u"Body\\Diffuse.dds", MakeBlockImage(kRed, kRed).Get());
        Store(u"Body\\Icon.dds", MakeBlockImage(kRed, kRed).Get());
        CPlugFilePack pack;
        const CMwNodRef<CSystemFid> target = GetSkinFile(u"Own.Pack.Kvz");
        EXPECT_TRUE(pack.OpenForWriting(*target));
        for (const char16_t* name : { u"Player_1.Solid2.kvz", u"Player.Anim.kvz", u"Diffuse.dds", u"Icon.dds" })
            EXPECT_TRUE(pack.AddFile(*look->DummySkinnableFid->Folder->GetFidByPath(name), name));
        EXPECT_TRUE(pack.CloseWriting());

        Info->DefaultSkinFid.Fid = target;
        Info->Skin = new CPlugGameSkin;
        Info->Skin->AddEntry(look->DummySkinnableFid.Get(), "Player_1", ClassIdOf<CPlugSolid2Model>);
        CSystemFid& file = *Store(u"Character.kvz", look.Get());
        // Detaches `look` from its file, so that VisModel comes from loading the file rather than
        // from the object built here.
        file.UnlinkNod();
        Info->VisModel = LoadNodRefFromFid<CPlugCharVisModel>(file).Get();
    }
    // The file need not exist yet. `Green.zip` here is what Pack writes as `user/Skins/Green.zip`,
    // so both paths must stay in step.
    static CSystemFid* GetSkinFile(const CFastStringInt& name)
    {
        return CSystemEngine::s_Instance->GetUserFolder()->GetOrCreateFidByPath(u"Skins\\" + name);
    }
    // Writes a skin as another program does, without telling the game.
    CSystemFid* Pack(const char* name, u32 color) const
    {
        // The archive holds a texture but no body, so the body has to come from the character.
        const std::vector<u8> picture = Paint(color);
        Disk.Write(CFastString("user/Skins/") + name,
                   ZipOf({ { "Diffuse.dds", std::string(picture.begin(), picture.end()) } }));
        return GetSkinFile(Widen(name));
    }
    // Returns the colour of a body that wears the skin. With `forLong`, the body goes on wearing it afterwards.
    u32 Wear(CSystemFid& skin, bool forLong = true)
    {
        const CMwNodRef<CSystemPackDesc> desc = &CSystemPackManager::s_Instance->GetPackDescForFid(skin);
        auto* const handle = static_cast<CSceneCharVisModelHandle*>(GetVisModelHandle(
            Looks, *Info, { .SkinPacks = ChooseSkinPacks(*Info, { desc }, kMobilOfOther) }, true, forLong));
        // Black stands for a failure, here and below where the pixel cannot be decoded. No test
        // paints in black, so a failure cannot pass for a match.
        if (!handle) return 0;
        const CMwNodRef<CPlugMaterial> material = handle->Model->SkinnedPlayerModel->Evolutions[0].Model->Materials[0];
        const auto pixel = DecodePixel(*material->GetShader()->FindSampler("Diffuse")->Bitmap->Image, 0, 0);
        return pixel.value_or(0) & 0xFFFFFF;
    }

    const CMwNodRef<CGameCtnObjectInfo> Info = new CGameCtnObjectInfo;
    CGameSkinnedVisModelCache Looks;
};

} // namespace

TEST_F(PaintedCharacter, ShowsTheColourOfItsPaintedSkin)
{
    EXPECT_EQ(Wear(*Info->DefaultSkinFid.Fid), kRed);
    const std::optional<SSkinContent> own = ReadSkin(*Info->GetDefaultSkinPackDesc(), "Diffuse");
    ASSERT_TRUE(own && own->IsPack);
    CSystemFid& painted = *GetSkinFile(u"Green.zip");
    ASSERT_TRUE(WriteSkin(*own, painted, std::vector<SSkinPicture>{ { own->Texture, Paint(kGreen) } }));
    EXPECT_EQ(Wear(painted), kGreen);
}

TEST_F(PaintedCharacter, LogsWhyItFallsBackToTheDefaultSkin)
{
    // The archive has a body but no animation file, so the character falls back to its red default
    // skin.
    Disk.Write("user/Skins/Still.zip",
               ZipOf({ { "Player_1.Solid2.kvz", Disk.Read("app/GameData/Body/Player_1.Solid2.kvz") } }));
    const CLogCapture log;
    EXPECT_EQ(Wear(*GetSkinFile(u"Still.zip")), kRed);
    EXPECT_NE(log.Text.find("[Skin] No anim file\n"), log.Text.npos) << log.Text;
}

TEST_F(PaintedCharacter, ShowsTheNewColourAfterRepainting)
{
    CSystemFid& painted = *GetSkinFile(u"Green.zip");
    for (const bool isWornOn : { false, true }) { // whether a character still wears the skin in its former version
        // Both passes start from the character's pack. Their later rounds start from the archive
        // of the round before, so both kinds of former skin are covered.
        std::optional<SSkinContent> former = ReadSkin(*Info->GetDefaultSkinPackDesc(), "Diffuse");
        for (const u32 color : { kGreen, kBlue, kRed, kGreen }) {
            ASSERT_TRUE(former);
            const SSkinPicture pictures[] = { { former->Texture, Paint(color) }, { former->Icon, Paint(color) } };
            ASSERT_TRUE(WriteSkin(*former, painted, pictures));
            // The archive was written over the same path, so the look of the round before must be
            // given up before Wear asks for the skin again.
            OnSkinReplaced(painted);
            EXPECT_EQ(Wear(painted, isWornOn), color) << isWornOn;
            Looks.RemoveUnused();
            former = ReadSkin(CSystemPackManager::s_Instance->GetPackDescForFid(painted), "Diffuse");
        }
    }
}

TEST_F(PaintedCharacter, ShowsASkinFileThatAnotherProgramReplaced)
{
    // Nothing calls OnSkinReplaced here, so the change must be noticed from the file itself.
    for (const u32 color : { kGreen, kBlue, kRed }) EXPECT_EQ(Wear(*Pack("Mine.zip", color)), color);
}

// The skins have different textures for the same body.
TEST_F(PaintedCharacter, SkinsOfTheSameBodyKeepTheirOwnTextures)
{
    CSystemFid *const green = Pack("Green.zip", kGreen), *const blue = Pack("Blue.zip", kBlue);
    // The second round meets the looks that the first has left in `Looks`. A look found by its
    // body alone would have the wrong texture.
    for (u32 i = 0; i < 2; ++i) {
        EXPECT_EQ(Wear(*green), kGreen);
        EXPECT_EQ(Wear(*blue), kBlue);
        EXPECT_EQ(Wear(*Info->DefaultSkinFid.Fid), kRed);
    }
}
