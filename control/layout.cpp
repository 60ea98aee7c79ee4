/*
 * Computes the offset that moves a child's box to its place in a cell. Each axis is handled on its
 * own: ComputeOffset widens the child with AddPadding, then lines up an edge or the centre of that
 * box with the part of the cell that the ratio leaves. Of the two stored forms in the class table,
 * the first holds no ratios.
 */
#include "control/layout.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CControlLayout) = {
    .ClassId = 0x0700C000,
    .Factory = MwNew<CControlLayout>,
    .Members = {
        FIELD(AlignHorizontal),
        FIELD(AlignVertical),
        FIELD(RatioHorizontal),
        FIELD(RatioVertical),
        FIELD(PaddingHorizontal),
        FIELD(PaddingVertical),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.AlignVertical, it.AlignHorizontal, it.PaddingVertical, it.PaddingHorizontal)},
        {0x001, kSaved, STORES(it.AlignVertical, it.AlignHorizontal, it.PaddingVertical, it.PaddingHorizontal,
            it.RatioVertical, it.RatioHorizontal)},
    },
};
// clang-format on

bool CControlLayout::IsCentred() const
{
    return AlignHorizontal == EAlignHorizontal::HCenter &&
           (AlignVertical == EAlignVertical::VCenter || AlignVertical == EAlignVertical::VCenter2);
}

GmBoxAligned CControlLayout::AddPadding(GmBoxAligned box) const
{
    // HalfDiag is half of the size, so a padding of 0.02 makes the box 0.04 wider and leaves its
    // centre in place.
    box.HalfDiag += { PaddingHorizontal, PaddingVertical, 0 };
    return box;
}

void CControlLayout::ComputeOffset(GmVec3* offset, const GmBoxAligned& cell, const GmBoxAligned& child) const
{
    const GmBoxAligned padded = AddPadding(child);
    const float width = RatioHorizontal * cell.HalfDiag.x, height = RatioVertical * cell.HalfDiag.y;
    switch (AlignHorizontal) {
    case EAlignHorizontal::Left:
        // With the cell's centre at 1, its half width at 0.5 and a padded child that ends at 0.22,
        // this gives 1 + 0.5 - 0.22 = 1.28.
        offset->x = cell.Center.x + width - padded.Max().x;
        break;
    case EAlignHorizontal::HCenter:
        offset->x = cell.Center.x - padded.Center.x;
        break;
    case EAlignHorizontal::Right:
        offset->x = cell.Center.x - width - padded.Min().x;
        break;
    case EAlignHorizontal::None:
        break;
    }
    switch (AlignVertical) {
    case EAlignVertical::Top:
        offset->y = cell.Center.y + height - padded.Max().y;
        break;
    case EAlignVertical::VCenter:
    case EAlignVertical::VCenter2:
        offset->y = cell.Center.y - padded.Center.y;
        break;
    case EAlignVertical::Bottom:
        offset->y = cell.Center.y - height - padded.Min().y;
        break;
    case EAlignVertical::None:
        break;
    }
}
