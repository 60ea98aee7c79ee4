/*
 * Checks that passes and materials survive being saved and loaded again. Each test builds its
 * nodes in an installation of its own, saves them, restarts and then loads them from their files.
 * The first test looks at the values and the file of a pass's program, the others at which shader
 * file a material leads to.
 */
#include "plug/shading/shader_pass.h"

#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/fixtures.h"
#include "tests/installation.h"

#include <gtest/gtest.h>

// There is no renderer to compile the programs, so the values for them must be saved as they are.
TEST(ShaderPass, SavesProgramValuesUnchangedWithoutARenderer)
{
    CInstallation files;
    {
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        const CMwNodRef<CPlugShaderPass> pass = new CPlugShaderPass;
        EXPECT_TRUE(Member<bool>(*pass, "IsValid"));
        // Only Fid is set and Source stays null, so the pass is saved with a reference to the
        // file. The file itself is written further down.
        pass->Stages[CPlugShaderPass::kVertex].Fid = files->CreateFidByPath(u":data:\\Water.VHlsl.txt");
        pass->Stages[CPlugShaderPass::kVertex].Params = { { CMwId("Waves"), 4, 1, 1, 1 } };
        // The parameter takes 1 value from register 1 on, which just fits the 2 registers here.
        // Register 0 is there so that a value moved to the front would be noticed.
        pass->Stages[CPlugShaderPass::kVertex].Constants = { {}, { 1, 2, 3, 4 } };
        pass->SkipSamplers = { CMwId("Foam") };
        shader->Passes = { pass };
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Water.Shader.Kvz", *shader));
    }
    files.Disk.Write("app/Water.VHlsl.txt", "float4 Waves;");
    // The second run loads what the first one saved after loading, so it shows whether loading
    // changes what is saved.
    for (int run = 0; run < 2; ++run) {
        files.Restart();
        const CMwNodRef<CPlugShaderApply> shader =
            LoadNodRefFromFid<CPlugShaderApply>(*files->GetFidByPath(u":data:\\Water.Shader.Kvz"));
        ASSERT_TRUE(shader && shader->Passes.size() == 1);
        const CPlugShaderPass::SStage& vertex = shader->Passes[0]->Stages[CPlugShaderPass::kVertex];
        ASSERT_TRUE(vertex.Fid);
        EXPECT_EQ(vertex.Fid->FileName, u"Water.VHlsl.txt");
        EXPECT_EQ(vertex.Params[0].Name, CMwId("Waves"));
        EXPECT_EQ(vertex.Constants[1], GmVec4(1, 2, 3, 4));
        // The program was refused, so ResolvePrograms did not rearrange the values checked above.
        EXPECT_FALSE(Member<bool>(*shader->Passes[0], "IsValid"));
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Water.Shader.Kvz", *shader));
    }
}

TEST(Material, RefersToTheFilesOfItsShaders)
{
    CInstallation files;
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Stone.Shader.Kvz",
                                                 *CMwNodRef<CPlugShaderApply>(new CPlugShaderApply)));
    CSystemFid* fid = files->GetFidByPath(u":data:\\Stone.Shader.Kvz");
    {
        // The shader is loaded from its file, so that the material refers to this file and does
        // not store the shader itself.
        const CMwNodRef<CPlugShaderApply> shader = LoadNodRefFromFid<CPlugShaderApply>(*fid);
        const CMwNodRef<CPlugMaterial> base = new CPlugMaterial(shader.Get()), material = new CPlugMaterial;
        // The base is saved first, so that its file exists when the material that builds on it is
        // saved.
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Stone.Material.Kvz", *base));
        material->SetBaseMaterial(base.Get());
        ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Wall.Material.Kvz", *material));
    }
    // The block above has ended, so its references no longer keep the saved nodes alive.
    files.Restart();
    const CMwNodRef<CPlugMaterial> material =
        LoadNodRefFromFid<CPlugMaterial>(*files->GetFidByPath(u":data:\\Wall.Material.Kvz"));
    ASSERT_TRUE(material && material->GetShader());
    // Wall has no shader of its own. It gets this one through its base, Stone.Material.
    EXPECT_EQ(material->GetShader()->Fid->GetMaster().FileName, u"Stone.Shader.Kvz");
}

// A loaded material can show both of its shaders, whichever it showed when it was saved.
TEST(Material, SwitchesBetweenDayAndNight)
{
    for (bool isDayStored : { false, true }) {
        CInstallation files;
        for (const char16_t* name : { u":data:\\Day.Kvz", u":data:\\Night.Kvz" })
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *CMwNodRef<CPlugShaderApply>(new CPlugShaderApply)));
        {
            const CMwNodRef<CPlugShaderApply> day =
                isDayStored ? CMwNodRef<CPlugShaderApply>(new CPlugShaderApply)
                            : LoadNodRefFromFid<CPlugShaderApply>(*files->GetFidByPath(u":data:\\Day.Kvz"));
            const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(day.Get());
            const_cast<CPlugMaterial::SEntry&>(material->GetShaderEntries()[0]).Night.Fid =
                files->GetFidByPath(u":data:\\Night.Kvz"); // CPlugMaterial has no function that sets Night.Fid
            material->SelectVariant(true);
            ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u":data:\\Sky.Material.Kvz", *material));
        }
        files.Restart();
        const CMwNodRef<CPlugMaterial> material =
            LoadNodRefFromFid<CPlugMaterial>(*files->GetFidByPath(u":data:\\Sky.Material.Kvz"));
        ASSERT_TRUE(material);
        // Day comes up twice, to show that it can also be selected again after night.
        for (bool isNight : { false, true, false }) {
            material->SelectVariant(isNight);
            const CPlugShader* const shader = material->GetShader();
            ASSERT_TRUE(shader);
            const CFastStringInt file = shader->Fid ? shader->Fid->GetMaster().FileName : u"";
            EXPECT_EQ(ToUtf8(file), isNight ? "Night.Kvz" : isDayStored ? "" : "Day.Kvz");
        }
    }
}
