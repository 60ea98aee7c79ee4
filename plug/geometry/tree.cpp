/*
 * Keeps a hierarchy of trees, each with an optional visual, its shading, a location and a bounding
 * box. A parent owns its children through m_Childs, while m_Parent is a plain link back, and the
 * two must change together. Boxes are computed from the children upwards, so a change low in the
 * hierarchy must be passed on to the trees above. A generator can make the visual and the children
 * of a tree; IsRooted marks the children that it did not make, which therefore have to be copied
 * and saved.
 */
#include "plug/geometry/tree.h"

#include "core/bits.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/model/tree_generation_scope.h"
#include "plug/model/tree_generator.h"
#include "plug/shading/material.h"
#include "plug/shading/shader_sprite.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CPlugTree) = {
    .ClassId = 0x0904F000,
    .Factory = MwNew<CPlugTree>,
    .Members = {
        FIELD_AS(Childs, m_Childs, .Access = kRead),
        BITS(IsVisible, Flags),
        BITS(IsCollidable, Flags),
        BITS(IsRooted, Flags),
        BITS(IsLightVolume, Flags),
        BITS(IsLightVolumeVisible, Flags),
        BITS(UseLocation, Flags),
        BITS(IsShadowCaster, Flags),
        BITS(IsFixedRatio2D, Flags),
        BITS(IsPickable, Flags),
        BITS(IsPickableVisual, Flags),
        BITS(IsPortal, Flags),
        BITS(HasModel, Flags),
        BITS(TestBBoxVisibility, Flags),
        BITS(IsCustomBBox, Flags),
        BITS(UseRenderBefore, Flags),
        FIELD(Location),
        FIELD_AS(Translation, Location.Transl),
        NODE(Visual, CPlugVisual),
        BITS(SubVisualIndex1, ShownFrames),
        BITS(SubVisualIndex2, ShownFrames),
        VALUE(float, SubVisualIndexB, .Min = 0, .Max = 1, GET(GetShownFramesBlend), SET(SetShownFramesBlend)),
        FIELD(SplitVisualIndex),
        FIELD(SplitVisualCount),
        FIELD_AS(Generator, m_Generator, SET(ReplaceGenerator)),
        NODE(Material, CPlugMaterial),
        NODE(Shader, CPlugShader, GET(GetShader), SET(SetShader)),
        NODE(Surface, CPlugSurface),
        ACTION(UpdateBBox),
        ROW(Generate, EMwParam::Action, .Access = kWrite, .Call = CallOf<&Self::GenerateAll>(&Self::GenerateAll)),
        NODE(FuncTree, CFuncTree),
        FIELD_AS(BoundingBoxCenter, BBox.Center),
        FIELD_AS(BoundingBoxHalfDiag, BBox.HalfDiag),
        VALUE(GmVec3, BoundingBoxMin, .Access = kRead, GET(GetBBoxMin)),
        VALUE(GmVec3, BoundingBoxMax, .Access = kRead, GET(GetBBoxMax)),
    },
    .Chunks = {
        {0x01A, kSaved, [](Self& tree, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) tree.ArchiveContent(archive);
        }},
    },
};
// clang-format on

CPlugTree::~CPlugTree() { DeleteChilds(); }

// Follows the parent links up from `tree`, so the cost depends on the depth and not on the number
// of trees.
bool CPlugTree::IsAncestorOrSelfOf(const CPlugTree& tree) const
{
    const CPlugTree* at = &tree;
    while (at && at != this) at = at->m_Parent;
    return at;
}

// Sets only the link to the parent; the caller has to put the tree into m_Childs. Refuses null, a
// tree that already has a parent, and this tree or one above it. Such a loop would keep the walks
// along m_Parent from ending.
bool CPlugTree::BecomeParentOf(CPlugTree* tree)
{
    if (!tree || tree->m_Parent || tree->IsAncestorOrSelfOf(*this)) return false;
    tree->m_Parent = this;
    return true;
}

