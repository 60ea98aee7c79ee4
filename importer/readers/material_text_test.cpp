/*
 * Checks how material texts become materials and which files this writes, by running the real
 * readers on an installation set up for the test. The fixture saves two materials and an image
 * into the data folder. The tests then pass texts, image paths or a small .3ds model to the
 * readers, and compare the resulting materials, the files on disk and the log. Several tests build
 * on files that their earlier steps have left behind, so the order of the steps matters.
 */
#include "importer/readers/material_text.h"

#include "core/log.h"
#include "importer/readers/reader_3ds.h"
#include "plug/model/model_lod_mesh.h"
#include "plug/model/model_mesh.h"
#include "plug/shading/material.h"
#include "plug/shading/material_custom.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/light_mapped.h"
#include "tests/write_3ds.h"

#include <gtest/gtest.h>

namespace {

// The length is given because the bytes contain zeros, at the first of which a plain C string
// would end.
const std::string kOnePixel("\0\0\2\0\0\0\0\0\0\0\0\0\1\0\1\0\x18\0abc", 21);

// "Base" has a sampler "Diffuse"; "Tinted" is based on it, and has a colour and a number.
class MaterialText : public testing::Test {
protected:
    MaterialText()
    {
        const CMwNodRef<CPlugMaterial> base = new CPlugMaterial, tinted = new CPlugMaterial;
        base->AddShader(MakeLightMappedShader(0, "Diffuse").Get());
        // A mark that the tests look for, to see that a material was taken from "Base" or made
        // from it.
        base->Flags.SurfaceId = 7;
        CSystemArchiveNod::SaveNodToFile(u"Base.kvz", *base, &Data());
        tinted->SetBaseMaterial(base.Get());
        tinted->GetCustom()->GpuFxColors = { { CMwId("Tint"), false, false, { 4, { GmVec4() } } } };
        tinted->GetCustom()->GpuFxReals = { { CMwId("Gloss"), false, false, { 1, { GmVec4() } } } };
        CSystemArchiveNod::SaveNodToFile(u"Tinted.kvz", *tinted, &Data());
        m_Files.Disk.Write("app/GameData/Art/Image/wood.tga", kOnePixel);
    }
    CSystemFids& Data() { return *m_Files->GetDataFolder(); }

    CInstallation m_Files;
    CLogCapture m_Log;
};

} // namespace

TEST_F(MaterialText, AppliesItsLinesInOrder)
{
    // In the first text the missing "Name" is passed over and the second one ends the reading, so
    // no texture is made. In the second, "Diffuse" comes before there is a material to set it on.
    // In the third, the space before "=" spoils the key, an empty value sets nothing, and "Name"
    // no longer counts after "Model". In the last, a "Model" that is no material is passed over,
    // and "=x" is cut off the value.
    const struct {
        const char* Text;
        bool IsNew, HasTexture;
    } cases[] = {
        { "Name=Missing.kvz\nNAME=Base.kvz\nModel=Base.kvz\nDiffuse=Image\\wood.tga", false, false },
        { "Diffuse=Image\\wood.tga\nModel=Base.kvz", true, false },
        { "Model=Base.kvz\nDiffuse =Image\\wood.tga\nDiffuse=\nName=Base.kvz", true, false },
        { "Model=Art\\Image\\wood.tga\r\n\r\nModel=Base.kvz\r\ndiffuse=Image\\wood.tga=x\r\n", true, true },
    };
    for (const auto& [text, isNew, hasTexture] : cases) {
        SCOPED_TRACE(text);
        const auto material = ParseMaterialText(text, { u"Art\\", u"" });
        ASSERT_TRUE(material);
        EXPECT_EQ(!material->Fid, isNew);
        EXPECT_EQ(material->Flags.SurfaceId, 7u);
        // The texture stays on disk for the following cases, so the one case that makes it has to
        // be the last.
        const CSystemFid* const texture = Data().GetFidByPath(u"Art\\wood.Texture.Kvz");
        ASSERT_EQ(bool(texture), hasTexture);
        EXPECT_TRUE(!texture || material->GetCustom()->Bitmaps.at(0).Fid.Get() == texture);
    }
    EXPECT_FALSE(ParseMaterialText("Diffuse=wood.tga", {}));
    // This is the whole log, so the four texts above must not have logged anything.
    EXPECT_EQ(m_Log.Text, "no material to export\n");
}

