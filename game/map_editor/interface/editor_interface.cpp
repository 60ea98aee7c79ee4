/*
 * Runs the map editor's screen: loads it, lays it over the game camera's picture, and passes state
 * and input between the editor, the controls and the inventory. Init must come first, since it
 * sets the editor, the root control and the inventory that the other methods use; without a root
 * the inventory still works. The editor then reports changes through the On... methods and
 * SetShown, while Update refreshes what can change in any frame. Input goes to an open dialog
 * first, then to the controls, and last to scripts. The map's picture and the icons of blocks
 * share one dialog frame, whose buttons are bound again at each use.
 */
#include "game/map_editor/interface/editor_interface.h"

#include "control/lookup.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/cameras/game_camera.h"
#include "game/current_game.h"
#include "game/map/catalog/catalog.h"
#include "game/map/collector.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/block_editor/icon_capture.h"
#include "game/map_editor/decals/map_decals.h"
#include "game/map_editor/interface/controls.h"
#include "game/map_editor/interface/inventory.h"
#include "game/map_editor/interface/snapshot.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugin_pages.h"
#include "game/resources.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

// clang-format off
#define ICONS_ROOT(name, page) VALUE(CGameCtnArticleNodeDirectory*, name, .Access = kRead, GET(GetIconsRoot<EInventory::page>))

// BindControlMember gets these members as strings, such as "EditSnapCamera_OnOk", and the screen's
// tooltip is bound to "EditorInterface.CurrentToolTip", so names here must match the strings.
// Entries with GET have no field behind them and are worked out when they are read.
MW_CLASS_TABLE(CGameCtnEditorCommonInterface) = {
    .ClassId = 0x03112000,
    .Factory = MwNew<CGameCtnEditorCommonInterface>,
    .Members = {
        ICONS_ROOT(BlockIconsRoot, Blocks),
        ICONS_ROOT(TerraformIconsRoot, Terrain),
        ICONS_ROOT(MacroBlockIconsRoot, Macroblocks),
        ICONS_ROOT(ObjectIconsRoot, Items),
        ICONS_ROOT(DecalIconsRoot, Decals),
        ICONS_ROOT(MacroDecalIconsRoot, MacroDecals),
        ICONS_ROOT(TrafficObjectIconsRoot, Traffic),
        ICONS_ROOT(PluginsIconsRoot, Plugins),
        NODE(InterfaceScene, CScene2d, .Access = kRead),
        NODE(Editor, CGameCtnEditorCommon, .Access = kRead),
        ACTION(ToggleBlockRotation),
        FIELD(CurrentToolTip),
        VALUE(CFastString, Allocated, .Access = kRead, GET(GetStockOfSelectedBlock)),
        VALUE(CFastStringInt, m_LastMacroBlockSelected, .Access = kRead, GET(GetSelectedMacroblockName)),
        ACTION(EditSnapCamera_OnOk),
        ACTION(EditSnapCamera_OnCancel),
        NODE(EditSnapCamera_BitmapSnap, CPlugBitmap),
    },
};
// clang-format on

CGameCtnEditorCommonInterface::CGameCtnEditorCommonInterface() = default;
// The camera belongs to the game and can outlive this screen, so the overlay that Init added has
// to be taken off again. Both pointers are checked because Init can end before it adds the
// overlay.
CGameCtnEditorCommonInterface::~CGameCtnEditorCommonInterface()
{
    m_ThumbnailCameraDialog = nullptr;
    if (m_SceneCamera && InterfaceScene) m_SceneCamera->RemoveOverlay(*InterfaceScene);
}

CControlBase* CGameCtnEditorCommonInterface::Find(std::string_view name) const
{
    return FindControlByName(m_Root.Get(), name);
}

