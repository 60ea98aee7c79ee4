/*
 * Ties the controls of a loaded screen to the editor by name, and later makes them follow the
 * editor's state. One group of tables pairs a control with a member of the editor, and another
 * pairs it with a rule that reads the editor. BindEditorControls goes through the first group when
 * the screen is set up, and fixes what depends on the kind of map and on its features.
 * ShowEditorModes goes through the second group at each call and works out every row afresh, so no
 * earlier state has to be remembered.
 */
#include "game/map_editor/interface/controls.h"

#include "control/button.h"
#include "control/lookup.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"

namespace {

// Both strings are looked up at run time, so a renamed control or member must be changed here too.
// The compiler does not notice a mismatch. A member can be a path through other objects, such as
// "Challenge.MapName".
struct SBoundControl {
    const char *Control, *Member; // a control's name, and the member of the editor that it is bound to
};

// The simple screen has its own names for some actions: its "ButtonBulldoze" and the full screen's
// "ButtonEraser" are bound to the same member.
constexpr SBoundControl kSimpleControls[] = {
    { "ButtonSave", "ButtonSaveOnClick" },
    { "ButtonValidate", "ButtonValidateOnClick" },
    { "ButtonQuit", "ButtonBackOnClick" },
    { "ButtonCursorDown", "ButtonCursorLowerOnClick" },
    { "ButtonCursorUp", "ButtonCursorRaiseOnClick" },
    { "EntryChallenge", "Challenge.MapName" },
    { "EntryAuthor", "Challenge.AuthorLogin" },
    { "EntryBestTime", "Challenge.ChallengeParameters.AuthorTime" },
    { "ButtonBulldoze", "ButtonEraserModeOnClick" },
    { "ButtonFreeLook", "ButtonFreelookModeOnClick" },
    { "EntryMapTypeName", "Challenge.ChallengeParameters.MapType" },
    { "ButtonBlockProperty", "ButtonBlockPropertyModeOnClick" },
};

// Rows for the full screen, bound for every kind of map. Buttons that puzzles must not use belong
// in kControlsOutsidePuzzles instead. A row here does not make a control visible:
// "ButtonInventoryDecals" is bound, but kAlwaysHidden hides it.
constexpr SBoundControl kControls[] = {
    { "ButtonQuit", "ButtonBackOnClick" },
    { "ButtonHelp", "ButtonHelpOnClick" },
    { "ButtonEditTools", "ButtonEditToolsOnClick" },
    { "ButtonAdditionalTools", "ButtonAdditionalToolsOnClick" },
    { "ButtonZoomOut", "ButtonZoomOutOnClick" },
    { "ButtonZoomIn", "ButtonZoomInOnClick" },
    { "ButtonOffZone", "ButtonOffZoneOnClick" },
    { "ButtonBlockProperty", "ButtonBlockPropertyModeOnClick" },
    { "ButtonBlockStock", "ButtonBlockStockOnClick" },
    { "ButtonTest", "ButtonTestOnClick" },
    { "ButtonReplay", "ButtonEditEndRaceReplay" },
    { "ButtonCursorDown", "ButtonCursorLowerOnClick" },
    { "ButtonCursorUp", "ButtonCursorRaiseOnClick" },
    { "ButtonBlocCardEvent", "ButtonSetCardEventModeOnClick" },
    { "ButtonBlocSkin", "ButtonChooseSkinModeOnClick" },
    { "ButtonMacroBlockTool", "ButtonCopyPasteOnClick" },
    { "ButtonEraser", "ButtonEraserModeOnClick" },
    { "ButtonPicker", "ButtonPickerModeOnClick" },
    { "ButtonFreeLook", "ButtonFreelookModeOnClick" },
    { "ButtonUnderGround", "ButtonUndergroundModeOnClick" },

    { "ButtonInventoryBlocks", "ButtonInventoryBlocksOnClick" },
    { "ButtonInventoryTerraform", "ButtonInventoryTerraformOnClick" },
    { "ButtonInventoryDecals", "ButtonInventoryDecalsOnClick" },
    { "ButtonInventoryTraffic", "ButtonInventoryTrafficOnClick" },
    { "ButtonInventoryObjects", "ButtonInventoryObjectsOnClick" },
    { "ButtonInventoryPlugins", "ButtonInventoryPluginsOnClick" },
    { "ButtonInventoryMacroBlocks", "ButtonInventoryMacroBlocksOnClick" },

    { "ButtonSelectionBoxAdd", "ButtonSelectionBoxAddModeOnClick" },
    { "ButtonSelectionBoxSub", "ButtonSelectionBoxSubModeOnClick" },
    { "ButtonSelectionBoxCopy", "ButtonSelectionBoxCopyOnClick" },
    { "ButtonSelectionBoxCut", "ButtonSelectionBoxCutOnClick" },
    { "ButtonSelectionBoxReset", "ButtonSelectionBoxResetOnClick" },
    { "ButtonSelectionBoxSelectAll", "ButtonSelectionBoxSelectAllOnClick" },
    { "ButtonSelectionBoxSymmetrise", "ButtonSelectionBoxSymmetriseOnClick" },
    { "ButtonSelectionBoxSaveNew", "ButtonSelectionBoxSaveNewOnClick" },

    { "ButtonMacroDecals", "ButtonMacroDecalsOnClick" },
    { "ButtonMacroDecalSave", "ButtonMacroDecalsSave_OnClick" },
    { "ButtonMacroDecalScreenshot", "ButtonMacroDecalsScreenshot_OnClick" },
    { "ButtonMacroDecalApplyScreenshot", "ButtonMacroDecalApplyScreenshot_OnClick" },

    { "EntryChallengeName", "Challenge.MapName" },
    { "EntryChallengeCost", "Challenge.CopperPrice" },
    { "EntryChallengeAuthor", "Challenge.AuthorLogin" },
    { "ButtonAuthorZoneIcon", "Challenge.AuthorZoneIcon" },
    { "ButtonChallengeDetails", "ButtonShowChallengeDetailsOnClick" },
    { "EntryMapTypeName", "Challenge.ChallengeParameters.MapType" },
    { "ButtonBgMapType", "ButtonChooseMapTypeOnClick" },
    { "OverlayToolTips", "EditorInterface.CurrentToolTip" },

    { "EntryCoordX", "PluginOffsetX" },
    { "EntryCoordY", "PluginOffsetY" },
    { "EntryCoordZ", "PluginOffsetZ" },
    { "ButtonReloadScripts", "ReloadPlugins" },
    { "ButtonCreateNewPluginScript", "EditorPluginCreateOnClick" },
    { "ButtonEditCurrentPluginScript", "EditorPluginEditOnClick" },
};

// Buttons that cannot be used in puzzles.
constexpr SBoundControl kControlsOutsidePuzzles[] = {
    { "ButtonSave", "ButtonSaveOnClick" },         { "ButtonValidate", "ButtonValidateOnClick" },
    { "ButtonUndo", "ButtonUndoOnClick" },         { "ButtonRedo", "ButtonRedoOnClick" },
    { "ButtonBackStep", "ButtonBackStepOnClick" },
};

// None of these names may also be in kShown, because ShowEditorModes runs later and would set
// their visibility again.
constexpr const char* kAlwaysHidden[] = { "FrameBlockEditor",  "FrameBlockEditor2",   "FrameBlockDecalsEditor",
                                          "ButtonBlockEditor", "ButtonBlocCardEvent", "ButtonInventoryDecals" };
// These stay visible in a puzzle, but are made read-only there.
constexpr const char* kOfWholeMaps[] = { "ButtonBlocSkin", "ButtonBlockProperty", "ButtonActionMode",
                                         "ButtonBlockStock" };

void SetShown(CControlContainer& screen, const char* control, bool isShown)
{
    SetControlVisible(FindControlByName(&screen, control), isShown);
}

// Binds each row to the same editor object, so the member paths in the tables all start at the
// editor.
void Bind(CControlContainer& screen, CGameCtnEditorCommon& editor, std::span<const SBoundControl> controls)
{
    for (const auto& [control, member] : controls)
        BindControlMember(FindControlByName(&screen, control), &editor, member);
}

} // namespace

