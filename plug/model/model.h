#pragma once

#include "core/buffer.h"
#include "core/text/text.h"
#include "plug/model/tree_generator.h"

class CPlugFileModel;
class CPlugModelTree;

// An imported model as a resource. In a scene it shows what its own tree describes.
class CPlugModel : public CPlugTreeGenerator {
    MW_CLASS(CPlugModel, CPlugTreeGenerator)

    void Generate(CPlugTree& tree) override;
    void ClearGenerated(CPlugTree& tree) override;

    void SetSourceFile(CPlugFileModel* file); // a model without a tree takes that of the file

    CMwNodRef<CPlugModelTree> ModelTree;
    float ExportScale = 1;
    CFastString Origin;                   // where it comes from
    CMwNodRef<CPlugFileModel> SourceFile; // holds the tree in its place
    float VertexPositionsQuantize = 0;    // the step to which the conversion rounds positions
    CMwNodRef<CMwNod> LinkedNod;
};