void CGameCtnEditorCommonInterface::Init(CGameCtnEditorCommon& editor)
{
    constexpr u32 kPriority = 4;
    Editor = &editor;
    CGameResources* const resources = editor.App ? editor.App->Resources.Get() : nullptr;
    // A simple map whose simple screen is missing from the resources falls back to the full one.
    // Then `isSimple` is false although the kind of the map is Simple.
    const bool isSimple =
        editor.Map.Kind == CGameCtnEditorCommon::EMapEditor::Simple && resources && resources->InterfaceEditorSimpleFid;
    if (resources)
        InterfaceScene = (isSimple ? resources->InterfaceEditorSimpleFid : resources->InterfaceEditorFid).GetOrLoad();
    m_Root = NodAs<CControlContainer>(InterfaceScene ? InterfaceScene->GetInterfaceRoot() : nullptr);
    // The inventory is made even without a root, so that articles can still be listed and selected
    // when no screen was loaded.
    m_Inventory = std::make_shared<CEditorInventory>(editor, m_Root.Get(), isSimple);
    // The pages are filled before any is shown, and before OnModesChanged updates controls.
    m_Inventory->Fill();
    if (!m_Root) return m_Inventory->Show(EInventory::Blocks);

    BindEditorControls(*m_Root, editor, isSimple);
    editor.SetFrameRoot(m_Root.Get());
    // An empty name hides the frame for editing a plug-in until one is chosen.
    ShowPluginToEdit({});
    SetControlVisible(Find("FrameEditSnapCamera"), false);
    m_SceneCamera = editor.GameCamera ? editor.GameCamera->SceneCamera.Get() : nullptr;
    // InterfaceScene cannot be null here, because m_Root was taken from it.
    if (m_SceneCamera) m_SceneCamera->AddOverlay(*InterfaceScene, kPriority);
    InterfaceScene->SetVisible(false); // hidden until the editor runs
    OnValidationChanged();
    // This needs Editor and m_Inventory, which are set above. It also shows the page of the
    // current modes, so Show comes after it to make Blocks the page at the start.
    OnModesChanged();
    m_Inventory->Show(EInventory::Blocks);
}

// Shows or hides the screen. It is updated when it is shown again, because the map, or a macroblock, may have been
// saved since.
void CGameCtnEditorCommonInterface::SetShown(bool isShown)
{
    // Hiding the screen cancels the choice of a picture: the camera is not stored in the map.
    if (!isShown) EditSnapCamera_OnCancel(), SetControlVisible(Find("FrameEditSnapCamera"), false);
    if (InterfaceScene) InterfaceScene->SetVisible(isShown);
    if (!isShown) return;
    OnValidationChanged();
    OnArticlesChanged();
}

// Updating the screen in each frame.

void CGameCtnEditorCommonInterface::Update()
{
    if (!m_Root || !Editor) return;
    const SGameCtnChallengeUndoStack* const undo = Editor->App ? Editor->App->UndoStack.get() : nullptr;
    // BindEditorControls has locked both buttons in puzzles. The conditions here leave them alone
    // in that case, as the undo stack would otherwise unlock them.
    if (undo && !Editor->IsPuzzleOrSimple()) SetControlReadOnly(Find("ButtonUndo"), !undo->CanUndo());
    if (undo && Editor->Map.Kind != CGameCtnEditorCommon::EMapEditor::Puzzle)
        SetControlReadOnly(Find("ButtonRedo"), !undo->CanRedo());
    UpdateToolTip();
}

// Update has checked m_Root before this call. The text is set in each frame, so it becomes empty
// as soon as the focus is gone or the focused control has no tooltip.
void CGameCtnEditorCommonInterface::UpdateToolTip()
{
    const CControlBase* const focused = m_Root->HasFocus() ? m_Root->GetDeepestFocused() : nullptr;
    CurrentToolTip =
        focused && !focused->ToolTip.empty() ? CClassicI18n::s_Instance.Translate(focused->ToolTip) : CFastStringInt();
}

void CGameCtnEditorCommonInterface::OnModesChanged()
{
    // Init makes the inventory, so changes of the modes before that are passed over. Init catches
    // up by calling this itself.
    if (!m_Inventory || !Editor) return;
    if (m_Root) ShowEditorModes(*m_Root, *Editor);
    m_Inventory->Show(Editor->GetModes().GetInventoryPage(Editor->ShowsMacroDecals));
}

