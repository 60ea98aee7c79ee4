/*
 * Tests how bodies are put together from skin folders and how team hues are found in textures. The
 * SkinnedPlayer tests store models, animations and images in named folders, load them through the
 * fixture, and check the player and the messages. One of them goes through a character and an
 * applied skin instead of calling Load itself. The last test needs no installation: it hands
 * pictures made in memory straight to ComputeTeamHues.
 */
#include "plug/character/skinned_player_model.h"

#include "plug/character/char_vis_model.h"
#include "plug/file/file_jpg.h"
#include "plug/shading/effects/particle_models.h"
#include "plug/skin/game_skin.h"
#include "tests/installation.h"
#include "tests/player_files.h"
#include "tests/tiny_picture.h"

#include <gtest/gtest.h>

namespace {

constexpr u32 kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF, kWhite = 0xFFFFFF, kBlack = 0;

// Different colours for the upper and lower rows let a test tell which part of a texture was
// counted.
CMwNodRef<CPlugFileImg> Image(u32 upper, u32 lower, u32 width = 8, u32 height = 8, bool hasMips = true)
{
    return MakeBlockImage(upper, lower, width, height, hasMips);
}
CMwNodRef<CPlugFileImg> Image(u32 color) { return Image(color, color); }

// A base of its own, so that it can be constructed before SPlayerBodyFiles. Files comes before
// Engines and so is destroyed after it.
struct SPlayerProgram {
    CInstallation Files;
    CMwEngineMain Engines;
};

struct SkinnedPlayer : testing::Test, SPlayerProgram, SPlayerBodyFiles {
    // Bases are constructed in the order in which they are listed, so Engines already exists here.
    SkinnedPlayer() : SPlayerBodyFiles(Engines.RegisterEngine(std::make_unique<CPlugEngine>())) {}

    // The order of `names` is the search order, and `withAll` turns on both options. Messages is
    // cleared first, because the loader only appends to it.
    CMwNodRef<CPlugSkinnedPlayerModel> Load(std::vector<std::u16string_view> names, bool withAll = false)
    {
        std::vector<CSystemFids*> folders;
        for (const auto name : names) folders.push_back(Files->GetDataFolder()->GetFolderByPath(name));
        Messages.clear();
        return CPlugSkinnedPlayerModel::Load(folders, { withAll, withAll }, Messages);
    }

    CFastStringInt Messages;
};

} // namespace

TEST_F(SkinnedPlayer, SingleEvolutionFileIsUsedForAllEvolutions)
{
    // Only the second stage has a file, so stage 0 has to be filled from a later one.
    StoreEvolution(u"A\\Player_2");
    StoreAnim(u"A");
    // With a mask of its own, the skin gives no reason for the warning about the default mask, and
    // Messages can stay empty.
    Store(u"A\\Body_M.dds", Image(kWhite).Get());
    const auto player = Load({ u"A" }, true);
    ASSERT_TRUE(player);
    EXPECT_EQ(ToUtf8(Messages), "");
    const CPlugSkinnedPlayerModel::SEvolution& first = player->Evolutions[0];
    for (const auto& evolution : player->Evolutions) EXPECT_EQ(evolution.Model, first.Model);

    const CPlugSolid2Model& model = *first.Model;
    ASSERT_EQ(model.ShadedGeoms.size(), 9u);
    for (u32 i = 0; i < 9; ++i) {
        // The body's 3 pieces come first, then the shield's and the teleport's copies. Piece 4,
        // for example, has material 4 / 3 = 1, the shield, and is hidden.
        EXPECT_EQ(model.ShadedGeoms[i].MaterialIndex, s32(i / 3));
        EXPECT_EQ(model.ShadedGeoms[i].IsVisible, i < 3);
    }
    EXPECT_EQ(model.Materials.at(2), player->TeleportMaterial);
    EXPECT_EQ(model.MaterialIds.at(1), CMwId("Shield"));
    EXPECT_EQ(model.LodDistances, (std::vector<float>{ 10, 20, 30, 40, 50 }));
    EXPECT_EQ(model.Lights.at(0).Location.GetAxisZ(), (GmVec3{ 0, -1, 0 }));
    EXPECT_EQ(first.MuzzleSocket, 1);
    EXPECT_EQ(first.RightHandJoint, 2);
    // Joint 2 is the right hand, which PrepareSkeleton does not name. Its level comes from the
    // subtree of a joint that is named.
    EXPECT_EQ(model.Skel->JointLods, (std::vector<u8>{ 0, 1, 1 }));
    EXPECT_EQ(model.Skel->LodDistance, 20.f);
    EXPECT_EQ(model.Skel->Setup->FootIKConfig.FootIKEndLodZ, 20);
    EXPECT_TRUE(model.Skel->Setup->FootIKEnabled);

    // Only a copy was changed for the player: the loaded model itself stays as it was.
    EXPECT_EQ(first.Source->LodDistances[0], 1);
    EXPECT_EQ(first.Source->Skel->Setup->FootIKConfig.FootIKEndLodZ, 0);
    // A second load without the options has just the 3 pieces of the file, so the variants of the
    // first load did not end up in the source.
    EXPECT_EQ(Load({ u"A" })->Evolutions[0].Model->ShadedGeoms.size(), 3u);
}

