#include "plug/sound/file_ogg_vorbis.h"

// clang-format off
MW_CLASS_TABLE(CPlugFileOggVorbis) = {
    .ClassId = 0x0905A000,
    .Factory = MwNew<CPlugFileOggVorbis>,
    .Members = {
        FIELD(Comment_Artist, .Access = kRead),
        FIELD(Comment_Album, .Access = kRead),
        FIELD(Comment_TrackNumber, .Access = kRead),
        FIELD(Comment_Title, .Access = kRead),
        FIELD(Comment_Date, .Access = kRead),
        FIELD(Comment_Genre, .Access = kRead),
        FIELD(Comment_Version, .Access = kRead),
        FIELD(Comment_Comment, .Access = kRead),
        FIELD(Comment_Vendor, .Access = kRead),
        FIELD(Comment_LoopStart, .Access = kRead),
        FIELD(Comment_LoopEnd, .Access = kRead),
        FIELD(BitrateLower, .Access = kRead),
        FIELD(BitrateNominal, .Access = kRead),
        FIELD(BitrateUpper, .Access = kRead),
    },
};
// clang-format on
