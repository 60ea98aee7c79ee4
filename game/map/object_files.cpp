/*
 * Finds the files behind blocks and items: where they lie, which mesh an item shows, and which
 * materials its mesh names. FindFiles resolves names to files for two users: LoadNamedMaterials
 * loads the materials, while CollectFilesOfModel only lists the files, together with the ordinary
 * dependencies.
 */
#include "game/map/object_files.h"

#include "core/class_registry.h"
#include "game/map/collection_names.h"
#include "game/map/object_info.h"
#include "plug/geometry/solid2_model.h"
#include "plug/physics/map_object_models.h"
#include "plug/shading/block_shading_resource.h"
#include "plug/shading/material.h"
#include "system/archive_nod.h"
#include "system/engine.h"

#include <algorithm>

// Returns false if the folder of map items does not exist or the file's master has no folder. The
// engine instance must exist.
bool IsInFolderOfMapItems(const CSystemFid& file)
{
    const CSystemFids* const folder = CSystemEngine::s_Instance->GetFolderByPath(kFolderOfMapItems);
    const CSystemFids* const own = file.GetMaster().Folder;
    return folder && own && folder->IsAncestorOrSelfOf(*own);
}

bool IsMadeByPlayers(const CSystemFid& file)
{
    return CSystemEngine::s_Instance->IsInUserFolders(file) || IsInFolderOfMapItems(file);
}

CMwNod* GetItemMesh(const CGameCtnObjectInfo& item)
{
    CMwNod* const model = item.VisModelStatic.Get();
    const auto* const moved = NodAs<CPlugMapObjectVisModel>(model);
    return moved ? moved->Solid.Get() : model;
}

// Returns one entry for each name, in the same order, so LoadNamedMaterials gives materials that
// match the names by index.
static std::vector<SMaterialFiles> FindFiles(const CGameCtnObjectInfo& item, std::span<const CMwId> names,
                                             const CPlugBlockShadingResource& resource)
{
    CSystemFids* const own = item.Fid ? item.Fid->Folder : nullptr;
    CSystemFids* const data = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    // Either entry may be null: an item without a file has no folder of its own, and without an
    // engine there is no data folder.
    CSystemFids* const folders[] = {
        own ? own->GetFolderByPath(u"Texture") : nullptr,
        data ? data->GetFolderByPath(Widen(GetCollectionName(item.Ident.Collection)) + u"\\Media\\Material") : nullptr,
    };
    const SLibraryMaterial library[] = { resource.GetLibraryMaterial() };
    std::vector<SMaterialFiles> files;
    for (const CMwId name : names) files.push_back(FindMaterialFiles(library, name, folders));
    return files;
}

// Falls back to a new resource, so callers can use the result without a null check.
static CMwNodRef<CPlugBlockShadingResource> GetResource()
{
    const CMwNodRef<CPlugBlockShadingResource> resource = CPlugBlockShadingResource::Get();
    return resource ? resource : new CPlugBlockShadingResource;
}

std::vector<CMwNodRef<CPlugMaterial>> LoadNamedMaterials(const CGameCtnObjectInfo& item, std::span<const CMwId> names)
{
    const CMwNodRef<CPlugBlockShadingResource> resource = GetResource();
    std::vector<CMwNodRef<CPlugMaterial>> materials;
    for (const SMaterialFiles& files : FindFiles(item, names, *resource))
        materials.push_back(LoadMaterial(files, resource->GetDefaultTextures()));
    return materials;
}

static std::vector<SMaterialFiles> FindNamedMaterials(CSystemFid& file)
{
    // The class is checked before loading, so a file of another class is not loaded here just to
    // find that it names no materials.
    if (!IsClassIdKindOf(file.GetContentClassId(), ClassIdOf<CGameCtnObjectInfo>)) return {};
    const auto item = LoadNodRefFromFid<CGameCtnObjectInfo>(file);
    const auto* const solid = NodAs<CPlugSolid2Model>(item ? GetItemMesh(*item) : nullptr);
    // Names count only while the mesh has no materials of its own.
    if (!solid || !solid->Materials.empty()) return {};
    return FindFiles(*item, solid->MaterialIds, *GetResource());
}

std::vector<CMwNodRef<CSystemFid>> CollectFilesOfModel(CSystemFid& file, std::vector<CFastStringInt>* missing)
{
    std::vector<CMwNodRef<CSystemFid>> files = CSystemArchiveNod::CollectFileDependencies(file, missing);
    // Several materials may share a texture or a dependency, so each file is added only if it is
    // not in the list yet.
    const auto add = [&](const CMwNodRef<CSystemFid>& other) {
        if (std::ranges::find(files, other) == files.end()) files.push_back(other);
    };
    for (const SMaterialFiles& material : FindNamedMaterials(file)) {
        // A material file brings its own dependencies along, for example the textures it refers
        // to.
        if (material.Material)
            std::ranges::for_each(CSystemArchiveNod::CollectFileDependencies(*material.Material, missing), add);
        for (const auto& [kind, texture] : material.Textures) add(texture);
    }
    return files;
}
