/*
 * Describes two curve lists to tools and files. Both save their items through ArchiveItems and
 * their Id in a chunk of its own. The columns Xs and Curves show two fields of the same items, so
 * only Xs offers adding, and a new item starts without a curve.
 */
#include "curve/curves.h"

#include "core/archive.h"
#include "core/buffer_column.h"

static void ArchiveItems(auto& items, CClassicArchive& archive)
{
    // The count goes first, because on loading the loop visits as many items as the list then
    // holds.
    archive.DoCount(&items, 8);
    for (auto& item : items) {
        archive.DoReal(&item.X);
        archive.DoNodRef(&item.Curve);
    }
}

// clang-format off
MW_CLASS_TABLE(CFuncCurvesReal) = {
    .ClassId = 0x05042000,
    .ParentInfo = &CMwNod::ClassInfo,
    .Factory = MwNew<CFuncCurvesReal>,
    .Members = {
        ID_FIELD(Id),
        COLUMN(Xs, Items, &SItem::X, .Access = kReadWrite | kAdd | kRemove, .ElementName = "X"),
        COLUMN(Curves, Items, &SItem::Curve, .Access = kReadWrite | kRemove, .ElementName = "Curve"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& curves, CClassicArchive& archive) { ArchiveItems(curves.Items, archive); }},
        {0x001, kSaved, [](Self& curves, CClassicArchive& archive) { curves.Id.Archive(archive); }},
    },
};

// Matches the table above, but the items refer to CFuncCurvesReal, which adds one more input.
MW_CLASS_TABLE(CFuncCurves2Real) = {
    .ClassId = 0x05043000,
    .ParentInfo = &CMwNod::ClassInfo,
    .Factory = MwNew<CFuncCurves2Real>,
    .Members = {
        ID_FIELD(Id),
        COLUMN(Xs, Items, &SItem::X, .Access = kReadWrite | kAdd | kRemove, .ElementName = "X"),
        COLUMN(Curves2, Items, &SItem::Curve, .Access = kReadWrite | kRemove, .ElementName = "Curve2"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& curves, CClassicArchive& archive) { ArchiveItems(curves.Items, archive); }},
        {0x001, kSaved, [](Self& curves, CClassicArchive& archive) { curves.Id.Archive(archive); }},
    },
};
// clang-format on
