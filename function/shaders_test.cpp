/*
 * Runs shader functions on a small shader built in memory, then reads back the layer's texture
 * transform, the pixel request of its bitmap or the function's own members. MakeShader and
 * MakeFunc give the starting point, and most tests then set values by member name, because the
 * words behind the names are private and shared between signal types. Tests that apply a function
 * several times to one shader pass the same state each time, as the function may rely on what it
 * kept there. The last two tests cover lists of functions: duplicates, cycles and flattening.
 */
#include "function/shaders.h"

#include "core/members/member_path.h"
#include "function/shader_layer_uv.h"
#include "plug/file/bitmap.h"
#include "plug/file/file_img.h"
#include "plug/file/pixel_request.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

#include <set>

// With a single layer, a function reaches it whatever its LayerName says, because the last layer
// is used when no name fits.
static CMwNodRef<CPlugShaderApply> MakeShader()
{
    const CMwNodRef<CPlugShaderApply> shader(new CPlugShaderApply);
    shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Replace, 0);
    return shader;
}

// The values start at the defaults of the chosen type, so a test sets only those that matter to
// it.
static CMwNodRef<CFuncShaderLayerUV> MakeFunc(CFuncShaderLayerUV::ESignalType type)
{
    const CMwNodRef<CFuncShaderLayerUV> func(new CFuncShaderLayerUV);
    func->SetSignalType(type);
    return func;
}

TEST(FuncShaderLayerUV, SignalTypesTransformTheTexture)
{
    using enum CFuncShaderLayerUV::ESignalType;
    const struct {
        CFuncShaderLayerUV::ESignalType Type;
        std::vector<std::pair<const char*, const char16_t*>> Members;
        float X;
        std::array<float, 6> Transform;
    } cases[] = {
        { TransLinear,
          { { "Base.x", u"0.1" }, { "Base.y", u"0.2" }, { "Amplitude.y", u"0" }, { "EnablePingPong", u"1" } },
          0.25f,
          { 1, 0, 0, 1, 0.6f, 0.2f } },
        { Rotate, {}, 0.25f, { 0, -1, 1, 0, 1, 0 } },
        { TransSubTexture,
          { { "NbSubTexture", u"4" }, { "NbSubTexturePerLine", u"2" } },
          0.6f,
          { 0.5f, 0, 0, 0.5f, 0, 0.5f } },
        { TransSubTexture,
          { { "NbSubTexture", u"4" }, { "NbSubTexturePerLine", u"2" }, { "TopToBottom", u"1" } },
          0.6f,
          { 0.5f, 0, 0, 0.5f, 0, 0 } },
        { TransSubTexture, { { "NbSubTexture", u"0" } }, 7, { 1, 0, 0, 1, 0, 0 } },
        { Scale, { { "Offset.x", u"1" } }, 1, { 1.5f, 0, 0, 1.5f, -1.5f, 0 } },
    };
    for (const auto& [type, members, x, expected] : cases) {
        SCOPED_TRACE(u32(type));
        const auto shader = MakeShader();
        const auto func = MakeFunc(type);
        for (const auto& [name, value] : members) EXPECT_EQ(func->SetMemberText(name, value), kParamDone) << name;
        CFuncStateRef cache;
        func->ApplyAt(x, *shader, cache);
        // A reference, so the check after Restore sees the layer's buffer as it is then. It must
        // be empty again, because the layer had no transform before ApplyAt.
        const CFastBuffer<float>& transform = shader->BitmapApply[0]->TexCoordTransform;
        // Stops the test here on a wrong size, since the loop below reads six elements.
        ASSERT_EQ(transform.size(), 6u);
        for (u32 i = 0; i < 6; ++i) EXPECT_NEAR(transform[i], expected[i], 1e-6f) << i;
        func->Restore(*shader, cache);
        EXPECT_TRUE(transform.empty());
    }
}

