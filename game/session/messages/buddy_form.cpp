/*
 * Writes and reads the notice about a friend, in which `Kind` comes first because it decides which
 * other fields follow.
 */
#include "game/session/messages/buddy_form.h"

MW_CLASS_TABLE(CGameNetFormBuddy) = {
    .ClassId = 0x030EC000,
};

void CGameNetFormBuddy::ArchiveFields(SNetFormCursor& fields)
{
    constexpr u32 kMaxLogin = 46, kMaxName = 255, kMaxText = 1024;
    u8 kind = Kind;
    fields.DoNat8(&kind, NewFormat);
    Kind = EKind(kind);
    if (Kind == NewFormat) fields.DoNat32(&UnusedValue);
    fields.DoText(&ReceiverLogin, 1, kMaxLogin);
    fields.DoTextInt(&NickName, 0, kMaxName);
    // When an old message is read, `Login` and `Text` keep their former values.
    if (Kind == OldFormat) return;
    fields.DoText(&Login, 0, kMaxLogin);
    fields.DoTextInt(&Text, 0, kMaxText);
}
