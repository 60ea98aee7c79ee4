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
        u8 Flag; // the index of this layer in a mesh after PrepareForLibraryMaterial
    };

    CMwId Name;
    std::vector<SUvLayer> UvLayers;
    std::vector<ETextureKind> TexturesToProvide;
    CFastString UsedTextures; // only shown in the list of materials
    ESurfaceId SurfaceId = ESurfaceId::Concrete;
    CSystemFid* Template = nullptr; // the engine's material file that is loaded for this material
};

// The parts of a name such as "_TDSN_Rock_Grass": the library's material, the textures' base name and, in some names,
// the surface. ParseLibraryMaterialName returns nothing for a name that does not begin with '_'.
struct SLibraryMaterialName {
    CFastString LibraryMaterial, TextureBase;
    std::optional<ESurfaceId> SurfaceId;
};
std::optional<SLibraryMaterialName> ParseLibraryMaterialName(std::string_view name);

// Returns the first file called `name`, in the order of `folders`, or null.
CSystemFid* FindFileInFolders(std::span<CSystemFids* const> folders, std::u16string_view name);
// Returns the first file called `baseName` + `suffix` + `extension`, in the order of `folders`, or null.
CSystemFid* FindTextureInFolders(std::span<CSystemFids* const> folders, std::u16string_view baseName,
                                 std::string_view suffix, std::string_view extension);

// For each kind of texture, the image that templates show unless an artist gives another.
using SDefaultTextures = std::array<CMwNodRef<CSystemFid>, std::size(kTextureKindNames)>;

// The files of a material. If `name` begins with '_', FindMaterialFiles takes the template of the library's material
// that `name` asks for, and the textures for this material that are in `folders`. Otherwise FindMaterialFiles looks in
// `folders` for a material file called `name`. If there is none, only the old name "Diff_Energy" stands for a material
// of the library. The result is empty if there is neither a material file nor a material of the library.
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
