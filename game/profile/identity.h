#pragma once

#include "core/text/text.h"

#include <vector>

class CGamePlayerOfficialScores;
class CGamePlayerProfile;
class CGamePlayerProfileChunk_AccountSettings;
class CGamePlayerProfileChunk_GameScores;

// Who has signed in: mail, friends, money and official results are his, also while others take their turns here. Else
// it is the current player.
CGamePlayerProfile* GetOwnProfile();
bool IsOwnTurn();                                     // he sits here himself, so that maps show his medals
void SetSignedInProfile(CGamePlayerProfile* profile); // null: nobody

// Of that profile. Null without one, the scores also without a title.
CGamePlayerProfileChunk_AccountSettings* GetOwnAccount();
CGamePlayerProfileChunk_GameScores* GetOwnScores();

// Where he is ranked: in his own zone and those around it, from the outermost in, and in all outermost ones.
std::vector<CFastStringInt> GetPlayerZones();

void RefreshPlayerScoresIdentity(CGamePlayerOfficialScores& record); // as the player is called now