// Most signal types have a chunk of their own. A file only holds the chunk of the function's current type.
TEST(FuncShaderLayerUV, StoresOnlyTheChunkOfItsSignalType)
{
    const auto func = MakeFunc(CFuncShaderLayerUV::Rotate);
    const std::string file = ToHex(Save(*func));
    for (const char* chunk : { "05 B0 00 05", "05 50 01 05", "14 50 01 05" })
        EXPECT_NE(file.find(ToHex(Hex(chunk))), std::string::npos) << chunk;
    // The loop above only proves that the expected chunks are there. The exact total of 70 bytes
    // shows that nothing of another signal type is stored beside them.
    EXPECT_EQ(Save(*func).size(), 24u + 22 + 20 + 4);

    constexpr const char* kNoCells = R"(05 50 01 05  00 00 00 00  03 00 00 00
        15 50 01 05  00 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00  01 DE CA FA)";
    CFuncStateRef cache;
    ASSERT_TRUE(Load(*func, kNoCells));
    const auto shader = MakeShader();
    func->ApplyAt(0.5f, *shader, cache);
    // The counts of zero act as one, so the texture keeps its full size and nothing is divided by
    // zero.
    EXPECT_EQ(shader->BitmapApply[0]->TexCoordTransform[0], 1);
}

// A text file holds the members of all signal types. "Amplitude" and the two angles are the same numbers, which must
// not change when all of these members are loaded.
TEST(FuncShaderLayerUV, LoadingTheAnglesKeepsTheAmplitude)
{
    // The angles repeat the numbers that Amplitude has just stored. As angles, the start 1 lies
    // above the end 0, so a setter that forced them into order would spoil the Amplitude.
    const auto scroll = MakeFunc(CFuncShaderLayerUV::TransLinear);
    for (const auto& [member, text] : { std::pair("Amplitude", u"1 0"), { "AngleStart", u"1" }, { "AngleEnd", u"0" } })
        EXPECT_EQ(scroll->SetMemberText(member, text), kParamDone);
    EXPECT_EQ(Member<GmVec2>(*scroll, "Amplitude"), (GmVec2{ 1, 0 }));
}

TEST(FuncShaderLayerUV, ConvertsTheLayerIndexOfOldFilesToItsName)
{
    const auto func = MakeFunc(CFuncShaderLayerUV::Rotate);
    ASSERT_TRUE(Load(*func, "02 50 01 05  00 00 00 00  00 00 80 3F  04 00 00 00  01 DE CA FA"));
    // The type in the file replaces the Rotate that MakeFunc chose.
    EXPECT_EQ(func->Flags.SignalType, CFuncShaderLayerUV::TransLinearScale);
    const auto shader = MakeShader();
    shader->BitmapApply[0]->Name = CMwId("Water");
    // The function sits inside a list, so the call from the shader has to pass through
    // CFuncShaders::OnShaderLoaded to reach it.
    const CMwNodRef<CFuncShaders> funcs(new CFuncShaders);
    funcs->AddFunc(func.Get());
    shader->FuncShader = funcs.Get();
    shader->OnArchiveRead();
    EXPECT_EQ(func->LayerName, "Water");

    // With LayerEnum, tools can choose any layer of the shader that the function changes.
    shader->BitmapApply.push_back(new CPlugBitmapApply);
    shader->BitmapApply[1]->Name = CMwId("Foam");
    SMwMemberPath path;
    // LayerEnum refers to the layers of the shader that was loaded with the function, so this part
    // depends on the OnArchiveRead above.
    path.SetFromText(*func, "LayerEnum");
    const u32 second = 1;
    EXPECT_EQ(func->ParamSetByPath(path, &second), kParamDone);
    EXPECT_EQ(func->LayerName, "Foam");
    SMwParamValue value;
    func->ParamGetByPath(path, &value);
    // Reading goes the other way: the name Foam is turned back into the layer number 1.
    EXPECT_EQ(*static_cast<const u32*>(value.Ptr), 1u);
}

