#pragma once

#include "game/profile/chunk.h"
#include "system/crypto/digest.h"
#include "system/packed_date_time.h"

// By which logins others know the player, and what he has chosen that his account does not know yet. Older programs
// leave this unread in his file, and go on with his account: so it is no part of that.
class CGamePlayerProfileChunk_Logins : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_Logins, CGamePlayerProfileChunk)

    void Add(const CFastString& login);
    void ArchiveLogins(CClassicArchive& archive, u32 version, bool isOnline);

    CFastString FirstName; // empty: he has no login of his own yet
    SSha256 Key = {};
    CFastString SignedInAs;       // the local login of the computer where he has used his account
    std::vector<CFastString> Own; // all that he has ever had

    // He has chosen it here, and the master server has not answered yet. All else is only shown, never sent back.
    struct {
        bool NickName = true, ReceiveNews = false;
        std::vector<s32> Stations; // by their ids
    } Unsent;
    // Of the last change of his account that is known here, and of one that was sent from here without an answer, as
    // the clocks of Greenwich show. Another date there: he has changed it elsewhere since.
    SPackedDateTime AccountDate, SentDate;
};
template <> inline constexpr u32 ClassIdOf<CGamePlayerProfileChunk_Logins> = 0x031FF000;
