/*
 * Runs the depth effects in a small test scene and compares what they draw with an expected text.
 * SEffectsScene supplies camera, viewport and target, and its Draw returns one entry per step in
 * the form "source>destination". Most drawing tests first give an effect its shaders or programs,
 * then activate it, draw, and read back shader constants with ConstantOf. When an effect has
 * rebuilt its parts, NameParts has to run again before the next text is compared. Other tests feed
 * chunks in as hex text, to check old formats, damaged files and saving.
 */
#include "core/class_registry.h"
#include "scene/effects/depth/cell_edge.h"
#include "scene/effects/depth/depth_of_field.h"
#include "scene/effects/depth/edge_blender.h"
#include "scene/effects/depth/motion_blur.h"
#include "scene/effects/depth/occ_z_cmp.h"
#include "tests/effects_scene.h"
#include "tests/fixtures.h"
#include "tests/members.h"
#include "tests/nearly.h"

#include <gtest/gtest.h>

namespace {

// Makes a shader as if it came from a file, with samplers of these names.
CMwNodRef<CPlugShaderApply> NewShader(SEffectsScene& world, const char* name, const char* constants,
                                      std::initializer_list<const char*> samplers)
{
    // The shader goes through GiveFile because the effects hold it in a FidNodRef and fetch it
    // with GetOrLoad.
    const CMwNodRef<CPlugShaderApply> shader = world.GiveFile<CPlugShaderApply>(new CPlugShaderApply);
    shader->SetPassPixelShader(0, world.NewProgram(constants).Get());
    // The effects look samplers up by name, so a name left out here also means that the matching
    // bitmap is not requested.
    for (const char* sampler : samplers)
        shader->AddBitmapApply(new CPlugBitmap, CPlugBitmapApply::Replace, 0)->Name = CMwId(sampler);
    // This name is what the drawn text shows, such as "Detect" in "Detect>FxCellEdge Edge".
    world.Viewport.Names[shader.Get()] = name;
    return shader;
}

} // namespace

TEST(CellEdge, BlurScaleKeepsTheMiddleOfAnEdgeDark)
{
    // 1.04 agrees with 1 + (3 - 1) / 50: two texels beside the middle one, each weighing a
    // fiftieth of it. A single texel has no neighbours and so needs no gain.
    EXPECT_FLOAT_EQ(GetOutlineBlurGain(3, 50), 1.04f);
    EXPECT_EQ(GetOutlineBlurGain(1, 50), 1);
    // The ratios include zero, a negative, a huge value, infinity and NaN, and the counts include
    // none and the largest u32. None of these pairs may put an infinite or undefined factor into a
    // shader.
    for (const float ratio : { 0.f, -1.f, 1e38f, INFINITY, NAN })
        for (const u32 count : { 0u, 2u, 0xFFFFFFFFu }) EXPECT_TRUE(std::isfinite(GetOutlineBlurGain(count, ratio)));
}

TEST(CellEdge, DrawsDetectedEdgesOverThePicture)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxCellEdge> effect = new CSceneFxCellEdge;
    // The constant has to be declared in the program text for ConstantOf to find it below. The two
    // samplers are the ones that make the effect ask for normals and depth.
    const auto detect =
        NewShader(world, "Detect", "float4 VCameraZ_Min_Max_MaxInv_MaxSubMin;\n", { "VertexNormalInC", "Depth" });
    SetNod(*effect, "ShaderEdgeDetect", detect.Get());
    world.Activate(effect);
    // The scene goes straight to the screen, and the blurred edges are blended over it afterwards.
    // The 11 in Blur11 is the default of BlurTexelCount.
    EXPECT_EQ(world.Draw(), "Scene>Screen Detect>FxCellEdge Edge Blur11>FxCellEdge Edge BlendEdges>Screen");
    // One request is for the normals and one for the depth. Both must be in the list by the time
    // the scene is drawn.
    EXPECT_EQ(world.Target().RequestCountAtDraw, 2u);
    const GmFrustum& view = world.Target().Projection;
    EXPECT_EQ(ConstantOf(*detect, "VCameraZ_Min_Max_MaxInv_MaxSubMin").at(0).w, view.ZFar - view.ZNear);
}

