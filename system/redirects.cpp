/*
 * Finds what stands in for a file or folder under the current parameters. A file's own replacement
 * comes first, then a file of the same name in the folder that replaces its folder.
 */
#include "system/redirects.h"

#include "system/archive_nod.h"

// Records a parameter in `used` even if the set has none for `original`, so the lack of a
// replacement is noted too. A replacement of another type than T counts as none.
template <class Param, class T> static T* FindReplacement(T& original, CSystemFidParameters* used)
{
    const Param* param = CSystemFidParameters::GetCurrent().GetParam<Param>(Param::KeyOf(original));
    if (used) used->SetParam(param ? *param : Param(original));
    return param ? dynamic_cast<T*>(param->Replacement.Get()) : nullptr;
}

CSystemFid& ApplyFidRedirects(CSystemFid& fid, CSystemFidParameters* used)
{
    CSystemFid& original = fid.GetMaster();
    if (CSystemFid* replacement = FindReplacement<CSystemFidParameters::SParam_Fid>(original, used))
        return *replacement;
    CSystemFids* const folder = original.Folder ? &ApplyFolderRedirects(*original.Folder, used) : nullptr;
    CSystemFid* const found = folder != original.Folder ? folder->GetFidByPath(original.FileName) : nullptr;
    return found ? *found : fid;
}

CSystemFids& ApplyFolderRedirects(CSystemFids& folder, CSystemFidParameters* used)
{
    // The nearest replaced folder decides: if its replacement lacks the subfolder, folders further
    // up are not asked.
    for (CSystemFids* above = &folder; above; above = above->Parent) {
        CSystemFids* replacement = FindReplacement<CSystemFidParameters::SParam_Fids>(*above, used);
        if (!replacement) continue;
        CFastStringInt path;
        folder.GetDirNameRelativeTo(*above, &path);
        CSystemFids* found = replacement->GetFolderByPath(path);
        return found ? *found : folder;
    }
    return folder;
}

SMwNodResult<CMwNod> LoadNodFromFidWithRedirects(CSystemFid& fid)
{
    return CSystemArchiveNod::LoadNodFromFid(ApplyFidRedirects(fid));
}
