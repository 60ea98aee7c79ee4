#pragma once

#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;
struct SGamePendingAction;
struct SGameServerRequest;

// Links, files, downloaded documents and tools can ask for something at any moment. The menus do it, at once or when
// the player has finished the current game or editor, unless it is refused.

// Returns true while something is played, watched or edited, or about to be. Nothing else begins before its end.
bool IsGameRunning(const CGameCtnApp& app);
// Returns true if the menus have to do something that was asked for, such as to follow a link. Code that can lead back
// to the menus then does so, but may ask the player first.
bool HasPendingWork(const CGameCtnApp& app);
// Drops the actions that wait for the menus. Called when the player has chosen to stay in the editor.
void RefusePendingWork(CGameCtnApp& app);

// Starts or joins a networked game for a tool. Returns the reason if this is refused, else an empty text. It is refused
// while a game is running, because nobody knows how long that takes.
CFastString RequestServerForTool(CGameCtnApp& app, SGameServerRequest request);

// Plays a map, or shows a replay, as soon as the menus have time for it.
void OpenFile(CGameCtnApp& app, CSystemFid& file);

// Sends the records of a map to the servers that `map` names for them, as long as the map is played. Returns false if
// it names none, so that the records go to the usual servers.
bool SetCustomOfficialRecordServers(CGameCtnApp& app, const SGamePendingAction& map);
