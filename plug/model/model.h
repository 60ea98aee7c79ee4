#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "plug/model/tree_generator.h"

class CPlugFileModel;
class CPlugModelTree;

// An imported model as a resource. As a generator, it fills a tree with what ModelTree describes.
class CPlugModel : public CPlugTreeGenerator {
    MW_CLASS(CPlugModel, CPlugTreeGenerator)

    void Generate(CPlugTree& tree) override;
    void ClearGenerated(CPlugTree& tree) override;

    void SetSourceFile(CPlugFileModel* file); // a model without a tree takes the tree of the file

    CMwNodRef<CPlugModelTree> ModelTree;
    float ExportScale = 1;
    CFastString Origin;                   // where the model comes from
    CMwNodRef<CPlugFileModel> SourceFile; // if it can load ModelTree again, it is saved in place of the tree
    float VertexPositionsQuantize = 0;    // the step to which the conversion rounds positions
    CMwNodRef<CMwNod> LinkedNod;
};