// On failure nothing changes. To move a tree, first remove it from its old parent.
bool CPlugTree::AddChild(CPlugTree* child)
{
    if (!BecomeParentOf(child)) return false;
    m_Childs.push_back(child);
    return true;
}

// As no shading is passed, SetVisual makes a default shader for a visual that is not null. The new
// tree has no parent, so AddChild accepts it. The returned pointer does not own the child; the
// list does.
CPlugTree* CPlugTree::AddVisualChild(CPlugVisual* visual)
{
    CPlugTree* child = new CPlugTree;
    child->SetVisual(visual, nullptr, nullptr, true);
    AddChild(child);
    return child;
}

// Releases the child only after it has left the list, because code that is told of its destruction may look through the
// tree.
void CPlugTree::DeleteChild(CPlugTree* child)
{
    // Only direct children are found. A tree from deeper down, or from elsewhere, is left alone.
    const auto found = std::ranges::find(m_Childs, child, &CMwNodRef<CPlugTree>::Get);
    if (found == m_Childs.end()) return;
    const CMwNodRef<CPlugTree> held = child;
    child->m_Parent = nullptr;
    m_Childs.erase(found);
}

// Empties the list before any child is released, so code that runs during their destruction finds
// no children here. Children that are also held elsewhere live on without a parent and can be
// added to another tree.
void CPlugTree::DeleteChilds()
{
    const auto children = std::exchange(m_Childs, {});
    for (const auto& child : children) child->m_Parent = nullptr;
}

// Rooted children keep their order and their parent. The others are released when `children` goes
// out of scope, after the new list is complete.
void CPlugTree::DeleteNonRootedChildren()
{
    const auto children = std::exchange(m_Childs, {});
    for (const auto& child : children)
        if (child->Flags.IsRooted)
            m_Childs.push_back(child);
        else
            child->m_Parent = nullptr;
}

// Returns a copy of the list, so a caller can go through it while m_Childs changes. The pointers
// do not keep the trees alive.
std::vector<CPlugTree*> CPlugTree::GetTreesDirectlyBelow() const
{
    std::vector<CPlugTree*> trees;
    for (const auto& child : m_Childs) trees.push_back(child.Get());
    return trees;
}

// Lists this tree first and each parent before its children, with a stack in place of recursion.
// If A has the children B and D, and B has the child C, the order is A, B, C, D.
std::vector<CPlugTree*> CPlugTree::GetHierarchy()
{
    std::vector<CPlugTree*> trees, waiting = { this };
    while (!waiting.empty()) {
        CPlugTree* tree = waiting.back();
        waiting.pop_back();
        trees.push_back(tree);
        const std::vector<CPlugTree*> below = tree->GetTreesDirectlyBelow();
        // The children go onto the stack in reverse, so that the first one is taken off first.
        waiting.insert(waiting.end(), below.rbegin(), below.rend());
    }
    return trees;
}

CPlugTree* CPlugTree::FindById(CMwId name)
{
    // Without this test, an unassigned name could match the first tree that has no name.
    if (!name.IsAssigned()) return nullptr;
    const std::vector<CPlugTree*> trees = GetHierarchy();
    // If several trees share the name, the first in the order of GetHierarchy wins.
    const auto found = std::ranges::find(trees, name, &CPlugTree::Name);
    return found == trees.end() ? nullptr : *found;
}

// A material takes precedence over a shader. If both are null, the tree keeps the shading it has,
// and gets a default shader only if GetShader finds none. A null visual never causes a shader to
// be made.
void CPlugTree::SetVisual(CPlugVisual* visual, CPlugShader* shader, CPlugMaterial* material, bool adaptsShader)
{
    Visual = visual;
    if (material)
        SetMaterial(material);
    else if (shader)
        Shader = shader;
    else if (visual && !GetShader()) {
        Shader = visual->IsKindOf(ClassIdOf<CPlugVisualSprite>) ? new CPlugShaderSprite : new CPlugShaderApply;
        Shader->OnCreate();
    }
    if (visual && adaptsShader) visual->SetShaderHint(Shader.Get());
}

