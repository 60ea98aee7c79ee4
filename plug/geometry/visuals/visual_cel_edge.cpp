/*
 * Registers the outline edge class and computes its bounding box from all points, whatever vertex
 * range is asked for.
 */
#include "plug/geometry/visuals/visual_cel_edge.h"

MW_CLASS_TABLE(CPlugVisualCelEdge) = {
    .ClassId = 0x090B1000,
    .Factory = MwNew<CPlugVisualCelEdge>,
};

GmBoxAligned CPlugVisualCelEdge::GetVertexRangeBBox(u32, u32) const
{
    GmBoxAligned box;
    for (const GmVec3& point : Points) box.AddBox({ point, {} });
    return box;
}
