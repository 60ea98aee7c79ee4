#pragma once

#include "core/gm/gm_box.h"
#include "plug/model/tree_gen_text.h"

// Controls face the user from behind: x grows to the left, y to the top.
using EAlignHorizontal = CPlugTreeGenText::EAlignHorizontal;
using EAlignVertical = CPlugTreeGenText::EAlignVertical;

// Where a control sits in the cell that its container gives it.
class CControlLayout : public CMwNod {
    MW_CLASS(CControlLayout, CMwNod)

    GmBoxAligned AddPadding(GmBoxAligned box) const;
    // By how much a child moves from where it is in the cell's space; the other axes keep what the offset says.
    void ComputeOffset(GmVec3* offset, const GmBoxAligned& cell, const GmBoxAligned& child) const;

    EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
    EAlignVertical AlignVertical = EAlignVertical::VCenter;
    float RatioHorizontal = 1, RatioVertical = 1; // the part of the cell that is used
    float PaddingHorizontal = 0, PaddingVertical = 0;
};
