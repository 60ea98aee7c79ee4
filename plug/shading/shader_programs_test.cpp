/*
 * Checks that a shader keeps its meaning when it is saved, loaded with or without parameters, and
 * matched against what its programs declare. Most tests write small program texts, build a shader
 * whose stages point at them, save it, unlink it from its file entry and load it again. The
 * recording renderer is given a function that finds samplers and values in the comments of a text,
 * so each test chooses in plain text what compilation reports. The names of the files for programs
 * and shaders are fixed, so a later write in the same test replaces an earlier one.
 */
#include "core/log.h"
#include "core/members/member_path.h"
#include "function/shader_layer_uv.h"
#include "function/shaders.h"
#include "plug/engine.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/resource.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/gpu/file_psh.h"
#include "plug/shading/material.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"
#include "tests/fixtures.h"
#include "tests/installation.h"
#include "tests/recording_renderer.h"

#include <gtest/gtest.h>

namespace {

using Id = CSystemFidParameters::SParam_Id;
using Shader = CMwNodRef<CPlugShaderApply>;

// Stands in for a renderer's compiler. Here, programs in HLSL name their samplers and values in comments, such as
// "Decl(t0, Diffuse)", as programs in assembly do. The text of a vertex program may begin with two masks in
// hexadecimal: the vertex data that it declares (DeclaredUsage), and the data that its mesh need not have
// (RemovedUsage).
bool CompileDirectives(const CPlugFileGPU& file, SGpuCompiledProgram* result)
{
    // A program in assembly succeeds with `result` untouched. The reader below is such a program
    // too, so if its Compile comes back to this function, the recursion ends here.
    if (file.IsKindOf(ClassIdOf<CPlugFilePsh>)) return true;
    // The defines must go along with the text, because #ifdef and #ifndef decide which
    // declarations count.
    CPlugFilePsh reader;
    reader.Text = file.Text;
    reader.Defines = file.Defines;
    if (!reader.Compile()) return false;
    *result = reader.Compiled;
    // Has to follow the copy above, which would overwrite the masks. "801" sets DeclaredUsage
    // alone, "2841 2000" sets both, and a text that starts with no hexadecimal digit, such as
    // "ps_2_0", changes neither.
    std::sscanf(file.Text.c_str(), "%x %x", &result->DeclaredUsage, &result->RemovedUsage);
    return true;
}

// Puts a space after each name, the last one included, so the expected strings end in a space. As
// the names come in list order, a comparison checks the order as well.
std::string SamplersOf(const CPlugShader& shader)
{
    std::string names;
    for (const auto& sampler : shader.BitmapApply) names += sampler->Name.GetText() + " ";
    return names;
}

class ShaderPrograms : public testing::Test {
protected:
    // Tests compare the addresses of these entries, so one name must give the same entry each
    // time.
    CSystemFid& Fid(const std::string& name) { return *Files->CreateFidByPath(u":data:\\" + FromUtf8(name)); }
    // The folder "app/" on the test disk is what the program sees as ":data:", so the entry
    // returned here refers to the text just written.
    CSystemFid& Write(const std::string& name, const std::string& text)
    {
        Files.Disk.Write("app/" + name, text);
        return Fid(name);
    }
    CSystemFid& Save(const std::string& name, CMwNod& nod)
    {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(Fid(name), nod));
        return Fid(name);
    }

