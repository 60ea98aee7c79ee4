#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "system/packed_date_time.h"

// A message from one player to another, by their logins, and perhaps an amount of money that comes with it.
class CGameNetOnlineMessage : public CMwNod {
    MW_CLASS(CGameNetOnlineMessage, CMwNod)

    CFastString ReceiverLogin, SenderLogin;
    SPackedDateTime Date;
    CFastStringInt Subject, Message;
    u32 Donation = 0;
    bool UnusedFlag = false; // not used; kept for files
};