// Clears the material first, because SetVisual leaves it in place when it gets a shader. This can
// drop the tree's own reference to `shading`, so the caller should hold one during the call.
void CPlugTree::SetVisualAndShading(CPlugVisual& visual, CPlug& shading)
{
    Material = nullptr;
    SetVisual(&visual, dynamic_cast<CPlugShader*>(&shading), dynamic_cast<CPlugMaterial*>(&shading));
    // Vertex colours are switched on only if the shader asks for them, and switched off otherwise.
    if (const CPlugShader* shader = GetShader())
        visual.SetUseVertexColor(shader->GetVertexRequirements() & VertexFormatBit(EPlugVertexUsage::Color0));
}

// The tree's own shader has to go, because GetShader would prefer it to the material. A null
// material leaves the shader as it is.
void CPlugTree::SetMaterial(CPlugMaterial* material)
{
    Material = material;
    if (material) Shader = nullptr;
}

void CPlugTree::SetShader(CPlugShader* shader) { Shader = shader; }
// The tree's own shader hides that of the material. SetShader(nullptr) therefore brings the
// material's shader back, if there is a material.
CPlugShader* CPlugTree::GetShader() const { return Shader || !Material ? Shader.Get() : Material->GetShader(); }

void CPlugTree::SetLocation(const GmIso4& location)
{
    Location = location;
    // Without this flag, the bounding box and GetLocationToAncestor ignore Location.
    Flags.UseLocation = true;
}

// Collects the locations from the inside outwards. The location of `ancestor` itself is left out.
// If `ancestor` is null or not above this tree, the walk goes up to the root.
GmIso4 CPlugTree::GetLocationToAncestor(const CPlugTree* ancestor, bool withOwn) const
{
    GmIso4 location;
    for (const CPlugTree* tree = withOwn ? this : m_Parent; tree && tree != ancestor; tree = tree->m_Parent)
        if (tree->Flags.UseLocation) location.MultLeft(tree->Location);
    return location;
}

// The children come first, because UpdateOnlyThisBBox reads their finished boxes.
void CPlugTree::UpdateBBox()
{
    for (CPlugTree* tree : GetTreesDirectlyBelow()) tree->UpdateBBox();
    UpdateOnlyThisBBox();
}

// The resulting box includes this tree's own location, so a parent can add the boxes of its
// children as they are. It relies on those boxes being up to date. An empty box is not
// transformed, and a custom box stays untouched.
void CPlugTree::UpdateOnlyThisBBox()
{
    if (Flags.IsCustomBBox) return;
    BBox = Visual ? Visual->GetBBox() : GmBoxAligned();
    for (const CPlugTree* tree : GetTreesDirectlyBelow()) BBox.AddBox(tree->BBox);
    if (Flags.UseLocation && !BBox.IsEmpty()) BBox.Transform(Location);
}

// Only clears flags and never sets one. Goes through the children first, as their pruned flags
// decide whether this tree has anything to show: a tree without a visual stays visible only if a
// child is. A visual without vertex data clears both flags, whatever the children have.
void CPlugTree::PruneVisibilityFlags()
{
    bool isVisible = bool(Visual), isShadowCaster = isVisible;
    for (CPlugTree* tree : GetTreesDirectlyBelow()) {
        tree->PruneVisibilityFlags();
        isVisible |= tree->Flags.IsVisible;
        isShadowCaster |= tree->Flags.IsShadowCaster;
    }
    const bool isHollow = Visual && !Visual->HasVertexData();
    if (!isVisible || isHollow) Flags.IsVisible = false;
    if (!isShadowCaster || isHollow) Flags.IsShadowCaster = false;
}

