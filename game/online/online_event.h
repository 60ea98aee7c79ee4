#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "system/packed_date_time.h"

class CPlugFileImg;
class CSystemData;

// An event or a message that the platform announces: its text, its dates, and perhaps a button with an action.
class CGameNetOnlineEvent : public CMwNod {
    MW_CLASS(CGameNetOnlineEvent, CMwNod)

    // Sets the date from 14 digits, the year first. Returns false for any other text, and may then have set a part of
    // the date.
    bool SetStartDate(std::string_view text) { return ParsePackedTimeDigits(StartDate, text); }
    bool SetEndDate(std::string_view text) { return ParsePackedTimeDigits(EndDate, text); }

    u32 Id = 0xFFFFFFFF, Priority = 0xFFFFFFFF;
    SPackedDateTime StartDate, EndDate;
    CFastStringInt Path, SenderName, Title, Content;
    CFastStringInt DrovaCodeText;
    CFastString DrovaCode; // an action that the event offers; `DrovaCodeText` is the label of its button

private:
    CFastString GetStartDate() const { return FormatPackedTimeDmyHm(StartDate); }
    CFastString GetEndDate() const { return FormatPackedTimeDmyHm(EndDate); }
};

class CGameNetOnlineNews : public CGameNetOnlineEvent {
    MW_CLASS(CGameNetOnlineNews, CGameNetOnlineEvent)

    CPlugFileImg* GetIconImage() const; // null if there is no icon, or if it has not arrived yet

    CMwNodRef<CSystemData> Icon;
    bool AllowsReplies = false;
    u32 ReplyCount = 0;
    CFastString ReplyAddress;
    u32 EarliestReplyTime = 0; // the player can reply only from this time on, in ms of EMwClock::Computer
};
