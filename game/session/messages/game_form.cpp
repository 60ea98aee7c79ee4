#include "game/session/messages/game_form.h"

MW_CLASS_TABLE(CGameNetForm) = {
    .ClassId = 0x0302F000,
};

void CGameNetForm::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoNat8(&Target);
    fields.DoNat8(&Sender);
}
