#pragma once

#include "plug/sound/file_snd.h"

// Ogg Vorbis files are known by name only: no decoder is built in, so they do not load, and silence stands for them.
class CPlugFileOggVorbis : public CPlugFileSnd {
    MW_CLASS(CPlugFileOggVorbis, CPlugFileSnd)

    bool LoadFromFid(CSystemFid&) override { return false; }
    bool ReadFromBuffer(CClassicBuffer&) override { return false; }
    std::unique_ptr<CPlugSndStream> OpenStream() override { return nullptr; }
    u32 GetStreamBufferSize() const override { return AvgBytesPerSec; }

    CFastStringInt Comment_Artist, Comment_Album, Comment_TrackNumber, Comment_Title, Comment_Date, Comment_Genre,
        Comment_Version, Comment_Comment, Comment_Vendor;
    CFastString Comment_LoopStart, Comment_LoopEnd;
    u32 BitrateLower = 0, BitrateNominal = 0, BitrateUpper = 0;
};
