#include "game/session/messages/game_form.h"

MW_CLASS_TABLE(CGameNetForm) = {
    .ClassId = 0x0302F000,
};

void CGameNetForm::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat8(&Target);
    fields.DoNat8(&Sender);
}

void CGameNetForm::DoCut(SNetFormCursor& fields, CFastString* text, u32 max)
{
    if (!fields.IsWriting || text->size() <= max) return fields.DoText(text, 0, max);
    const auto isWithin = [&](size_t at) { return (u8((*text)[at]) & 0xC0) == 0x80; };
    size_t end = max;
    while (end > 0 && isWithin(end)) --end;
    CFastString cut(*text, 0, end);
    fields.DoText(&cut, 0, max);
}

void CGameNetForm::DoCut(SNetFormCursor& fields, CFastStringInt* text, u32 max)
{
    CFastString utf8 = fields.IsWriting ? ToUtf8(*text) : CFastString();
    DoCut(fields, &utf8, max);
    if (!fields.IsWriting) *text = FromUtf8(utf8);
}
