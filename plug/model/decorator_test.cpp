/*
 * Tests how decorators change a small solid. The fixture builds the solid and a decorator for its
 * wall; each test sets conditions or files on that decorator, applies the list at some level and
 * examines the wall, the roof or the root. The tests that use files work in a temporary
 * CInstallation, because materials and lights are loaded through their Fid.
 */
#include "plug/model/decorator.h"

#include "plug/geometry/solid.h"
#include "plug/geometry/tree_light.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_apply.h"
#include "tests/installation.h"
#include "tests/surfaces.h"

#include <gtest/gtest.h>

namespace {

// A root with a wall, which is decorated, and a roof.
class Decorator : public testing::Test {
protected:
    Decorator()
    {
        m_Solid.SetTree(m_Root);
        m_Root->Name = CMwId("Root");
        m_Wall->Name = m_OfWall->TreeId = CMwId("Wall");
        // A null entry and a decorator without a TreeId come before the real one, so each test
        // also shows that they do no harm.
        m_Decorator.TreeDecorators = { nullptr, new CPlugDecoratorTree, m_OfWall };
    }

    CPlugSolid m_Solid;
    CPlugDecoratorSolid m_Decorator;
    // This pointer and m_Root own nothing. The constructor hands the objects to m_Decorator and
    // m_Solid, which keep them alive.
    CPlugDecoratorTree* const m_OfWall = new CPlugDecoratorTree;
    CPlugTree* const m_Root = new CPlugTree;
    const CMwNodRef<CPlugVisualIndexedTriangles> m_Visual = MakeSurface(1, 1, [](float u, float v) {
        return GmVec3{ u, v, 0 };
    });
    // Must be declared after m_Root and m_Visual, which the initializers use. The references keep
    // both trees alive when a decorator removes them from the root. Wall and roof share one
    // visual.
    const CMwNodRef<CPlugTree> m_Wall = m_Root->AddVisualChild(m_Visual.Get()),
                               m_Roof = m_Root->AddVisualChild(m_Visual.Get());
};

} // namespace

TEST_F(Decorator, VisibleCondShowsTheTreeAtItsQualityLevels)
{
    // Indexed by the number of the condition; each text lists the levels at which the wall shows.
    // The last entry is one past Always and stands for an unknown condition, which is never met.
    // The roof remains visible, so Apply does not move on to a higher level and blur the result.
    const char* const levels[] = { "", "0", "01", "1", "12", "2", "012", "" };
    for (u32 condition = 0; condition < std::size(levels); ++condition) {
        m_OfWall->VisibleCond = EBoolCond(condition);
        std::string shown;
        for (s32 level = 0; level < 3; ++level) {
            m_Decorator.Apply(m_Solid, level);
            if (m_Wall->Flags.IsVisible) shown += char('0' + level);
        }
        EXPECT_EQ(shown, levels[condition]) << condition;
    }
}

TEST_F(Decorator, TreeIsVisibleButNotCollidableByDefault)
{
    // Starts from the opposite of what is expected, so that the decorator has to set each flag.
    m_Wall->Flags.IsVisible = m_Wall->Flags.IsShadowCaster = false;
    m_Wall->Flags.IsCollidable = true;
    m_Decorator.Apply(m_Solid, 0);
    EXPECT_TRUE(m_Wall->GetParent() && m_Wall->Flags.IsVisible && m_Wall->Flags.IsShadowCaster);
    EXPECT_FALSE(m_Wall->Flags.IsCollidable);

    m_OfWall->ShadowCasterCond = EBoolCond::Never;
    // The order matters: the setting is static, and ending with true restores its default for the
    // other tests.
    for (const bool usesCondition : { false, true }) {
        CPlugDecoratorSolid::s_UsesShadowCasterCond = usesCondition;
        m_Decorator.Apply(m_Solid, 0);
        EXPECT_EQ(m_Wall->Flags.IsShadowCaster, !usesCondition);
    }
}

TEST_F(Decorator, RaisesTheLevelUntilSomethingShows)
{
    // With the roof hidden, the wall decides alone whether something shows. Level 0 hides it, so
    // Apply goes on to level 1, where MediumOnly is met. Level 2 has no higher one to try, so
    // there the wall stays hidden.
    m_Roof->Flags.IsVisible = false;
    m_OfWall->VisibleCond = EBoolCond::MediumOnly;
    m_Decorator.Apply(m_Solid, 0);
    EXPECT_TRUE(m_Wall->Flags.IsVisible);
    m_Decorator.Apply(m_Solid, 2);
    EXPECT_FALSE(m_Wall->Flags.IsVisible);
}

