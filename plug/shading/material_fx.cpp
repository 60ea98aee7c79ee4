/*
 * Holds the effects that a material can apply to the trees that show it. Flags are passed on to a
 * tree and its visual, fur rewrites the triangle order and vertex colours of a mesh, and other
 * effects are mainly stored values. CPlugMaterialFxs groups effects and forwards calls to each of
 * them through GetEffects. Its inner lists are dissolved right after reading, so the forwarding
 * does not have to descend into them.
 */
#include "plug/shading/material_fx.h"

#include "core/bits.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CPlugMaterialFx) = {
    .ClassId = 0x0907A000,
};

MW_CLASS_TABLE(CPlugMaterialFxFlags) = {
    .ClassId = 0x0907B000,
    .Factory = MwNew<CPlugMaterialFxFlags>,
    .Chunks = {
        {0x000, kSaved, [](Self& fx, CClassicArchive& archive) { DoBits(archive, &fx.FxFlags); }},
    },
};

MW_CLASS_TABLE(CPlugMaterialFxFur) = {
    .ClassId = 0x0907C000,
    .Factory = MwNew<CPlugMaterialFxFur>,
    .Members = {
        FIELD(ShellCount),
        FIELD(ShellThick),
        FIELD(ShellLowRGB),
        FIELD(ShellLowAlpha),
        FIELD(ShellHighRGB),
        FIELD(ShellHighAlpha),
        FIELD(FenceCount),
        FIELD(FenceHeight),
        NODE(FenceBitmap, CPlugBitmap),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& fur, CClassicArchive& archive) {
            // This form has no colours, so the four fields for them keep their values. Chunk 0x002
            // holds the same two numbers and the colours, and is the one that is written.
            archive.DoNat32(&fur.ShellCount);
            archive.DoReal(&fur.ShellThick);
        }},
        {0x001, kSaved, [](Self& fur, CClassicArchive& archive) {
            archive.DoNat32(&fur.FenceCount);
            archive.DoReal(&fur.FenceHeight);
            archive.DoNodRef(&fur.FenceBitmap);
        }},
        {0x002, kSaved, [](Self& fur, CClassicArchive& archive) {
            archive.DoNat32(&fur.ShellCount);
            archive.DoReal(&fur.ShellThick);
            fur.ShellLowRGB.Archive(archive);
            archive.DoReal(&fur.ShellLowAlpha);
            fur.ShellHighRGB.Archive(archive);
            archive.DoReal(&fur.ShellHighAlpha);
        }},
    },
};

MW_CLASS_TABLE(CPlugMaterialFxs) = {
    .ClassId = 0x0907D000,
    .Factory = MwNew<CPlugMaterialFxs>,
    .Members = { NODE(MaterialFxs, CPlugMaterialFx, .Access = kReadWrite | kAdd | kRemove, ADD(Add)) },
    .Chunks = {
        {0x000, kSaved, [](Self& fxs, CClassicArchive& archive) {
            archive.DoUnversionedNodList(&fxs.MaterialFxs);
            // Done only when reading, once the whole list is there. Writing stores the elements as
            // they stand.
            if (!archive.IsWriting) fxs.ReplaceListsByTheirEffects(archive);
        }},
    },
};

MW_CLASS_TABLE(CPlugMaterialFxDynaBump) = {
    .ClassId = 0x09081000,
    .Factory = MwNew<CPlugMaterialFxDynaBump>,
    .Members = {
        FIELD(IsCollidable),
        FIELD(SpeedMaxIntens),
        FIELD(MaxIntens),
        FIELD(Inter1SizeX),
        FIELD(Inter1SizeZ),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& bump, CClassicArchive& archive) {
            // Each later chunk repeats these fields and appends new ones. Fields that a chunk
            // lacks keep the values they had.
            archive.DoReal(&bump.SpeedMaxIntens);
            archive.DoReal(&bump.MaxIntens);
        }},
        {0x001, kReadOnly, [](Self& bump, CClassicArchive& archive) {
            archive.DoReal(&bump.SpeedMaxIntens);
            archive.DoReal(&bump.MaxIntens);
            archive.DoBool(&bump.IsCollidable);
        }},
        {0x002, kSaved, [](Self& bump, CClassicArchive& archive) {
            archive.DoReal(&bump.SpeedMaxIntens);
            archive.DoReal(&bump.MaxIntens);
            archive.DoBool(&bump.IsCollidable);
            archive.DoReal(&bump.Inter1SizeX);
            archive.DoReal(&bump.Inter1SizeZ);
        }},
    },
};

MW_CLASS_TABLE(CPlugMaterialFxDynaMobil) = {
    .ClassId = 0x09082000,
    .Factory = MwNew<CPlugMaterialFxDynaMobil>,
};

MW_CLASS_TABLE(CPlugMaterialFxGenCV) = {
    .ClassId = 0x0908C000,
    .Factory = MwNew<CPlugMaterialFxGenCV>,
    .Members = {
        FIELD(DeltaYMax),
        FIELD(DeltaYMin),
        NODE(MaterialToRayCasts, CPlugMaterial),
    },
};
// clang-format on

void CPlugMaterialFxFlags::ApplyToTree(CPlugTree& tree)
{
    FxFlags.ApplyToTree(tree);
    // The visual is only touched if the tree has a shader too, because the shader tells which
    // vertex data is required.
    if (tree.Visual && tree.GetShader()) FxFlags.ApplyToVisual(*tree.Visual, tree.GetShader()->GetVertexRequirements());
}