TEST(EdgeBlender, WidensTheEdges)
{
    SEffectsScene world;
    // With the far plane at 500, the default EdgeDepthMax of 1 becomes 1 / 500 = 0.002, the second
    // number expected below.
    world.Camera->GetHmsCamera().SetFarZ(500);
    const CMwNodRef<CSceneFxEdgeBlender> effect = new CSceneFxEdgeBlender;
    // This shader names its sampler FaceNormalInC, which Draw tries after VertexNormalInC, so the
    // second name is covered here.
    const auto detect = NewShader(world, "Detect", "float4 Edge_DotMax_DepthMax;\n", { "FaceNormalInC", "Depth" });
    const auto gutter = NewShader(world, "Gutter", "float4 GutterWeight;\n", { "Color" });
    SetNod(*effect, "ShaderEdgeDetect", detect.Get());
    SetNod(*effect, "ShaderEdgeGutter", gutter.Get());
    world.Activate(effect);

    std::string widened;
    // Four is the default of GutterPassCount. Each pass writes Temp and then swaps it with Edge,
    // so BlendEdges finds the newest result in Edge.
    for (u32 i = 0; i < 4; ++i) widened += "Gutter>FxEdgeBlender Temp Swap:FxEdgeBlender Edge,FxEdgeBlender Temp ";
    EXPECT_EQ(world.Draw(), "Scene>Color0 Detect>FxEdgeBlender Edge " + widened + "BlendEdges>Screen");
    EXPECT_NEARLY(ConstantOf(*detect, "Edge_DotMax_DepthMax").at(0), (GmVec4{ 0.85f, 0.002f, 0, 1 }));
    // Draw stops at 64 passes. Each adds 69 characters to the text, about 4400 together, which
    // stays well under the limit of 10000.
    effect->SetMemberText("GutterPassCount", u"4000000000");
    EXPECT_LT(world.Draw().size(), 10000u);
}

TEST(OccZCmp, EachSubSampleHasItsOwnRadiusAndOffset)
{
    // Without sub-samples the radius and the projection must come back unchanged.
    CHmsCamera camera;
    EXPECT_EQ(GetFxOcclusionParams(camera, 0.3f).ImageRadius, 0.3f);
    EXPECT_EQ(GetFxOcclusionParams(camera, 0.3f).View, camera.Projection);
    camera.SubSampleEnable = true;
    camera.SubSampleGrid = { 2, 2 };
    // On a 2 by 2 grid the radius depends on the sub-sample: 0.2 is two thirds of the given 0.3,
    // and 0.4 for the next one is four thirds.
    EXPECT_FLOAT_EQ(GetFxOcclusionParams(camera, 0.3f).ImageRadius, 0.2f);
    camera.SubSampleIndex = { 1, 0 };
    EXPECT_FLOAT_EQ(GetFxOcclusionParams(camera, 0.3f).ImageRadius, 0.4f);
    // Index 1 in a grid two wide gives 1 / 2 = 0.5 across, and index 0 gives no offset down.
    EXPECT_EQ(GetFxOcclusionParams(camera, 0.3f).Offset, (GmVec2{ 0.5f, 0 }));
}

TEST(OccZCmp, DrawsOcclusionAloneOrOverTheScene)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxOccZCmp> effect = new CSceneFxOccZCmp;
    const auto shader = NewShader(world, "Occlusion", "float4 SpherePoints[8];\n", { "Depth", "Normal" });
    SetNod(*effect, "Shader", shader.Get());
    world.Activate(effect);
    // With the default blend the occlusion is drawn into a bitmap of its own, blurred there and
    // then copied to the screen.
    EXPECT_EQ(world.Draw(), "Scene>FxOccZCmp FaceNormalC Occlusion>FxOccZCmp OccToBlur Blur5>FxOccZCmp OccToBlur "
                            "CopyBlur>Screen");
    // Index 7 is the last element of SpherePoints[8], so this shows that the array is filled to
    // its end.
    EXPECT_LT(ConstantOf(*shader, "SpherePoints").at(7).z, -0.57f);
    // Modulate with a blur of one texel needs no bitmap in between: the occlusion is multiplied
    // straight onto the scene on the screen.
    effect->SetMemberText("Blend", u"Modulate");
    effect->SetMemberText("BlurTexelCount", u"1");
    EXPECT_EQ(world.Draw(), "Scene>Screen Occlusion>Screen");
    EXPECT_EQ(shader->GetBlend(), kBlendModulate);
}