    // `samplers` is what the shader stores, and may differ on purpose from what the two texts
    // declare. Each call writes the same two program files, so only the latest texts are on the
    // disk.
    Shader NewShader(const std::string& vertexText, const std::string& pixelText, std::string_view samplers)
    {
        const Shader shader = new CPlugShaderApply;
        shader->Passes = { new CPlugShaderPass };
        shader->Passes[0]->Stages[CPlugShaderPass::kVertex].Fid = &Write("Wall.VHlsl.txt", vertexText);
        // The first line also keeps CompileDirectives from taking masks out of the pixel text: a
        // text that begins with a define such as "DKvz..." would otherwise yield the hexadecimal
        // digit D.
        shader->Passes[0]->Stages[CPlugShaderPass::kPixel].Fid = &Write("Wall.PHlsl.txt", "ps_2_0\n" + pixelText);
        for (const std::string& name : Split(samplers, " ", true))
            shader->AddBitmapApply({}, CPlugBitmapApply::Modulate, 0)->Name = CMwId(name);
        return shader;
    }
    // Without the unlinking, the file entry would still have the shader in memory, and LoadShader
    // would not have to read the file.
    void SaveShader(const Shader& shader)
    {
        Save("Wall.Shader.Kvz", *shader);
        Fid("Wall.Shader.Kvz").UnlinkNod();
    }
    template <class... P> Shader LoadShader(const P&... params)
    {
        CSystemFidParameters parameters;
        (parameters.SetParam(params), ...);
        // The parameters are in force only while `push` exists, so the load must happen before
        // this function returns. Without arguments, an empty set is pushed.
        const CSystemFidParameters::CPush push(parameters);
        return LoadNodRefFromFid<CPlugShaderApply>(Fid("Wall.Shader.Kvz"));
    }

    // Declare("A B") gives two comment lines, one for each name. Each ends in a line break, so
    // that a caller can append "#endif" directly.
    static std::string Declare(std::string_view samplers)
    {
        std::string text;
        for (const std::string& name : Split(samplers, " ", true)) text += "// Decl(t0, " + name + ")\n";
        return text;
    }
    // Nothing owns the new function yet: the caller has to put it into a reference.
    static CFuncShaderLayerUV* NewFunc(const char* layer)
    {
        auto* func = new CFuncShaderLayerUV;
        func->LayerName = layer;
        return func;
    }

    // Optional, so that a test can take the compiler away with reset. Members are destroyed in
    // reverse order, so the renderer outlives Files and the entries in it.
    std::optional<CRecordingRenderer> Renderer{ CompileDirectives };
    CInstallation Files;
};

} // namespace

TEST_F(ShaderPrograms, ShaderGetsTheSamplersThatItsProgramsDeclare)
{
    // The loaded list follows the declared one in order and content. A stored sampler that is not
    // declared goes, and a declared one that was not stored is added.
    const struct {
        const char *Stored, *Declared, *Loaded;
        bool KeepsFuncOfB;
    } cases[] = {
        { "B A", "A B", "A B ", true },
        { "A B C", "A C", "A C ", false },
        { "B", "B C", "B C ", true },
        { "A B", "A KvzShadow0 B", "A KvzShadow0 B ", true },
    };
    for (const auto& [stored, declared, loaded, keepsFunc] : cases) {
        SCOPED_TRACE(declared);
        const Shader shader = NewShader("801", Declare(declared), stored);
        // FixedLodBias serves as a mark on the stored B, and the function drives layer B. Both
        // show later what became of that sampler.
        shader->FindSampler("B")->FixedLodBias = 3;
        shader->FuncShader = NewFunc("B");
        SaveShader(shader);
        const Shader result = LoadShader();
        ASSERT_TRUE(result);
        EXPECT_EQ(SamplersOf(*result), loaded);
        EXPECT_EQ(bool(result->FuncShader), keepsFunc);
        // Here the programs do not declare B, so the load has removed it from the list and its
        // function with it. The sampler is only parked: restoring it at index 0 brings it back
        // with its values.
        if (!keepsFunc) {
            ASSERT_TRUE(result->RestoreParkedBitmapApply(0, CMwId("B")));
        }
        EXPECT_EQ(result->FindSampler("B")->FixedLodBias, 3) << "the sampler that was stored, not a new one";
    }
}

