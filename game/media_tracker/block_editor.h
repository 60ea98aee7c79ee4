#pragma once

#include "core/nod.h"
#include "core/text/text.h"

struct SEditorHelperDrawContext;
struct SInputValue;

// Edits a block whose keys are more than a few numbers, by hand and in the view. The editor of cut scenes opens an
// object of this class while such a block is selected.
class CGameCtnMediaBlockEditor : public CMwNod {
    MW_CLASS(CGameCtnMediaBlockEditor, CMwNod)

    virtual void Init(CGameCtnZizuzUzeveda&) {}
    virtual void BindUi(CControlContainer* /*frame*/) {} // null: releases the frame
    virtual void SetBlock(CGameCtnMediaBlock* block) = 0;
    virtual void SetCurrentKey(s32 /*key*/) {} // -1: no key is selected, so nothing can be edited
    virtual bool OnInputEvent(const SInputValue&) { return false; }
    virtual void AppendHelpText(CFastStringInt* /*text*/) const {}
    virtual void DrawHelpers(const SEditorHelperDrawContext&) {}
    virtual bool IsBusy() const { return false; }
    virtual void Undo() {}
    virtual void Redo() {}
};