// Each pair of labels gets opposite conditions, so one of the two is shown. A map without a Fid
// gets the label that asks for saving.
void CGameCtnEditorCommonInterface::OnValidationChanged()
{
    const CGameCtnChallenge* const map = Editor ? Editor->Challenge.Get() : nullptr;
    if (!map) return;
    SetControlVisible(Find("LabelValidated"), map->IsValidated());
    SetControlVisible(Find("LabelNotValidated"), !map->IsValidated());
    SetControlVisible(Find("LabelClickForDetails"), map->Fid);
    SetControlVisible(Find("LabelSaveForDetails"), !map->Fid);
}

// Input.

bool CGameCtnEditorCommonInterface::OnInputEvent(const SInputValue& event)
{
    // Handlers below can run actions that let go of this screen. The reference keeps it alive
    // until the method returns.
    const auto held = Hold(this);
    // The copy keeps the dialog alive during its own handler: its buttons "ButtonOk" and
    // "ButtonCancel" lead to EditSnapCamera_OnCancel, which clears the member. While the dialog is
    // open it takes every event, whether it uses it or not.
    if (const std::shared_ptr<CThumbnailCameraDialog> dialog = m_ThumbnailCameraDialog)
        return dialog->OnInputEvent(event), true;
    if (!m_Root) return false;
    // While an icon is captured, the frame gets each event and nothing reaches the other controls
    // or the map.
    if (Editor && Editor->IconCapture) return Find("FrameEditSnapCamera")->OnInputEvent(event), true;
    // IsTyping is asked before the controls get the event, because a click that ends typing still belongs to the
    // typing.
    const bool isForText = IsTyping() && FindMapAction(event.Input) == EMapAction::Count;
    if (m_Root->OnInputEvent(event)) return true;
    // A script can be null or have no pages. What its pages do with the event does not change the
    // result of OnInputEvent.
    const auto tell = [&](const CMwNodRef<CGameCtnEditorPluginScriptHandler>& script) {
        if (CPluginPages* const pages = script ? script->GetPages() : nullptr) pages->OnInputEvent(event);
    };
    if (Editor) {
        tell(Editor->EditorMapType.Get());
        // The loop runs over a copy of the list, because a plug-in that handles the event may open
        // or close plug-ins.
        for (const auto& plugin : CFastBuffer(Editor->EditorPlugins)) tell(plugin);
    }
    // While the user types, an event that no control took still counts as used, which keeps it
    // from the map. Events that FindMapAction knows as a map action are the exception and are
    // passed on.
    return isForText;
}

bool CGameCtnEditorCommonInterface::HasFocus() const { return m_Root && m_Root->HasFocus(); }
// Both dialogs use the same frame, so EditSnapCamera asks this before it opens.
bool CGameCtnEditorCommonInterface::IsDialogShown() const
{
    return m_ThumbnailCameraDialog || (Editor && Editor->IconCapture);
}
// Focus alone is not enough: an entry can have the focus without having captured it for text.
bool CGameCtnEditorCommonInterface::IsTyping() const
{
    const CControlBase* const focused = m_Root ? m_Root->GetDeepestFocused() : nullptr;
    return focused && focused->IsKindOf(ClassIdOf<CControlEntry>) && focused->HasCapturedFocus();
}

// Articles.

template <EInventory page> CGameCtnArticleNodeDirectory* CGameCtnEditorCommonInterface::GetIconsRoot() const
{
    // The page is a template argument because the getters in the class table take none.
    return m_Inventory ? m_Inventory->GetRoot(page) : nullptr;
}

bool CGameCtnEditorCommonInterface::HasArticles(EInventory page) const
{
    const CGameCtnArticleNodeDirectory* const root = m_Inventory ? m_Inventory->GetRoot(page) : nullptr;
    // Directories count as well, so a page with nothing but an empty directory has articles by
    // this test.
    return root && !root->ChildNodes.empty();
}

CMwNodRef<CGameCtnCollector> CGameCtnEditorCommonInterface::GetSelectedModel(EInventory page) const
{
    CGameCtnArticle* const article = m_Inventory ? m_Inventory->GetSelected(page) : nullptr;
    // Articles on the Plugins page are not asked for a collector, so the result there is null even
    // if one is selected.
    CMwNod* const model = article && page != EInventory::Plugins ? article->GetCollector() : nullptr;
    return NodAs<CGameCtnCollector>(model);
}

