/*
 * Checks that a shader keeps its flags, samplers and colours consistent, whether they change
 * through calls, through members set as text or through loaded bytes. Tests of the file format
 * build chunks from hex, add the end mark, load them and read the outcome back through members or
 * getters. The others change one shader step by step, so within such a test the order of the
 * statements is part of what is tested. The last test needs no shader and checks how texture
 * coordinates are computed from a position and a normal.
 */
#include "plug/shading/shader_apply.h"

#include "core/log.h"
#include "core/members/member_path.h"
#include "core/ref_buffer.h"
#include "plug/file/bitmap.h"
#include "plug/shading/shader_pass.h"
#include "tests/fixtures.h"
#include "tests/recording_renderer.h"

#include <gtest/gtest.h>

// Every visible tree of an imported solid has a shader like this new one.
TEST(ShaderApply, NewShaderKeepsItsStoredForm)
{
    CPlugShaderApply shader;
    // Chunk ids are stored with the lowest byte first, so 03 40 00 09 is chunk 0x003 of class
    // 0x09004000, the one that CPlugShaderGeneric saves. Its 22 words are the whole Colors struct
    // of 88 bytes. A change to a default value or to the layout of that struct shows up here as a
    // difference.
    EXPECT_EQ(ToHex(Save(shader)), ToHex(Hex(R"(
        07 20 00 09  FF FF FF FF  00 00 00 00  FF FF FF FF              // no function, no passes
        16 20 00 09  00 98 03 B0  F0 FF 00 00  00 00 80 3F  FF FF FF FF  01 00
        18 20 00 09  00 00 00 00
        19 20 00 09  0D 00 00 00                                        // the files for special passes
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF  FF FF FF FF FF FF FF FF
            FF FF FF FF FF FF FF FF
        1B 20 00 09  00 00 00 00  00 00 80 BF  00 00 80 BF
        1C 20 00 09  01 00 00 00  FF FF FF FF  FF FF FF FF
        1D 20 00 09  00 00 00 00
        03 40 00 09  00 00 80 3F 00 00 80 3F 00 00 80 3F  00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F
                     00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 A0 41  00 00 80 3F 00 00 80 3F 00 00 80 3F
                     00 00 00 00 00 00 00 00 00 00 00 00  00 00 80 3F 00 00 80 3F 00 00 80 3F 00 00 80 3F
                     05 00 00 00
        02 60 02 09  00 00 00 00
        04 60 02 09  01 01 01 01
        0A 60 02 09  01 00 00 26  7F 00 7F 00  02 00 00 00
        0C 60 02 09  0A 00 00 00  00 00 00 00
        10 60 02 09  00
        01 DE CA FA)")));
}

TEST(ShaderApply, MembersKeepWithinTheirLimits)
{
    // All rows run in order on one shader, so each starts from what the rows before it left.
    // Numbers outside a range are limited to it, as 40 to 31 and -100 to -63. An alpha of 0.5
    // reads back as 0.498, which is 127/255. GReqColor0 follows CopyVertex because vertex colours
    // are then required, and setting it to False cannot change that.
    const struct {
        const char* Member;
        const char16_t *Set, *Read;
    } cases[] = {
        { "BiasZ", u"40", u"31" },
        { "SortIndex", u"-100", u"-63" },
        { "SortIndex", u"100", u"63" },
        { "AlphaRef", u"300", u"255" },
        { "FillMode", u"Deprecated(LineWired)", u"Wired" },
        { "ShadowRecvGrp1", u"0", u"False" },
        { "ShadowRecvAnyGrp", u"False", u"True" },
        { "T3FullDeferred", u"Warp", u"Warp" },
        { "TexOpConstAlpha", u"0.5", u"0.498" },
        { "VertexColor", u"LightVertex", u"LightVertex" },
        { "VertexColor", u"CopyVertex", u"CopyVertex" },
        { "GReqColor0", u"False", u"True" },
        { "VertexColor", u"Custom", u"Custom" },
        { "VertexColor", u"Disabled", u"Disabled" },
    };
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // Nobody has set a mode yet: LightGlobal is worked out from the lighting flags and colours
    // that a new shader starts with.
    EXPECT_EQ(shader->GetVertexColor(), CPlugShaderApply::LightGlobal);
    for (const auto& [member, set, read] : cases) {
        SCOPED_TRACE(member);
        shader->SetMemberText(member, set);
        std::u16string text;
        shader->GetMemberText(member, &text);
        EXPECT_EQ(ToUtf8(text), ToUtf8(read));
    }
}

TEST(ShaderApply, BlendModeUpdatesTheRenderFlags)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // The fog flag is set by hand so that the test can tell a blend mode that leaves it alone from
    // one that clears it.
    shader->RenderFlags.IsFogEyeZEnable = true;
    shader->SetBlend(kBlendAlpha);
    EXPECT_TRUE(shader->RenderFlags.IsTranslucent && shader->RenderFlags.IsAlphaBlended);
    EXPECT_TRUE(shader->RenderFlags.IsFogEyeZEnable);
    shader->SetSort({ .Position = CPlugShader::Ending, .Index = 5 });
    EXPECT_FALSE(shader->RenderFlags.SortZWrite);
    shader->SetBlend(kBlendAdditive);
    EXPECT_FALSE(shader->RenderFlags.IsFogEyeZEnable) << "light cannot be faded to the fog's colour";

    // The alpha test has to be in place before the blend mode is set to opaque, as it is what
    // keeps the shader translucent without blending.
    shader->SetAlphaTest(CPlugShaderApply::Greater, 64);
    shader->SetBlend(kBlendOpaque);
    EXPECT_TRUE(shader->RenderFlags.IsTranslucent && !shader->RenderFlags.IsAlphaBlended) << "it has holes";

    EXPECT_TRUE(shader->SetGlobalAlpha(0.5f));
    EXPECT_EQ(shader->GetBlend(), kBlendAlpha);
    // LightVertex takes the diffuse term from the vertices, so the vertex format needs Color0.
    // SetGlobalAlpha refuses then, while it worked two lines earlier with global colours.
    shader->SetVertexColorMode(CPlugShaderApply::LightVertex, {});
    EXPECT_FALSE(shader->SetGlobalAlpha(1));
}

TEST(ShaderApply, OpacityTextureDecidesTheBlendMode)
{
    const CMwNodRef<CPlugFileImg> image = new CPlugFileImg;
    // Four components are what gives the image an opacity to blend by. The value of its single
    // pixel plays no part in the checks below.
    image->SetPixels({ .Format = EPlugImgFormat::Bgra, .NbComp = 4, .Width = 1, .Height = 1 }, { 0, 0, 0, 0 });
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->SetImage(image);
    bitmap->Flags.LdrColorSpace = true;
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // The shader holds the new sampler, so this plain pointer can be used until the end of the
    // test.
    const CPlugBitmapApply* apply = shader->AddBitmapApply(bitmap, CPlugBitmapApply::Modulate, 0);

    shader->SetBlendFromOpacityMap(true);
    EXPECT_EQ(shader->GetBlend(), kBlendAlpha);
    // The flag is written straight into the bitmap, of which the shader hears nothing. SetBlend is
    // called again to have the render flags worked out anew.
    bitmap->Flags.IsOneBitAlpha = true;
    shader->SetBlend(kBlendAlpha);
    EXPECT_FALSE(shader->RenderFlags.IsAlphaBlended) << "holes need no order";
    shader->SetBlendFromOpacityMap(false);
    EXPECT_EQ(shader->GetBlend(), kBlendOpaque);

    // The sampler's flag has to follow the shading space in both directions, not just be switched
    // on.
    shader->SetShadingSpace(EGxColorSpace::Linear);
    EXPECT_TRUE(apply->Flags.SrgbToLinear);
    shader->SetShadingSpace(EGxColorSpace::Srgb);
    EXPECT_FALSE(apply->Flags.SrgbToLinear);
}

TEST(ShaderApply, ParkedSamplersCanBeRestored)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    const CMwId diffuse("Diffuse");
    // Both samplers have the same name but different layers, 2 and then 0, which shows later which
    // of them was restored. The highest layer is 2, so three sets of texture coordinates are
    // needed.
    for (s32 layer : { 2, 0 }) shader->AddBitmapApply({}, CPlugBitmapApply::Modulate, layer)->Name = diffuse;
    EXPECT_EQ(shader->GetTexCoordCount(), 3u);
    // Parking takes a sampler out of the list, so index 0 means the one with layer 2 first and the
    // one with layer 0 after that.
    shader->ParkBitmapApply(0);
    shader->ParkBitmapApply(0);
    EXPECT_FALSE(shader->FindSampler("diffuse"));
    ASSERT_TRUE(shader->RestoreParkedBitmapApply(0, diffuse));
    EXPECT_FALSE(shader->RestoreParkedBitmapApply(0, diffuse)) << "one of a name is kept";
    // The name was given as "Diffuse" and is found as "diffuse", so the search ignores case. The
    // restored sampler has index 0, which makes it the one parked last.
    ASSERT_TRUE(shader->FindSampler("diffuse"));
    EXPECT_EQ(shader->FindSampler("diffuse")->TexCoordIndex, 0);
}

