/*
 * Checks how a packer lights scenery through its vertices: which shaders get a substitute, which
 * colours the streams of a node hold, and when a light map takes over. The fixture writes short
 * programs as text files, loads shaders that refer to them and adds items to a zone, so that
 * packing itself swaps the shader and the visual of a node. A replaced compile function reads
 * vertex usage and samplers from the same text, hence this text decides what the packer sees. The
 * packer has to be set up before items are added, because its mode and light map are applied as
 * they come in.
 */
#include "hms/packer/vertex_lighting.h"

#include "hms/lightmap/compute/computation.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid2_model.h"
#include "plug/geometry/visuals/vertex_stream.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "plug/shading/shader_pass.h"
#include "system/archive_nod.h"
#include "tests/installation.h"
#include "tests/recording_renderer.h"
#include "tests/scenery.h"

#include <gtest/gtest.h>

namespace {

using enum EPlugVertexUsage;

// Stands in for a renderer's compiler. Here the text of a vertex program begins with the usage of the
// vertices, in hexadecimal, and the text of a pixel program names the light maps that it samples.
bool Compile(const CPlugFileGPU& file, SGpuCompiledProgram* result)
{
    // The conversion stops at the first character that is not a hexadecimal digit, so "601
    // DKvzVGenCodePC3_Prelight" gives 0x601. A vertex program therefore needs a space after its
    // number.
    std::sscanf(file.Text.c_str(), "%x", &result->DeclaredUsage);
    result->VersionIdMin = SGpuCompiledProgram::kVersion2_0;
    // LoadShader() writes the name of a sampler only within the name of the define that skips it.
    // The text "DTwkPSkipMap_PreLightGen " thus declares PreLightGen until this define is set, and
    // FindSampler() then shows whether a shader was loaded with or without its light map.
    for (const std::string name : { "PreLightGen", "LightFromMap" })
        if (file.Text.find(name) != std::string::npos && !file.FindDefine("DTwkPSkipMap_" + name))
            result->SamplerDecls.push_back({ CMwId(name) });
    return true;
}

class VertexLighting : public testing::Test {
protected:
    // Can be called repeatedly in one test. Each call lets go of the items and replaces the
    // packer, so the shader cache starts empty and references to the former packer are no longer
    // valid.
    CHmsZoneVPacker& SetUpPacker(EHmsVertexLighting mode)
    {
        SHmsVPackerParams params = kSmallMapCells;
        params.VertexLighting = mode;
        Items.clear();
        Zone.DeleteVertexPacker();
        Zone.SetupVertexPacker(params);
        return *Zone.GetVertexPacker();
    }

    // The counter makes each name unique within a test: a shader with a sampler uses 1.VHlsl.txt,
    // 2.PHlsl.txt and 3.Shader.Kvz. Without `text` nothing is written to the disk yet, and the
    // caller has to save something there.
    CSystemFid& NewFid(const std::string& extension, const std::string& text = "")
    {
        const std::string name = std::to_string(++m_FileCount) + extension;
        if (!text.empty()) Files.Disk.Write("app/" + name, text);
        return *Files->CreateFidByPath(u":data:\\" + FromUtf8(name));
    }
    // Returns a new object read from a file, not `nod` itself. Substitutes are made by loading a
    // shader's file again, so a shader that was only built in memory would not do. Without
    // UnlinkNod(), the file would still be tied to the object that was just saved.
    template <class T> CMwNodRef<T> ThroughFile(T& nod, const std::string& extension)
    {
        CSystemFid& fid = NewFid(extension);
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFid(fid, nod));
        fid.UnlinkNod();
        return LoadNodRefFromFid<T>(fid);
    }
    CMwNodRef<CPlugShaderApply> LoadShader(const std::string& vertexText, bool shines = false,
                                           const std::string& sampler = "")
    {
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        shader->Tech3Flags.Tech3SelfIllum = shines;
        shader->Passes = { new CPlugShaderPass };
        auto& stages = shader->Passes[0]->Stages;
        stages[CPlugShaderPass::kVertex].Fid = &NewFid(".VHlsl.txt", vertexText + " ");
        if (!sampler.empty()) {
            stages[CPlugShaderPass::kPixel].Fid = &NewFid(".PHlsl.txt", "DTwkPSkipMap_" + sampler + " ");
            shader->AddBitmapApply({}, CPlugBitmapApply::Modulate, 0)->Name = CMwId(sampler);
            shader->VIdFlags.VIdLightGenP = true;
        }
        return ThroughFile(*shader, ".Shader.Kvz");
    }
    // Returns the node after packing, so its shader and visual may already be replaced. All items
    // use the same mesh and the same place, which lets those with equal shaders end up in one
    // batch.
    CPlugTree& Add(CPlugShader& shader)
    {
        Zone.AddItem(*Items.emplace_back(StaticItemOf(NodeOf(Mesh, shader))), PlaceAt({ 8, 8, 8 }));
        return *Items.back()->GetTree();
    }