TEST(MotionBlur, ReadsTheTechniqueOfOldFiles)
{
    // Old files number the techniques 2 and 3, which are not the values of m_Level;
    // ReadOldSettings translates them.
    for (const auto& [code, name] : { std::pair("03", u"Tech3"), std::pair("02", u"Tech2") }) {
        CSceneFxMotionBlur effect;
        // The data follows the order in ReadOldSettings: the chunk id 0x0A078005 with its low byte
        // first, the technique, three values that are read and dropped, then the fields of STech2.
        // The 0.5 and 0.25 expected below come from those fields.
        ASSERT_TRUE(Load(effect, std::string("05 80 07 0A  ") + code +
                                     " 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00 "
                                     "00 00 00 3F  00 00 80 3E  00 00 00 00  01 DE CA FA"));
        CFastStringInt text;
        effect.GetMemberText("Technique", &text);
        EXPECT_EQ(text, name);
        EXPECT_EQ(Member<float>(effect, "T2_MotionScale"), 0.5f);
        EXPECT_EQ(Member<float>(effect, "T2_MotionMaxLen"), 0.25f);
    }
}

TEST(MotionBlur, ChangesItsTechniqueWhileItRuns)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxMotionBlur> effect = new CSceneFxMotionBlur;
    // Both techniques share one program, so the effect can be switched between them without
    // further setup.
    const CMwNodRef<CPlugFilePHlsl> program = world.NewProgram("float4 MotionScale;\n");
    SetNod(*effect, "T2_Fid_PHlsl_MotionLenCmp", program.Get());
    SetNod(*effect, "T3_PHlsl_MotionBlur", program.Get());
    world.Activate(effect);
    EXPECT_EQ(world.Draw(), "Scene>Color0 MotionBlur>Screen");
    // DrawTech3 sends Intensity * 0.5, so 0.5 means that the intensity is 1.
    EXPECT_EQ(ConstantOf(*effect->GetShaders()[0].Shader, "MotionScale").at(0).x, 0.5f);

    // Chunk 0x008 holds m_Level itself, where 0 is Tech2 and 1 is Tech3. It is read into an effect
    // that is already running, which must then draw with the other technique.
    for (const auto& [level, drawn] : { std::pair("00", "MBShadows>Screen"), std::pair("01", "MotionBlur>Screen") }) {
        ASSERT_TRUE(Load(*effect, "08 80 07 0A  " + std::string(level) + " 00 00 00  01 DE CA FA"));
        world.NameParts(*effect);
        EXPECT_TRUE(world.Draw().ends_with(drawn)) << "read anew";
    }

    // The list is emptied first, so whatever it holds afterwards was created by the change of
    // technique itself, before any drawing.
    world.Viewport.Created.clear();
    effect->SetMemberText("Technique", u"Tech2");
    EXPECT_FALSE(world.Viewport.Created.empty());
    world.NameParts(*effect);
    EXPECT_EQ(world.Draw(), "Scene>Color0 MLenW->(MLen,1/MLen)>FxMotionB MLen MInvLen MBShadows>Screen");
    // Index 2 is the pass that computes the motion length. Size and checksum pin its generated
    // text, so even a changed space in kLengthProgram fails here.
    const CFastString length = effect->GetShaders()[2].Shader->GetPixelProgram()->Text;
    EXPECT_EQ(SizeAndCrcOf(length), std::pair(467ul, 0x0A4BF9E5u));
    // If the target forbids motion blur, Draw returns false before it requests anything, and the
    // scene goes directly to the screen.
    world.Target().AllowsMotionBlur = false;
    EXPECT_EQ(world.Draw(), "Scene>Screen");
}

