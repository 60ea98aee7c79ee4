#pragma once

#include "core/gm/gm_box.h"
#include "plug/model/tree_gen_text.h"

// Controls are seen from behind: x grows to the left, y to the top.
using EAlignHorizontal = CPlugTreeGenText::EAlignHorizontal;
using EAlignVertical = CPlugTreeGenText::EAlignVertical;

// Where a control sits in the cell that its container gives it.
class CControlLayout : public CMwNod {
    MW_CLASS(CControlLayout, CMwNod)

    bool IsCentred() const; // both ways
    GmBoxAligned AddPadding(GmBoxAligned box) const;
    // Sets `offset` so that the child is aligned in the cell. An axis without an alignment keeps its value.
    void ComputeOffset(GmVec3* offset, const GmBoxAligned& cell, const GmBoxAligned& child) const;

    EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
    EAlignVertical AlignVertical = EAlignVertical::VCenter;
    float RatioHorizontal = 1, RatioVertical = 1; // how much of the cell is used, around its middle
    float PaddingHorizontal = 0, PaddingVertical = 0;
};