void CPlugTree::Generate(bool force)
{
    const CTreeGenerationScope generation;
    // RunGenerators has already updated the boxes from this tree downwards, so only those above
    // are left, and only if something ran.
    if (RunGenerators(force)) UpdateBBoxesAbove();
}

// A generator makes the content of a tree, such as a mesh. Returns true if one had to run, for this tree or for one
// below it.
bool CPlugTree::RunGenerators(bool force)
{
    const auto isRooted = [](const auto& child) { return child->Flags.IsRooted; };
    // Content counts as missing if there is no visual and no child except rooted ones. This also
    // holds for a tree without any children.
    const bool isMissing = !Visual && std::ranges::all_of(m_Childs, isRooted);
    const auto mayCorrect = [&] {
        return m_Generator->CorrectsOlderFiles() && std::ranges::any_of(m_Childs, isRooted);
    };
    // mayCorrect uses m_Generator without a test, so the check for null must stay in front of it.
    const bool isOwnDue = m_Generator && (force || isMissing || mayCorrect());
    if (isOwnDue) RunOwnGenerator();
    bool hasRunBelow = false;
    // The list is taken after the tree's own generator has run, so it contains the new children.
    for (CPlugTree* tree : GetTreesDirectlyBelow())
        // the trees that m_Generator has just made are complete, so the generators in them need not run
        if (!isOwnDue || tree->IsRooted()) hasRunBelow |= tree->RunGenerators(force);
    // The trees below have updated their own boxes. This one must follow even if its generator
    // ran, because its box was computed before theirs changed.
    if (hasRunBelow) UpdateOnlyThisBBox();
    return isOwnDue || hasRunBelow;
}

// Needs a generator. Updates the boxes of this tree and all below it, but leaves those above to
// the caller.
void CPlugTree::RunOwnGenerator()
{
    const CTreeGenerationScope generation;
    generation.Run(*m_Generator, *this);
    UpdateBBox();
}

void CPlugTree::UpdateBBoxesAbove()
{
    for (CPlugTree* tree = m_Parent; tree; tree = tree->m_Parent) tree->UpdateOnlyThisBBox();
}

CPlugTreeGenerator* CPlugTree::GetGenerator() const { return m_Generator.Get(); }

// Does nothing if `Copies` returns true for this tree. With `generateNow` false, a new generator
// is only stored, and its content has to wait for a later call of Generate.
void CPlugTree::SetGenerator(CPlugTreeGenerator* generator, bool generateNow)
{
    if (generator && generator->Copies(*this)) return;
    // `old` keeps the former generator alive, so that it can still clear what it made after
    // m_Generator has changed.
    const CMwNodRef<CPlugTreeGenerator> old = std::exchange(m_Generator, generator);
    // Old content is cleared if another generator takes over or if `generateNow` is set. If the
    // generator is just taken away, the content stays, and all trees from this one down become
    // rooted, since nothing could make them again.
    if (old && (generateNow || generator))
        old->ClearGenerated(*this);
    else if (!generator)
        for (CPlugTree* tree : GetHierarchy()) tree->Flags.IsRooted = true;
    if (!generator || !generateNow) return;
    RunOwnGenerator();
    UpdateBBoxesAbove();
}

void CPlugTree::CopyFrom(const CPlugTree& contentSource)
{
    // Otherwise the next step would clear the very content that is to be copied.
    if (&contentSource == this) return;
    if (m_Generator) m_Generator->ClearGenerated(*this);
    Visual = contentSource.Visual;
    Shader = contentSource.Shader;
    Surface = contentSource.Surface;
    m_Generator = contentSource.m_Generator;
    // A source without a generator passes on its material but no children. A source with one
    // passes on copies of its generated children, but neither its material nor its rooted
    // children.
    if (!m_Generator) {
        Material = contentSource.Material;
        return;
    }
    for (const auto& child : contentSource.m_Childs)
        if (!child->Flags.IsRooted) AddChild(child->Copy(true).Get());
}

