/*
 * Adapts a solid to a level of quality. CPlugDecoratorSolid::Apply finds the tree for each
 * decorator by its id and lets CPlugDecoratorTree::Apply change material, light, visibility,
 * shadows and collision there. If nothing shows afterwards, it starts over one level higher, and
 * at the end it lets go of what was loaded. The class tables at the top define how both classes
 * are stored: older chunks can still be read, the newest is the one that is saved.
 */
#include "plug/model/decorator.h"

#include "core/chunk_rows.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree_light.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/physics/surface.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/load_parameters.h"
#include "plug/shading/material.h"
#include "plug/shading/shader.h"

// Runs of fields that several chunks store in the same order. Changing the order or adding a field
// here would change the layout of each chunk that uses the macro, so a new field needs a new
// chunk. Fields that an old chunk lacks keep their defaults: 0x006 has no ExistCond, which stays
// Always.
#define FILES it.Material, it.TreeLight
#define SHOWING                                                                                                        \
    it.VisibleCond, it.VisibleApplyOnChilds, it.ShadowCasterCond, it.ShadowCasterApplyOnChilds,                        \
        it.TransformVisualToSurface

// clang-format off
MW_CLASS_TABLE(CPlugDecoratorTree) = {
    .ClassId = 0x090A2000,
    .Factory = MwNew<CPlugDecoratorTree>,
    .Members = {
        FIELD(TreeId),
        NODE(Material, CPlugMaterial),
        NODE(TreeLight, CPlugTreeLight),
        FIELD(ExistCond),
        FIELD(VisibleCond),
        FIELD(VisibleApplyOnChilds),
        FIELD(ShadowCasterCond),
        FIELD(ShadowCasterApplyOnChilds),
        FIELD(TransformVisualToSurface),
        FIELD(CollidableCond),
        FIELD(NoLocation),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.TreeId, it.Material, FidNodRef<CMwNod>())},
        {0x001, kReadOnly, STORES(bool(), it.TransformVisualToSurface)},
        {0x002, kReadOnly, STORES(it.TreeId, FILES, bool(), it.TransformVisualToSurface)},
        {0x003, kReadOnly, STORES(it.TreeId, FILES, bool(), bool(), it.TransformVisualToSurface)},
        {0x004, kReadOnly, STORES(it.TreeId, u32(), FILES, bool(), bool(), it.TransformVisualToSurface)},
        {0x005, kReadOnly, STORES(it.TreeId, u32(), FILES, bool(), bool(), it.TransformVisualToSurface)},
        {0x006, kReadOnly, STORES(it.TreeId, FILES, SHOWING)},
        {0x007, kReadOnly, STORES(it.TreeId, FILES, it.ExistCond, SHOWING)},
        {0x008, kReadOnly, STORES(it.TreeId, FILES, it.ExistCond, SHOWING, it.NoLocation)},
        {0x009, kSaved, STORES(it.TreeId, FILES, it.ExistCond, SHOWING, it.NoLocation, it.CollidableCond)},
    },
};

// Additions through the member go to AddTreeDecorator, which ignores duplicates.
MW_CLASS_TABLE(CPlugDecoratorSolid) = {
    .ClassId = 0x090A3000,
    .Factory = MwNew<CPlugDecoratorSolid>,
    .Members = {
        NODE(TreeDecorators, CPlugDecoratorTree, .Access = kReadWrite | kAdd | kRemove, .ElementName = "TreeDecorator",
             ADD(AddTreeDecorator)),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(archive.DoNodList(&it.TreeDecorators))},
    },
};
// clang-format on

namespace {

// The last level, where the search for a level that shows something ends.
constexpr s32 kHighLevel = 2;

// Keeps a tree from being merged with others into one mesh if `parameters` replace a bitmap of its shader. They belong
// to the file of the tree's material.
void MatchFidParameters(CPlugTree& tree, const CSystemFidParameters& parameters)
{
    if (!tree.GetShader()) return;
    for (const auto& sampler : tree.GetShader()->BitmapApply) {
        // A parameter counts if it has the name of one of the shader's samplers and also holds a
        // value.
        const auto* chosen = sampler ? parameters.GetParam<SPlugParamBitmap>(sampler->Name.Value) : nullptr;
        if (chosen && chosen->Value) tree.Flags.UseRenderBefore = true;
    }
}

void AddLight(CPlugTree& tree, CSystemFid& file)
{
    // Null if the file does not hold a light, and then the tree stays as it is.
    const CMwNodRef<CPlugTreeLight> light = LoadNodRefFromFid<CPlugTreeLight>(file);
    if (!light) return;
    if (light->Fid) light->Fid->UnlinkNod(); // otherwise the next load of the file would return the same light
    tree.AddChild(light.Get());
}

// Takes a tree out of its parent. A tree without a parent stays, but can neither be seen nor collided with.
void Remove(CPlugTree& tree)
{
    // The flags are cleared first, because leaving the parent may destroy the tree.
    tree.Flags.IsVisible = tree.Flags.IsShadowCaster = tree.Flags.IsCollidable = false;
    if (tree.GetParent()) tree.GetParent()->DeleteChild(&tree);
}

// Looks at the root and its direct children, no deeper. A root without children counts as showing
// nothing.
bool ShowsSomething(const CPlugTree& root)
{
    const auto isVisible = [](const auto& child) { return child->Flags.IsVisible; };
    return root.Flags.IsVisible && std::ranges::any_of(root.GetChilds(), isVisible);
}

} // namespace