    // Members are destroyed in reverse order: the items go before the zone, and the zone before
    // the files and the renderer.
    CRecordingRenderer Renderer{ Compile };
    CInstallation Files;
    CHmsZone Zone;
    const CMwNodRef<CPlugVisualIndexedTriangles> Mesh = RandomMesh(3);
    std::vector<CMwNodRef<CHmsItem>> Items;

private:
    u32 m_FileCount = 0;
};

} // namespace

TEST_F(VertexLighting, SubstituteShaderIsLoadedOnce)
{
    CHmsZoneVPacker& packer = SetUpPacker(EHmsVertexLighting::Modulated);
    const auto shader = LoadShader("201 DKvzVGenCodePC3_Prelight_NoAmbient");
    CPlugShader& substitute = packer.GetVertexLitShader(*shader);
    ASSERT_NE(&substitute, shader.Get());
    // Stops the test on null, as the next line dereferences the entry.
    ASSERT_TRUE(packer.FindShaderCacheEntry(substitute));
    EXPECT_FALSE(packer.FindShaderCacheEntry(substitute)->HasAmbient);

    substitute.Fid->UnlinkNod(); // if the file was loaded again now, this would make another shader
    EXPECT_EQ(&packer.GetVertexLitShader(*shader), &substitute);
    // A substitute counts as its own substitute, so a node that already has one is not given
    // another.
    EXPECT_EQ(&packer.GetVertexLitShader(substitute), &substitute);
}

TEST_F(VertexLighting, NodesGetTheVertexColorsThatTheirShaderReads)
{
    using enum EHmsVertexLighting;
    // `Format` is also the expected format of the second stream. 0x400 is Color1. The program 601
    // declares 0x200 and 0x400, but without own light only 0x200 is filled; 80000601 gets all
    // three colours, and a shining shader gets 0x600. With format 0 the visual stays without
    // streams, even if the shader was replaced. The last case shows that light which scenery gives
    // off by itself needs no lighting mode.
    const struct {
        EHmsVertexLighting Mode;
        const char* Program;
        bool Shines;
        int Tech4ColorMode; // -1: no substitute
        u32 Format;
    } cases[] = {
        { Modulated, "601 DKvzVDefinedPC3_Prelight_Tech4", false, 1, 0x200 },
        { Modulated, "80000601 DKvzVDefinedPC3_Prelight_Tech4", false, 2, 0x80000600 },
        { Modulated, "601 DKvzVDefinedPC3_Prelight_Tech4 DKvzVDefinedPC3_SelfIllum", true, 1, 0x600 },
        { Modulated, "1 DKvzVGenCodePC3_Prelight", false, 0, 0 },
        { Modulated, "201", false, -1, 0 },
        { Plain, "201 DKvzVGenCodePC3_Prelight", false, -1, 0 },
        { None, "401 DKvzVDefinedPC3_SelfIllum", true, 0, 0x400 },
    };
    for (const auto& [mode, program, shines, tech4ColorMode, format] : cases) {
        SCOPED_TRACE(program);
        const CHmsZoneVPacker& packer = SetUpPacker(mode);
        const CPlugTree& node = Add(*LoadShader(program, shines));
        const auto* entry = packer.FindShaderCacheEntry(*node.Shader);
        EXPECT_EQ(entry ? int(entry->Tech4ColorMode) : -1, tech4ColorMode);
        const auto& streams = node.Visual->VertexStreams;
        ASSERT_EQ(streams.size(), format ? 2u : 0u);
        EXPECT_EQ(format ? streams[1]->GetFormat() : 0, format);
        // Own light starts as white with all bits set, until FillVertexColor() changes it. For the
        // other cases the comparison holds trivially.
        EXPECT_EQ(shines ? streams[1]->FindVertexData(Color1).As<u32>()[2] : ~0u, ~0u);
    }
    // This static outlives the fixture, and the last case ran with the mode None, so it is set for
    // the tests that follow.
    CPlugFileVHlsl::s_ModulatesPreLight = true;
}

