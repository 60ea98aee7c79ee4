#pragma once

#include "core/nod.h"

class CGameCtnApp;
struct SGamePendingAction;

// A replay is watched, a map played: once the menus have time for it.
void OpenFile(CGameCtnApp& app, CSystemFid& file);

// Whoever made the map may keep records of it on a server of his own, as long as it is played. False: they count where
// all others do.
bool SetCustomOfficialRecordServers(CGameCtnApp& app, const SGamePendingAction& map);
