#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/author_info.h"
#include "system/packs/author_files.h"

class CGameCtnApp;

struct SLoadedChallenge {
    CMwNodRef<CGameCtnChallenge> Map; // null if the file could not be loaded as a map
    CFastStringInt Error; // what is wrong; also set if the map was loaded, but needs content that is missing here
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

// Returns the author for what the player makes.
SGameCtnAuthorInfo GetAuthorIdentity(const CGameCtnApp& app);
bool IsOwnLogin(const CGameCtnApp& app, std::string_view login); // true: the player is the author with this login
// Finds the files that the author of the map has meant. Keep the result while the map is read. The files around the map
// count as the author's own if the author has made the pack that the map lies in. Outside of packs, the author has to
// be the player.
CAuthorFiles UseFilesOfMapAuthor(CSystemFid& map);
// Gives the map an identity that no map had before.
void SetNewIdentity(const CGameCtnApp& app, CGameCtnChallenge& map);
