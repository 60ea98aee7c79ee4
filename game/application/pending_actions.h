#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
struct SGamePendingAction;
struct SGameServerRequest;

// Links, files, documents and tools ask for something at any moment. The menus do it, or it is refused with the reason,
// or it waits for the end of what the player does, and for nothing else.

// Something is played, watched or edited, or about to be: nothing else begins before its end.
bool IsGameRunning(const CGameCtnApp& app);
// Whoever leads back to the menus goes there at once.
bool HasPendingWork(const CGameCtnApp& app);
void RefusePendingWork(CGameCtnApp& app); // the player stays where he is

// A tool wants a networked game. It waits for no other game, as nobody knows how long that takes. The answer is why
// not.
CFastString AskForServer(CGameCtnApp& app, SGameServerRequest request);

// A replay is watched, a map played: once the menus have time for it.
void OpenFile(CGameCtnApp& app, CSystemFid& file);

// Whoever made the map may keep records of it on a server of his own, as long as it is played. False: they count where
// all others do.
bool SetCustomOfficialRecordServers(CGameCtnApp& app, const SGamePendingAction& map);