// If the packer finds no substitute, it must not pin the shader of the material to the node:
// `Shader` stays null and GetShader() falls back to the material.
TEST_F(VertexLighting, NodeWithoutSubstituteShaderUsesItsMaterial)
{
    SetUpPacker(EHmsVertexLighting::Modulated);
    const auto shader = LoadShader("201");
    const auto node = NodeOf(Mesh, *shader);
    node->SetMaterial(new CPlugMaterial(shader.Get()));
    Zone.AddItem(*Items.emplace_back(StaticItemOf(node)), PlaceAt({ 8, 8, 8 }));
    EXPECT_FALSE(node->Shader);
    EXPECT_EQ(node->GetShader(), shader.Get());
}

TEST_F(VertexLighting, NodesOfOneMeshShareAllButTheirLight)
{
    SetUpPacker(EHmsVertexLighting::Modulated);
    const auto shader = LoadShader("601 DKvzVGenCodePC3_Prelight DKvzVDefinedPC3_SelfIllum", true);
    CPlugVisual &first = *Add(*shader).Visual, &second = *Add(*shader).Visual;
    // The streams belong to the copies; the source mesh is left as it was.
    EXPECT_TRUE(Mesh->VertexStreams.empty());
    EXPECT_EQ(first.VertexStreams.at(0), second.VertexStreams.at(0));
    EXPECT_EQ(first.FindVertexData<GmVec3>(Position)[2], Mesh->GetVertexArray()[2].Pos);

    CHmsZoneVPacker::FillVertexColor(first, { 0.5f, 0.5f, 0.5f, 0.5f });
    // Both streams hold a Color1, the mesh's own in stream 0 and the light in stream 1, so the
    // stream has to be chosen explicitly.
    const auto colorIn = [](CPlugVisual& visual, u32 stream) {
        return visual.VertexStreams[stream]->FindVertexData(Color1).As<u32>()[1];
    };
    // 0.5 * 255 is 127.5, which is cut to 127, or 0x7F, in each of the four channels.
    EXPECT_EQ(colorIn(first, 1), 0x7F7F7F7Fu);
    EXPECT_EQ(colorIn(second, 1), 0xFFFFFFFFu);
    EXPECT_EQ(colorIn(first, 0), 0xFFFF0000u) << "the mesh's own colour";
}

TEST_F(VertexLighting, SplitIndexShaderGetsTheIndexOfEachObject)
{
    CHmsZoneVPacker& packer = SetUpPacker(EHmsVertexLighting::Modulated);
    const auto shader = LoadShader("201 DKvzVGenCodePC3_Prelight DKvzVDefinedPC3_VSplitIndex");
    Add(*shader);
    Add(*shader);
    // Set before the first GetTree(), so the merged mesh has this index without a call of
    // FillObjectIndexStream().
    Items[1]->FindCorpus(&Zone)->GetVisCst().SplitIndex = 6;
    const CPlugTree& batch = packer.GetCells()[0]->Batches.at(0)->GetTree();
    EXPECT_TRUE(batch.Shader->GetVertexProgram()->FindDefine("DKvzVDefinedPC3_VSplitIndex"));
    EXPECT_TRUE(batch.Shader->GetVertexProgram()->FindDefine("DKvzVDefinedPC3_Prelight"));
    // Vertex 3 belongs to the second object. The low byte is its SplitIndex and the next byte is
    // half of that: 6 gives 0x0306, and 8 gives 0x0408 below.
    EXPECT_EQ(batch.Visual->FindVertexData<u32>(BlendIndices)[3], 0x0306u);

    Items[1]->FindCorpus(&Zone)->GetVisCst().SplitIndex = 8;
    packer.FillObjectIndexStream();
    // Called for its effect: the mesh takes over the new indices here, and `batch` still refers to
    // the same tree.
    packer.GetCells()[0]->Batches[0]->GetTree();
    EXPECT_EQ(batch.Visual->FindVertexData<u32>(BlendIndices)[3], 0x0408u);
}

