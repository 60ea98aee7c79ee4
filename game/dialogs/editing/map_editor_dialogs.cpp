/*
 * Opens the dialogs of the map editor and applies the player's answers to the map being edited.
 * Each method that opens a dialog passes a coroutine to `m_Task`, which waits for the answer. The
 * result is applied either after that wait or in a callback given to the dialog. By then the
 * editor or the block may be gone, so the code calls GetEditor again and tests its link to the
 * block before it changes anything.
 */
#include "game/dialogs/editing/map_editor_dialogs.h"

#include "game/application/content/media.h"
#include "game/application/content/skins.h"
#include "game/application/translated.h"
#include "game/dialogs/editing/card_decks.h"
#include "game/dialogs/editing/choose_decal.h"
#include "game/dialogs/editing/choose_skin.h"
#include "game/dialogs/editing/special_property.h"
#include "game/dialogs/open_dialog.h"
#include "game/map/blocks/block.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/tools/tools.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"

#include <algorithm>

// clang-format off
MW_PART_TABLE(CMapEditorDialogs, MenusPart<CMapEditorDialogs>) = { 0x288, {
    ACTION(DialogEditorHelp),
    ACTION(DialogEditorHelp_OnHelpers),
    ANSWER_AND_CLOSE(DialogEditorHelp_OnOk, CDialogLayer::kOk),
} };
// clang-format on

CGameCtnEditorCommon* CMapEditorDialogs::GetEditor() const
{
    // Null without an application or an open editor of this class, so callers test the result each
    // time.
    return NodAs<CGameCtnEditorCommon>(Menus.App ? Menus.App->Editor.Nod() : nullptr);
}

void CMapEditorDialogs::WaitForAnswerInTask(CGameCtnMenus::CAnswer answer)
{
    // The lambda captures nothing and takes all it needs as parameters. A coroutine copies its
    // parameters into its own frame, whereas captures would stay in the temporary lambda, which is
    // destroyed at the end of this statement.
    m_Task.Start([](CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer) -> CMwRoutine {
        co_await WaitForAnswer(menus, answer);
    }(&Menus, answer));
}

// The help dialog.

void CMapEditorDialogs::ShowHelp()
{
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorHelp");
    // The second name in each pair is an entry of the part table above. The OK entry answers kOk
    // and closes the dialog, while the helpers button leaves it open.
    BindMenuControls(Menus, frame,
                     { { "ButtonOk", "DialogEditorHelp_OnOk" }, { "ButtonHelpers", "DialogEditorHelp_OnHelpers" } });
    // The button is labelled before ShowDialog, so the dialog opens with the right text.
    UpdateHelpersButton();
    m_Task.Start([](CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer) -> CMwRoutine {
        // Lives in the coroutine's frame and so lasts as long as the wait below.
        const CBrowserBlocker browser(menus->App.Get());
        co_await WaitForAnswer(menus, answer);
    }(&Menus, Menus.ShowDialog(frame)));
}

void CMapEditorDialogs::UpdateHelpersButton() const
{
    const CGameCtnEditorCommon* const editor = GetEditor();
    // The text tells what a click will do: a visible grid gives "Hide helpers". Without an editor
    // it is "Show helpers".
    SetControlText(FindControlByName(Menus.FindDialog("FrameDialogEditorHelp"), "ButtonHelpers"),
                   Translated(editor && editor->IsGridVisible ? u"Hide helpers" : u"Show helpers"));
}

void CMapEditorDialogs::DialogEditorHelp_OnHelpers()
{
    // The action comes first, because the label is derived from the state of the grid afterwards.
    if (CGameCtnEditorCommon* const editor = GetEditor()) editor->RunHelperAction();
    UpdateHelpersButton();
}

// Dialogs for blocks, and for the map's decks. A block may be removed while its dialog is open, so the dialogs hold
// only a link to it.

