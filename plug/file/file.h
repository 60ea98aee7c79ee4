#pragma once

#include "core/stream.h"
#include "plug/plug.h"

// An object that is the content of a file of its own kind: an image, a sound, a text.
class CPlugFile : public CPlug {
    MW_CLASS(CPlugFile, CPlug)

    // ReadFromBuffer returns false if it finds the content damaged, WriteToBuffer if writing fails. Both return false
    // for kinds of files that the program cannot read or write.
    virtual bool ReadFromBuffer(CClassicBuffer& buffer) = 0;
    virtual bool WriteToBuffer(CClassicBuffer&) { return false; }

    bool LoadFromFid(CSystemFid& fid) override;
    bool SaveToFid(CSystemFid& fid) override;
    void ReGenerate(); // loads the object from its file again
};