TEST(ShaderApply, TellsTheRendererOnceThatItChanged)
{
    CRecordingRenderer renderer;
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    // The order of the entries matters. Each one runs twice, so the entry that adds a sampler
    // leaves two, and the next entry can park one on each of its runs.
    void (*const changes[])(CPlugShaderApply&) = {
        [](CPlugShaderApply& changed) { changed.SetMemberText("BiasZ", u"4"); },
        [](CPlugShaderApply& changed) { changed.SetMemberText("AlphaRef", u"4"); },
        [](CPlugShaderApply& changed) { changed.SetFillMode(CPlugShader::Wired); },
        [](CPlugShaderApply& changed) { changed.SetBlend(kBlendAlpha); },
        [](CPlugShaderApply& changed) { changed.AddBitmapApply({}, CPlugBitmapApply::Modulate, 0); },
        [](CPlugShaderApply& changed) { changed.ParkBitmapApply(0); },
        [](CPlugShaderApply& changed) { changed.SetMemberText("TexOpConstAlpha", u"0.5"); },
        [](CPlugShaderApply& changed) { changed.SetMemberText("AmbientRGB", u"1 0 0"); },
        [](CPlugShaderApply& changed) { changed.SetVertexColorMode(CPlugShaderApply::Custom, {}, 0.5f); },
        [](CPlugShaderApply& changed) { changed.SetVertexColorMode(CPlugShaderApply::CopyVertex, {}); },
        [](CPlugShaderApply& changed) { changed.SetVertexColorMode(CPlugShaderApply::Disabled, {}); },
        [](CPlugShaderApply& changed) { changed.Passes[0]->SetMemberText("CullMode", u"DblSidedLighting"); },
    };
    shader->Passes = { new CPlugShaderPass };
    // The last entry changes the pass, not the shader. The pass needs its owner to let the shader,
    // and through it the renderer, know.
    shader->Passes[0]->SetOwner(*shader, 0);
    for (const auto& change : changes) {
        shader->RenderFlags.Changed = 0; // renderers reset this when they have seen a change
        // The second run repeats the change while RenderFlags.Changed is still set, and the
        // renderer must not be told again. This holds even for an added sampler, where the second
        // run does change the shader once more.
        for (int i = 0; i < 2; ++i) change(*shader);
    }
    // One entry per change is expected, each naming the shader, also where its pass was changed.
    // The round brackets build a vector of that many equal pointers.
    EXPECT_EQ(renderer.Changed, std::vector<const CPlug*>(std::size(changes), shader.Get()));
}