// For example, LowAndMedium is met at levels 0 and 1. A level outside 0 to 2 meets nothing but
// Always, and an unknown condition is never met.
bool CPlugDecoratorTree::IsCondMet(s32 level, EBoolCond condition)
{
    using enum EBoolCond;
    if (condition == Always) return true;
    if (level == 0) return condition == LowOnly || condition == LowAndMedium;
    if (level == 1) return condition == LowAndMedium || condition == MediumOnly || condition == MediumAndHigh;
    return level == kHighLevel && (condition == MediumAndHigh || condition == HighOnly);
}

// The steps depend on their order: the light must be in the tree before the flags are passed down,
// and nothing may touch the tree once it has been removed. Each call adds another light.
void CPlugDecoratorTree::Apply(CPlugTree& tree, s32 level)
{
    // A tree without a visual has no use for a material, so the file is not even loaded.
    if (CPlugMaterial* const material = tree.Visual ? Material.GetOrLoad() : nullptr) {
        tree.SetMaterial(material);
        // Has to follow SetMaterial, because it examines the shader that the tree has now.
        if (material->Fid) MatchFidParameters(tree, material->Fid->Parameters);
    }
    if (TreeLight.Fid) AddLight(tree, *TreeLight.Fid);
    if (!IsCondMet(level, ExistCond)) return Remove(tree);

    const bool isVisible = IsCondMet(level, VisibleCond);
    const bool castsShadow =
        CPlugDecoratorSolid::s_UsesShadowCasterCond ? IsCondMet(level, ShadowCasterCond) : isVisible;
    tree.Flags.IsVisible = isVisible;
    tree.Flags.IsShadowCaster = castsShadow;
    // Lights never become visible or cast shadows here, whatever the conditions say. Without the
    // ApplyOnChilds flags, the trees below keep their own settings.
    for (CPlugTree* each : tree.GetHierarchy()) {
        const bool isLight = each->IsKindOf(ClassIdOf<CPlugTreeLight>);
        if (VisibleApplyOnChilds) each->Flags.IsVisible = isVisible && !isLight;
        if (ShadowCasterApplyOnChilds) each->Flags.IsShadowCaster = castsShadow && !isLight;
    }

    const auto* const triangles = dynamic_cast<CPlugVisualIndexedTriangles*>(tree.Visual.Get());
    CMwNodRef<CPlugSurface> surface;
    if (TransformVisualToSurface && triangles) surface = CPlugDecoratorSolid::CreateSurfaceFromVisual(*triangles);
    // If no surface could be made, the tree keeps the one it had.
    if (surface) tree.Surface = surface;
    tree.Flags.IsCollidable = false;
    // A new surface makes the tree collidable even if CollidableCond is Never. The ancestors get
    // the flag too, but it is not cleared from them in the other case, since another child may
    // need it.
    if (surface || IsCondMet(level, CollidableCond))
        for (CPlugTree* each = &tree; each; each = each->GetParent()) each->Flags.IsCollidable = true;
}

// Decorators run in the order of the list. Null entries and ids without a matching tree are
// skipped.
void CPlugDecoratorSolid::Apply(CPlugSolid& solid, s32 level)
{
    if (!solid.GetTree()) return;
    for (const auto& decorator : TreeDecorators)
        if (CPlugTree* const tree = decorator ? solid.FindTreeById(decorator->TreeId) : nullptr)
            decorator->Apply(*tree, level);
    // Ends at kHighLevel even if still nothing shows. The innermost call does the releasing below
    // for the whole chain.
    if (level < kHighLevel && !ShowsSomething(*solid.GetTree())) return Apply(solid, level + 1);

    // Releases the loaded materials and lights, because the next solid may need these files with other parameters.
    for (const auto& decorator : TreeDecorators) {
        if (!decorator) continue;
        // Only the loaded object goes. The reference to the file stays, so that the next Apply can
        // load it again.
        decorator->Material.Nod = nullptr;
        decorator->TreeLight.Nod = nullptr;
    }
}

CMwNodRef<CPlugSurface> CPlugDecoratorSolid::CreateSurfaceFromVisual(const CPlugVisualIndexedTriangles& visual)
{
    const auto mesh = std::make_shared<GmSurfMesh>();
    for (const GmVec3& position : visual.FindVertexData<GmVec3>(EPlugVertexUsage::Position))
        mesh->Vertices.push_back(position);
    const std::span<const u16> indices = visual.GetIndexArray();
    // Incomplete triangles at the end are ignored: 7 indices give two triangles. One with an index
    // beyond the vertices is left out as a whole.
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        if (std::ranges::max(indices.subspan(i, 3)) < mesh->Vertices.size())
            mesh->Triangles.push_back({ {}, { indices[i], indices[i + 1], indices[i + 2] } });
    if (mesh->Triangles.empty()) return {};
    mesh->Rebuild();
    const CMwNodRef<CPlugSurface> surface = new CPlugSurface;
    surface->SetGmSurf(mesh);
    return surface;
}

// Compares addresses, not ids, so several decorators may change the same tree.
void CPlugDecoratorSolid::AddTreeDecorator(CPlugDecoratorTree* decorator)
{
    if (!std::ranges::count(TreeDecorators, decorator, &CMwNodRef<CPlugDecoratorTree>::Get))
        TreeDecorators.push_back(decorator);
}
