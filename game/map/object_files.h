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

// Returns the item's VisModelStatic, or the mesh in it if the item is animated. Null if there is none.
CMwNod* GetItemMesh(const CGameCtnObjectInfo& item);

// Loads the materials that an importer has named in an item. A name stands for a material file, or for a template with
// textures. Material files and textures lie in the folder "Texture" beside the item, or among the materials of its
// collection.
std::vector<CMwNodRef<CPlugMaterial>> LoadNamedMaterials(const CGameCtnObjectInfo& item, std::span<const CMwId> names);

// Returns `file` and all files that it needs, whether it refers to them or names them as materials. Another player who
// gets the block or item needs them all.
std::vector<CMwNodRef<CSystemFid>> CollectFilesOfModel(CSystemFid& file, std::vector<CFastStringInt>* missing);
