/*
 * Registers the corpus classes, creates the constants of a corpus on demand, and finds its water
 * plane among the trees of its item.
 */
#include "hms/corpus.h"

#include "hms/item.h"
#include "hms/render_uses.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/shader.h"

// clang-format off
MW_CLASS_TABLE(CHmsCorpus) = {
    .ClassId = 0x06002000,
    .Factory = MwNew<CHmsCorpus>,
    .Members = {NODE(Item, CHmsItem, .Access = kRead)},
};

MW_CLASS_TABLE(CHmsCorpus2d) = {
    .ClassId = 0x06025000,
    .Factory = MwNew<CHmsCorpus2d>,
    .Members = {FIELD(ClipRectIndex), FIELD(In3dQuadIndex)},
};
// clang-format on

CHmsSolidVisCst_Static& CHmsCorpus::GetVisCst()
{
    if (!VisCst) VisCst = std::make_unique<CHmsSolidVisCst_Static>();
    return *VisCst;
}

std::optional<GmPlane> CHmsCorpus::GetWaterPlane() const
{
    constexpr u32 kPlaneY = 2;
    if (!Item || !Item->GetTree()) return {};
    for (const CPlugTree* tree : Item->GetTree()->GetHierarchy()) {
        // A tree without a visual is skipped first, because the visual's box is needed below.
        if (!tree->Visual || !SHmsSampledRenderKinds(*tree).Has(CPlugBitmapRender::Water)) continue;
        if (tree->GetShader()->RenderFlags2.VertexSpace != kPlaneY) continue;
        // The constant is the negated height: a center at y = 5 gives the plane y - 5 = 0. The
        // plane then goes from the tree to its ancestor and on through the corpus's Location.
        GmPlane plane{ { 0, 1, 0 }, -tree->Visual->GetBBox().Center.y };
        return plane.Transform(tree->GetLocationToAncestor()).Transform(Location);
    }
    return {};
}