TEST(FuncShaderLayerUV, ChangingTheOffsetKeepsBitmapCopy)
{
    const auto func = MakeFunc(CFuncShaderLayerUV::CopySubTexture);
    const CMwNodRef<CPlugBitmap> bitmap(new CPlugBitmap);
    SMwMemberPath path;
    path.SetFromText(*func, "BitmapCopy");
    EXPECT_EQ(func->ParamSetByPath(path, static_cast<CMwNod*>(bitmap.Get())), kParamDone);
    func->SetMemberText("Offset.y", u"7");
    EXPECT_EQ(MemberValue(*func, "BitmapCopy"), static_cast<CMwNod*>(bitmap.Get()));
    func->SetSignalType(CFuncShaderLayerUV::TransLinear);
    // While it was set as BitmapCopy, the bitmap had a second reference. Changing the type must
    // release it, which leaves the one held by this test.
    EXPECT_EQ(bitmap->GetRefCount(), 1u);
}

// "Base" shares its memory with the number of sub-textures. If a tool sets "Base" to 0, the number counts as 1.
TEST(FuncShaderLayerUV, ZeroSubTexturesCountAsOne)
{
    const auto func = MakeFunc(CFuncShaderLayerUV::TransSubTexture);
    // Clears the first two words, which are also the number of pictures and the number per line.
    // Both then count as 1, so the one picture is the whole texture and the transform changes
    // nothing.
    func->SetMemberText("Base", u"0 0");
    const auto shader = MakeShader();
    CFuncStateRef cache;
    func->ApplyAt(0.6f, *shader, cache);
    EXPECT_EQ(shader->BitmapApply[0]->TexCoordTransform, (CFastBuffer<float>{ 1, 0, 0, 1, 0, 0 }));
}

TEST(FuncShaderLayerUV, RequestsTheSubTextureToCopyOrBlend)
{
    const auto func = MakeFunc(CFuncShaderLayerUV::CopySubTexture);
    const CMwNodRef<CPlugBitmap> pictures(new CPlugBitmap), shown(new CPlugBitmap);
    // Each picture is 8 x 4 pixels.
    pictures->SetGeneratedImage({}, 16, 8); // two lines of two pictures each
    const auto shader = MakeShader();
    shader->BitmapApply[0]->Bitmap = shown;
    CFuncStateRef cache;
    func->SetMemberText("NbSubTexture", u"4");
    func->SetMemberText("NbSubTexturePerLine", u"2");
    func->ApplyAt(0.6f, *shader, cache);
    EXPECT_FALSE(shown->GetPixelRequest()); // nothing is copied before BitmapCopy is set

    SMwMemberPath path;
    path.SetFromText(*func, "BitmapCopy");
    func->ParamSetByPath(path, static_cast<CMwNod*>(pictures.Get()));
    func->ApplyAt(0.6f, *shader, cache);
    ASSERT_EQ(shown->GetPixelUpdate(), CPlugBitmap::kCopied);
    // Picture 2 is wanted, since 0.6 * 4 = 2.4. It starts the second line, so its rectangle begins
    // at x = 0 and ends at y = 8. The target has shrunk to the width of one picture.
    SPlugPixelRequest& copy = *shown->GetPixelRequest();
    EXPECT_EQ(shown->Image->Layout().Width, 8u);
    EXPECT_TRUE(copy.IsWanted && copy.Source == pictures && copy.Rects.at(0).X0 == 0 && copy.Rects[0].Y1 == 8);
    // Plays the part of the renderer, which has now made the copy. The next value, 0.7 * 4 = 2.8,
    // still means picture 2.
    copy.IsWanted = false;
    func->ApplyAt(0.7f, *shader, cache);
    EXPECT_FALSE(copy.IsWanted); // nothing to copy, because the bitmap has this picture already

    func->SetMemberText("EnableBlending", u"1");
    // 0.875 * 4 = 3.5 lies halfway between picture 3, at (8, 4), and the next one, which wraps
    // round to picture 0 at (0, 0). Each gets half the weight.
    func->ApplyAt(0.875f, *shader, cache);
    ASSERT_EQ(shown->GetPixelUpdate(), CPlugBitmap::kBlended);
    const SPlugPixelRequest& blend = *shown->GetPixelRequest();
    EXPECT_TRUE(blend.IsWanted && blend.BlendRectA.X0 == 8 && blend.BlendRectA.Y0 == 4 && blend.BlendRectB.X0 == 0 &&
                blend.BlendRectB.Y0 == 0);
    EXPECT_NEAR(blend.WeightOfA, 0.5f, 1e-3f);

    // Now the shader shows the source bitmap itself, which is not copied into itself.
    shader->BitmapApply[0]->Bitmap = pictures;
    func->ApplyAt(0.6f, *shader, cache);
    // A copy would have resized the bitmap to 8, the width of one picture.
    EXPECT_EQ(pictures->Image->Layout().Width, 16u);
}

