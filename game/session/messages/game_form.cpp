/*
 * Handles the two bytes that open each message of the derived classes, and cuts long texts while
 * they are written.
 */
#include "game/session/messages/game_form.h"

#include "core/text/encode.h"

MW_CLASS_TABLE(CGameNetForm) = {
    .ClassId = 0x0302F000,
};

void CGameNetForm::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat8(&Target);
    fields.DoNat8(&Sender);
}

void CGameNetForm::DoTextCutToFit(SNetFormCursor& fields, CFastString* text, u32 max)
{
    if (!fields.IsWriting) return fields.DoText(text, 0, max);
    // The cut is made in a copy, so the sender's own text stays whole. On reading, a longer text
    // is refused instead.
    CFastString cut(*text, 0, GetFittingUtf8Size(*text, max));
    fields.DoText(&cut, 0, max);
}

void CGameNetForm::DoTextCutToFit(SNetFormCursor& fields, CFastStringInt* text, u32 max)
{
    CFastString utf8 = fields.IsWriting ? ToUtf8(*text) : CFastString();
    DoTextCutToFit(fields, &utf8, max);
    if (!fields.IsWriting) *text = FromUtf8(utf8);
}