// Loops over BitmapApply follow each pointer without a test, and nulls are erased only on loading.
// An edit by path must therefore refuse null both when it adds to the list and when it replaces an
// element. The count at the end shows that the refused calls left the one sampler in place.
TEST(ShaderApply, RefusesNullSamplers)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->AddBitmapApply({}, CPlugBitmapApply::Modulate, 0);
    SMwMemberPath list, first;
    ASSERT_EQ(list.SetFromText(*shader, "BitmapApply"), 0);
    ASSERT_EQ(first.SetFromText(*shader, "BitmapApply[0]"), 0);
    EXPECT_EQ(shader->ParamAddByPath(list, nullptr), kParamNotPossible);
    EXPECT_EQ(shader->ParamSetByPath(first, nullptr), kParamNotPossible);
    EXPECT_EQ(shader->GetTexCoordCount(), 1u);
}

// Older files store most flags of a shader in other bits, and lack some.
TEST(ShaderApply, ConvertsFlagsOfOldFiles)
{
    // In the first two rows the bias begins at bit 2: FC 03 holds 0x3FC, which is 255 after the
    // shift, and 50 00 gives 20. The third row puts five chunk ids directly one after another, so
    // those chunks must read no data. Chunks 03 60 02 09 and 05 60 02 09 carry equal bytes but
    // give different values of SetBlendFromOpacityMap, so the id decides how the bits are
    // understood.
    const struct {
        const char *Chunk, *Member;
        const char16_t* Value;
    } cases[] = {
        { "08 20 00 09  FC 03 10 00", "BiasZ", u"31" }, // the file holds 255, which stands for 31
        { "08 20 00 09  50 00 10 00", "BiasZ", u"16" }, // stored as 20, and limited to 16
        { "01 20 00 09  02 20 00 09  03 20 00 09  04 20 00 09  06 20 00 09  08 20 00 09  FC 03 10 00", "BiasZ", u"31" },
        { "08 20 00 09  00 80 10 00", "ShadowRecvAnyGrp", u"True" },
        { "08 20 00 09  00 00 10 00", "ShadowRecvAnyGrp", u"False" },
        { "08 20 00 09  00 00 00 20", "SortPosition", u"BeforeTrans" }, // stored as 1, in the older order of positions
        { "08 20 00 09  00 00 00 00", "SortCustom", u"True" },
        { "0F 20 00 09  00 00 00 80  00 01 00 00  00 00 80 3F  FF FF FF FF", "TransTreeMip", u"True" },
        { "0F 20 00 09  00 00 00 80  00 01 00 00  00 00 80 3F  FF FF FF FF", "VIdHideWhenOverground", u"True" },
        { "10 20 00 09  00 10 00 00  40 00 00 00  00 00 80 3F  FF FF FF FF  04 00", "ShadowRecvGrp1", u"False" },
        { "10 20 00 09  00 10 00 00  40 00 00 00  00 00 80 3F  FF FF FF FF  04 00", "VIdReflected", u"False" },
        { "13 20 00 09  00 00 50 04  00 00 00 00  00 00 80 3F  FF FF FF FF  00 00", "SortIndex", u"5" },
        { "13 20 00 09  00 00 50 04  00 00 00 00  00 00 80 3F  FF FF FF FF  00 00", "ShadowMPassEnable", u"False" },
        { "01 40 00 09  ", "DblSidedLighting", u"True" },
        { "01 60 02 09  01 00 00 00  00 00 00 00  00 00 00 00  81 00 00 00", "AlphaCmpPass", u">" },
        { "01 60 02 09  01 00 00 00  00 00 00 00  00 00 00 00  81 00 00 00", "AlphaRef", u"64" },
        { "03 60 02 09  01 20 40 00", "AlphaCmpPass", u">" },
        { "03 60 02 09  01 20 40 00", "SetBlendFromOpacityMap", u"False" },
        { "05 60 02 09  01 20 40 00", "SetBlendFromOpacityMap", u"True" },
        { "0D 60 02 09  08", "T3FullDeferred", u"Warp" },
    };
    for (const auto& [chunk, member, value] : cases) {
        SCOPED_TRACE(testing::Message() << chunk << " " << member);
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        std::vector<u8> file = Hex(chunk);
        // The second byte of an id is 0x40 for chunks of CPlugShaderGeneric, which read the whole
        // Colors struct. The row gives just the id, and the 88 bytes after it are filled with
        // zeros. DblSidedLighting still reads True, because ReadOldColors sets it after reading.
        if (file[1] == 0x40) file.resize(4 + 88);
        const std::vector<u8> end = Hex("01 DE CA FA");
        file.insert(file.end(), end.begin(), end.end());
        ASSERT_TRUE(Load(*shader, file));
        std::u16string text;
        shader->GetMemberText(member, &text);
        EXPECT_EQ(ToUtf8(text), ToUtf8(value));
    }
}