TEST_F(ShaderPrograms, ShadersAreSavedUnchangedWithoutACompiler)
{
    // With no compiler, nothing tells which samplers are declared. The stored "B A" must therefore
    // survive although the program asks for A alone, and a second save must give the same bytes.
    Renderer.reset();
    SaveShader(NewShader("801", Declare("A"), "B A"));
    const std::string file = Files.Disk.Read("app/Wall.Shader.Kvz");
    const Shader shader = LoadShader();
    EXPECT_EQ(SamplersOf(*shader), "B A ");
    SaveShader(shader);
    EXPECT_EQ(Files.Disk.Read("app/Wall.Shader.Kvz"), file);
}

TEST_F(ShaderPrograms, LoadParametersAddShadowAndProjectorSamplers)
{
    // The 0 is an empty RemovedUsage. Without it, sscanf would read the D of the next word as that
    // mask.
    SaveShader(NewShader("801 0 DKvzVGenCodePC3_Shadow DKvzVGenCodePC3_Projector ",
                         Declare("A") + "#ifdef DKvzPDefinedPC3_Shadow\n" + Declare("KvzShadow0") +
                             "#endif\n#ifdef DKvzPGenCodePC3_Projector\n" + Declare("Projector") + "#endif",
                         "A"));
    const Shader plain = LoadShader(), shadowed = LoadShader(Id(CMwId("Shadow"), 2));
    EXPECT_EQ(SamplersOf(*plain), "A ");
    ASSERT_EQ(SamplersOf(*shadowed), "A KvzShadow0 ");
    // KvzShadow0 comes second in the list, after A, hence index 1.
    EXPECT_EQ(shadowed->ShadowSamplerIndexes, std::vector<u32>{ 1 });
    EXPECT_EQ(shadowed->BitmapApply[1]->GenerateUV, CMwId("ShadowB1Pw01"));
    const Shader lit = LoadShader(Id(CMwId("Projector"), 0x400));
    ASSERT_EQ(SamplersOf(*lit), "A Projector ");
    EXPECT_EQ(lit->BitmapApply[1]->WantedFiltering, CPlugBitmapSampler::Point);
}

TEST_F(ShaderPrograms, LoadParametersLeaveSamplersOut)
{
    // DirtMarks is declared unless the define is present, so leaving a sampler out means compiling
    // with one more define.
    SaveShader(NewShader("801", Declare("A") + "#ifndef DTwkPSkipMap_DirtMarks\n" + Declare("DirtMarks") + "#endif",
                         "A DirtMarks"));
    const Shader shader = LoadShader();
    EXPECT_EQ(SamplersOf(*shader), "A DirtMarks ");
    EXPECT_EQ(SamplersOf(*LoadShader(Id(CMwId("Skip_DirtMarks"), 1))), "A ");
    const CMwId names[] = { CMwId("DirtMarks"), CMwId("Missing") };
    // "Missing" is no sampler of this shader. With `requireAll` that makes the whole call return
    // null; without it, the name has no effect and only DirtMarks goes.
    EXPECT_FALSE(shader->LoadVariantSkippingSamplers(names, true));
    EXPECT_EQ(SamplersOf(*shader->LoadVariantSkippingSamplers(names, false)), "A ");
}