TEST_F(VertexLighting, WithoutALightMapNoShaderSamplesOne)
{
    SetUpPacker(EHmsVertexLighting::None);
    const auto ofScenery = LoadShader("801", false, "PreLightGen");
    // Makes sure that the sampler is there at first, otherwise the check after packing would prove
    // nothing.
    ASSERT_TRUE(ofScenery->GetPreLightGenSampler());
    EXPECT_FALSE(Add(*ofScenery).Shader->FindSampler("PreLightGen"));

    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(LoadShader("801", false, "LightFromMap").Get());
    const CMwNodRef<CPlugSolid2Model> model = new CPlugSolid2Model;
    model->Materials = { ThroughFile(*material, ".Material.Kvz") };
    ASSERT_TRUE(model->Materials[0]->GetShader()->FindSampler("LightFromMap"));
    const u32 row = Zone.GetMgrVisDyna().AddModel(*model);
    EXPECT_FALSE(
        Zone.GetMgrVisDyna().GetModels()[row].Prepared->Materials[0]->GetShader()->FindSampler("LightFromMap"));
}

// Once a light map lights the node, its vertices no longer do, otherwise it would be lit twice.
TEST_F(VertexLighting, StopsOnceALightMapLightsTheNode)
{
    CHmsZoneVPacker& packer = SetUpPacker(EHmsVertexLighting::Modulated);
    CSystemFidParameters parameters;
    parameters.SetParam(SPlugGpuParamSkipSampler(CMwId("PreLightGen"), true));
    // While this object exists, shaders are loaded without PreLightGen, so the node depends on its
    // vertices for light. It is ended before the light map's turn, which has to bring the sampler
    // back.
    std::optional<CSystemFidParameters::CPush> skipped(parameters);
    CPlugTree& node = Add(*LoadShader("601 DKvzVDefinedPC3_Prelight_Tech4", false, "PreLightGen"));
    skipped.reset();
    ASSERT_TRUE(packer.FindShaderCacheEntry(*node.Shader));
    ASSERT_EQ(node.Visual->VertexStreams.size(), 2u);

    CHmsLightMap map;
    map.ZoneVPacker = &packer;
    map.LightMap = new CPlugBitmap;
    map.IsRenderReady = true;
    Items[0]->GetSolid()->PreLight = SPlugPreLight();
    // The map is presented as finished, and computing is not allowed, so the call below only has
    // to hand the light over to the node.
    map.AddReceiver(*Items[0]->FindCorpus(&Zone));
    map.LightingChanged = CHmsLightMap::ELightingChanged::Done;
    CHmsLightMapComputation(map, nullptr, { .AllowCompute = false }).ComputeLighting().Resume();
    EXPECT_TRUE(node.Shader->FindSampler("PreLightGen"));
    EXPECT_FALSE(node.Shader->GetVertexProgram()->FindDefine("DKvzVDefinedPC3_Prelight"));
    // Only the stream with the shared vertices is left; the one for light is gone.
    EXPECT_EQ(node.Visual->VertexStreams.size(), 1u);
}

TEST_F(VertexLighting, NodesWithoutAPlaceAreReportedToTheLightMap)
{
    const CMwNodRef<SStandInLightMap> lightMap = new SStandInLightMap;
    SetUpPacker(EHmsVertexLighting::None).SetLightMap(lightMap.Get());
    const auto shader = LoadShader("801", false, "PreLightGen");
    EXPECT_EQ(Add(*shader).Shader.Get(), shader.Get());

    lightMap->CanLightCorpora = false;
    CPlugShader& without = *Add(*shader).Shader;
    EXPECT_FALSE(without.FindSampler("PreLightGen"));
    // A shader that already lacks the sampler is kept as it is.
    EXPECT_EQ(Add(without).Shader.Get(), &without);
    // Three nodes were added, but the list has two entries, one for each node that came after
    // `CanLightCorpora` was cleared.
    EXPECT_EQ(lightMap->Layers, std::vector<u32>(2, 0));
}
