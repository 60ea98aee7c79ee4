/*
 * Applies a function to a tree or a visual in each frame, with the normed time of the player as
 * its input. SetOwner() looks up the target by TreeId, and the base class watches it without
 * keeping it alive. Start() therefore refuses to run without a function, and Run() checks both
 * again, since either can go away later.
 */
#include "motion/tracks/tree.h"

#include "core/chunk_rows.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"

// clang-format off
MW_CLASS_TABLE(CMotionTrackTree) = {
    .ClassId = 0x08042000,
    .Factory = MwNew<CMotionTrackTree>,
    .Members = {
        VALUE(CPlugTree*, Tree, .Access = kRead, GET(GetTree)),
        NODE(FuncTree, CFuncTree),
    },
    .Chunks = {{0x000, kSaved, STORES(it.FuncTree, it.TreeId)}},
};

MW_CLASS_TABLE(CMotionTrackVisual) = {
    .ClassId = 0x08040000,
    .Factory = MwNew<CMotionTrackVisual>,
    .Members = {
        VALUE(CPlugVisual*, Visual, .Access = kRead, GET(GetVisual)),
        NODE(FuncVisual, CFuncVisual),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.FuncVisual)},
        {0x001, kSaved, STORES(it.FuncVisual, it.TreeId)},
    },
};
// clang-format on

void CMotionTrackTree::SetTree(CPlugTree* tree) { SetDrivenNod(tree); }
// The cast holds because only SetTree() sets the driven node of this class.
CPlugTree* CMotionTrackTree::GetTree() const { return static_cast<CPlugTree*>(GetDrivenNod()); }

void CMotionTrackTree::Start()
{
    if (FuncTree && GetTree()) CMotionTrack::Start();
}

void CMotionTrackTree::SetOwner(SMotionSceneObject* owner)
{
    CMotionTrack::SetOwner(owner);
    // If the solid has no such tree, this clears the old one. Without a TreeId, a tree given to
    // SetTree() is kept.
    if (owner && TreeId.IsAssigned()) SetTree(owner->FindTree(TreeId));
}

void CMotionTrackTree::Run()
{
    if (FuncTree && GetTree()) FuncTree->Apply(GetNormedValue(), *GetTree(), m_State);
}

void CMotionTrackVisual::SetVisual(CPlugVisual* visual) { SetDrivenNod(visual); }
CPlugVisual* CMotionTrackVisual::GetVisual() const { return static_cast<CPlugVisual*>(GetDrivenNod()); }

void CMotionTrackVisual::Start()
{
    // A TreeId is enough to start, even if no visual was found; Run() does nothing until there is
    // one.
    if (FuncVisual && (GetVisual() || TreeId.IsAssigned())) CMotionTrack::Start();
}

void CMotionTrackVisual::SetOwner(SMotionSceneObject* owner)
{
    CMotionTrack::SetOwner(owner);
    if (!owner || !TreeId.IsAssigned()) return;
    const CPlugTree* const tree = owner->FindTree(TreeId);
    // A tree that is missing or has no visual clears the visual of an earlier owner.
    SetVisual(tree ? tree->Visual.Get() : nullptr);
}

std::optional<float> CMotionTrackVisual::GetPeriod() const
{
    return FuncVisual ? FuncVisual->Period : std::optional<float>();
}

void CMotionTrackVisual::Run()
{
    if (FuncVisual && GetVisual()) FuncVisual->Apply(GetNormedValue(), *GetVisual(), m_State);
}
