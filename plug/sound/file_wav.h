#pragma once

#include "plug/sound/file_snd.h"

class CPlugFileWav : public CPlugFileSnd {
    MW_CLASS(CPlugFileWav, CPlugFileSnd)

    // Reads only the format. If the file can only be read from start to end, reads the samples, too.
    bool LoadFromFid(CSystemFid& fid) override;
    bool ReadFromBuffer(CClassicBuffer& buffer) override; // also reads the samples, because the buffer is gone later
    std::unique_ptr<CPlugSndStream> OpenStream() override;
    u32 GetStreamBufferSize() const override { return AvgBytesPerSec * 2; }

private:
    bool ReadHeader(CClassicBuffer& file);

    std::vector<u8> m_MemoryCopy;
    u32 m_DataStart = 0;
};
