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
bool IsOfMapItems(const CSystemFid& file);
// Returns true for files that have to come with a map, because only the game's own files are on every machine.
bool IsMadeByPlayers(const CSystemFid& file);

// Returns what shows an item that does not move: a solid, or a model from which a solid is made. Null for other items.
CMwNod* GetStaticModel(const CGameCtnObjectInfo& item);

// Loads the materials that an importer has named in an item. A name stands for a material file of the item's
// collection, or for a template whose textures lie beside the item.
std::vector<CMwNodRef<CPlugMaterial>> LoadNamedMaterials(const CGameCtnObjectInfo& item, std::span<const CMwId> names);

// Returns `file` and all files that it needs, whether it refers to them or names them as materials. Another player who
// gets the block or item needs them all.
std::vector<CMwNodRef<CSystemFid>> CollectFilesOfModel(CSystemFid& file, std::vector<CFastStringInt>* missing);