TEST_F(ShaderPrograms, LoadParametersChangeRenderFlags)
{
    const Shader stored = new CPlugShaderApply;
    stored->SetBlend(kBlendAlpha);
    stored->RenderFlags2.ShadowDepthBiasExtra = true;
    SaveShader(stored);
    // With no flag parameter, ApplyFlagChanges returns at once and the stored flag stays. The
    // changes further down do clear it, because their override bits alone determine this flag.
    EXPECT_TRUE(LoadShader()->RenderFlags2.ShadowDepthBiasExtra);

    const Shader filled = LoadShader(Id(CMwId("FillValue"), 1), Id(CMwId("PreLightV"), 1));
    EXPECT_EQ(filled->RenderFlags.SortPosition, CPlugShader::BeforeTrans);
    EXPECT_EQ(Member<s32>(*filled, "SortIndex"), 63);
    EXPECT_FALSE(filled->RenderFlags.SortZWrite || filled->Colors.Lighting.UseDiffuse);

    // Of VIdValue only the bits in VIdMask count: 0x0006 & 0x0003 is 0x0002, which is the result
    // because the stored flags are zero there. Override also carries a number, the 77 that comes
    // back as AlphaRef.
    const SPlugShaderFlagChanges changes = {
        .Override = 0x04000105 | 77 << 10, .VIdMask = 0x0003, .VIdValue = 0x0006, .RenderFlags = 0x2400
    };
    const Shader changed = LoadShader(SPlugParamShaderFlags({}, changes));
    EXPECT_EQ(std::bit_cast<u16>(changed->VIdFlags), 0x0002);
    EXPECT_TRUE(changed->RenderFlags.IsDoubleSided);
    EXPECT_FALSE(changed->RenderFlags.IsFogEyeZEnable || changed->RenderFlags2.ShadowDepthBiasExtra);
    EXPECT_EQ(Member<u32>(*changed, "AlphaRef"), 77u);
    EXPECT_EQ(changed->GetBlend(), kBlendAdditive);
}

TEST_F(ShaderPrograms, LoadParametersReplaceFunctions)
{
    const CMwNodRef<CFuncShaders> both = new CFuncShaders;
    both->FuncShaders = { NewFunc("A"), NewFunc("B") };
    const CMwNodRef<CFuncShader> ofB = NewFunc("B"), ofMissing = NewFunc("Missing");
    // A file of its own makes this list one that several shaders can share, so the load below has
    // to change a copy.
    Save("Both.Kvz", *both);
    const Shader stored = NewShader("801", Declare("A B"), "A B");
    stored->FuncShader = both.Get();
    SaveShader(stored);

    // The function for B replaces the former one of that layer, at the end of the list. The one
    // for "Missing" has no sampler to drive and is not added. Both files are still linked to the
    // objects in memory, so funcs[1] can be compared with ofB by address.
    const Shader shader = LoadShader(SPlugParamFuncShaders({}, { &Save("B.Kvz", *ofB), &Save("M.Kvz", *ofMissing) }));
    const auto& funcs = *shader->FuncShader->GetFuncs();
    ASSERT_EQ(funcs.size(), 2u);
    EXPECT_EQ(*funcs[0]->GetLayerName(), "A");
    EXPECT_EQ(funcs[1], ofB);
    EXPECT_NE(both->FuncShaders.at(1), ofB) << "other shaders have that list too";
}

TEST_F(ShaderPrograms, CustomVariantsAreLoadedOnRequest)
{
    const Shader stored = NewShader("801", "DKvzPDefinedPC3_RenderPath_DblSideBlackBack ", "");
    stored->Customs[CPlugShader::kTech3DeferredWrite].Fid = &Save("Deferred.Kvz", *Shader(new CPlugShaderApply));
    SaveShader(stored);
    const Shader shader = LoadShader();
    // A slot that names the shader's own file is answered with the shader itself, without another
    // load.
    shader->Customs[CPlugShader::kDepthToAlpha].Fid = &Fid("Wall.Shader.Kvz");
    EXPECT_EQ(shader->GetCustomShader(CPlugShader::kDepthToAlpha), shader.Get());
    EXPECT_FALSE(shader->GetCustomShader(CPlugShader::kOpacity)) << "the programs have no such variant";

    // This variant is the shader's own file loaded with one more parameter. It is made
    // double-sided after the load, which must not reach the shader that it came from.
    const CPlugShader* const back = shader->GetCustomShader(CPlugShader::kDblSideBlackBack);
    ASSERT_TRUE(back && back != shader.Get());
    EXPECT_TRUE(back->RenderFlags.IsDoubleSided && !shader->RenderFlags.IsDoubleSided);
    EXPECT_TRUE(back->GetPixelProgram()->FindDefine("DKvzPDefinedPC3_RenderPath_DblSideBlackBack"));

    // The material also lists the shader in the kTech3DeferredWrite slot, which was stored in the
    // file above.
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    EXPECT_EQ(material->GetAllShaders().at(1)->Fid, &Fid("Deferred.Kvz"));
    EXPECT_EQ(material->GetShaderEntries()[0].Level.Major, 3u);

    // Empties the slot that was pointed at the shader's own file, as the saved file must not name
    // itself there either.
    shader->Customs[CPlugShader::kDepthToAlpha] = {};
    // The variant for kDblSideBlackBack comes from the shader's own file. It is not saved, because a file that needs
    // itself does not load.
    SaveShader(shader);
    EXPECT_TRUE(LoadShader());
}

