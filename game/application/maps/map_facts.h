#pragma once

#include "core/text/text.h"
#include "system/crypto/digest.h"

class CGameCtnApp;
class CGameCtnChallenge;
class CGameCtnChallengeInfo;

// The file of the player's last drive on the map of that name.
CFastStringInt GetDefaultReplayName(const CGameCtnApp& app, std::u16string_view mapName);

SMd5 GetBlocksDigest(CGameCtnChallenge& map); // as a file would hold them now: maps of one name differ in them

bool IsChallengeInCampaigns(const CGameCtnApp& app, const CGameCtnChallengeInfo* map); // those of the title
