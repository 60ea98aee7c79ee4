/*
 * Checks how materials choose their shader, share it with trees and other materials, and load from
 * files. Many tests feed Load with the bytes of a file in hexadecimal: numbers are little-endian,
 * so 0D 90 07 09 is the chunk 0x0907900D, and 01 DE CA FA ends an object. Others send an object
 * through SaveFile and LoadFile and compare the result. The last tests cover the parameters that a
 * CPlugMaterialCustom passes on to the loading of shaders.
 */
#include "plug/shading/material.h"

#include "core/log.h"
#include "core/ref_buffer.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

TEST(Material, ChoosesTheShaderForTheDevice)
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    ASSERT_TRUE(Load(*material, R"(
        0D 90 07 09  FF FF FF FF  03 00 00 00                                              // no base, three entries:
            02 00 00 00  00 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF                // the device level PC2_0
            03 00 02 00  00 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF                // PC3_2, read as PC3_0
            03 00 00 04  00 00 00 00  FF FF FF FF  FF FF FF FF  FF FF FF FF                // PC3_0 at the best quality
            00 00 00 00
        01 DE CA FA)"));
    EXPECT_EQ(material->GetShaderEntries()[1].Level.GetName(true), "PC3_0_VLow");

    const SPlugDeviceLevel full = { 3, 16, 4 };
    EXPECT_EQ(SPlugDeviceLevel::GetCurrent(), full);
    // With quality 4 the device reaches entry 2, which asks for the best quality. With quality 2
    // it does not, and the choice falls back to entry 1.
    for (auto [quality, entry] : { std::pair(4u, 2), { 2u, 1 } }) {
        SPlugDeviceLevel::SetQuality(quality);
        EXPECT_EQ(material->GetEntryIndexForDevice(), entry);
    }
    // The quality is shared by the whole process, so it goes back to 4 for the tests that follow.
    SPlugDeviceLevel::SetQuality(4);

    const CMwNodRef<CPlugMaterial> future = new CPlugMaterial;
    EXPECT_EQ(future->GetEntryIndexForDevice(), -1);
    // The device does not reach the level of this entry. It is chosen all the same, because there
    // is no other, while a material without entries gives -1.
    future->AddShader(new CPlugShaderApply, 5);
    EXPECT_EQ(future->GetEntryIndexForDevice(), 0) << "better than none";
}

TEST(Material, TakesOverTheShadersOfItsBase)
{
    const CMwNodRef<CPlugMaterial> base = new CPlugMaterial(new CPlugShaderApply), material = new CPlugMaterial;
    // The base names a sampler to skip. SetBaseMaterial has to carry this over into a
    // CPlugMaterialCustom of the new material.
    base->SkipSamplerIds = { CMwId("Dirt") };
    material->SetBaseMaterial(base.Get());
    EXPECT_EQ(material->GetShader(), base->GetShader());
    ASSERT_TRUE(material->GetCustom());
    EXPECT_EQ(material->GetCustom()->SkipSamplers[0].Name, CMwId("Dirt"));
    material->SelectVariant(true);
    EXPECT_EQ(material->GetShader(), base->GetShader()) << "a shader without a file is that of the night, too";

    // The loaded material must get its shader again through its base, and its custom must name the
    // loaded material as the owner, not the saved one.
    const CMwNodRef<CPlugMaterial> loaded = LoadFile<CPlugMaterial>(SaveFile(*material));
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(loaded->GetShader() && loaded->GetCustom()->GetOwner() == loaded.Get());

    const CMwNodRef<CPlugMaterial> third = new CPlugMaterial;
    // The material offered here has a base itself. It is refused, and the third material stays
    // without base, custom and shader.
    third->SetBaseMaterial(material.Get());
    EXPECT_FALSE(third->GetBaseMaterial() || third->GetCustom() || third->GetShader());
}