TEST_F(ShaderPrograms, MaterialOverridesValuesAndBitmapsOfAShader)
{
    SaveShader(NewShader("801", Declare("Diffuse") + "// LoadFx(Tint, c0, 1, 1, 1)", "Diffuse"));
    const Shader shared = LoadShader();
    // `material` has no shader of its own and takes that of `base`. Its overrides must therefore
    // end up in a shader apart from `shared`, which `base` goes on using.
    const CMwNodRef<CPlugMaterial> base = new CPlugMaterial(shared.Get()), material = new CPlugMaterial;
    material->SetBaseMaterial(base.Get());
    CPlugTree tree;
    tree.SetMaterial(material.Get());
    CPlugMaterialCustom& custom = *material->GetCustom();
    custom.GpuFxColors = { { CMwId("Tint"), true, false, { 3, { {} } } },
                           { CMwId("Other"), true, false, { 3, { {} } } } };
    // The first call fails for its index, 1, where index 0 is accepted below. The second fails
    // because no program has a parameter "Other".
    EXPECT_FALSE(custom.SetGpuFx(custom.GpuFxColors[0], { 1, 0, 0, 1 }, 1));
    EXPECT_FALSE(custom.SetGpuFx(custom.GpuFxColors[1], { 1, 0, 0, 1 }, 0));
    EXPECT_TRUE(custom.SetGpuFx(custom.GpuFxColors[0], { 1, 0, 0, 1 }, 0));
    const std::vector<u8> pixel = Hex("00 00 02 00 00 00 00 00 00 00 00 00 01 00 01 00 18 00  01 02 03");
    custom.Bitmaps = { { CMwId("Diffuse"), {} } };
    // The second round writes the file again and sets the bitmap over the one already there, which
    // must succeed as well.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(custom.SetBitmap(0, Write("Brick.tga", { pixel.begin(), pixel.end() }), true));
    }

    const CPlugShader& own = *tree.GetShader();
    EXPECT_EQ(own.CollectPassGpuParams(CMwId("Tint")).at(0)[0], GmVec4(1, 0, 0, 1));
    ASSERT_TRUE(own.BitmapApply[0]->Bitmap);
    EXPECT_EQ(own.BitmapApply[0]->Bitmap->Image->Fid, &Fid("Brick.tga"));
    // The shared shader still has the default from LoadFx and no bitmap, so the overrides went to
    // a separate shader.
    EXPECT_EQ(shared->CollectPassGpuParams(CMwId("Tint")).at(0)[0], GmVec4(1, 1, 1, 1));
    EXPECT_FALSE(shared->BitmapApply[0]->Bitmap);
}

TEST_F(ShaderPrograms, DamagedShaderFileIsReadOnlyOnce)
{
    SaveShader(new CPlugShaderApply);
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(LoadShader().Get());
    // Makes the material go back to the file for its shader, which by then holds text that is no
    // shader.
    material->DropLoadedShaders();
    Write("Wall.Shader.Kvz", "damaged");
    const CLogCapture log;
    EXPECT_FALSE(material->GetShader());
    // A copy from after the first failure. GetVertexRequirements needs the shader again, so a log
    // that stays the same shows that the file was not read a second time.
    const std::string text = log.Text;
    EXPECT_NE(text, "");
    EXPECT_EQ(material->GetVertexRequirements(), 0u);
    EXPECT_EQ(log.Text, text);
}

