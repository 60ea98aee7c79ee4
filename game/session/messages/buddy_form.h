#pragma once

#include "net/form/nod.h"

// Tells a server that a friend of one of its players has come online. The sender is no player on that server.
class CGameNetFormBuddy : public CNetNod {
    MW_CLASS(CGameNetFormBuddy, CNetNod)

    enum EKind : u8 { OldFormat, NewFormat }; // `OldFormat` is the form that older programs send, with fewer fields

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }

    EKind Kind = NewFormat;
    CFastString ReceiverLogin; // the player who is to be told
    CFastString Login;         // the friend who has come online
    CFastStringInt NickName, Text;
    u32 UnusedValue = 1;
};