TEST_F(Decorator, RemovesTreesButNotTheRoot)
{
    m_OfWall->ExistCond = EBoolCond::HighOnly;
    m_Decorator.Apply(m_Solid, 0);
    // Only the roof is left.
    EXPECT_EQ(m_Root->GetChilds().size(), 1u);
    // The root has no parent to be taken from, so it stays in the solid and just loses its flags.
    m_OfWall->TreeId = m_Root->Name;
    m_OfWall->ExistCond = EBoolCond::Never;
    m_Decorator.Apply(m_Solid, 0);
    EXPECT_FALSE(m_Solid.GetTree()->Flags.IsVisible || m_Solid.GetTree()->Flags.IsShadowCaster);
}

TEST_F(Decorator, CollisionSurfaceSkipsInvalidTriangles)
{
    m_OfWall->TransformVisualToSurface = true;
    // 0, 1, 99 forms a triangle with a vertex that does not exist, and the last 2 belongs to no
    // complete triangle. Both must be ignored, which leaves the two triangles of the square.
    for (const u16 index : { 0, 1, 99, 2 }) m_Visual->GetIndices().push_back(index);
    m_Decorator.Apply(m_Solid, 0);
    EXPECT_EQ(static_cast<GmSurfMesh*>(m_Wall->Surface->GetGmSurf())->Triangles.size(), 2u);
    // The root becomes collidable as the wall's parent. The roof has the same visual but no
    // decorator, so it does not.
    EXPECT_TRUE(m_Wall->Flags.IsCollidable && m_Root->Flags.IsCollidable && !m_Roof->Flags.IsCollidable);
}

TEST_F(Decorator, TakesMaterialAndLightFromTheirFiles)
{
    CInstallation installation;
    // Writes the object into the data folder and returns its file.
    const auto save = [&](const char16_t* name, CMwNodRef<CMwNod> nod) {
        EXPECT_TRUE(CSystemArchiveNod::SaveNodToFile(name, *nod, installation->GetDataFolder()));
        return installation->GetDataFolder()->GetFidByPath(name);
    };
    CSystemFid *const material = save(u"Brick.Material.kvz", new CPlugMaterial), *const light = save(
                                                                                     u"Lamp.kvz", new CPlugTreeLight);
    // Each file holds the wrong class on purpose: nothing may be loaded from it, and the tree must
    // stay unchanged.
    m_OfWall->Material = light;
    m_OfWall->TreeLight = material;
    m_Decorator.Apply(m_Solid, 0);
    EXPECT_TRUE(!m_Wall->Material && m_Wall->GetChilds().empty());

    m_OfWall->Material = material;
    m_OfWall->TreeLight = light;
    m_OfWall->VisibleApplyOnChilds = true;
    // The second round must add a second light. It would get the first one again if the file were
    // still linked to it.
    for (u32 i = 0; i < 2; ++i) m_Decorator.Apply(m_Solid, 0);
    EXPECT_EQ(m_Wall->Material->Fid, material);
    ASSERT_EQ(m_Wall->GetChilds().size(), 2u);
    // The wall is visible and passes this on to its children, but lights are excepted. The
    // decorator must also have let go of its material.
    EXPECT_FALSE(m_Wall->GetChilds()[1]->Flags.IsVisible || m_OfWall->Material.Nod);
}

TEST_F(Decorator, DoesNotPackTreesWhoseImageAParameterChose)
{
    CInstallation installation;
    CSystemFids& data = *installation->GetDataFolder();
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->BitmapApply.emplace_back(new CPlugBitmapApply)->Name = CMwId("Diffuse");
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial(shader.Get());
    // The material needs a file, because the parameters belong to its Fid.
    ASSERT_TRUE(CSystemArchiveNod::SaveNodToFile(u"Wall.Material.kvz", *material, &data));
    CSystemFid* const poster = data.GetOrCreateFidByPath(u"Poster.dds");
    // A parameter for another sampler and one without a picture must have no effect. The case that
    // sets the flag comes last, because Apply never clears it.
    const struct {
        const char* Sampler;
        CSystemFid* Picture;
        bool IsApart;
    } cases[] = { { "Normal", poster, false }, { "Diffuse", nullptr, false }, { "Diffuse", poster, true } };
    for (const auto& [sampler, picture, isApart] : cases) {
        // Needed in each round, because Apply releases the decorator's material at its end.
        m_OfWall->Material.Set(material.Get());
        material->Fid->Parameters.SetParam(SPlugParamBitmap(CMwId(sampler), picture));
        m_Decorator.Apply(m_Solid, 0);
        EXPECT_EQ(bool(m_Wall->Flags.UseRenderBefore), isApart) << sampler;
    }
}