TEST_F(SkinnedPlayer, EvolutionsComeFromTheFirstFolderThatHasThem)
{
    const CSystemFid *const first = StoreEvolution(u"A\\Player_1", "Own"), *const third =
                                                                               StoreEvolution(u"B\\Player_3");
    // The body in A names this material, but only B has it. Materials are thus searched in the
    // whole path and not just beside the model.
    Store(u"B\\Own.Material.kvz", new CPlugMaterial);
    StoreEvolution(u"B\\Player_1");
    // No material can be made for this name, so the file is found but its stage is dropped and
    // shares stage 0.
    StoreEvolution(u"B\\Player_2", "_Unknown_Body");
    StoreAnim(u"B");
    const auto player = Load({ u"A", u"B" });
    ASSERT_TRUE(player);
    EXPECT_EQ(player->Evolutions[0].Source->Fid, first);
    EXPECT_EQ(player->Evolutions[1].Source->Fid, first);
    EXPECT_EQ(player->Evolutions[2].Source->Fid, third);
}

TEST_F(SkinnedPlayer, TellsAllThatIsMissing)
{
    const CFastString noBody = "No evolution 0\r\nNo evolution 1\r\nNo evolution 2\r\n";
    StoreAnim(u"A");
    // This animation file exists but has no base layer, which is reported differently from having
    // no file, as in C.
    StoreAnim(u"B", false);
    for (const auto& [folder, more] : { std::pair(u"A", ""), std::pair(u"B", "bad anim file, no base layer\r\n"),
                                        std::pair(u"C", "No anim file\r\n") }) {
        EXPECT_FALSE(Load({ folder }));
        EXPECT_EQ(ToUtf8(Messages), noBody + more);
    }
}

TEST_F(SkinnedPlayer, HuesComeFromTheTexturesOfEachBody)
{
    StoreEvolution(u"A\\Player_1");
    StoreEvolution(u"B\\Player_1", "Diff_Energy");
    StoreAnim(u"A");
    Store(u"A\\Body_D.dds", Image(kRed).Get());
    Store(u"A\\Body_E.dds", Image(kBlue).Get());
    Store(u"B\\Diffuse.dds", Image(kGreen).Get());
    const auto red = Load({ u"A" });
    EXPECT_EQ(ToUtf8(Messages), "Missing TeamMask file : team color won't be applied correctly");
    // B comes first and supplies the body, while the animation is found only in A.
    const auto green = Load({ u"B", u"A" });
    ASSERT_TRUE(red && green);
    // Blue lies at 240 of 360 degrees, which is 0.6667. Red is 0, and green, at 120 degrees, is
    // 0.3333.
    EXPECT_NEAR(red->Hues.Energy, 0.6667f, 1e-4f);
    EXPECT_EQ(red->Hues.Team, 0);
    // Unknown, and not the blue of A: the energy texture of A's body is not taken for the body
    // from B.
    EXPECT_EQ(green->Hues.Energy, -1);
    EXPECT_NEAR(green->Hues.Team, 0.3333f, 1e-4f);
}

