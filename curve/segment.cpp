#include "curve/segment.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CFuncSegment) = {
    .ClassId = 0x05037000,
    .Factory = MwNew<CFuncSegment>,
    .Members = {VALUE(u32, KeyCount, .Access = kRead, GET(GetKeyCount))},
    .Chunks = {{0x000, kSaved, [](Self& track, CClassicArchive& archive) { archive.DoArray(&track.Keys.Keys); }}},
};
// clang-format on