// Older shaders had five layers in fixed places, and their textures helped to decide the blending.
TEST(ShaderApply, ReadsTextureLayersOfOldFiles)
{
    // The two cases differ in the number of components and in the chunk id: three components leave
    // the shader opaque, and four make it blend by alpha.
    for (const auto& [nbComp, blend, chunk] :
         { std::tuple(3u, kBlendOpaque, "01 30 06 09"), { 4u, kBlendAlpha, "00 30 06 09" } }) {
        const CMwNodRef<CPlugBitmapApply> layer = new CPlugBitmapApply;
        layer->Bitmap = new CPlugBitmap;
        layer->Bitmap->SetGeneratedImage({ 1, 1, 1, 1 }, 1, 1, nbComp);
        // Saving the layer inside a buffer of references yields its bytes in the form in which
        // another object refers to it, which is what the chunk needs.
        CMwRefBuffer holder;
        holder.Add(layer.Get());
        // The first of the five layers is the real one. The four groups of FFFFFFFF are null
        // references for the others, followed by the end mark.
        const std::vector<u8> held = Save(holder), end = Hex("FFFFFFFF FFFFFFFF FFFFFFFF FFFFFFFF 01DECAFA");
        std::vector<u8> file = Hex(std::string(chunk) + "00 00 00 00  00 00 00 00");
        // Copies the bytes of `layer` from `held`, without those of `holder` around them.
        file.insert(file.end(), held.begin() + 20, held.end() - 12);
        file.insert(file.end(), end.begin(), end.end());
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        ASSERT_TRUE(Load(*shader, file));
        // The four empty layers must leave no null entries behind in the list.
        EXPECT_EQ(shader->BitmapApply.size(), 1u);
        EXPECT_EQ(shader->GetBlend(), blend);
    }
}

