/*
 * Registers the video class with its factory and two fields.
 */
#include "plug/file/file_video.h"

MW_CLASS_TABLE(CPlugFileVideo) = {
    .ClassId = 0x09060000,
    .Factory = MwNew<CPlugFileVideo>,
    .Members = { FIELD(IsLooping), FIELD(TimeMode) },
};
