#include "plug/shading/library_material.h"

#include "core/text.h"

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