TEST_F(ShaderPrograms, MissingProgramFileGivesAnEmptyProgram)
{
    // No file of this name was written. The load still returns an object, so that callers find an
    // empty text instead of null.
    const auto program = LoadNodRefFromFid<CPlugFileVHlsl>(Fid("None.VHlsl.txt"));
    ASSERT_TRUE(program);
    EXPECT_EQ(program->Text, "");
    EXPECT_EQ(program->QualityVariants.size(), 1u);
}

TEST_F(ShaderPrograms, AShaderIsSavedAsAMaterial)
{
    const Shader shader = new CPlugShaderApply;
    shader->SetBlend(kBlendAdditive);
    ASSERT_TRUE(shader->SaveToFid(Fid("Glow.Material.Kvz")));
    const auto material = LoadNodRefFromFid<CPlugMaterial>(Fid("Glow.Material.Kvz"));
    ASSERT_TRUE(material && material->GetShader());
    // The cast relies on the material holding the same class of shader as was saved into it.
    EXPECT_EQ(static_cast<CPlugShaderApply*>(material->GetShader())->GetBlend(), kBlendAdditive);
}

TEST_F(ShaderPrograms, NewFunctionListIncludesTheFormerFunction)
{
    const Shader shader = new CPlugShaderApply;
    const CMwNodRef<CFuncShader> first = NewFunc("A");
    const CMwNodRef<CFuncShaders> list = new CFuncShaders;
    SMwMemberPath func;
    ASSERT_EQ(func.SetFromText(*shader, "FuncShader"), 0);
    // Sets the function, then the list, then the same list again. The second step must move the
    // former function into the list. The third must neither add it twice nor put the list into
    // itself, so the size stays 1.
    for (CMwNod* value : { first.Nod(), list.Nod(), list.Nod() }) shader->ParamSetByPath(func, value);
    ASSERT_EQ(list->FuncShaders.size(), 1u);
    EXPECT_EQ(list->FuncShaders[0], first);
}

TEST_F(ShaderPrograms, VertexProgramIsRecompiledForMoreBones)
{
    const Shader shader = NewShader("801", "", "");
    SaveShader(shader);
    const Shader loaded = LoadShader();
    CPlugFileGPUV& program = *loaded->GetVertexProgram();
    program.SetDefineNatural("DBoneCount", 2);
    // Text that differs from the file shows whether a compilation took place: DeclaredUsage turns
    // from 0x801 into 0x841.
    program.Text = "841"; // the text that the next compilation reads
    CFuncShaderTweakKeysTranss func;
    // Three entries need three bones, one more than the define allows, so ApplyAt has to raise it
    // and compile again.
    func.KeysTranss.resize(3);
    CFuncStateRef state;
    func.ApplyAt(0, *loaded, state);
    EXPECT_EQ(*program.FindDefine("DBoneCount"), "3");
    EXPECT_EQ(program.Compiled.DeclaredUsage, 0x841u);
}

