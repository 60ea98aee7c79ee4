/*
 * Registers two classes by id, without listing members or chunks.
 */
#include "hms/arrays.h"

MW_CLASS_TABLE(CHmsLightArray) = { .ClassId = 0x0602C000, .Factory = MwNew<CHmsLightArray> };
MW_CLASS_TABLE(CHmsDecalArray) = { .ClassId = 0x0602D000, .Factory = MwNew<CHmsDecalArray> };
