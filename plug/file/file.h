#pragma once

#include "core/stream.h"
#include "plug/plug.h"

// An image, a sound, a text or the like, which comes from a file of its own kind or was made by the program.
class CPlugFile : public CPlug {
    MW_CLASS(CPlugFile, CPlug)

    // ReadFromBuffer returns false if it cannot read the content, WriteToBuffer if it cannot write it.
    virtual bool ReadFromBuffer(CClassicBuffer& buffer) = 0;
    virtual bool WriteToBuffer(CClassicBuffer&) { return false; }

    bool LoadFromFid(CSystemFid& fid) override;
    SResult SaveToFid(CSystemFid& fid) override;
    void ReGenerate(); // loads the object from its file again
};