TEST_F(ShaderPrograms, StoredConstantsAreMatchedByParameterName)
{
    // The program wants New, Tint and Fade in this order, while the file stores Tint and then
    // Fade. Tint moves to the second place with its stored 1, 2, 3, 4. New was not stored and
    // takes its default, filled up to 5, 0, 0, 1. Fade, declared as c2.r alone, takes its default
    // 6 and not the stored nines.
    const Shader stored = NewShader("801", "// LoadFx(New, c0, 5)\n// LoadFx(Tint, c1)\n// LoadFx(Fade, c2.r, 6)", "");
    CPlugShaderPass::SStage& pixels = stored->Passes[0]->Stages[CPlugShaderPass::kPixel];
    pixels.Params = { { CMwId("Tint"), 4, 1, 1, 0 }, { CMwId("Fade"), 4, 1, 1, 1 } };
    pixels.Constants = { { 1, 2, 3, 4 }, { 9, 9, 9, 9 } };
    SaveShader(stored);
    const Shader shader = LoadShader();
    // A reference, so that it also shows the constants after ReGenerate below.
    const std::vector<GmVec4>& values = shader->Passes[0]->Stages[CPlugShaderPass::kPixel].Constants;
    EXPECT_EQ(values, (std::vector<GmVec4>{ { 5, 0, 0, 1 }, { 1, 2, 3, 4 }, { 6, 0, 0, 1 } }));

    // Tint is now the only parameter and sits in c0. Its value follows by name from the second
    // place to the first, and the other two constants go.
    Write("Wall.PHlsl.txt", "// LoadFx(Tint, c0)");
    shader->GetPixelProgram()->ReGenerate();
    EXPECT_EQ(values, (std::vector<GmVec4>{ { 1, 2, 3, 4 } }));
}

TEST_F(ShaderPrograms, VertexProgramDeterminesTheNeededMeshData)
{
    // Texture layer n is bit 11 + 2n of a mask: 0x800 is layer 0, 0x2000 is layer 1, and 0x2800000
    // is layers 6 and 7. In the second row, 0x2841 without 0x2000 leaves 0x0841, hence one layer.
    const struct {
        const char* Usage;
        u32 Needed, LayerCount;
        s32 LayerOfSampler;
    } cases[] = {
        { "2861", 0x2861, 2, 1 },      // the sampler moves from layer 2 to the last one
        { "2841 2000", 0x0841, 1, 2 }, // RemovedUsage (2000) takes a texture layer away
        { "2800801", 0x0801, 1, 2 },   // layers 6 and 7 are the engine's
        { "20240", 0x0841, 1, 2 },     // for sprites: layer 3 is layer 0 of the mesh, which needs no colours
    };
    for (const auto& [usage, needed, layerCount, layerOfSampler] : cases) {
        SCOPED_TRACE(usage);
        CPlugShaderApply shader;
        // Layer 2 lies beyond the layers counted in each row, but only the first row moves the
        // sampler.
        shader.AddBitmapApply({}, CPlugBitmapApply::Modulate, 2);
        const CMwNodRef<CPlugFileVHlsl> program = new CPlugFileVHlsl;
        program->Text = usage + ("\n" + Declare("Heights"));
        shader.SetPassVertexShader(0, program.Get());
        EXPECT_EQ(shader.GetVertexRequirements(), needed);
        EXPECT_EQ(shader.GetTexCoordCount(), layerCount);
        EXPECT_EQ(shader.BitmapApply[0]->TexCoordIndex, layerOfSampler);
        EXPECT_EQ(Member<bool>(shader, "CanUseVisualBBox"), needed != 0x2861);
        // What a vertex program declares goes to the pass, apart from the samplers in BitmapApply.
        EXPECT_EQ(shader.Passes.at(0)->VertexSamplers.at(0)->Name, CMwId("Heights"));

        // A program with no text is not taken over: the pass keeps the former one but becomes
        // invalid. Null is different, as it removes the pass.
        const CMwNodRef<CPlugFileVHlsl> faulty = new CPlugFileVHlsl;
        shader.SetPassVertexShader(0, faulty.Get());
        EXPECT_EQ(shader.GetVertexProgram(), program.Get());
        EXPECT_FALSE(Member<bool>(*shader.Passes[0], "IsValid"));
        shader.SetPassVertexShader(0, nullptr);
        EXPECT_TRUE(shader.Passes.empty());
    }
}

