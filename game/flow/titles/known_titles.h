#pragma once

#include "game/application/drova_sphere.h"

// Which titles there are.

void SortTitles(CGameDrovaSphere& app); // and shows them in the menus
void AddTitlesFromPacks(CGameDrovaSphere& app);
bool AddTitleFromPack(CGameDrovaSphere& app, CPlugFilePack& pack); // in the place of one of the same name
CMwId GetCollectionId(const CGameDrovaSphere& app, const CGameDrovaTitle::FileRef& collection);
CGameDrovaSphere::FTitle FindTitleOfCollection(const CGameDrovaSphere& app, CMwId collection);

// Null: the loaded one. All that it is made of is here.
bool IsTitlePlayable(const CGameDrovaSphere& app, const CGameDrovaTitle* title = nullptr);
