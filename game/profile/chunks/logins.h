#pragma once

#include "game/profile/chunk.h"
#include "system/crypto/digest.h"
#include "system/packed_date_time.h"

// The logins by which others know the player, and which choices of the player the account does not have yet. This chunk
// is no part of the account settings, because older programs read and rewrite the settings, but keep this chunk as it
// is.
class CGamePlayerProfileChunk_Logins : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Logins, CGamePlayerProfileChunk)

    void Add(const CFastString& login);
    void ArchiveLogins(CClassicArchive& archive, u32 version, bool isOnlineForm);

    CFastString LocalLoginStart; // the first part of the local login; empty: not made yet
    SSha256 LoginSuffixKey = {};
    // what GetLocalLogin returned when the player signed in. On another computer GetLocalLogin returns something else,
    // and GetLogin then does not use the account
    CFastString LocalLoginAtSignIn;
    std::vector<CFastString> Own; // all logins that the player is known to have had

    // Tells which choices of the player the master server has not confirmed. The next sign-in may send them.
    struct {
        bool NickName = true, ReceiveNews = false;
        std::vector<s32> StationIds; // the ids of the stations that were changed
    } UnsentChoices;
    // Dates in UTC. `AccountChangeDate` is the date of the last change of the account that is known here.
    // `SentChangeDate` is the date of a change that was sent from here, but not answered. If the account has any other
    // date, the account was changed elsewhere.
    SPackedDateTime AccountChangeDate, SentChangeDate;
};
template <> inline constexpr u32 ClassIdOf<CGamePlayerProfileChunk_Logins> = 0x031FF000;
