#pragma once

#include "core/text/text.h"

#include <vector>

class CGamePlayerOfficialScores;
class CGamePlayerProfile;
class CGamePlayerProfileChunk_AccountSettings;
class CGamePlayerProfileChunk_GameScores;

// Returns the profile of the player who has signed in, or else of the current player. Mail, friends, money and official
// results belong to this profile, also while others take their turns at this machine.
CGamePlayerProfile* GetSignedInOrCurrentProfile();
bool IsSignedInPlayersTurn(); // whether GetSignedInOrCurrentProfile() is the current profile; maps then show its medals
void SetSignedInProfile(CGamePlayerProfile* profile); // null: nobody is signed in

// Parts of the profile that GetSignedInOrCurrentProfile returns. Null without a profile. The scores are also null
// without a title.
CGamePlayerProfileChunk_AccountSettings* GetSignedInOrCurrentAccount();
CGamePlayerProfileChunk_GameScores* GetSignedInOrCurrentScores();

// Returns the paths of zones, such as "World|Europe": first those that the player belongs to, from the outermost one
// inwards, and then all other outermost ones.
std::vector<CFastStringInt> GetZonesForScores();

// Copies login and name of the signed-in player into `record`, and adds the zones of GetZonesForScores that it lacks.
void RefreshPlayerScoresIdentity(CGamePlayerOfficialScores& record);
