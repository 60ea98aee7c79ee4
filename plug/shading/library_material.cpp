/*
 * Turns the name of a material into a loaded CPlugMaterial in two steps. FindMaterialFiles only
 * chooses files: a material file and the textures that go with it. LoadMaterial then loads the
 * material file while those textures stand in for the default images. An empty choice passes
 * through the second step as null, so callers need to check only the final result.
 */
#include "plug/shading/library_material.h"

#include "core/text/foreign_text.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"

#include <algorithm>

std::optional<SLibraryMaterialName> ParseLibraryMaterialName(std::string_view name)
{
    if (!name.starts_with('_')) return {};
    std::vector<CFastString> parts = Split(name, "_", true);
    // Makes the three indexes below valid for short names. "_TDSN" leaves the texture base and the
    // surface empty, and parts after the third are ignored.
    parts.resize(std::max<size_t>(parts.size(), 3));
    SLibraryMaterialName result = { parts[0], parts[1], {} };
    const std::string_view named =
        std::string_view(parts[2]).substr(0, parts[2].find('.')); // Blender names a copy "Grass.001"
    // `surface` must stay a reference into kSurfaceNames, because its address gives the index,
    // which is used as the ESurfaceId. An unknown surface leaves SurfaceId unset.
    for (const char* const& surface : kSurfaceNames)
        if (!result.SurfaceId && EqualsNoCase(named, surface))
            result.SurfaceId = ESurfaceId(&surface - kSurfaceNames.begin());
    return result;
}

CSystemFid* FindFileInFolders(std::span<CSystemFids* const> folders, std::u16string_view name)
{
    // Null folders are skipped, so callers may pass optional ones.
    for (CSystemFids* folder : folders)
        if (CSystemFid* fid = folder ? folder->GetFidByPath(name) : nullptr) return fid;
    return nullptr;
}

CSystemFid* FindTextureInFolders(std::span<CSystemFids* const> folders, std::u16string_view baseName,
                                 std::string_view suffix, std::string_view extension)
{
    return FindFileInFolders(folders, CFastStringInt(baseName) + WidenLatin1(suffix) + WidenLatin1(extension));
}

SMaterialFiles FindMaterialFiles(std::span<const SLibraryMaterial> library, CMwId name,
                                 std::span<CSystemFids* const> folders)
{
    const CFastString text = name.GetText();
    const std::optional<SLibraryMaterialName> parts = ParseLibraryMaterialName(text);
    if (!parts) {
        if (CSystemFid* file = FindFileInFolders(folders, FromUtf8OrLatin1(text) + u".Material.kvz"))
            return { .Material = file, .Textures = {} };
        // "Diff_Energy" is an older name for the library's material "TDSNEM". The textures for the older name are
        // called "Diffuse.dds" and the like.
        if (text != "Diff_Energy") return {};
    }
    const auto material =
        std::ranges::find(library, CMwId(parts ? parts->LibraryMaterial : "TDSNEM"), &SLibraryMaterial::Name);
    if (material == library.end()) return {};

    SMaterialFiles files{ .Material = material->Template, .Textures = {} };
    for (const ETextureKind kind : material->TexturesToProvide) {
        const u32 i = u32(kind);
        // "_TDSN_Rock" looks for "Rock_D.dds" as its diffuse texture. A texture that is not found
        // is left out, and the template then keeps its default image.
        CSystemFid* file =
            parts ? FindTextureInFolders(folders, FromUtf8OrLatin1(parts->TextureBase), kTextureSuffixes[i], ".dds")
                  : FindFileInFolders(folders, WidenLatin1(kTextureKindNames[i]) + u".dds");
        if (file) files.Textures.emplace_back(kind, file);
    }
    return files;
}

CMwNodRef<CPlugMaterial> LoadMaterial(const SMaterialFiles& files, const SDefaultTextures& defaults)
{
    if (!files.Material) return {};
    CSystemFidParameters textures;
    // The parameter is keyed by the master file of the default image, so the template's references
    // to that image lead to the artist's file. Kinds without a default image cannot be replaced
    // and are skipped.
    for (const auto& [kind, file] : files.Textures)
        if (const auto& shown = defaults[u32(kind)])
            textures.SetParam(CSystemFidParameters::SParam_Fid(shown->GetMaster(), file.Get()));
    // `push` has to live until the load below has returned, since the parameters are meant for
    // that load.
    const CSystemFidParameters::CPush push(textures);
    return LoadNodRefFromFid<CPlugMaterial>(*files.Material);
}

CMwNodRef<CPlugMaterial> CreateMaterialFromLibrary(std::span<const SLibraryMaterial> library,
                                                   const SDefaultTextures& defaults, CMwId name,
                                                   std::span<CSystemFids* const> folders)
{
    return LoadMaterial(FindMaterialFiles(library, name, folders), defaults);
}
