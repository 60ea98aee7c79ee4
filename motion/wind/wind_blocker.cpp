/*
 * Lists the fields of a wind blocker, and reads and writes its shape. ArchiveShape() serves five
 * chunk layouts with different sets of fields. The first four are only read, and the last, which
 * has all the fields, is the one that is saved.
 */
#include "motion/wind/wind_blocker.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CMotionWindBlocker) = {
    .ClassId = 0x08051000,
    .Factory = MwNew<CMotionWindBlocker>,
    .Members = {
        FIELD(UseNewWindShadowing),
        FIELD(Pos0),
        FIELD(Pos1),
        FIELD(Height),
        FIELD(BlockerCoeffX),
        FIELD(BlockerCoeffY),
        FIELD(BlockerCoeffYMax),
        FIELD(BlockerValXCoeff),
        FIELD(BlockerOffsetX),
        FIELD(BlockerBase),
        FIELD(BlockerBaseXCenter),
        FIELD(BlockerBaseXCenterVal),
        FIELD(BlockerBaseXMult),
        FIELD(TurbulenceCoeffX),
        FIELD(TurbulenceCoeffY),
        FIELD(TurbulenceBase),
        FIELD(TurbulenceBaseXCenter),
        FIELD(TurbulenceBaseXCenterVal),
        FIELD(TurbulenceBaseXMult),
        FIELD(TurbulenceAngleDeviationMult),
        FIELD(SillageCoeffX),
        FIELD(SillageCoeffY),
        FIELD(SillageBase),
        FIELD(SillageOffsetMult),
        FIELD(SizeF7F3Ratio),
        FIELD(TurbulenceMaxAwa),
        FIELD(TurbulenceFadderAwa),
        FIELD(TurbulencePosRatio),
        FIELD(BlockerPosRatio),
        FIELD(SillageMaxAwa),
        FIELD(SillageFadderAwa),
        FIELD(SillageCoeffYRot),
        FIELD(SillageRotAwa),
        FIELD(SillageAngleDeviationDiv),
        FIELD(SecondSegmentCenterRatio),
        FIELD(SecondSegmentLength),
        FIELD(WindDirDevCoef),
        FIELD(WindDirDevMax),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveShape(archive, 0))},
        {0x001, kReadOnly, RUNS(it.ArchiveShape(archive, 1))},
        {0x002, kReadOnly, RUNS(it.ArchiveShape(archive, 2))},
        {0x003, kReadOnly, RUNS(it.ArchiveShape(archive, 3))},
        {0x004, kSaved, RUNS(it.ArchiveShape(archive, 4))},
    },
};
// clang-format on

void CMotionWindBlocker::ArchiveShape(CClassicArchive& archive, u32 chunk)
{
    // The order of these calls is the layout of the stored data, so changing it would make saved
    // shapes unreadable. A field that a chunk lacks keeps the value it had: chunk 1, for instance,
    // leaves BlockerCoeffYMax, BlockerOffsetX and TurbulenceAngleDeviationMult alone.
    const bool isShort = chunk == 1 || chunk == 2;
    // The other chunks leave this as it was, which is false in a new blocker, so their shapes are
    // computed without the settings that depend on it.
    if (chunk == 4) DoFields(archive, UseNewWindShadowing);
    DoFields(archive, Height, BlockerCoeffX, BlockerCoeffY);
    if (!isShort) DoFields(archive, BlockerCoeffYMax);
    DoFields(archive, BlockerValXCoeff);
    if (!isShort) DoFields(archive, BlockerOffsetX);
    DoFields(archive, BlockerBase, BlockerBaseXCenter, BlockerBaseXCenterVal, BlockerBaseXMult, TurbulenceCoeffX,
             TurbulenceCoeffY, TurbulenceBase, TurbulenceBaseXCenter, TurbulenceBaseXCenterVal, TurbulenceBaseXMult);
    if (chunk != 1) DoFields(archive, TurbulenceAngleDeviationMult);
    DoFields(archive, SillageCoeffX, SillageCoeffY, SillageBase, SillageOffsetMult);
    if (chunk == 4)
        DoFields(archive, SizeF7F3Ratio, TurbulenceMaxAwa, TurbulenceFadderAwa, TurbulencePosRatio, BlockerPosRatio,
                 SillageMaxAwa, SillageFadderAwa, SillageCoeffYRot, SillageRotAwa, SillageAngleDeviationDiv);
    DoFields(archive, SecondSegmentCenterRatio, SecondSegmentLength);
    // A higher chunk number does not always mean more fields: chunk 0 lacks these two, but has
    // BlockerCoeffYMax, which chunks 1 and 2 lack. In a new blocker both stay 0, and Deflect()
    // then does not turn the wind.
    if (chunk >= 3) DoFields(archive, WindDirDevCoef, WindDirDevMax);
    DoFields(archive, Pos0, Pos1);
}
