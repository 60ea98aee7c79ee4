/*
 * Writes and reads votes, map lists and script settings as typed fields, in one order for both
 * directions. `ArchiveFields` leaves `Target` and `Sender` to the base class, then handles the
 * kind, whose value selects the fields that follow. Lists go through `DoList`, which calls back
 * for each item; settings pass on to `DoSetting` and `DoValue`.
 */
#include "game/session/messages/call_vote_form.h"

MW_CLASS_TABLE(CGameNetFormCallVote) = {
    .ClassId = 0x0306A000,
};

static constexpr u32 kMaxName = 255;

u32 CGameNetFormCallVote::GetAllowedRoutes() const
{
    // Players send ballots and the two requests. A kind added to the enum counts as the server's
    // until it is named here.
    return Kind == Ballot || Kind == MapsRequest || Kind == SettingsRequest ? kToServer : kFromServer;
}

static void DoValue(SNetFormCursor& fields, EScriptType type, CScriptSetting::SValue& value)
{
    constexpr u32 kMaxText = 5000;
    value.Type = type;
    if (type == EScriptType::Text) return CGameNetForm::DoTextCutToFit(fields, &value.Text, kMaxText);
    // Integers and reals share the 32-bit word, so the bits of a real pass unchanged.
    if (type != EScriptType::Boolean) return fields.DoNat32(&value.Word);
    bool isTrue = value.Word != 0;
    fields.DoBool8(&isTrue);
    value.Word = isTrue;
}

static void DoSetting(SNetFormCursor& fields, CScriptSetting& setting)
{
    constexpr EScriptType kTypes[] = { EScriptType::Boolean, EScriptType::Integer, EScriptType::Real,
                                       EScriptType::Text };
    fields.DoText(&setting.Name, 0, kMaxName);
    CGameNetForm::DoTextCutToFit(fields, &setting.Desc, kMaxName);
    // The byte sent is an index into `kTypes`, so the numbers of the types have to match its
    // order. The limit of 3 keeps the lookup inside the array: a 4 is refused.
    u8 type = u8(setting.GetType());
    fields.DoNat8(&type, u8(std::size(kTypes) - 1));
    DoValue(fields, kTypes[type], setting.Value);
    DoValue(fields, kTypes[type], setting.DefaultValue);
}

void CGameNetFormCallVote::ArchiveFields(SNetFormCursor& fields)
{
    CGameNetForm::ArchiveFields(fields);
    u8 kind = Kind;
    fields.DoNat8(&kind, Settings);
    Kind = EKind(kind);
    // This comparison relies on the enum's order: the kinds up to `Tally` carry the id of a vote.
    if (Kind <= Tally) fields.DoNat16(&VoteId);
    switch (Kind) {
    case Started:
        fields.DoText(&Command, 1, kMaxCommand);
        DoTextCutToFit(fields, &Parameter, 1024);
        fields.DoText(&Caller, 0, kMaxLogin);
        fields.DoNat32(&EndTime);
        fields.DoNat8(&AllowedVoters, 3);
        break;
    case Ballot:
    case Result:
        fields.DoBool8(&IsYesOrPassed);
        break;
    case Tally:
        fields.DoNat8(&YesCount);
        fields.DoNat8(&NoCount);
        break;
    case Maps:
        DoList(fields, MapList, 0xFFFF, [&](SMapInServerList& map) {
            DoTextCutToFit(fields, &map.Name, kMaxName);
            for (CFastString* const id : { &map.Uid, &map.Collection, &map.Author }) fields.DoText(id, 0, kMaxName);
        });
        break;
    case Settings: {
        u32 version = 1;
        fields.DoNatSizedByMax(&version, 1, 1);
        DoList(fields, ServerScriptSettings, 0xFFFF, [&](CMwNodRef<CScriptSetting>& setting) {
            // On reading, `DoList` has just appended an empty reference, which needs an object
            // before its fields can be filled.
            if (!fields.IsWriting) setting = new CScriptSetting;
            DoSetting(fields, *setting);
        });
        break;
    }
    case MapsRequest:
    case SettingsRequest:
        break;
    }
}