TEST(Material, RefusesObjectsOfOtherClasses)
{
    // Holds back the messages that the refused files cause.
    const CLogCapture quiet;
    const struct {
        const char *Chunk, *Class;
        bool IsValid;
    } cases[] = {
        { "01 90 07 09", "00 D0 07 09", true },  // an effect
        { "01 90 07 09", "00 90 07 09", false }, // a material where an effect belongs
        { "0D 90 07 09", "00 90 07 09", true },  // a material as the base of this one
        { "0D 90 07 09", "00 D0 07 09", false },
    };
    // After the chunk comes a reference to object 1, then the class of that object and its end
    // mark. The second end mark closes the material.
    for (const auto& [chunk, classId, isSound] : cases)
        EXPECT_EQ(Load(*CMwNodRef<CPlugMaterial>(new CPlugMaterial),
                       std::string(chunk) + "01 00 00 00" + classId + "01 DE CA FA  01 DE CA FA"),
                  isSound)
            << chunk << " with " << classId;
}

TEST(Material, OldNotCollidableFlagBecomesASurfaceId)
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    // The four bytes after the chunk form the flags 0x800E0305. Loading has to turn the old bits
    // into a SurfaceId and leave OldBits empty.
    ASSERT_TRUE(Load(*material, "0E 90 07 09  05 03 0E 80  01 DE CA FA"));
    EXPECT_EQ(material->Flags.SurfaceId, 28u);
    EXPECT_EQ(material->Flags.OldBits, 0u);
}

// A tree without a shader of its own asks its material, which may yield another one at any time.
TEST(Material, GivesTreesTheirShader)
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(new CPlugShaderApply);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(nullptr, nullptr, material.Get());
    const CMwNodRef<CPlugTree> loaded = LoadFile<CPlugTree>(SaveFile(*tree));
    ASSERT_TRUE(loaded && loaded->GetShader());
    // The tree takes its shader from the material, so its own Shader member stays null after
    // loading.
    EXPECT_FALSE(loaded->Shader) << "stored twice";
    const CMwNodRef<CPlugShaderApply> next = new CPlugShaderApply;
    // The tree must not remember the shader it got before: GetShader asks the material again and
    // finds the new one.
    loaded->Material->AddShader(next.Get());
    EXPECT_EQ(loaded->GetShader(), next.Get());
}

TEST(Material, MaterialCustomBelongsToOnlyOneMaterial)
{
    // Both materials refer to object 2, the custom. The first reference brings its class and
    // contents, and the second has just the number, because the object is read by then.
    const std::string withCustom = "00 90 07 09  07 90 07 09  02 00 00 00", end = "01 DE CA FA";
    const CMwNodRef<CMwRefBuffer> materials = new CMwRefBuffer;
    ASSERT_TRUE(Load(*materials, "00 60 02 01  00 00 00 00  01 00 00 00  0A 00 00 00  02 00 00 00"
                                 "01 00 00 00" +
                                     withCustom + "00 A0 03 09" + end + end + "03 00 00 00" + withCustom + end + end));
    auto& first = static_cast<CPlugMaterial&>(*materials->GetAt(0));
    EXPECT_FALSE(static_cast<CPlugMaterial&>(*materials->GetAt(1)).GetCustom());
    // Removing the second material must not take the custom away from the first, which still owns
    // it.
    materials->RemoveAt(1);
    EXPECT_EQ(first.GetCustom()->GetOwner(), &first);
}

TEST(Material, ApplyToTreeSetsFlagsOfTreeAndVisual)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // This mode needs the colours of the vertices, so ApplyToTree has to switch on UseVertexColor
    // in the visual. The shadow flag comes from the material itself.
    shader->SetVertexColorMode(CPlugShaderApply::LightVertex, {});
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    material->Flags.IsShadowCaster = false;
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(new CPlugVisualIndexedTriangles, nullptr, material.Get());
    material->ApplyToTree(*tree);
    EXPECT_TRUE(tree->Visual->GetFlags().UseVertexColor && tree->Flags.IsVisible);
    EXPECT_FALSE(tree->Flags.IsShadowCaster);
}

