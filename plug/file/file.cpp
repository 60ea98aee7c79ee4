/*
 * Loads an object from its file through ReadFromBuffer and saves the bytes that WriteToBuffer
 * first collects in memory.
 */
#include "plug/file/file.h"

#include "system/fid.h"
#include "system/paths.h"

MW_CLASS_TABLE(CPlugFile) = {
    .ClassId = 0x09020000,
    .Members = { ACTION(ReGenerate) },
};

bool CPlugFile::LoadFromFid(CSystemFid& fid)
{
    const std::unique_ptr<CClassicBuffer> buffer = fid.OpenForReading();
    return buffer && ReadFromBuffer(*buffer);
}

SResult CPlugFile::SaveToFid(CSystemFid& fid)
{
    CClassicBufferMemory content;
    // A refusal by WriteToBuffer leaves the saving to CMwNod, and the partial content is dropped.
    if (IsKvzFileName(fid.FileName) || !WriteToBuffer(content)) return CMwNod::SaveToFid(fid);
    return fid.WriteContent(content.Bytes);
}

void CPlugFile::ReGenerate()
{
    if (Fid) LoadFromFid(*Fid);
}
