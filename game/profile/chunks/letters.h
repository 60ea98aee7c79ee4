#pragma once

#include "core/buffer.h"
#include "game/profile/chunk.h"

class CGameNetOnlineMessage;
class CGamePlayerProfile;

// Letters of an account that the player has left, whose login names the chunk. The master server gives them but once:
// so they wait here until he signs in there again, and whoever comes meanwhile neither reads nor sends them.
class CGamePlayerProfileChunk_Letters : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Letters, CGamePlayerProfileChunk)

    CFastBuffer<CMwNodRef<CGameNetOnlineMessage>> New, Read, Unsent;
};
template <> inline constexpr u32 ClassIdOf<CGamePlayerProfileChunk_Letters> = 0x031FE000;

// Null: he has not left such an account.
CGamePlayerProfileChunk_Letters* FindLettersOf(const CGamePlayerProfile& profile, const CFastString& login);
void SetLettersAside(CGamePlayerProfile& profile); // before he leaves his account
void FetchLetters(CGamePlayerProfile& profile);    // of the account that he has now
