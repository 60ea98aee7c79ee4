#pragma once

#include "platform/types.h"

// The numbers of the bitmaps and shaders of tone mapping. In each list, the bitmaps or shaders after the empty line
// exist only with an operator other than Curve, or while histograms are shown.
namespace ToneMapping {

enum EBitmap : u32 {
    kLdrLog, // from here to kLdrMean: the logarithm of the brightness, each bitmap smaller than the one before
    kLdrMean = 3,
    kLdrCopy,
    kLog,
    kLogMean = 9,
    kFormerExposure,
    kKeyValues,
    kExposure,
    kSrgbToHdr,
    kScene,

    kLumi,
    kLumiDown, // three bitmaps, each smaller than the one before
    kLumiRange = kLumiDown + 3,
    kCounts, // how often each brightness occurs
    kCountSum,
    kOldCountSum,
    kHighestCount,
    kExposedLumi,
    kLumiSum,
    kOldLumiSum,
    kMapped,
};

enum EPass : u32 {
    kExponentialPass,
    kExponentialAutoPass,
    kFilmPass,
    kFilmAutoPass,
    kLogPass,
    kAdaptPass,
    kAdaptLdrPass,
    kLdrLogPass,

    kGetLumiPass,
    kLumiRangePass,
    kCountPass,
    kHighestCountPass,
    kCountSumPass,
    kEqualizePass,
    kShowCountsPass,
    kSurroundingsPass,
    kExposedLumiPass,
    kLumiSum2Pass,
    kLumiSum4Pass,
    kDebugBrightnessPass,
    kBoxesPass,
};

} // namespace ToneMapping