TEST(MotionBlur, NeedsEnoughVideoMemoryForTheScreen)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxMotionBlur> effect = new CSceneFxMotionBlur;
    // CanBeActive also demands this program. Without it the answer would be false for every amount
    // of memory, and the test would prove nothing.
    SetNod(*effect, "T2_Fid_PHlsl_MotionLenCmp", world.NewProgram("").Get());
    world.SetChain({ effect.Get() });
    effect->SetMemberText("Technique", u"Tech2");
    // The new window size takes effect through the pending reset when the next picture is drawn;
    // the assertion below makes sure of it before memory is compared.
    world.Viewport.Device.WindowSize = { 1024, 768 };
    world.Viewport.Device.IsResetPending = true;
    world.Draw();
    ASSERT_EQ(world.Viewport.GetSize(), (SHmsNat2{ 1024, 768 }));
    // 129 and 130 lie on either side of the limit. 16384 MB is 2^34 bytes, which would overflow a
    // 32-bit byte count.
    for (const u32 memory : { 129, 130, 16384 }) {
        GraphicsAdapter.VideoMemoryMB = memory;
        EXPECT_EQ(effect->CanBeActive(), memory >= 130) << memory;
    }
}

TEST(DepthOfField, BlursTheSceneAloneOrThePictureOfOtherEffects)
{
    SEffectsScene world;
    const CMwNodRef<CSceneFxDepthOfField> effect = new CSceneFxDepthOfField;
    // Appends the end marker to one chunk, loads it into the running effect and names the parts
    // again for the drawn text.
    const auto set = [&](const char* bytes) {
        EXPECT_TRUE(Load(*effect, std::string(bytes) + " 01 DE CA FA"));
        world.NameParts(*effect);
    };
    effect->Programs[0].Set(world.NewProgram("float4 MaxCoC;\n").Get());
    effect->Programs[1].Set(world.NewProgram("float4 CameraZ_ST_BlurNum;\nfloat4 FilterTaps[8];\n").Get());
    effect->DepthBitmap.Set(world.GiveFile<CPlugBitmap>(new CPlugBitmap).Get());
    world.Activate(effect);
    EXPECT_EQ(world.Draw(), "Scene>FxDOF RGBA DepthOfField>Screen");

    // The chunk sets the blur amount, first to 0.009, then to 0.01, which is the least that is drawn.
    set("05 70 07 0A  00 00 20 41  BC 74 13 3C  00 00 00 00  00 00 00 00");
    // Just below the least blur Draw returns false, so the effect's own bitmap drops out of the
    // text.
    EXPECT_EQ(world.Draw(), "Scene>Screen");
    set("05 70 07 0A  00 00 20 41  0B D7 23 3C  00 00 00 00  00 00 00 00");
    EXPECT_EQ(world.Draw(), "Scene>FxDOF RGBA DepthOfField>Screen");

    // Level 1 is AfterOtherEffects. The change rebuilds bitmaps and shaders, so the new ones need
    // names.
    EXPECT_TRUE(effect->SetLevel(1));
    world.NameParts(*effect);
    // The lens needs a size: with 0 both constants used by focus would be zero, and their quotient
    // would be NaN.
    world.Camera->GetHmsCamera().DofLensSize = 1;
    // The effect sends x = slope / focusZ and y = -slope, so -y / x gives the focus distance back
    // whatever the slope is.
    const auto focus = [&] {
        world.Draw();
        const GmVec4 blur = ConstantOf(*effect->GetShaders()[0].Shader, "CameraZ_ST_BlurNum").at(0);
        return -blur.y / blur.x;
    };
    EXPECT_EQ(world.Draw(), "Scene>Color0 DepthOfField>Screen");
    EXPECT_NEAR(focus(), 100, 1e-3) << "the camera's";
    effect->SetLens(60, 1);
    EXPECT_NEAR(focus(), 60, 1e-3);
    CSceneFxNod& node = *world.Scene->GetFxRoot();
    // Switching the node off makes OnActiveChanged drop the lens given to SetLens, so the camera's
    // 100 is back after switching on.
    node.SetIsActive(false);
    node.SetIsActive(true);
    EXPECT_NEAR(focus(), 100, 1e-3);
    // Dividing by the x of the first tap leaves the scale: 0.4 divided by the aspect 640 / 480,
    // which is 0.3.
    const GmVec4 tap = ConstantOf(*effect->GetShaders()[0].Shader, "FilterTaps").at(0);
    EXPECT_FLOAT_EQ(tap.x / -0.326212f, 0.4f * 480 / 640);
}

