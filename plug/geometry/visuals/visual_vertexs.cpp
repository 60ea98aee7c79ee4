/*
 * Registers the class of separate points with its id and factory.
 */
#include "plug/geometry/visuals/visual_vertexs.h"

MW_CLASS_TABLE(CPlugVisualVertexs) = {
    .ClassId = 0x09017000,
    .Factory = MwNew<CPlugVisualVertexs>,
};
