#include "plug/shading/library_material.h"

#include "system/fids.h"

std::optional<SLibraryMaterialName> ParseLibraryMaterialName(std::string_view name)
{
    if (!name.starts_with('_')) return {};
    std::vector<CFastString> parts = Split(name, "_", true);
    parts.resize(std::max<size_t>(parts.size(), 3));
    SLibraryMaterialName result = { parts[0], parts[1], {} };
    for (const char* const& surface : kSurfaceNames)
        if (!result.SurfaceId && EqualsNoCase(parts[2], surface))
            result.SurfaceId = ESurfaceId(&surface - kSurfaceNames.begin());
    return result;
}

CSystemFid* FindTextureInFolders(std::span<CSystemFids* const> folders, std::u16string_view baseName,
                                 std::string_view suffix, std::string_view extension)
{
    const CFastStringInt name = CFastStringInt(baseName) + WidenLatin1(suffix) + WidenLatin1(extension);
    for (CSystemFids* folder : folders)
        if (CSystemFid* fid = folder->GetFidByPath(name)) return fid;
    return nullptr;
}