void CGameCtnEditorCommonInterface::SelectFirstArticle(EInventory page)
{
    if (m_Inventory) m_Inventory->SelectFirst(page);
}

void CGameCtnEditorCommonInterface::ChooseRow(u32 index)
{
    if (m_Inventory) m_Inventory->ChooseRow(index);
}

void CGameCtnEditorCommonInterface::CloseDirectoryOrDeselect()
{
    // The editor takes over the model only if the inventory reports true. The page is worked out
    // as in OnModesChanged.
    if (m_Inventory && m_Inventory->CloseDirectoryOrDeselect() && Editor)
        Editor->SyncModelFromInterface(Editor->GetModes().GetInventoryPage(Editor->ShowsMacroDecals));
}

void CGameCtnEditorCommonInterface::OnArticlesChanged()
{
    if (m_Inventory) m_Inventory->Fill();
}

void CGameCtnEditorCommonInterface::ShowDecals(const CFastBuffer<CMwNodRef<CGameCtnArticle>>& decals)
{
    if (m_Inventory) m_Inventory->FillPage(EInventory::Decals, decals);
}

CGameCtnArticle* CGameCtnEditorCommonInterface::GetSelectedOrFirstInDirectory(EInventory page) const
{
    return m_Inventory ? m_Inventory->GetSelectedOrFirstInDirectory(page) : nullptr;
}

bool CGameCtnEditorCommonInterface::SelectArticle(EInventory page, const SGameCtnIdentifier& ident)
{
    return m_Inventory && m_Inventory->SelectArticle(page, ident);
}

// Selects a model on a page. A map can have models that the page does not offer: these are found in the catalogue.
void CGameCtnEditorCommonInterface::SelectModel(EInventory page, const CGameCtnCollector& model)
{
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    // SelectArticle is tried first, since it also finds the place on the page. If it fails, the
    // selected article can be one that has no node in the tree of the page, or null if the
    // catalogue lacks it too.
    if (m_Inventory && !m_Inventory->SelectArticle(page, model.Ident))
        m_Inventory->SetSelected(page, catalog ? catalog->FindArticle(model.Ident) : nullptr);
}

bool CGameCtnEditorCommonInterface::ChangeStock(bool adds)
{
    // Works on the selection of the page that is open now, which need not be Blocks.
    return m_Inventory && m_Inventory->ChangeStock(m_Inventory->GetSelected(m_Inventory->GetPage()), adds);
}

CFastString CGameCtnEditorCommonInterface::GetStockOfSelectedBlock() const
{
    // Stock matters in puzzles alone. Other maps show "-", while a puzzle with no selected block
    // shows "0".
    if (!Editor || Editor->Map.Kind != CGameCtnEditorCommon::EMapEditor::Puzzle) return "-";
    const CGameCtnArticle* const block = m_Inventory ? m_Inventory->GetSelected(EInventory::Blocks) : nullptr;
    return std::to_string(block ? block->NbAvailableCurrent : 0);
}

CFastStringInt CGameCtnEditorCommonInterface::GetSelectedMacroblockName() const
{
    const CGameCtnArticle* const article = m_Inventory ? m_Inventory->GetSelected(EInventory::Macroblocks) : nullptr;
    return article ? article->Name : CFastStringInt();
}

// Plug-ins.

CControlFrame* CGameCtnEditorCommonInterface::GetPluginFrame() const
{
    return FindNamed<CControlFrame>(m_Root.Get(), "FrameDrovalinkOverlay");
}

void CGameCtnEditorCommonInterface::ShowPlugins(const CFastBuffer<CMwNodRef<CGameCtnArticle>>& plugins)
{
    if (m_Inventory) m_Inventory->FillPage(EInventory::Plugins, plugins);
}

void CGameCtnEditorCommonInterface::MarkPlugin(const CFastStringInt& name, bool isOpen)
{
    if (m_Inventory) m_Inventory->MarkPlugin(name, isOpen);
}

