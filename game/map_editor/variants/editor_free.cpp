/*
 * Answers an edit event by running one CEditRequest, and keeps the inputs held at that event, from
 * which the next request can tell a press from a hold.
 */
#include "game/map_editor/variants/editor_free.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/input.h"

MW_CLASS_TABLE(CGameCtnEditorFree) = { .ClassId = 0x0310F000 };

CGameCtnEditorFree::CGameCtnEditorFree(EMapEditor kind, u8 features) : CGameCtnEditorCommon(kind, features) {}

void CGameCtnEditorFree::HandleEditEvent(SGameCtnEditEvent& event)
{
    if (!Challenge || !Challenge->Grid || !Cursor) return;
    const auto held = Hold(this);
    if (App && !App->UndoStack->HasStates()) AutoSave(); // stores the map, so that its first change can be undone
    CEditRequest(*this, event, m_Held).Run();
    // Comes after Run, which needs the inputs of the event before.
    m_Held = { GetInputs().IsPlaceKeyHeld, GetInputs().IsLeftButtonDown };
}
