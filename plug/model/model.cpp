/*
 * Stores a model and turns it into the nodes of a CPlugTree. The model's own tree comes either
 * from the archive or from a source file, which SetSourceFile loads when needed. Generate then
 * converts that tree and replaces what an earlier call had added.
 */
#include "plug/model/model.h"

#include "core/archive.h"
#include "core/log.h"
#include "plug/geometry/tree.h"
#include "plug/model/conversion/model_to_solid.h"
#include "plug/model/file_model.h"
#include "plug/model/model_tree.h"

static void DoModelTree(CPlugModel& model, CClassicArchive& archive)
{
    archive.DoNodRef(&model.ModelTree);
    archive.DoString(&model.Origin);
    archive.DoReal(&model.ExportScale);
}

MW_CLASS_TABLE(CPlugModel) = {
    .ClassId = 0x09092000,
    .Factory = MwNew<CPlugModel>,
    .Members = {
        FIELD(Origin),
        FIELD(ExportScale),
        NODE(ModelTree, CPlugModelTree),
        FIELD(VertexPositionsQuantize),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& model, CClassicArchive& archive) { DoModelTree(model, archive); }},
        {0x001, kSaved, [](Self& model, CClassicArchive& archive) {
            // Saves a reference to the source file in place of the tree, if the tree can be loaded from that file
            // again.
            CMwNodRef<CPlugFileModel> file = model.SourceFile;
            // Clears the local reference alone, so the model keeps its source file. The null
            // reference is written too, and tells the reader that the tree follows.
            if (file && !file->CanLoadModel()) file = nullptr;
            archive.DoNodRef(&file);
            if (!archive.IsWriting) model.SetSourceFile(file.Get());
            if (!file) DoModelTree(model, archive);
        }},
        {0x002, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(6 * sizeof(float)); }},
        {0x003, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(sizeof(float)); }},
        {0x004, kSaved, [](Self& model, CClassicArchive& archive) { archive.DoReal(&model.VertexPositionsQuantize); }},
        {0x005, kSaved, [](Self& model, CClassicArchive& archive) { archive.DoNodRef(&model.LinkedNod); }},
    },
};

void CPlugModel::SetSourceFile(CPlugFileModel* file)
{
    SourceFile = file;
    // A tree that is already there is kept. If loading fails, the model stays without one, and
    // Generate adds nothing.
    if (!file || ModelTree) return;
    if (const CMwNodRef<CPlugModel> loaded = file->LoadModel()) ModelTree = loaded->ModelTree;
}

void CPlugModel::Generate(CPlugTree& tree)
{
    // Comes before the check for a tree, so a model without one still loses its old nodes. The new
    // nodes are made as not rooted, which lets the next call remove them.
    ClearGenerated(tree);
    if (!ModelTree) return;
    CFastStringInt error;
    tree.AddChild(ConvertModelTree(*this, { .IsRooted = false }, &error).Get());
    if (!error.empty()) Log(ToUtf8(error));
    tree.PruneVisibilityFlags();
}

void CPlugModel::ClearGenerated(CPlugTree& tree) { tree.DeleteNonRootedChildren(); }
