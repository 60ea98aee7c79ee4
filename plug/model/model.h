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

    void SetSourceFile(CPlugFileModel* file); // if `ModelTree` is null, also loads the tree from `file`

    CMwNodRef<CPlugModelTree> ModelTree;
    float ExportScale = 1;
    CFastString Origin;                   // where the model comes from, such as "Car.3ds"; only tools set it
    CMwNodRef<CPlugFileModel> SourceFile; // saved instead of the tree, if it can load the tree again
    // If this is above 0, ConvertModelTree with IsPrepareTree rounds positions to multiples of it.
    float VertexPositionsQuantize = 0;
    CMwNodRef<CMwNod> LinkedNod;
};