TEST_F(SkinnedPlayer, ACharacterGetsTheBodyOfTheAppliedSkin)
{
    const CMwNodRef<CPlugCharVisModel> model = new CPlugCharVisModel;
    model->DummySkinnableFid = StoreEvolution(u"Default\\Player");
    model->LandMaterialImpact = new CPlugParticleMaterialImpactModel;
    model->LandMaterialImpact->ImpactModels[2] = new CPlugParticleImpactModel;
    CSystemFid* const file = Store(u"Character.kvz", model.Get());
    // Separates the file from `model`, so that the next line reads what was stored instead of
    // getting the same object back.
    file->UnlinkNod();
    const auto loaded = LoadNodRefFromFid<CPlugCharVisModel>(*file);
    EXPECT_FALSE(loaded->Instantiate());

    CSystemFid* const own = StoreEvolution(u"A\\Player_1");
    StoreAnim(u"A");
    const CMwNodRef<CPlugGameSkin> skin = new CPlugGameSkin;
    skin->AddEntry(model->DummySkinnableFid.Get(), "Player_1", ClassIdOf<CPlugSolid2Model>);
    // The skin applies while this object lives, so it has to outlast the call of Instantiate.
    const CPlugGameSkin::CScope applied(*skin, own->Folder);
    const auto instance = loaded->Instantiate();
    ASSERT_TRUE(instance);
    EXPECT_EQ(instance->SkinnedPlayerModel->Evolutions[0].Source->Fid, own);
    // The body belongs to the instance. The loaded model stays without one and can be instantiated
    // again with another skin.
    EXPECT_FALSE(loaded->SkinnedPlayerModel);
    EXPECT_EQ(instance->LandMaterialImpact->ImpactModels[2], loaded->LandMaterialImpact->ImpactModels[2]);
}

TEST(TeamHues, ComeFromMipLevelsOfTheSameSize)
{
    const CMwNodRef<CPlugFileImg> oneChannel = new CPlugFileImg, turned = Image(kWhite, kBlack),
                                  plain = new CPlugFileImg;
    // A mask of 4 x 4 goes with the second level of colours that are 8 x 8. If the colours have no
    // such level, the hues are unknown.
    oneChannel->SetPixels({ EPlugImgFormat::Bc4Ati1n, 1, 4, 4 }, { 0xFF, 0xFF });
    // The rows are now stored the other way round, but the picture is the same. White still covers
    // the upper half, so the team hue must be red's 0 and not blue.
    turned->SwitchRowOrder();
    // 8 x 8 texels of 4 bytes make 256 bytes. The format is neither block-compressed nor JPEG, so
    // Decode refuses it.
    plain->SetPixels({ EPlugImgFormat::Bgra, 4, 8, 8 }, std::vector<u8>(256, 0xFF));
    // 1024 x 512 is 524288 texels, twice kMaxTexels, so ChooseLevels asks for the second level,
    // which this image does not have.
    const auto large = Image(kBlue, kBlue, 1024, 512, false);
    // Equal parts of red and blue average to a purple at 300 degrees, hence the 5 / 6 below.
    // Averaging the hues 0 and 2 / 3 instead would give green.
    const CMwNodRef<CPlugFileImg> jpeg = new CPlugFileJpg; // red above blue
    CClassicBufferMemory file(TinyJpeg());
    ASSERT_TRUE(jpeg->ReadFromBuffer(file));
    const float blue = 2.f / 3;
    const struct {
        const char* What;
        CMwNodRef<CPlugFileImg> Mask, Diffuse, Energy;
        float EnergyHue, TeamHue;
    } cases[] = {
        { "one size", Image(kWhite), Image(kRed), Image(kBlue), blue, 0 },
        { "no energy", Image(kWhite), Image(kRed), Image(kBlack), -1, 0 },
        { "masked", Image(kBlack, kWhite), Image(kRed, kBlue), Image(kBlue), blue, blue },
        { "rows in another order", turned, Image(kRed, kBlue), Image(kBlue), blue, 0 },
        { "smaller mask of one channel", oneChannel, Image(kRed), Image(kBlue), blue, 0 },
        { "without that level", oneChannel, Image(kRed, kRed, 8, 8, false), Image(kBlue), -1, -1 },
        { "too large, without levels", large, large, large, -1, -1 },
        { "larger mask", Image(kWhite, kWhite, 16, 16), Image(kRed), Image(kBlue), -1, -1 },
        { "other shape", Image(kWhite, kWhite, 4, 8), Image(kRed), Image(kBlue), -1, -1 },
        { "not in blocks", plain, Image(kRed), Image(kBlue), -1, -1 },
        { "JPEG files, whose levels have to be made", Image(kBlack, kWhite, 4, 8), jpeg, jpeg, 5.f / 6, blue },
    };
    for (const auto& it : cases) {
        const SPlugTeamHues hues = ComputeTeamHues(*it.Mask, *it.Diffuse, *it.Energy);
        EXPECT_NEAR(hues.Energy, it.EnergyHue, 1e-4f) << it.What;
        EXPECT_NEAR(hues.Team, it.TeamHue, 1e-4f) << it.What;
    }
}
