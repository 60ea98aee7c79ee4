#pragma once

#include "core/buffer.h"
#include "game/profile/chunk.h"

class CGameNetOnlineMessage;
class CGamePlayerProfile;

// Letters of an account that the player has left, and new ones that a dedicated server has received for the player.
// `ChunkName` is the login of the account. The letters wait here until the player signs in with that account again,
// because the master server delivers letters only once. The user of another account neither reads nor sends them.
class CGamePlayerProfileChunk_Letters : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Letters, CGamePlayerProfileChunk)

    CFastBuffer<CMwNodRef<CGameNetOnlineMessage>> New, Read, Unsent;
};
template <> inline constexpr u32 ClassIdOf<CGamePlayerProfileChunk_Letters> = 0x031FE000;

// Returns the chunk for the letters of the account with this login. Creates it if needed.
CGamePlayerProfileChunk_Letters& GetStashedMessages(CGamePlayerProfile& profile, const CFastString& login);
// Returns this chunk, or null if there is none.
CGamePlayerProfileChunk_Letters* FindStashedMessages(const CGamePlayerProfile& profile, const CFastString& login);
// Sets the letters of an account aside; called before the player leaves it.
void StashMessages(CGamePlayerProfile& profile);
void RestoreMessages(CGamePlayerProfile& profile); // brings back the letters of the present account
