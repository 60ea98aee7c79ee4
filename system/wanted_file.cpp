/*
 * Splits a list of names, looks them up in a folder in their order, and decides whether a single
 * file may stand in for them.
 */
#include "system/wanted_file.h"

#include "core/class_registry.h"

SSystemWantedFile::SSystemWantedFile(std::string_view names, u32 classId)
    : ClassId(classId), IgnoresSingleFileName(names.starts_with('*') || names == ".")
{
    // starts_with gives 0 or 1, the number of characters to skip: "*A.dds;B.dds" becomes A.dds and
    // B.dds.
    for (const CFastString& name : Split(names.substr(names.starts_with('*')), ";", true)) Names.push_back(Widen(name));
}

CSystemFid* SSystemWantedFile::FindByPathAndClass(CSystemFids& folder) const
{
    for (const CFastStringInt& name : Names)
        if (CSystemFid* const fid = FindByPathAndClass(folder, name)) return fid;
    return nullptr;
}

CSystemFid* SSystemWantedFile::FindByPathAndClass(CSystemFids& folder, std::u16string_view filePath) const
{
    CSystemFid* const fid = folder.FindFidByNameAndClass(filePath, ClassId);
    // A fid can be found although its file does not exist.
    return fid && fid->Exists() ? fid : nullptr;
}

bool SSystemWantedFile::AcceptsSingleFile(u32 classIdOfFile) const
{
    return IgnoresSingleFileName && ClassId != kAnyClass && classIdOfFile != kAnyClass &&
           IsClassIdKindOf(classIdOfFile, ClassId);
}
