#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/author_info.h"
#include "system/packs/author_files.h"

class CGameCtnApp;

struct SLoadedChallenge {
    CMwNodRef<CGameCtnChallenge> Map;     // null if the file could not be loaded as a map
    CFastStringInt ErrorOrMissingContent; // names missing content even if the map was loaded
};
// Loads a map without messages. The result says what is wrong with it.
SLoadedChallenge LoadChallengeQuietly(CGameCtnApp& app, CSystemFid* file);

// Loads a map. Returns null, after a message, if that fails. If content of the map is missing, a player is asked
// whether to take it all the same; a dedicated server refuses it.
CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LoadChallenge(CGameCtnApp& app, CMwNodRef<CSystemFid> file);

CMwNodRef<CGameCtnChallenge> CreateNewChallenge(const CGameCtnApp& app, CMwId collection);
// Turns a loaded map into a new map of the player, with the same blocks.
void TurnIntoNewChallenge(const CGameCtnApp& app, CGameCtnChallenge& map);

SSha256 ComputeFileDigest(const CSystemFid& file); // returns zeros if the file cannot be read

// Returns the login, nickname and zone of the current player, which maps, replays and packs store as their author.
SGameCtnAuthorInfo GetAuthorIdentity(const CGameCtnApp& app);
bool IsOwnLogin(const CGameCtnApp& app, std::string_view login); // true: the player is the author with this login
// As long as the result exists, the names of files in the map, such as that of a sign's picture, lead to the files that
// the map's author has meant. Keep the result while the map is read. If the player is the map's author, and has changed
// such a file since the map was saved, the new version is used. The same is true for a map in a pack if the map's
// author has also made the pack.
CAuthorFiles UseFilesOfMapAuthor(CSystemFid& map);
// Gives the map an identity that no map had before.
void SetNewIdentity(const CGameCtnApp& app, CGameCtnChallenge& map);