TEST(ShaderApply, RefusesTooManyPassesAndWrongClasses)
{
    CLogCapture log;
    // The first chunk is complete, with three null passes after the count of 3, so the count
    // itself is what gets it refused. In the second, the tree brings its own end mark, and the one
    // added below closes the shader.
    for (const char* chunk :
         { "07 20 00 09  FF FF FF FF  03 00 00 00  FF FF FF FF FF FF FF FF FF FF FF FF  FF FF FF FF",
           "02 60 02 09  01 00 00 00  01 00 00 00  00 F0 04 09  01 DE CA FA" }) // a tree in place of a texture
        EXPECT_FALSE(Load(*CMwNodRef<CPlugShaderApply>(new CPlugShaderApply), std::string(chunk) + "01 DE CA FA"));
}

TEST(BitmapAddress, ComputesUvFromWorldPositionAndNormal)
{
    CPlugBitmap bitmap;
    bitmap.DefaultTexCoordScale = { 0.5f, 0.25f };
    bitmap.DefaultTexCoordTrans = { 7, 1 };
    // The position is (2, 3, 4). A normal along X takes U from z, 4 * 0.5 = 2, and one along Z
    // takes it from x, 2 * 0.5 = 1, with the sign set by the direction faced. With equal parts of
    // both, Z wins. V is 3 * 0.25 - 1 = -0.25 in each row, while the 7 of the translation does not
    // enter U.
    const struct {
        GmVec3 Normal;
        float U;
    } cases[] = {
        { { 1, 0, 0 }, -2 }, { { -1, 0, 0 }, 2 }, { { 0, 0, -1 }, -1 }, { { 0, 0, 1 }, 1 }, { { 1, 0, 1 }, 1 }
    };
    for (const auto& [normal, u] : cases)
        EXPECT_EQ(GenerateUvWorldPosXYblendZY(bitmap, { 2, 3, 4 }, normal), (GmVec2{ u, -0.25f }));
}