TEST(MaterialCustom, TurnsItsSetValuesIntoLoadParameters)
{
    const CMwNodRef<CPlugMaterialCustom> custom = new CPlugMaterialCustom;
    custom->SkipSamplers = { { CMwId("Dirt"), true }, { CMwId("Light"), false } };
    // Entry 0 stays unset and is dropped on saving, so the loaded custom has one entry, Speed,
    // with two values of two components.
    custom->GpuFxReals.resize(2);
    custom->GpuFxReals[1] = { CMwId("Speed"), false, true, { 2, { { 1, 2, 0, 0 }, { 3, 4, 0, 0 } } } };
    custom->VisibleMaxDist = 1;

    const CMwNodRef<CPlugMaterialCustom> loaded = LoadFile<CPlugMaterialCustom>(SaveFile(*custom));
    ASSERT_TRUE(loaded);
    ASSERT_EQ(loaded->GpuFxReals.size(), 1u) << "values that nobody set are not saved";
    const CSystemFidParameters parameters = loaded->GetParameters();
    EXPECT_TRUE(parameters.GetParam<SPlugGpuParamSkipSampler>(CMwId("Dirt").Value));
    EXPECT_FALSE(parameters.GetParam<SPlugGpuParamSkipSampler>(CMwId("Light").Value));
    const auto* speed = parameters.GetParam<SPlugParamGpuFx>(CMwId("Speed").Value);
    EXPECT_TRUE(speed && speed->Value == custom->GpuFxReals[1].Set);
    // Parameters hold the bits of a float: 1.0 is 0x3F800000. The height was not set, so it gives
    // 0.
    EXPECT_EQ(parameters.GetIdParamValue(CMwId("VisibleMaxDist")), 0x3F800000);
    EXPECT_EQ(parameters.GetIdParamValue(CMwId("VisibleMinScreenHeight")), 0);
}

// A parameter has 1 to 4 components, and 1 to 1023 values. Files with other numbers are refused.
TEST(MaterialCustom, RefusesFilesWithInvalidParameterSizes)
{
    CLogCapture log;
    const CMwNodRef<CPlugMaterialCustom> custom = new CPlugMaterialCustom;
    // The sizes are components, then values: 5 and 1, 0 and 1, and 1 and 1024 (0x400), each just
    // outside the limits.
    for (const char* sizes : { "05 00 00 00 01 00 00 00", "00 00 00 00 01 00 00 00", "01 00 00 00 00 04 00 00" })
        EXPECT_FALSE(Load(*custom, "0A A0 03 09  01 00 00 00  FF FF FF FF  " + std::string(sizes) + "00 00 00 00" +
                                       std::string(3000, '0') + "01 DE CA FA"));
}

TEST(SkipIds, AreTranslatedToSkippedSamplersAndBack)
{
    using SParam_Id = CSystemFidParameters::SParam_Id;
    CSystemFidParameters outside, inside, used;
    // The prefix Skip_ marks the id of a sampler to skip. Translation removes it, and any value
    // but 0 should do, here 7.
    outside.SetParam(SParam_Id(CMwId("Skip_DirtMarks"), 7));
    TranslateSkipIdsToSkipSamplers<SPlugGpuParamSkipSampler>(outside, inside);
    ASSERT_TRUE(inside.GetParam<SPlugGpuParamSkipSampler>(CMwId("DirtMarks").Value));
    // Parameters are found by type and id together, so the same id under another type gives
    // nothing.
    EXPECT_FALSE(inside.GetParam<SPlugParamSkipProgramSampler>(CMwId("DirtMarks").Value));

    // The second argument holds what the shader asks for itself. A skip found there does not count
    // as coming from outside, so nothing is recorded.
    RecordSkipIdsFromProgramParams<SPlugGpuParamSkipSampler>(inside, inside, used);
    EXPECT_EQ(used.GetIdParamValue(CMwId("Skip_DirtMarks")), 0) << "asked for by the shader itself";
    RecordSkipIdsFromProgramParams<SPlugGpuParamSkipSampler>(inside, CSystemFidParameters(), used);
    // The record says 1 for a used skip, not the 7 that was passed in.
    EXPECT_EQ(used.GetIdParamValue(CMwId("Skip_DirtMarks")), 1);
}