void BindEditorControls(CControlContainer& screen, CGameCtnEditorCommon& editor, bool isSimple)
{
    using enum CGameCtnEditorCommon::EFeature;
    // The simple screen gets its bindings and nothing else. The steps below, which hide, show and
    // lock controls, are for the full screen.
    if (isSimple) return Bind(screen, editor, kSimpleControls);
    const bool isPuzzle = editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Puzzle;
    Bind(screen, editor, kControls);
    // In a puzzle these buttons are left unbound, and the loop below also makes them read-only.
    // Outside puzzles the same loop clears the read-only state.
    if (!isPuzzle) Bind(screen, editor, kControlsOutsidePuzzles);
    for (const auto& [control, member] : kControlsOutsidePuzzles)
        SetControlReadOnly(FindControlByName(&screen, control), isPuzzle);
    // IsPuzzleOrSimple is still worth asking here although `isSimple` is false: a simple map gets
    // the full screen if the resources have no simple one. These buttons are then locked all the
    // same.
    for (const char* control : kOfWholeMaps)
        SetControlReadOnly(FindControlByName(&screen, control), editor.IsPuzzleOrSimple());
    for (const char* control : kAlwaysHidden) SetShown(screen, control, false);
    for (const char* control :
         { "FrameInventories", "FrameDeveloperTools", "ButtonEditTools", "ButtonInventoryPlugins" })
        SetShown(screen, control, true);
    // One button serves both features, so either flag is enough. Which frame belongs to it is
    // decided later by ShowsTraffic.
    SetShown(screen, "ButtonInventoryTraffic", editor.Features & (kTrafficFeature | kBodiesFeature));
    SetShown(screen, "ButtonOffZone", editor.Features & kOffZoneFeature);
    SetShown(screen, "ButtonReplay", !isPuzzle);
    // The icon is set in code, whatever the file of the screen has. The search is for a
    // CControlButton, since other controls may have no IconId.
    if (auto* const test = FindNamed<CControlButton>(&screen, "ButtonTest")) test->IconId = CMwId("Drive");
    // By default, quads are read-only, and the pointer passes through them. The quad in the background must catch the
    // pointer: otherwise clicks between the buttons would change the map.
    if (CControlBase* const behind = FindControlByName(FindControlByName(&screen, "FrameBackground"), "QuadBg")) {
        // The quad is drawn again after the change of its state. It is looked up inside
        // "FrameBackground", so that another "QuadBg" elsewhere on the screen is not taken.
        behind->IsReadOnly = false;
        behind->Draw();
    }
}