// An effect that lacks what it needs must still pass the picture on. Files can also contain levels that do not exist.
TEST(HdrAndDepthEffects, PassThePictureOnWhenResourcesAreMissing)
{
    // Damage holds a chunk placed before the end marker; an empty text gives a file without
    // chunks. The last entry sets the level to 0xFFFFFFFF, which must not be used as an index into
    // Programs.
    const struct {
        u32 ClassId;
        const char* Damage;
    } cases[] = {
        { ClassIdOf<CSceneFxToneMapping>, "" },
        { ClassIdOf<CSceneFxBloomHdr>, "00 F0 07 0A  00 00 C0 7F  FF FF FF FF  FF FF FF FF  00 00 C0 7F  00 00 C0 7F  "
                                       "00 00 C0 7F" },
        { ClassIdOf<CSceneFxCellEdge>, "" },
        { ClassIdOf<CSceneFxFlares>, "" },
        { ClassIdOf<CSceneFxOccZCmp>, "" },
        { ClassIdOf<CSceneFxDistor2d>, "" },
        { ClassIdOf<CSceneFxEdgeBlender>, "" },
        { ClassIdOf<CSceneFxMotionBlur>, "" },
        { ClassIdOf<CSceneFxMotionBlur>, "08 80 07 0A  FF FF FF FF" },
        { ClassIdOf<CSceneFxDepthOfField>, "" },
        { ClassIdOf<CSceneFxDepthOfField>, "05 70 07 0A  00 00 C0 7F  00 00 C0 7F  00 00 00 00  FF FF FF FF" },
    };
    for (const auto& [classId, damage] : cases) {
        SEffectsScene world;
        const CMwNodRef<CMwNod> nod = CreateNodByClassId(classId);
        ASSERT_TRUE(nod);
        SCOPED_TRACE(nod->GetClassInfo().Name);
        CSceneFx& effect = static_cast<CSceneFx&>(*nod);
        EXPECT_TRUE(Load(effect, std::string(damage) + " 01 DE CA FA"));
        CSceneFxNod& node = *world.SetChain({ &effect })[0];
        node.SetIsActive(true);
        // Called directly, so that creation with missing parts also runs for an effect that could
        // not become active.
        effect.CreateResources();
        EXPECT_NE(world.Draw().find("Scene>Screen"), std::string::npos);
        node.Render(world.Target()); // must not fail even if the node could not become active
    }
}

TEST(HdrAndDepthEffects, FilesKeepTheirSettings)
{
    CSceneFxOccZCmp fresh;
    const std::vector<u8> file = Save(fresh);
    // The exact size pins the saved format: a field added to or dropped from a saved chunk shows
    // up here.
    EXPECT_EQ(file.size(), 40u);
    EXPECT_NE(ToHex(file).find(ToHex(Hex("02 E0 07 0A  05 00 00 00  CD CC 4C 3D"))), std::string::npos);

    // The class table has no members for these values, so the bytes are compared: focus, blur, unused, level.
    CSceneFxDepthOfField focused;
    // The unused value is zero because it is saved from a fresh float(). Any other number there
    // would not come back from Save.
    const std::string stored = "05 70 07 0A  00 00 20 42  00 00 00 3F  00 00 00 00  01 00 00 00 ";
    ASSERT_TRUE(Load(focused, stored + "01 DE CA FA"));
    EXPECT_NE(ToHex(Save(focused)).find(ToHex(Hex(stored))), std::string::npos);

    ExpectMembersSurviveFile(CSceneFxOccZCmp::ClassInfo, { "Intensity", "Blend", "UsePointsInSphere" });
    ExpectMembersSurviveFile(CSceneFxCellEdge::ClassInfo, { "Intensity", "BlurTexelCount", "BlurCenterOverEdges" });
    ExpectMembersSurviveFile(CSceneFxEdgeBlender::ClassInfo, { "Intensity" });
    // OnArchiveRead sets the Intensity of the motion blur anew, so a file cannot carry that value.
    ExpectMembersSurviveFile(CSceneFxMotionBlur::ClassInfo, { "Intensity" });
}
