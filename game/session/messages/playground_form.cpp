/*
 * Writes and reads a message whose kind comes right after the fields of the base class. The kind
 * picks the branch that goes through the remaining fields. One function serves both directions, so
 * the order of the calls is also the order of the data. The allowed routes depend on the kind too,
 * so for a received message they hold only after ArchiveFields has read it.
 */
#include "game/session/messages/playground_form.h"

MW_CLASS_TABLE(CGameNetFormPlayground) = {
    .ClassId = 0x030F5000,
};

u32 CGameNetFormPlayground::GetAllowedRoutes() const
{
    return Kind == PageAnswer ? kToServer : Kind == ScriptVariables ? kToServer | kFromServer : kFromServer;
}

void CGameNetFormPlayground::ArchiveFields(SNetFormCursor& fields)
{
    constexpr u32 kMaxName = 128, kMaxText = 1024;
    CGameNetForm::ArchiveFields(fields);
    // Passes through a plain byte because Kind is an enum. After reading, it may hold a number
    // that no enumerator has; the switch sorts these out.
    u8 kind = Kind;
    fields.DoNat8(&kind);
    Kind = EKind(kind);
    switch (Kind) {
    case Interface:
    case ScriptVariables:
        fields.DoNat32(&Difference.FormerCrc);
        fields.DoNat32(&Difference.NewCrc);
        // Both kinds share `Difference` and differ only in the limit: 1,048,576 bytes for the
        // interface, 64,512 for script variables.
        fields.DoBytes(&Difference.Packed, Kind == Interface ? 0x100000 : 0xFC00);
        return;
    case Notice:
        fields.DoText(&NoticeShown.AvatarLogin, 0, kMaxLogin);
        DoTextCutToFit(fields, &NoticeShown.Text, kMaxText);
        fields.DoNat8(&NoticeShown.AvatarVariant, 2);
        fields.DoNat8(&NoticeShown.Sound, 28);
        fields.DoNat8(&NoticeShown.SoundVariant);
        fields.DoNat8(&NoticeShown.Level, 6);
        return;
    case PageAnswer:
        fields.DoText(&Answered.PageId, 0, kMaxName);
        fields.DoNat8(&Answered.Revision);
        fields.DoText(&Answered.Answer, 1, kMaxName);
        DoList(fields, Answered.Entries, 64, [&](SPlayerPageAnswer::SEntry& entry) {
            fields.DoText(&entry.Name, 1, kMaxName);
            DoTextCutToFit(fields, &entry.Value, kMaxText);
        });
        return;
    case Page:
        fields.DoNat8(&PageShown.Revision);
        fields.DoNat32(&PageShown.TimeOut);
        fields.DoBool8(&PageShown.HidesOnClick);
        fields.DoText(&PageShown.Xml, 0, 0x80000);
        return;
    case LadderResults:
        fields.DoNat32(&Value);
        DoList(fields, Results, 2500, [&](SPlayerResult& result) {
            fields.DoReal(&result.Points);
            for (u8& count : result.WinsDrawsLosses) fields.DoNat8(&count);
            fields.DoText(&result.Login, 1, kMaxLogin);
        });
        return;
    case Buddy:
        fields.DoNat32(&Value);
        fields.DoText(&Friend.Login, 0, kMaxLogin);
        DoTextCutToFit(fields, &Friend.NickName, 255);
        DoTextCutToFit(fields, &Friend.Text, kMaxText);
        return;
    case PlayerValue:
        fields.DoNat32(&Value);
        return;
    }
    // Each case above returns, so only numbers without a case get here, such as 6, 7 or 10, which
    // EKind leaves out. A new kind needs its own case.
    fields.Refuse("an unknown kind");
}
