#pragma once

#include "net/form/nod.h"

// Tells the server of a player that a friend of his has come online. Whoever sends it is no player there.
class CGameNetFormBuddy : public CNetNod {
    MW_CLASS(CGameNetFormBuddy, CNetNod)

    enum EKind : u8 { Former, Present }; // former programs said less

    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }

    EKind Kind = Present;
    CFastString BuddyLogin; // who is to be told
    CFastString Login;      // who came
    CFastStringInt NickName, Text;
    u32 Value = 1;
};
