#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "game/author_info.h"
#include "system/packs/author_files.h"

class CGameCtnApp;

struct SLoadedChallenge {
    CMwNodRef<CGameCtnChallenge> Map; // null when the file gives none
    CFastStringInt Error;             // also when the map lacks content here
};
// For whoever tells the player in a way of his own. A map with an error is not to be played.
SLoadedChallenge LoadChallengeQuietly(CGameCtnApp& app, CSystemFid* file);

// Null after a message. The player may take a map whose content is missing; a server refuses it.
CMwRoutineOf<CMwNodRef<CGameCtnChallenge>> LoadChallenge(CGameCtnApp& app, CMwNodRef<CSystemFid> file);

CMwNodRef<CGameCtnChallenge> CreateNewChallenge(const CGameCtnApp& app, CMwId collection);
// A map that was loaded becomes a new one of the player's, with the same blocks.
void StartNewChallengeFrom(const CGameCtnApp& app, CGameCtnChallenge& map);

SSha256 ComputeFileDigest(const CSystemFid& file); // zeros when it cannot be read

// Of what the player makes.
SGameCtnAuthorInfo GetAuthorIdentity(const CGameCtnApp& app);
bool IsOwnLogin(const CGameCtnApp& app, std::string_view login); // the player has made what goes by it
// To be held while the map is read. It is by whoever has the files around it: the player, or the author of its pack.
CAuthorFiles FollowFilesOfMap(CSystemFid& map);
// Makes the map another one than all before.
void SetNewIdentity(const CGameCtnApp& app, CGameCtnChallenge& map);
