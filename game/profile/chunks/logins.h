#pragma once

#include "game/profile/chunk.h"
#include "system/crypto/digest.h"
#include "system/packed_date_time.h"

// The logins by which others know the player, and the player's choices that the account does not know yet. This is no
// part of the account settings, because older programs leave it unread in the file and go on with those.
class CGamePlayerProfileChunk_Logins : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Logins, CGamePlayerProfileChunk)

    void Add(const CFastString& login);
    void ArchiveLogins(CClassicArchive& archive, u32 version, bool isOnline);

    CFastString FirstName; // empty: there is no local login yet
    SSha256 Key = {};
    CFastString SignedInAs;       // the local login of the computer where the player has signed in
    std::vector<CFastString> Own; // all logins that the player has ever had

    // Choices that the player has made here, and that the master server has not confirmed yet. They are sent when the
    // player signs in.
    struct {
        bool NickName = true, ReceiveNews = false;
        std::vector<s32> Stations; // the ids of the stations that were changed
    } Unsent;
    // Dates in UTC: that of the last change of the account that is known here, and that of a change that was sent from
    // here without an answer. If the account has another date, it was changed elsewhere since.
    SPackedDateTime AccountDate, SentDate;
};
template <> inline constexpr u32 ClassIdOf<CGamePlayerProfileChunk_Logins> = 0x031FF000;