TEST_F(MaterialText, SetsValuesThatItsBaseMaterialHas)
{
    // The bytes FF, 00, FF, 00 become 0, 1, 0, 1. A single number fills all four components, and
    // "high", which is no number, leaves the 0.5 in place.
    const auto material = ParseMaterialText("Model=Tinted.kvz\nTint=0xFF00FF00\nGloss=0.5\nGloss=high", {});
    EXPECT_EQ(material->GetCustom()->GpuFxColors.at(0).Set.Values[0], GmVec4(0, 1, 0, 1));
    EXPECT_EQ(material->GetCustom()->GpuFxReals.at(0).Set.Values[0], GmVec4(0.5f, 0.5f, 0.5f, 0.5f));
}

TEST_F(MaterialText, WritesNothingOutsideTheDataFolder)
{
    // Three levels up from Art\Image is "app", so the relative paths below do lead to an existing
    // image.
    m_Files.Disk.Write("app/secret.tga", kOnePixel);
    m_Files.Disk.Write("app/Out.Material.txt", "Model=Base.kvz");
    m_Files.Disk.Write("app/GameData/top.tga", kOnePixel);
    const std::vector<std::string> before = m_Files.Disk.Names();
    for (const char16_t* copies : { u"", u"Copies\\" })
        for (const char* path : { "..\\..\\..\\secret.tga", "../../../secret.tga", "C:\\secret.tga" })
            ParseMaterialText(std::string("Model=Base.kvz\nDiffuse=") + path, { u"Art\\Image\\", copies });
    // This image lies inside the data folder, but the same path counted from "Copies" would put
    // the copy outside it.
    ParseMaterialText("Model=Base.kvz\nDiffuse=..\\..\\top.tga", { u"Art\\Image\\", u"Copies\\" });
    EXPECT_FALSE(ReadMaterialTextFile(u"..\\Out.Material.txt", {}));
    EXPECT_EQ(m_Files.Disk.Names(), before);

    // The counterpart with a harmless path: it shows that the same setup does write a copy and a
    // texture.
    ParseMaterialText("Model=Base.kvz\nDiffuse=wood.tga", { u"Art\\Image\\", u"Copies\\" });
    EXPECT_EQ(m_Files.Disk.Read("app/GameData/Copies/wood.tga"), kOnePixel);
    EXPECT_TRUE(Data().GetFidByPath(u"Copies\\wood.Texture.Kvz"));
}

TEST_F(MaterialText, ExistingTexturesChangeAddressModeOnlyOnDemand)
{
    const auto addressAfter = [&](const SImportedTextureParams& params) {
        return LoadNodRefFromFid<CPlugBitmap>(*ExportImportedTexture(u"Art\\Image\\wood.tga", params))->TexAddressV;
    };
    using enum EPlugTexAddress;
    // The first call makes the texture; the later ones find it there and start from the mode that
    // the call before has left.
    EXPECT_EQ(addressAfter({ false, Clamp }), Clamp);
    EXPECT_EQ(addressAfter({ false, Wrap }), Clamp);
    EXPECT_EQ(addressAfter({ true, Wrap }), Wrap);
    permissions(m_Files.Disk.Host / "app/GameData/Art/wood.Texture.Kvz", std::filesystem::perms::owner_read);
    EXPECT_EQ(addressAfter({ true, Clamp }), Wrap);
    for (const char16_t* path : { u"oak.tga", u"Base.kvz" }) EXPECT_FALSE(ExportImportedTexture(path, {}));
    EXPECT_EQ(m_Log.Text,
              "Texture \"Art\\wood.Texture.Kvz\" has bad TexAddress (Wrap!= Clamp), and texture is read-only.\n"
              "file not found : oak.tga\nnot a image : Base.kvz\n");
}

TEST_F(MaterialText, ProvidesMaterialsFor3dsFiles)
{
    m_Files.Disk.Write("app/GameData/Art/Wood.Material.txt", "Name=Base.kvz");
    S3dsTestMesh box = Make3dsBox("Box", {}, { 1, 1, 1 });
    // Face 0 gets "Wood" and face 1 "Steel". Only "Wood" has a text, so the second slot ends up
    // without a material.
    box.Materials = { { "Wood", { 0 } }, { "Steel", { 1 } } };
    const SImportedMaterialFolders folders = { u"Art\\", u"" };
    const auto root = Read3dsModel(Write3ds({ box }, { { "Box" } }), true, &folders);
    const auto& materials = root->Childs[0]->LodMeshes[0].Nod->Levels[0].Meshes[0].Nod->Materials;
    EXPECT_TRUE(materials.at(0).Material && !materials.at(1).Material);
}
