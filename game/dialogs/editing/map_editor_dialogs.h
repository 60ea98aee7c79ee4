#pragma once

#include "game/application/task.h"
#include "game/map_editor/parts.h"
#include "game/menus/menus_part.h"

class CGameCtnEditorCommon;

// Dialogs that the map editor opens over its view: help, and dialogs that edit a block or the card decks. The player
// goes on editing afterwards.
class CMapEditorDialogs : public CGameMenusPart, public SMapEditorDialogs {
    MW_PART(CMapEditorDialogs, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { Close(); }

    void ShowHelp() override;
    void ChooseSkin(CGameCtnBlock& block) override;
    void ChooseEventCards(CGameCtnBlock& block) override;
    void ChooseDecals(CGameCtnBlock& block) override;
    void EditSpecialProperty(CGameCtnBlock& block) override;
    void EditEventCardDecks() override;
    void Close() override { m_Task.Abort(); }

private:
    void DialogEditorHelp() { ShowHelp(); }
    void DialogEditorHelp_OnHelpers();
    void UpdateHelpersButton() const;
    CGameCtnEditorCommon* GetEditor() const;
    void WaitForAnswerInTask(CGameCtnMenus::CAnswer answer);

    CGameTask m_Task; // the dialog that was opened last
};