void CGameCtnEditorCommonInterface::ShowPluginToEdit(const CFastStringInt& name)
{
    // The entry is looked up inside "FrameScriptTools", so an entry of the same name elsewhere is
    // not changed.
    SetControlText(FindControlByName(Find("FrameScriptTools"), "EntryPluginToEdit"), name);
    SetControlVisible(Find("FramePluginEdition"), !name.empty());
}

// Choosing the picture of the map, and the icon of a block or macroblock.

void CGameCtnEditorCommonInterface::ShowPicture(CControlBase* frame, CSceneCamera* camera, u32 size)
{
    // Callers check Editor before they come here.
    CHmsViewport* const viewport = Editor->App ? Editor->App->Viewport.Get() : nullptr;
    // The button serves as a frame for the picture: it is bound to the bitmap and is read-only, so
    // it cannot be clicked.
    BindControlMember(FindControlByName(frame, "ButtonSnap"), this, "EditSnapCamera_BitmapSnap");
    SetControlReadOnly(FindControlByName(frame, "ButtonSnap"), true);
    // Without a viewport or a camera the bitmap becomes null, which also drops the picture of an
    // earlier use.
    EditSnapCamera_BitmapSnap = viewport && camera ? NewCameraBitmap(*camera, *viewport, size) : nullptr;
}

void CGameCtnEditorCommonInterface::EditSnapCamera()
{
    constexpr u32 kSize = 256;
    CControlBase* const frame = Find("FrameEditSnapCamera");
    // Refused while either dialog is open, because binding the shared buttons again would cut off
    // the dialog that uses them.
    if (IsDialogShown() || !frame || !Editor || !Editor->Challenge) return;
    BindControlMember(FindControlByName(frame, "ButtonOk"), this, "EditSnapCamera_OnOk");
    BindControlMember(FindControlByName(frame, "ButtonCancel"), this, "EditSnapCamera_OnCancel");
    // Turning is for icons. ShowIconDialog shows this button again.
    SetControlVisible(FindControlByName(frame, "ButtonRotateIcon"), false);
    m_ThumbnailCameraDialog = std::make_shared<CThumbnailCameraDialog>(*Editor, frame);
    ShowPicture(frame, m_SceneCamera.Get(), kSize);
}

// A null `camera` hides the frame and clears the picture, and still returns true. False means that
// there is no frame or editor, or that the map's picture is being chosen. IsDialogShown would be
// the wrong test here, as it is also true during the capture that this dialog serves.
bool CGameCtnEditorCommonInterface::ShowIconDialog(CSceneCamera* camera)
{
    CControlBase* const frame = Find("FrameEditSnapCamera");
    if (!frame || !Editor || m_ThumbnailCameraDialog) return false;
    SetControlVisible(frame, camera);
    ShowPicture(frame, camera, CIconCapture::kSize);
    // OK and Cancel may still be bound to this screen from EditSnapCamera, so they are bound to
    // the editor each time.
    BindControlMember(FindControlByName(frame, "ButtonOk"), Editor.Get(), "BlockEditor_OnSaveIcon");
    BindControlMember(FindControlByName(frame, "ButtonCancel"), Editor.Get(), "BlockEditor_OnCancelIcon");
    BindControlMember(FindControlByName(frame, "ButtonRotateIcon"), Editor.Get(), "BlockEditor_OnRotateIcon");
    SetControlVisible(FindControlByName(frame, "ButtonRotateIcon"), true);
    return true;
}

void CGameCtnEditorCommonInterface::EditSnapCamera_OnOk()
{
    // The camera must be stored first, because the next call lets go of the dialog that holds it.
    if (m_ThumbnailCameraDialog) m_ThumbnailCameraDialog->StoreCameraInMap();
    EditSnapCamera_OnCancel();
}

// Also the common end of OnOk and of hiding the screen, so it has to work when no dialog is open.
void CGameCtnEditorCommonInterface::EditSnapCamera_OnCancel()
{
    m_ThumbnailCameraDialog = nullptr;
    EditSnapCamera_BitmapSnap = {};
}
