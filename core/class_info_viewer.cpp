/*
 * Offers the id to tools as a read-only value, computed on request.
 */
#include "core/class_info_viewer.h"

MW_CLASS_TABLE(CMwClassInfoViewer) = {
    .ClassId = 0x01022000,
    .Factory = MwNew<CMwClassInfoViewer>,
    .Members = { VALUE(u32, ClassId, .Access = kRead, GET(GetShownClassId)) },
};