// Takes the red of the vertex colours as the height within the fur, from 0 at the bottom to 1 at
// the top. Triangles are sorted by it, and then the colours are replaced by a blend of the low and
// high shell colours. This uses up the input: a second call on the same visual would take the
// blended red for the height.
void CPlugMaterialFxFur::BuildForTree(CPlugTree& tree)
{
    auto* const visual = NodAs<CPlugVisualIndexedTriangles>(tree.Visual.Get());
    if (!ShellCount || !visual) return;
    const std::span<SPlugVisual3DVertex> vertices = visual->GetVertexArray();

    struct STriangle {
        float Shell;
        u16 Indices[3];
    };
    std::vector<STriangle> triangles;
    // A reference to the visual's own indices, so the sorted triangles are written straight back
    // into the mesh.
    CFastBuffer<u16>& indices = visual->GetIndices();
    if (std::ranges::any_of(indices, [&](u16 index) { return index >= vertices.size(); }))
        return; // the vertices lie in streams, and not in `vertices`
    // One or two indices left over at the end form no triangle and stay in place: of 8 indices,
    // the last two are not moved.
    for (size_t i = 0; i + 3 <= indices.size(); i += 3) {
        // The first vertex decides for the whole triangle. With a ShellCount of 8, a red of 0.3
        // gives 2.4 and so shell 2; a red of 1.2 gives 10, which is clamped to 8.
        const float shell = std::nearbyint(float(ShellCount) * vertices[indices[i]].Color.x);
        triangles.push_back(
            { std::clamp(shell, 0.f, float(ShellCount)), { indices[i], indices[i + 1], indices[i + 2] } });
    }
    // Puts lower shells before higher ones in drawing order. The sort is stable, so triangles of
    // the same shell keep their order.
    std::ranges::stable_sort(triangles, {}, &STriangle::Shell);
    for (size_t i = 0; i < triangles.size(); ++i)
        std::ranges::copy(triangles[i].Indices, indices.begin() + ptrdiff_t(3 * i));

    const GmVec4 low = { ShellLowRGB.r, ShellLowRGB.g, ShellLowRGB.b, ShellLowAlpha };
    const GmVec4 high = { ShellHighRGB.r, ShellHighRGB.g, ShellHighRGB.b, ShellHighAlpha };
    // Must come after the loop over the triangles, which still needs the original red. A red of
    // 0.25 between alphas of 1 and 0 gives an alpha of 0.75.
    for (SPlugVisual3DVertex& vertex : vertices) vertex.Color.SetLerp(low, high, vertex.Color.x);
    // Both the indices and the vertices have changed, and each has its own mark.
    visual->MarkIndexationChanged();
    visual->MarkChanged();
}

// Replaces each inner list of effects by the effects in it, because a list that held itself would never end. A file may
// name the same inner list many times: its effects are taken over once.
void CPlugMaterialFxs::ReplaceListsByTheirEffects(CClassicArchive& archive)
{
    std::unordered_set<const CPlugMaterialFx*> taken;
    // The old elements are moved out, so the member can be filled again while they are walked
    // through. They also keep the effects alive until the loop ends.
    for (const auto& fx : std::exchange(MaterialFxs, {})) {
        const auto* const list = NodAs<CPlugMaterialFxs>(fx.Get());
        if (!list) {
            // Effects that stand directly in the list are not entered in `taken`, so their repeats
            // are kept. For example, A, A, L, L with A and B in L becomes A, A, A, B.
            if (fx) MaterialFxs.push_back(fx);
            continue;
        }
        if (!taken.insert(list).second) continue;
        const auto& inner = list->MaterialFxs;
        // Charged before anything is copied, for all elements of the inner list, even those that
        // turn out to be repeats or null.
        archive.TakeFromBudget(inner.size() * (sizeof inner[0] + sizeof(void*) * 4));
        std::ranges::copy_if(inner, std::back_inserter(MaterialFxs),
                             [&](const auto& each) { return each && taken.insert(each.Get()).second; });
    }
}

// Nulls and lists are ignored without notice. This keeps added elements in line with what
// ReplaceListsByTheirEffects leaves after reading.
void CPlugMaterialFxs::Add(CPlugMaterialFx* fx)
{
    if (fx && !fx->IsKindOf(ClassInfo.ClassId)) MaterialFxs.push_back(fx);
}

// Returns the effects without the nulls and lists that tools can put among the elements.
std::vector<CPlugMaterialFx*> CPlugMaterialFxs::GetEffects() const
{
    // The result holds plain pointers, which are good only as long as something else, such as the
    // list, keeps the effects.
    std::vector<CPlugMaterialFx*> effects;
    for (const auto& fx : MaterialFxs)
        if (fx && !fx->IsKindOf(ClassInfo.ClassId)) effects.push_back(fx.Get());
    return effects;
}

// Joins the bits of all effects, so a set bit means that at least one effect has that kind. An
// empty list gives 0.
u32 CPlugMaterialFxs::GetKindMask() const
{
    u32 mask = 0;
    for (const CPlugMaterialFx* fx : GetEffects()) mask |= fx->GetKindMask();
    return mask;
}

void CPlugMaterialFxs::ApplyToTree(CPlugTree& tree)
{
    for (CPlugMaterialFx* fx : GetEffects()) fx->ApplyToTree(tree);
}

void CPlugMaterialFxs::BuildForTree(CPlugTree& tree)
{
    for (CPlugMaterialFx* fx : GetEffects()) fx->BuildForTree(tree);
}

// The first effect with the kDynamic bit decides. It is asked for its dynamic effect rather than
// returned itself, and later ones are not tried even if it answers null.
CPlugMaterialFx* CPlugMaterialFxs::GetDynamicFx()
{
    for (CPlugMaterialFx* fx : GetEffects())
        if (fx->GetKindMask() & kDynamic) return fx->GetDynamicFx();
    return nullptr;
}
