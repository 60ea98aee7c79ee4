#pragma once

#include "core/id.h"
#include "core/nod.h"
#include "plug/physics/surface_id.h"

#include <array>
#include <optional>

class CSystemFid;
class CSystemFids;

enum class EUvLayer : u32 { BaseMaterial, Lightmap, NormalSpec, Diffuse1, Diffuse2, Diffuse3 };
inline constexpr const char* kUvLayerNames[] = { "BaseMaterial", "Lightmap", "NormalSpec",
                                                 "Diffuse1",     "Diffuse2", "Diffuse3" };

enum class ETextureKind : u32 { Diffuse, DiffuseOpacity, Specular, Normal, Energy, TeamMask };
inline constexpr const char* kTextureKindNames[] = { "Diffuse", "DiffuseOpacity", "Specular",
                                                     "Normal",  "Energy",         "TeamMask" };
inline constexpr const char* kTextureSuffixes[] = { "_D", "_D", "_S", "_N", "_E", "_M" };

// A material that artists refer to by name, and what it asks of their meshes and textures.
struct SLibraryMaterial {
    struct SUvLayer {
        EUvLayer Kind;
        u8 Flag; // the layer of the mesh that it becomes
    };

    CMwId Name;
    std::vector<SUvLayer> UvLayers;
    std::vector<ETextureKind> TexturesToProvide;
    CFastString UsedTextures; // for the material list
    ESurfaceId SurfaceId = ESurfaceId::Concrete;
    CSystemFid* Template = nullptr; // the file of the engine's material
};

// What a name such as "_TDSN_Rock_Grass" says: the library's material, the textures' base name and, for some, the
// surface. Nothing for a name that does not begin with '_'.
struct SLibraryMaterialName {
    CFastString Record, TextureBase;
    std::optional<ESurfaceId> SurfaceId;
};
std::optional<SLibraryMaterialName> ParseLibraryMaterialName(std::string_view name);

CSystemFid* FindFileInFolders(std::span<CSystemFids* const> folders, std::u16string_view name); // the first
// The first file named base + suffix + extension, in the order of the folders.
CSystemFid* FindTextureInFolders(std::span<CSystemFids* const> folders, std::u16string_view baseName,
                                 std::string_view suffix, std::string_view extension);

// For each kind of texture, the image that templates show unless an artist gives another.
using SDefaultTextures = std::array<CMwNodRef<CSystemFid>, std::size(kTextureKindNames)>;

// The template of the library's material that the name asks for, with those of its textures that are in the folders.
// A name of another form is that of a material's file there. Empty when there is neither.
struct SMaterialFiles {
    CMwNodRef<CSystemFid> Material;
    std::vector<std::pair<ETextureKind, CMwNodRef<CSystemFid>>> Textures;
};
SMaterialFiles FindMaterialFiles(std::span<const SLibraryMaterial> library, CMwId name,
                                 std::span<CSystemFids* const> folders);
CMwNodRef<CPlugMaterial> LoadMaterial(const SMaterialFiles& files, const SDefaultTextures& defaults);
CMwNodRef<CPlugMaterial> CreateMaterialFromLibrary(std::span<const SLibraryMaterial> library,
                                                   const SDefaultTextures& defaults, CMwId name,
                                                   std::span<CSystemFids* const> folders);
