#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
struct SGamePendingAction;
struct SGameServerRequest;

// Links, files, downloaded documents and tools can ask for an action at any moment. Unless the action is refused, the
// menus carry it out, at once or when the current game or editor has ended.

// Returns true while something is played, watched or edited, or about to be.
bool IsBeyondMenus(const CGameCtnApp& app);
// Returns true if the menus have to do something that was asked for, such as to follow a link. The map editor, for
// example, then quits, but first asks about unsaved changes.
bool HasPendingWork(const CGameCtnApp& app);
// Forgets the actions that wait. Called when the player was asked about unsaved changes, and stays with them.
void DropPendingActions(CGameCtnApp& app);

// Asks the menus to start or join a networked game, for a tool. Returns the reason if this is refused, else an empty
// text. The request is refused while something is played, watched or edited, because nobody knows how long that takes.
CFastString RequestNetworkGameForTool(CGameCtnApp& app, SGameServerRequest request);

// Plays a map, or shows a replay, as soon as the menus have time for it.
void OpenFile(CGameCtnApp& app, CSystemFid& file);

// Allows custom runs: their results go to the servers that `map` names, and not to the master server. See
// game/online/official_record.h. Returns false, and allows no custom runs, if `map` names no servers.
bool SetCustomOfficialRecordServers(CGameCtnApp& app, const SGamePendingAction& map);
