/*
 * Tests BuildObjectInfoMobil with an item that has gone through the importer. SImportedRock writes
 * a mesh and a texture and runs the import. The fixture ItemLook copies the result to the user
 * folder of an installation and builds the engine resource that imported materials need. The tests
 * then build mobils, and GetPicture follows a part from its material to the file of its picture.
 */
#include "game/scene/stage/item_look.h"

#include "game/map/object_files.h"
#include "game/map/object_info.h"
#include "plug/engine.h"
#include "plug/file/bitmap.h"
#include "plug/file/block_compression.h"
#include "plug/file/file_dds.h"
#include "plug/file/file_gen.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_visual_mip.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/resource.h"
#include "plug/shading/block_shading_resource.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/program.h"
#include "tests/write_fbx.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// A rock that an artist has made. The rock has a second mesh, a little smaller, which is seen from afar.
struct SImportedRock : CImporterProgram {
    SImportedRock();
};
SImportedRock::SImportedRock()
{
    // The two cubes differ in size, so that a test can tell from the size which level of detail is
    // shown.
    const std::string source = WriteFbx(
        MakeFbxScene({ { .Name = "Rock_LOD0", .Mesh = MakeFbxCubeMesh(1, 2), .Materials = { "_TDSN_Rock" } },
                       { .Name = "Rock_LOD1", .Mesh = MakeFbxCubeMesh(0.9, 2), .Materials = { "_TDSN_Rock" } } },
                     7400),
        {});
    Folder.Write("home/DrovaSphere/WorkBlocks/Kyrel/Rock.fbx", source);
    // The length is given because the header contains zero bytes, at which the string would
    // otherwise end.
    const std::string header("\0\0\2\0\0\0\0\0\0\0\0\0\x08\0\x08\0\x18\0", 18); // for a TGA with 8 x 8 pixels
    // 192 bytes are 8 x 8 pixels with 3 bytes each.
    Folder.Write("home/DrovaSphere/WorkBlocks/Kyrel/Texture/Rock_D.tga", header + std::string(192, 'x'));
    EXPECT_EQ(Run({ "Object", "Kyrel\\Rock.fbx" }), 0) << Output;
}

struct ItemLook : testing::Test {
    ItemLook()
    {
        create_directories(Files.Disk.Host / "user");
        copy(Rock.Folder.Host / "home/DrovaSphere/Blocks", Files.Disk.Host / "user/Blocks",
             std::filesystem::copy_options::recursive);
        // The restart comes after the copy, so that the installation finds the new files.
        Files.Restart();
        // The template for the materials of imported meshes. The picture of the artist takes the place of the
        // template's white picture.
        const CMwNodRef<CPlugBlockShadingResource> shading = new CPlugBlockShadingResource;
        // The objects are stored from the inside out: picture, material, shading, then the
        // resource. Each refers to files that were stored before it.
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
        const CMwNodRef<CPlugFileImg> white = new CPlugFileDds;
        EXPECT_TRUE(
            CompressToBlocks(bitmap->InitAsGenerated(8, 8, EPlugImgFormat::Bgra, 3), EPlugImgFormat::Bc1Dxt1, *white));
        bitmap->SetImage(white);
        shading->Image_DefaultDiffuse = Store(u"White.dds", bitmap->Image.Get());
        shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0)->Name.SetName("Diffuse");
        shading->Material_TDiffSpecNorm = Store(u"TDSN.kvz", new CPlugMaterial(shader.Get()));
        const CMwNodRef<CPlugResource> all = new CPlugResource;
        all->BlockShading = Store(u"Blocks.kvz", shading.Get());
        Engines.RegisterEngine(std::make_unique<CPlugEngine>()).Resource = Store(u"All.kvz", all.Get());
    }
    // Saves the nod in the data folder and returns the file that it belongs to from then on.
    CSystemFid* Store(const CFastStringInt& path, const CMwNodRef<CMwNod>& nod)
    {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(path, *nod, Files->GetDataFolder()));
        return nod->Fid;
    }

    CMwNodRef<CGameCtnObjectInfo> LoadItem()
    {
        return LoadNodRefFromFid<CGameCtnObjectInfo>(
            *Files->GetUserFolder()->GetFidByPath(u"Blocks\\Kyrel\\Rock.ObjectInfo.kvz"));
    }
    // Returns an empty name if a link between the part and its picture is missing, so that a test
    // fails with a readable comparison and not with a crash.
    static CFastStringInt GetPicture(const CPlugTree& part)
    {
        const CPlugShader* const shader = part.Material ? part.Material->GetShader() : nullptr;
        const CPlugBitmapApply* const picture = shader ? shader->FindSampler("Diffuse") : nullptr;
        const CPlugFileImg* const image = picture && picture->Bitmap ? picture->Bitmap->Image.Get() : nullptr;
        return image && image->Fid ? image->Fid->GetMaster().FileName : u"";
    }

    // The members are made in this order and before the constructor's body, which copies the files
    // of Rock into Files.
    const SImportedRock Rock;
    CInstallation Files;
    CMwEngineMain Engines;
};

} // namespace