TEST(FuncShaders, ContainNeitherThemselvesNorDuplicates)
{
    const CMwNodRef<CFuncShaders> funcs(new CFuncShaders);
    const auto layer = MakeFunc(CFuncShaderLayerUV::TransLinear);
    funcs->AddFunc(layer.Get());
    funcs->AddFunc(layer.Get());
    funcs->AddFunc(funcs.Get());
    EXPECT_EQ(funcs->FuncShaders.size(), 1u);

    const auto shader = MakeShader();
    CFuncStateRef cache;
    funcs->ApplyAt(0.5f, *shader, cache);
    // One element is left, and with the default values of TransLinear the offset equals x.
    EXPECT_FLOAT_EQ(shader->BitmapApply[0]->TexCoordTransform[4], 0.5f);

    CMwNodRef<CFuncShader> holder(funcs.Get());
    // The function still has the default LayerName, EnvMap, so asking for another name removes
    // nothing.
    EXPECT_FALSE(CFuncShaders::RemoveLayerFuncs(&holder, CMwId("Other")));
    EXPECT_TRUE(CFuncShaders::RemoveLayerFuncs(&holder, CMwId("EnvMap")));
    EXPECT_TRUE(funcs->FuncShaders.empty());

    // Both lists need an element first, because the path below sets index 0 of each.
    const CMwNodRef<CFuncShaders> outer(new CFuncShaders);
    funcs->AddFunc(layer.Get());
    outer->AddFunc(layer.Get());
    SMwMemberPath first;
    first.SetFromText(*funcs, "FuncShaders");
    first.PushIndex(0);
    // Only the first assignment is allowed. The second would put funcs into itself, and the third
    // would close a loop, as outer contains funcs by then. Both must leave the old function in the
    // slot.
    for (const auto& [list, func] : { std::pair(outer, funcs), { funcs, funcs }, { funcs, outer } })
        list->ParamSetByPath(first, func.Nod());
    EXPECT_EQ(outer->FuncShaders[0].Get(), funcs.Get());
    EXPECT_EQ(funcs->FuncShaders[0].Get(), layer.Get());
}

// When a list of functions is loaded, each list inside it is replaced by the functions of that list. No function is
// added twice.
TEST(FuncShaders, InnerListsAreFlattenedWhenLoaded)
{
    const CMwNodRef<CFuncShaders> outer(new CFuncShaders), inner(new CFuncShaders);
    inner->AddFunc(new CFuncShaderFxFactor);
    // Fills the array directly, because AddFunc refuses lists. The same list stands there twice,
    // so its one function is met twice on loading and must be kept once.
    for (int i = 0; i < 2; ++i) outer->FuncShaders.emplace_back(inner.Get());
    CFuncShaders loaded;
    ASSERT_TRUE(Load(loaded, Save(*outer)));
    ASSERT_EQ(loaded.FuncShaders.size(), 1u);
    EXPECT_TRUE(loaded.FuncShaders[0]->IsKindOf(ClassIdOf<CFuncShaderFxFactor>));
}