// Controls that follow the modes.

namespace {

using FRule = bool (*)(const CGameCtnEditorCommon& editor);
// The rule is a plain function pointer, which lets the tables be constexpr. A lambda in a table
// must therefore have no captures, and has to get what it needs from the editor.
struct SModeControl {
    const char* Control;
    FRule Rule;
};

// The mode is a template argument because a rule gets no argument but the editor. Each mode thus
// has a function of its own whose address fits into a table.
template <EPlaceMode mode> bool IsPlacing(const CGameCtnEditorCommon& editor)
{
    return editor.GetModes().Place == mode;
}
template <EEditMode mode> bool IsEditing(const CGameCtnEditorCommon& editor) { return editor.GetModes().Edit == mode; }
// True if the current page is one of `pages`. With Decals and MacroDecals as arguments and
// MacroDecals open, the first comparison is false and the second is true, so the button counts as
// pressed.
template <EInventory... pages> bool ShowsPage(const CGameCtnEditorCommon& editor)
{
    // CGameCtnEditorCommonInterface::OnModesChanged chooses the page to show with the same call.
    // Both must stay alike, or the pressed button would not match the page.
    const EInventory page = editor.GetModes().GetInventoryPage(editor.ShowsMacroDecals);
    return ((page == pages) || ...);
}
template <EInventory page> bool HasPage(const CGameCtnEditorCommon& editor) { return editor.HasArticles(page); }
// The two instances exclude each other. While traffic is placed, an editor with kBodiesFeature
// shows "FrameBodies", even if it has kTrafficFeature as well, and one without it shows
// "FrameTraffic". In other place modes both are false.
template <bool hasBodies> bool ShowsTraffic(const CGameCtnEditorCommon& editor)
{
    const bool areBodies = editor.Features & CGameCtnEditorCommon::kBodiesFeature;
    return IsPlacing<EPlaceMode::Traffic>(editor) && areBodies == hasBodies;
}

// Place mode, edit mode and page are judged separately, so several buttons can be pressed at once,
// such as "ButtonEraser" by the edit mode and "ButtonInventoryBlocks" by the page. The table
// serves both screens, which is why "ButtonEraser" and "ButtonBulldoze" have the same rule.
constexpr SModeControl kPressed[] = {
    { "ButtonEraser", IsEditing<EEditMode::Erase> },
    { "ButtonBulldoze", IsEditing<EEditMode::Erase> },
    { "ButtonFreeLook", IsEditing<EEditMode::FreeLook> },
    { "ButtonPicker", IsEditing<EEditMode::Pick> },
    { "ButtonSelectionBoxAdd", IsEditing<EEditMode::SelectionAdd> },
    { "ButtonSelectionBoxSub", IsEditing<EEditMode::SelectionRemove> },
    { "ButtonTest", IsPlacing<EPlaceMode::Test> },
    { "ButtonOffZone", IsPlacing<EPlaceMode::OffZone> },
    { "ButtonMacroBlockTool", IsPlacing<EPlaceMode::CopyPaste> },
    { "ButtonBlocSkin", IsPlacing<EPlaceMode::Skin> },
    { "ButtonBlockProperty", IsPlacing<EPlaceMode::BlockProperty> },
    { "ButtonBlocCardEvent", IsPlacing<EPlaceMode::Cards> },
    { "ButtonUnderGround", [](const auto& editor) { return editor.IsUnderground; } },
    { "ButtonBlockStock", [](const auto& editor) { return editor.ShowsBlockStock; } },
    { "ButtonInventoryBlocks", ShowsPage<EInventory::Blocks> },
    { "ButtonInventoryTerraform", ShowsPage<EInventory::Terrain> },
    { "ButtonInventoryObjects", ShowsPage<EInventory::Items> },
    { "ButtonInventoryMacroBlocks", ShowsPage<EInventory::Macroblocks> },
    { "ButtonInventoryDecals", ShowsPage<EInventory::Decals, EInventory::MacroDecals> },
    { "ButtonInventoryTraffic", ShowsPage<EInventory::Traffic> },
    { "ButtonInventoryPlugins", ShowsPage<EInventory::Plugins> },
};

// Each row both shows and hides, so whatever else sets the visibility of these controls is
// overruled at the next change of modes. On the Decals page "ButtonMacroDecalSave" is shown, and
// on the MacroDecals page "ButtonMacroDecalApplyScreenshot" takes over.
constexpr SModeControl kShown[] = {
    { "ButtonInventoryBlocks", HasPage<EInventory::Blocks> },
    { "ButtonInventoryTerraform", HasPage<EInventory::Terrain> },
    { "FrameScriptTools", IsPlacing<EPlaceMode::Plugin> },
    { "FrameCopyPasteTools", IsPlacing<EPlaceMode::CopyPaste> },
    { "ButtonSelectionBoxSymmetrise", [](const auto& editor) { return bool(editor.CopyPasteMacroBlockInfo); } },
    { "FrameTraffic", ShowsTraffic<false> },
    { "FrameBodies", ShowsTraffic<true> },
    { "FrameActionMaker", [](const auto&) { return false; } },
    { "ButtonMacroDecals", ShowsPage<EInventory::Decals, EInventory::MacroDecals> },
    { "ButtonMacroDecalScreenshot", ShowsPage<EInventory::Decals, EInventory::MacroDecals> },
    { "ButtonMacroDecalSave", ShowsPage<EInventory::Decals> },
    { "ButtonMacroDecalApplyScreenshot", ShowsPage<EInventory::MacroDecals> },
};

} // namespace

// Rules that are false are applied too, which releases the button of the mode that was left.
void ShowEditorModes(CControlContainer& screen, const CGameCtnEditorCommon& editor)
{
    for (const auto& [control, isPressed] : kPressed)
        SetControlSelected(FindControlByName(&screen, control), isPressed(editor));
    for (const auto& [control, isShown] : kShown) SetShown(screen, control, isShown(editor));
}