TEST_F(ItemLook, ShowsTheMeshesAndTextureOfTheArtist)
{
    CSystemFid* const file = Files->GetUserFolder()->GetFidByPath(u"Blocks\\Kyrel\\Rock.ObjectInfo.kvz");
    ASSERT_TRUE(file);
    const auto item = LoadItem();
    ASSERT_TRUE(item);
    std::vector<CFastStringInt> missing;
    const auto files = CollectFilesOfModel(*file, &missing); // the files that the item needs
    const auto isTexture = [](const auto& each) { return each->FileName == u"Rock_D.dds"; };
    EXPECT_EQ(std::ranges::count_if(files, isTexture), 1);
    std::vector<CMwNodRef<CSceneMobil>> mobils;
    // However many mobils are built from one item, they must share one model.
    for (u32 i = 0; i < 200; ++i) mobils.push_back(BuildObjectInfoMobil(*item));
    const CPlugSolid* const first = mobils[0]->GetSolid();
    for (const auto& mobil : mobils) EXPECT_EQ(mobil->GetSolid()->Model, first->Model);

    const CPlugTree* const root = mobils.back()->GetTree();
    ASSERT_EQ(root->GetChilds().size(), 1u);
    const auto* const levels = NodAs<CPlugTreeVisualMip>(root->GetChilds()[0].Get());
    ASSERT_TRUE(levels);
    // item_look.cpp sets the switch distance to 24: at 2 and 23 the cube with the half size 1 is
    // expected, at 25 the smaller one.
    for (const auto& [distance, halfSize] : { std::pair(2.f, 1.f), { 23, 1 }, { 25, 0.9f } }) {
        const CPlugTree* const level = levels->SelectLevel(distance);
        ASSERT_TRUE(level && level->GetChilds().size() == 1);
        const CPlugTree& part = *level->GetChilds()[0];
        EXPECT_FLOAT_EQ(part.Visual->GetBBox().HalfDiag.x, halfSize) << distance;
        EXPECT_EQ(GetPicture(part), u"Rock_D.dds");
    }
}

// Moods replace pictures of their environment, also those that items show.
TEST_F(ItemLook, MoodReplacesThePicturesOfItems)
{
    // Without its own texture, the item falls back to the template's White.dds, which the mood can
    // replace.
    std::filesystem::remove(Files.Disk.Host / "user/Blocks/Kyrel/Texture/Rock_D.dds");
    Files.Disk.Write("app/GameData/Night.dds", Files.Disk.Read("app/GameData/White.dds"));
    const auto item = LoadItem();
    ASSERT_TRUE(item);
    const auto seePicture = [&] {
        const CMwNodRef<CSceneMobil> mobil = BuildObjectInfoMobil(*item);
        const auto parts = mobil->GetTree()->GetHierarchy();
        const auto shown = std::ranges::find_if(parts, [](const CPlugTree* part) { return bool(part->Material); });
        return shown == parts.end() ? CFastStringInt(u"nothing") : GetPicture(**shown);
    };
    CSystemFids& data = *Files->GetDataFolder();
    CSystemFidParameters night;
    night.SetParam(CSystemFidParameters::SParam_Fid(*data.GetFidByPath(u"White.dds"), data.GetFidByPath(u"Night.dds")));
    // The second round checks that the solid kept from White.dds is not used again under the mood.
    for (u32 i = 0; i < 2; ++i) {
        {
            // The parameters hold until the end of this block, so the next look is without the
            // mood.
            const CSystemFidParameters::CPush mood(night);
            EXPECT_EQ(seePicture(), u"Night.dds");
        }
        EXPECT_EQ(seePicture(), u"White.dds");
    }
}
