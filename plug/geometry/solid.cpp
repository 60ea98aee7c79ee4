/*
 * Keeps a tree together with placed sounds and particles, and optionally a model solid from which
 * the tree is copied. Loading, CreateFromModel and CreateSolidFromVisual all hand their tree to
 * SetTree, which generates it. The solid works on its own copy of the model's tree, and this copy
 * stays when the model is dropped.
 */
#include "plug/geometry/solid.h"

#include "core/archive.h"
#include "plug/geometry/solid_hms_data.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material.h"

// clang-format off
MW_CLASS_TABLE(CPlugSolid) = {
    .ClassId = 0x09005000,
    .Factory = MwNew<CPlugSolid>,
    .Members = {
        FIELD_AS(Tree, m_Tree, .Access = kRead),
        NODE(Model, CPlugSolid),
        FIELD(UseModel),
        FIELD_AS(SoundModels, Sounds.Models),
        FIELD_AS(SoundModelIndexs, Sounds.ModelIndexs),
        FIELD_AS(SoundLocations, Sounds.Locations),
        ACTION(SoundAdd),
        FIELD_AS(ParticleModels, Particles.Models),
        FIELD_AS(ParticleModelIndexs, Particles.ModelIndexs),
        FIELD_AS(ParticleLocations, Particles.Locations),
        ACTION(ParticleAdd),
        FIELD(PreLightGenTileCountU),
        FIELD(ExclusionEllipsoidRadius),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& solid, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) solid.ArchiveTree(archive);
        }},
        {0x001, kSaved | kSkippable, [](Self& solid, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            // The order of these calls is the layout of the chunk, for reading and writing alike,
            // so a change to it makes stored solids unreadable.
            solid.Sounds.Archive(archive);
            solid.Particles.Archive(archive);
            archive.DoNat32(&solid.PreLightGenTileCountU);
            archive.DoReal(&solid.ExclusionEllipsoidRadius);
            archive.DoArray(&solid.LodDistances);
            SPlugPreLight::Archive(archive, &solid.PreLight);
            archive.DoNat64(&solid.ImportTime);
        }},
    },
};
// clang-format on

CPlugSolid::CPlugSolid() = default;
CPlugSolid::~CPlugSolid() = default;

void CPlugSolid::SPlacements::Archive(CClassicArchive& archive)
{
    archive.DoNodList(&Models);
    archive.DoArray(&ModelIndexs);
    archive.DoArray(&Locations);
}

// A solid that uses its model does not save its tree, because the file of the model contains it.
void CPlugSolid::ArchiveTree(CClassicArchive& archive)
{
    // UseModel and Model must come before the tree, because together they decide whether it is
    // stored.
    archive.DoBool(&UseModel);
    archive.DoNodRef(&Model);
    // A local reference is used so that writing null for the tree does not clear m_Tree.
    CMwNodRef<CPlugTree> tree = UseModel && Model ? nullptr : m_Tree;
    archive.DoNodRef(&tree);
    if (archive.IsWriting) return;
    // If the model has no tree, the one read from the archive stays in use.
    if (UseModel && Model && Model->m_Tree) tree = Model->m_Tree->DeepCopy();
    SetTree(tree.Get(), false);
}

// Null is allowed and leaves the solid without a tree.
void CPlugSolid::SetTree(CPlugTree* tree, bool updateBBox)
{
    m_Tree = tree;
    if (!tree) return;
    tree->Generate(false);
    if (updateBBox) tree->UpdateBBox();
}

void CPlugSolid::AddChildTree(CPlugTree* tree)
{
    // The first child creates an empty root. Unlike SetTree, this method itself calls neither
    // Generate nor UpdateBBox.
    if (!m_Tree) m_Tree = new CPlugTree;
    m_Tree->AddChild(tree);
}

CPlugTree* CPlugSolid::FindTreeById(CMwId name) const { return m_Tree ? m_Tree->FindById(name) : nullptr; }

void CPlugSolid::SetVisualFlags(bool packsNormals)
{
    if (!m_Tree) return;
    for (CPlugTree* tree : m_Tree->GetHierarchy()) {
        if (!tree->Visual) continue;
        if (tree->Material) tree->Material->ApplyToVisual(*tree->Visual);
        // Read only after ApplyToVisual, so that flags which the material changes are taken into
        // account.
        const SPlugVisualFlags flags = tree->Visual->GetFlags();
        // Packing the normals switches the other two options off. Otherwise both are passed on as
        // the visual has them.
        tree->Visual->SetStoredForm(packsNormals, !packsNormals && flags.PacksColors,
                                    !packsNormals && flags.StoresUsedDataOnly);
    }
}

// Returns null if the node is not a solid. Only Model is set here; ArchiveTree leaves out the tree
// only if UseModel is set too.
CMwNodRef<CPlugSolid> CPlugSolid::CreateFromModel(CMwNod* modelSolid)
{
    auto* const source = NodAs<CPlugSolid>(modelSolid);
    if (!source) return nullptr;
    CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->Model = source;
    // The temporary reference that DeepCopy returns lives until the end of this statement, so the
    // copy still exists when SetTree stores it.
    if (solid->Model->m_Tree) solid->SetTree(solid->Model->m_Tree->DeepCopy().Get());
    return solid;
}

void CPlugSolid::DropModel()
{
    // Without a model, ArchiveTree saves the tree itself from now on, even if UseModel is still
    // set.
    Model = nullptr;
    if (m_Tree) m_Tree->Generate(false);
}

CMwNodRef<CPlugSolid> CreateSolidFromVisual(CPlugVisual& visual, CPlug& shading)
{
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    // The visual and its shading are attached first, so that SetTree generates a complete tree.
    tree->SetVisualAndShading(visual, shading);
    CMwNodRef<CPlugSolid> solid = new CPlugSolid;
    solid->SetTree(tree.Get());
    return solid;
}
