/*
 * Shows the two menus of the map editor and connects their buttons. Both show functions bind the
 * controls of a named frame and hand it to ShowDialog, which yields the answer for the caller.
 * Buttons that act at once are bound to members of the running editor; buttons that end the menu
 * are bound to actions in the part table, which turn a click into an EAnswer value. The table also
 * holds the arrows of the shift dialog, which just count steps in LastShiftX and LastShiftZ.
 */
#include "game/dialogs/editing/editor_menus.h"

#include "game/application/ctn_app.h"
#include "game/map/document/challenge.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"

// clang-format off
MW_PART_TABLE(CEditorMenus, MenusPart<CEditorMenus>) = { 0x234, {
    ACTION(DialogEditorMenu),
    ANSWER_AND_CLOSE(DialogEditorMenu_OnReturn, kReturn),
    ANSWER_AND_CLOSE(DialogEditorMenu_OnShootCollectorIcons, kIcons),
    ANSWER_AND_CLOSE(DialogEditorMenu_OnSaveAllBlocks, kAllBlocks),
    ACTION(DialogEditorAdditionalMenu),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnEditComments, kComments),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnChallengeType, kMapType),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnObjectives, kObjectives),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnEditSnapCamera, kSnapCamera),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnSetDifficulty, kDifficulty),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnChooseCustomMusic, kMusic),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnSetPassword, kPassword),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnReturn, kReturn),
    ANSWER_AND_CLOSE(DialogEditorAdditionalMenu_OnPlayMap, kPlay),
    FIELD(LastShiftX),
    FIELD(LastShiftZ),
    MENUS_ACTION(DialogEditorShiftTrack_OnDown, Move<&CEditorMenus::LastShiftZ, -1>),
    MENUS_ACTION(DialogEditorShiftTrack_OnUp, Move<&CEditorMenus::LastShiftZ, 1>),
    MENUS_ACTION(DialogEditorShiftTrack_OnLeft, Move<&CEditorMenus::LastShiftX, -1>),
    MENUS_ACTION(DialogEditorShiftTrack_OnRight, Move<&CEditorMenus::LastShiftX, 1>),
    ANSWER(DialogEditorShiftTrack_OnApply, CDialogLayer::kOk),
    ANSWER(DialogEditorShiftTrack_OnCancel, CDialogLayer::kCancel),
} };
// clang-format on

static void BindToEditor(CMwNod* editor, CControlBase* screen, std::initializer_list<SMenuControl> controls)
{
    // The member names are looked up on the editor, not on this part, so they must match what the
    // editor offers. A null editor is passed on as the owner.
    for (const SMenuControl& each : controls)
        BindControlMemberAndState(FindControlByName(screen, each.Control), editor, each.Member, each.State);
    // The controls take their values from the editor here. Without an editor there is no owner to
    // read from.
    if (editor) UpdateBindingsForOwner(screen, *editor, true);
}

// Gives null if there is no app, no editor, or an editor of another kind, so callers need just one
// test.
static CMwNod* FindMapEditor(const CGameCtnMenus& menus)
{
    CMwNod* const editor = menus.App ? menus.App->Editor.Nod() : nullptr;
    return editor && editor->IsKindOf(ClassIdOf<CGameCtnEditorCommon>) ? editor : nullptr;
}

CGameCtnMenus::CAnswer CEditorMenus::DialogEditorEraseAll_Show()
{
    CMwNod* const editor = FindMapEditor(Menus);
    // The frame is looked up only while a map editor runs, because its main buttons work on that
    // editor. Otherwise `frame` stays null through the calls below.
    CGameMenuFrame* const frame = editor ? Menus.FindDialog("FrameDialogEditorEraseAll") : nullptr;
    BindToEditor(
        editor, frame,
        { { "ButtonRemoveAllBlocks", "SweepBlocksAndSave" },
          { "ButtonRemoveAllTerrain", "SweepTerrainAndSave" },
          { "ButtonRemoveAll", "SuperSweepAndSave" },
          { "ButtonMixMap", "ButtonMixMapOnClick" },
          { "ButtonTerrainEditor", "ButtonNewTerrainEditorOnClick", { .IsHidden = true } }, // the button has no effect
          { "ButtonMixMapOnOff", "HackMixMapping" },
          { "ButtonTerrainEditorOnOff", "UseNewTerraforming", { .IsHidden = true } } });
    // These buttons end the menu with an answer instead of acting on the editor. The hidden ones
    // are bound as well, so showing one takes no more than a change of its state.
    BindMenuControls(Menus, frame,
                     { { "ButtonShootCollectorIcons", "DialogEditorMenu_OnShootCollectorIcons", { .IsHidden = true } },
                       { "ButtonSaveAllBlocks", "DialogEditorMenu_OnSaveAllBlocks", { .IsHidden = true } },
                       { "ButtonReturn", "DialogEditorMenu_OnReturn" } });
    // ButtonReturn gives kReturn too, so to the caller a menu without an answer looks like one
    // that the player has left.
    return Menus.ShowDialog(frame, { .AnswerIfNone = kReturn });
}

CGameCtnMenus::CAnswer CEditorMenus::DialogEditorAdditionalMenu_Show()
{
    const CGameCtnChallenge* const map = CurrentGame().Map.Get();
    // The test for null comes first, because the game may have no map at this point.
    const SControlAvailability shadows{ .IsHidden = !map || !map->CanComputeLightMap() };
    CGameMenuFrame* const frame = Menus.FindDialog("FrameDialogEditorAdditionalMenu");
    BindMenuControls(Menus, frame,
                     { { "ButtonChallengeType", "DialogEditorAdditionalMenu_OnChallengeType" },
                       { "ButtonPlayMapWithMode", "DialogEditorAdditionalMenu_OnPlayMap" },
                       { "ButtonChallengeObjectives", "DialogEditorAdditionalMenu_OnObjectives" },
                       { "ButtonEditSnapCamera", "DialogEditorAdditionalMenu_OnEditSnapCamera" },
                       { "ButtonSetDifficulty", "DialogEditorAdditionalMenu_OnSetDifficulty" },
                       { "ButtonEditComments", "DialogEditorAdditionalMenu_OnEditComments" },
                       { "ButtonChooseMusic", "DialogEditorAdditionalMenu_OnChooseCustomMusic" },
                       { "ButtonPassword", "DialogEditorAdditionalMenu_OnSetPassword" },
                       { "ButtonComputeShadows", "DialogEditorAdditionalMenu_OnComputeShadows", shadows },
                       { "ButtonReturn", "DialogEditorAdditionalMenu_OnReturn" } });
    // This menu does not depend on a map editor, so the editor can be null here. Then the button
    // gets no owner and BindToEditor skips the update.
    BindToEditor(FindMapEditor(Menus), frame,
                 { { "ButtonComputeDecals", "ButtonComputeDecalsOnClick", { .IsHidden = true } } });
    return Menus.ShowDialog(frame, { .AnswerIfNone = kReturn });
}