void CMapEditorDialogs::ChooseSkin(CGameCtnBlock& block)
{
    CGameCtnEditorCommon* const editor = GetEditor();
    const CGameCtnCollection* const collection =
        editor && editor->Challenge ? editor->Challenge->Collection.Get() : nullptr;
    // The article is looked up in the collection of the current map. If the editor, map,
    // collection or article is missing, no dialog opens.
    CGameCtnArticle* const article = collection ? collection->FindBlockInfoArticle(block.Identifier) : nullptr;
    if (!article) return;
    RefreshSkins(*Menus.App, *article); // the author of the map may just have painted a new skin
    // Tested after the refresh, which may have added the first skin.
    if (article->SkinPackDescs.empty()) return;
    CSkinDialog::SQuestion question{ .Article = article, .AcceptsExtension = IsMediaFileExtension };
    question.SelectedSkin = block.Skin && block.Skin->PackDesc ? block.Skin->PackDesc->Checksum : SSha256();
    m_Task.Start([](CMapEditorDialogs* self, CMwNodRef<CGameCtnMenus> menus, CSkinDialog::SQuestion question,
                    CMwNodLink<CGameCtnBlock> block) -> CMwRoutine {
        // Keeps the article referenced during the wait, since its list of skins is indexed
        // afterwards.
        const CMwNodRef<CGameCtnArticle> article = question.Article;
        const CSkinDialog::SChoice choice = co_await CSkinDialog::DialogChooseSkin(menus, question);
        CGameCtnEditorCommon* const editor = self->GetEditor();
        if (choice.IsCancelled || !block || !editor) co_return;
        // The block gets a new skin object instead of a change to its old one. Text and parent
        // pack are carried over, because the dialog chooses only the pack.
        const CMwNodRef<CGameCtnBlockSkin> skin = new CGameCtnBlockSkin;
        if (block->Skin) skin->Text = block->Skin->Text, skin->ParentPackDesc = block->Skin->ParentPackDesc;
        // An index past the end means no pack: with three skins, 0 to 2 choose one, and 3 or more
        // leaves PackDesc unset.
        if (choice.Skin < article->SkinPackDescs.size()) skin->PackDesc = article->SkinPackDescs[choice.Skin].Get();
        SetBlockSkin(*editor, *block, skin);
    }(this, &Menus, question, &block));
}

void CMapEditorDialogs::ChooseEventCards(CGameCtnBlock& block)
{
    // Cards belong to a unit of the block, and only the first unit whose model has UnitFlag is
    // edited. A block without such a unit opens no dialog.
    const auto unit = std::ranges::find_if(
        block.BlockUnits, [](const auto& each) { return each->BlockUnitModel && each->BlockUnitModel->UnitFlag; });
    if (unit == block.BlockUnits.end()) return;
    const u32 index = u32(unit - block.BlockUnits.begin());
    const CGameCtnBlock::SUnitCards* const cards = block.FindIdentifierList(index);
    // The callback stores the cards, so the task only has to wait. It holds the unit's index, not
    // a pointer into the block, which may be removed meanwhile.
    WaitForAnswerInTask(Menus.Part<CCardDecks>().DialogEditCardEventsDeck_Open(
        { block.Identifier.Id, cards ? cards->EventCards : std::vector<SGameCtnIdentifier>() },
        [this, index, block = CMwNodLink<CGameCtnBlock>(&block)](const CFastString&, auto chosen) {
            CGameCtnEditorCommon* const editor = GetEditor();
            if (!block || !editor) return;
            block->SetIdentifierList(index, std::move(chosen));
            editor->CommitChange(CGameCtnEditorCommon::EChange::Looks);
        }));
}

void CMapEditorDialogs::ChooseDecals(CGameCtnBlock& block)
{
    WaitForAnswerInTask(Menus.Part<CDecalDialog>().DialogEditorSelectDecal_Show(
        block, false, [this, block = CMwNodLink<CGameCtnBlock>(&block)](bool isAccepted, const auto& choice) {
            CGameCtnEditorCommon* const editor = GetEditor();
            // The callback also learns of a refusal, through `isAccepted`, and then leaves the
            // decals as they are.
            if (isAccepted && block && editor)
                SetBlockDecals(*editor, *block, { choice.SolidVariant, choice.Type, choice.Density, choice.Variant });
        }));
}

void CMapEditorDialogs::EditEventCardDecks()
{
    WaitForAnswerInTask(
        Menus.Part<CCardDecks>().DialogSelectCardEventsDeck_Open([this](const CFastString& deck, auto cards) {
            if (CGameCtnEditorCommon* const editor = GetEditor()) StoreEventCardDeck(*editor, deck, std::move(cards));
        }));
}

void CMapEditorDialogs::EditSpecialProperty(CGameCtnBlock& block)
{
    // The dialog receives the block itself. Nothing is copied back here, so the task only commits
    // the change after OK.
    const auto answer = Menus.Part<CSpecialPropertyDialog>().DialogEditBlockSpecialProperty_Show(block);
    m_Task.Start(
        [](CMapEditorDialogs* self, CMwNodRef<CGameCtnMenus> menus, CGameCtnMenus::CAnswer answer) -> CMwRoutine {
            const bool isChanged = co_await WaitForAnswer(menus, answer) == CDialogLayer::kOk;
            if (CGameCtnEditorCommon* const editor = self->GetEditor(); editor && isChanged) editor->CommitChange();
        }(this, &Menus, answer));
}
