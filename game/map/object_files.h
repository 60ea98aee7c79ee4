#pragma once

#include "core/id.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <span>
#include <vector>

class CGameCtnObjectInfo;
class CSystemFid;

// While a map is in use, the blocks and items that came with it lie in this folder, under the paths that they had on
// their maker's machine.
inline constexpr const char16_t* kFolderOfMapItems = u":temp:\\MapItems\\";
bool IsInFolderOfMapItems(const CSystemFid& file);
// Returns true for files that have to come with a map, because only the game's own files are on every machine.
bool IsMadeByPlayers(const CSystemFid& file);

// Returns the item's mesh: VisModelStatic, or the mesh in VisModelStatic if the item is animated. Returns null if the
// item has no mesh.
CMwNod* GetItemMesh(const CGameCtnObjectInfo& item);

// Loads the materials that an importer has named in an item. A name stands for a material file, or for a template with
// textures. Material files and textures lie in the folder "Texture" beside the item, or among the materials of its
// collection.
std::vector<CMwNodRef<CPlugMaterial>> LoadNamedMaterials(const CGameCtnObjectInfo& item, std::span<const CMwId> names);

// Returns `file` and all files that it needs, whether it refers to them or names them as materials. If `file` holds a
// block or an item, another player who gets that block or item needs all these files.
std::vector<CMwNodRef<CSystemFid>> CollectFilesOfModel(CSystemFid& file, std::vector<CFastStringInt>* missing);