TEST_F(ShaderPrograms, PassWithoutEffectIsSkippedButSaved)
{
    const Shader stored = NewShader("801", Declare("A"), "A");
    stored->Passes.push_back(new CPlugShaderPass);
    // Together with a program that declares nothing unless LightOcc is set, this leaves the second
    // pass without effect in a plain load.
    stored->Passes[1]->Flags.BlendDst = EGxBlendFactor::One;
    stored->Passes[1]->Stages[CPlugShaderPass::kPixel].Fid =
        &Write("Glow.Psh.txt", "#ifdef DKvzPDefinedPC2_LightOcc\n" + Declare("Glow") + "#endif");
    SaveShader(stored);
    EXPECT_EQ(LoadShader()->Passes.size(), 1u);
    // Saves a shader that shows one pass. The skipped one must get into the file too, or the next
    // load could not find Glow.
    SaveShader(LoadShader());
    EXPECT_EQ(SamplersOf(*LoadShader(Id(CMwId("LightOcc"), 1))), "A Glow ") << "it was saved all the same";
}

TEST_F(ShaderPrograms, SamplersDecideHowLightMapsAreComputed)
{
    const Shader stored = NewShader("28002801", Declare("Diffuse Normal PreLightGen"), "Diffuse Normal PreLightGen");
    // Puts the light map on layer 1, which the last check of this test expects as TEXCOORD1.
    stored->BitmapApply[2]->TexCoordIndex = 1;
    SaveShader(stored);
    const Shader shader = LoadShader();
    EXPECT_TRUE(shader->VIdFlags.VIdLightGenP);
    EXPECT_FALSE(shader->GetLightMapNormals().CannotComeFromMesh);
    // Once the Normal sampler has an image, the normals for the light map are taken through that
    // sampler.
    shader->BitmapApply[1]->SetBitmapFromNod(*CMwNodRef<CPlugFileImg>(new CPlugFileImg));
    EXPECT_EQ(shader->GetLightMapNormals().NormalOrDiffuseSampler, shader->BitmapApply[1].Get());

    const Shader common = new CPlugShaderApply;
    common->Passes = { new CPlugShaderPass };
    common->Passes[0]->Stages[CPlugShaderPass::kVertex].Fid = &Write("Bake.VHlsl.txt", "801 0 DTwkVInputUsageTc_Map ");
    // This table is static and so serves all shaders, not just those of this test.
    CPlugShader::s_LightMapShaderFids[CPlugShader::kLightFromMap] = &Save("Bake.Kvz", *common);
    Fid("Bake.Kvz").UnlinkNod();
    const CPlugShader* const bake = shader->GetCustomShader(CPlugShader::kLightFromMap);
    // Must come before the assertion: a failed ASSERT_TRUE leaves the test at once, and the entry
    // would remain for later tests.
    CPlugShader::s_LightMapShaderFids[CPlugShader::kLightFromMap] = nullptr;
    ASSERT_TRUE(bake);
    // Layer 1 is passed on as (1 & 15) * 2 + 1 = 3, and the shared program gets its define from
    // that.
    EXPECT_EQ(*bake->GetVertexProgram()->FindDefine("DTwkVInputUsageTc_Map"), "TEXCOORD1");
}

TEST_F(ShaderPrograms, SpritesGetTheEnginesProgram)
{
    struct CQuietEngine : CPlugEngine {
        void OnRegistered() override {} // does nothing, because OnRegistered of CPlugEngine would affect other tests
    };
    CMwEngineMain engines;
    CPlugEngine& engine = engines.RegisterEngine(std::make_unique<CQuietEngine>());
    engine.Resource.Nod = new CPlugResource;
    engine.Resource.Nod->VHlslDefaultSprites = &Write("Sprites.VHlsl.txt", "300");
    CPlugTree tree;
    // The tree has no shader yet, so it gets one made for sprites, with the program from the
    // engine's resource.
    tree.SetVisual(new CPlugVisualSprite);
    EXPECT_TRUE(tree.Shader->UsesSpriteExpand());
}
