#pragma once

#include "core/id.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <span>
#include <vector>

class CGameCtnObjectInfo;
class CSystemFid;

// Blocks and items that a map of others brings lie there for as long, in folders like those of their maker.
inline constexpr const char16_t* kFolderOfMapItems = u":temp:\\MapItems\\";
bool IsOfMapItems(const CSystemFid& file);
bool IsMadeByPlayers(const CSystemFid& file); // it comes along with maps: only the game's own are everywhere

// What is seen of an item that does not move: a solid, or what one is made of. Null for others.
CMwNod* GetStaticModel(const CGameCtnObjectInfo& item);

// An importer writes names: of a file of the item's collection, or of a template with textures that lie beside the
// item.
std::vector<CMwNodRef<CPlugMaterial>> LoadNamedMaterials(const CGameCtnObjectInfo& item, std::span<const CMwId> names);

// The file with all that it is made of, be it by reference or by such names. Whoever gets a block or an item needs
// them.
std::vector<CMwNodRef<CSystemFid>> CollectFilesOfModel(CSystemFid& file, std::vector<CFastStringInt>* missing);
