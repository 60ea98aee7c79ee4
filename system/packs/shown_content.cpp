/*
 * Finds a local file to show for a content description, and detaches a saved file from its
 * download address.
 */
#include "system/packs/shown_content.h"

CSystemFid* FindFidToShow(CSystemPackManager& packs, CSystemPackDesc& content, std::string_view names, u32 classId)
{
    if (CSystemFid* const checked = packs.RequestFid(&content, names, classId)) return checked;
    // While RestrictRemoteOnly is set, a remote-only content that RequestFid did not return is not
    // looked up by its names.
    const bool isRefused = packs.RestrictRemoteOnly && content.IsRemoteOnly;
    return isRefused ? nullptr : packs.ResolveFidFromNames(&content, names, classId, false).Fid;
}

CSystemPackDesc& GetPackDescAndRemoveUrl(CSystemPackManager& packs, CSystemFid& file)
{
    CSystemPackDesc& desc = packs.GetPackDescForFid(file);
    // Attaches the .loc file beside `file` first, so that ClearLocator can deal with it too.
    if (!desc.LocatorFid && file.Folder) desc.LocatorFid = file.Folder->GetFidByPath(file.FileName + u".loc");
    desc.ClearLocator();
    return desc;
}