// Shares the visual, shading, surface and generator with the source. The children and the parent
// are left out, because a tree can have only one parent; AddCopiesOf adds copies of the children.
CPlugTree::CPlugTree(const CPlugTree& source)
    : CPlug(), Name(source.Name), Flags(source.Flags), Location(source.Location), BBox(source.BBox),
      Visual(source.Visual), ShownFrames(source.ShownFrames), SplitVisualIndex(source.SplitVisualIndex),
      SplitVisualCount(source.SplitVisualCount), Shader(source.Shader), Material(source.Material),
      Surface(source.Surface), FuncTree(source.FuncTree), m_Generator(source.m_Generator)
{
}

// Without `withGenerated` only rooted children are copied, and the same choice is handed on to the
// Copy of each child.
void CPlugTree::AddCopiesOf(const CFastBuffer<CMwNodRef<CPlugTree>>& childs, bool withGenerated)
{
    for (const auto& child : childs)
        if (withGenerated || child->Flags.IsRooted) AddChild(child->Copy(withGenerated).Get());
}

CMwNodRef<CPlugTree> CPlugTree::DeepCopy() const
{
    const CMwNodRef<CPlugTree> copy = Copy(false);
    copy->Generate(false);
    // Generate updates boxes only if a generator ran, so they are computed here in any case.
    copy->UpdateBBox();
    return copy;
}

// What a generator has made is saved if the generator's IsSaveGenerated is set, or if the generator itself is not
// saved. Otherwise, the generator makes it again after loading. Files without editor data (ChunkAudience R), as most
// are, only contain the generators whose IsToKeepInSaveAsRelease is set.
void CPlugTree::ArchiveContent(CClassicArchive& archive)
{
    // The same calls read and write, so their order is the layout of the chunk and must not
    // change.
    Name.Archive(archive);
    DoBits(archive, &Flags);
    Location.Archive(archive);
    BBox.ArchiveRaw(archive);
    DoBits(archive, &ShownFrames);
    archive.DoNat32(&SplitVisualIndex);
    archive.DoNat32(&SplitVisualCount);

    // Works on local copies, so that leaving out a generator or its content while saving does not
    // change the tree itself.
    CMwNodRef<CPlugTreeGenerator> generator = m_Generator;
    if (generator && archive.ChunkAudience == CClassicArchive::R && !generator->Flags.IsToKeepInSaveAsRelease)
        generator = {};
    const bool isAllSaved = !generator || generator->Flags.IsSaveGenerated;
    CMwNodRef<CPlugVisual> visual = isAllSaved ? Visual : nullptr;
    CFastBuffer<CMwNodRef<CPlugTree>> childs;
    for (const auto& child : m_Childs)
        if (isAllSaved || child->Flags.IsRooted) childs.push_back(child);

    // When reading, these locals receive the loaded nodes, while the material, shader, surface and
    // FuncTree go straight into the tree.
    archive.DoNodRef(&generator);
    archive.DoNodRef(&visual);
    archive.DoNodRef(&Material);
    archive.DoNodRef(&Shader);
    archive.DoNodRef(&Surface);
    archive.DoNodRef(&FuncTree);
    archive.DoNodList(&childs);
    if (archive.IsWriting) return;

    m_Generator = generator;
    Visual = visual;
    // Removes the children from before the load. The loaded ones are held by `childs` until
    // AddChild has taken them.
    DeleteChilds();
    for (const auto& child : childs) {
        if (!child) continue;
        // AddChild also refuses a node that is listed twice, because the first entry has already
        // given it a parent.
        if (!AddChild(child.Get())) archive.ThrowCorrupted("A tree has two parents, or is its own ancestor");
        // A tree without a generator cannot make its children again, so they must be kept.
        if (!m_Generator) child->Flags.IsRooted = true;
    }
}
