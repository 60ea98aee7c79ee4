#pragma once

#include "game/application/drova_sphere.h"

// The list of known titles.

void SortTitles(CGameDrovaSphere& app); // also shows the sorted titles in the menus
void AddTitlesFromPacks(CGameDrovaSphere& app);
// Adds the title of a pack, in place of a known title with the same id. Returns false if the pack has no title, or if
// it only shows a title, and the real one is known.
bool AddTitleFromPack(CGameDrovaSphere& app, CPlugFilePack& pack);
CMwId GetCollectionId(const CGameDrovaSphere& app, const CGameDrovaTitle::FileRef& collection);
CGameDrovaSphere::FTitle FindTitleOfCollection(const CGameDrovaSphere& app, CMwId collection);

// Returns whether the core and the environments of the title are here, or, if it has no core, whether it has a page. If
// `title` is null, the loaded title is meant.
bool IsTitlePlayable(const CGameDrovaSphere& app, const CGameDrovaTitle* title = nullptr);
