/*
 * Compiles a plug-in script, runs it inside the map editor, and carries out what it reads and
 * changes there. Start creates the script's context and three parts, for lists, building and
 * pages. Each Update runs the context once, between BeginRun and EndRun of the lists, and then
 * updates the pages. Stop drops all of this, and also runs before a new start and on destruction.
 * The editor pointer is set only between a successful Start and Stop, so the functions for scripts
 * test it, and without it give a neutral value or do nothing.
 */
#include "game/map_editor/script/plugin_handler.h"

#include "core/commands/clock.h"
#include "core/log.h"
#include "core/members/member_path.h"
#include "core/members/member_tags.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/outline_box.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/plugin_building.h"
#include "game/map_editor/script/plugin_lists.h"
#include "game/map_editor/script/plugin_pages.h"
#include "game/map_editor/script/script_saves.h"
#include "game/map_editor/selection/outlines.h"
#include "game/script_text.h"
#include "plug/file/file_text_script.h"
#include "script/engine.h"
#include "system/fid.h"

#include <algorithm>

// clang-format off
#define CALLS(name, ...) ROW(name, EMwParam::Action, .Access = kWrite, .Call = ActionOf<&Self::__VA_ARGS__>(&Self::__VA_ARGS__))
// The # turns the name of the button into text, which Click looks up at run time. A misspelt name
// therefore still compiles, and the action then only returns kParamNotPossible.
#define CLICKS(name, button) ROW(name, EMwParam::Action, .Access = kWrite, .Call = { \
    [](CMwNod& nod, std::span<const SMwArgValue>) -> int { return static_cast<Self&>(nod).Click(#button); } })

// Other members stand in the parts that place blocks, read the map and show pages: plugin_building.cpp,
// plugin_lists.cpp and plugin_pages.cpp.
MW_CLASS_TABLE(CGameCtnEditorPluginScriptHandler) = {
    .ClassId = 0x03160000,
    .Factory = MwNew<CGameCtnEditorPluginScriptHandler>,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(CGameCtnChallenge*, Map, .Access = kRead, GET(GetMap)),
        CLICKS(ComputeShadows, ButtonComputeShadowsOnClick),
        CLICKS(Undo, ButtonUndoOnClick),
        CLICKS(Redo, ButtonRedoOnClick),
        CLICKS(Quit, ButtonBackOnClick),
        CLICKS(Help, ButtonHelpOnClick),
        CLICKS(Validate, ButtonValidateOnClick),
        ACTION(AutoSave),
        ROW(SaveMap, EMwParam::Proc, .Access = kRead, .Call = CallOf<&Self::SaveMap>(&Self::SaveMap), .ArgNames = {"FileName", "Path"}),
        VALUE(EScriptPlaceMode, PlaceMode, GET(GetPlaceMode), SET(SetPlaceMode)),
        VALUE(EScriptEditMode, EditMode, GET(GetEditMode), SET(SetEditMode)),
        VALUE(bool, UndergroundMode, GET(GetUndergroundMode), SET(SetUndergroundMode)),
        VALUE(bool, BlockStockMode, GET(GetBlockStockMode), SET(SetBlockStockMode)),
        FIELD(Now, .Access = kRead),
        VALUE(GmNat3, CursorCoord, GET(GetCursorCoord), SET(SetCursorCoord)),
        VALUE(ECardinalDir, CursorDir, GET(GetCursorDir), SET(SetCursorDir)),
        VALUE(CGameCtnBlockInfo*, CursorBlockModel, GET(GetCursorBlockModel), SET(SetCursorBlockModel)),
        VALUE(CGameCtnBlockInfo*, CursorTerrainBlockModel, GET(GetCursorTerrainBlockModel), SET(SetCursorBlockModel)),
        VALUE(CGameCtnMacroBlockInfo*, CursorMacroblockModel, GET(GetCursorMacroblockModel), SET(SetCursorMacroblockModel)),
        VALUE(float, CameraVAngle, GET(GetOrbitValue<&SCameraOrbitalKey::Pitch>), SET(SetOrbitValue<&SCameraOrbitalKey::Pitch>)),
        VALUE(float, CameraHAngle, GET(GetOrbitValue<&SCameraOrbitalKey::Yaw>), SET(SetOrbitValue<&SCameraOrbitalKey::Yaw>)),
        VALUE(float, CameraToTargetDistance, GET(GetOrbitValue<&SCameraOrbitalKey::Distance>), SET(SetOrbitValue<&SCameraOrbitalKey::Distance>)),
        VALUE(GmVec3, TargetedPosition, GET(GetTargetedPosition), SET(SetTargetedPosition)),
        CALLS(RemoveAllBlocks, Sweep<ESweep::Blocks>),
        CALLS(RemoveAllTerrain, Sweep<ESweep::Terrain>),
        CALLS(RemoveAllOffZone, Sweep<ESweep::OffZone>),
        CALLS(RemoveAllObjects, Sweep<ESweep::Objects>),
        CALLS(RemoveAll, Sweep<ESweep::All>),
        ACTION(RemoveAllBlocksAndTerrain),
        CALLS(ShowCustomSelection, SetCustomSelectionShown<true>),
        CALLS(HideCustomSelection, SetCustomSelectionShown<false>),
        CLICKS(CopyPaste_Copy, ButtonSelectionBoxCopyOnClick),
        CLICKS(CopyPaste_Cut, ButtonSelectionBoxCutOnClick),
        CALLS(CopyPaste_Remove, Sweep<ESweep::Selection>),
        CLICKS(CopyPaste_SelectAll, ButtonSelectionBoxSelectAllOnClick),
        CLICKS(CopyPaste_ResetSelection, ButtonSelectionBoxResetOnClick),
        CLICKS(OpenToolsMenu, ButtonAdditionalToolsOnClick),
    },
};
// clang-format on

CGameCtnEditorPluginScriptHandler::CGameCtnEditorPluginScriptHandler() = default;
// The context was created with a pointer to this object, so the script has to be ended before the
// object is gone.
CGameCtnEditorPluginScriptHandler::~CGameCtnEditorPluginScriptHandler() { Stop(); }

// The script.

SScriptCompilationParams CGameCtnEditorPluginScriptHandler::GetCompileSettings() const
{
    // The right to write metadata is not set here. CGameCtnEditorMapTypeScriptHandler adds it to
    // these settings.
    return { .ContextClassId = GetClassId(),
             .RequireContextRequired = true,
             .DebuggerVisible = true,
             .KeepSource = true,
             .EngineLibraries = { "MathLib", "TextLib", "MapUnits" },
             .FindText = FindScriptText };
}

bool CGameCtnEditorPluginScriptHandler::Start(CGameCtnEditorCommon& editor, CPlugFileTextScript& script)
{
    // The former script ends first, even if the new one then does not compile. After a false
    // result no script is left running.
    Stop();
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine || script.Text.empty()) return false;
    m_Source = &script; // kept even if the script does not compile, because its author may mend it
    SScriptCompilationLog log;
    m_Script = engine->CompileScript(script.Text, GetCompileSettings(), &log);
    if (!m_Script) return false;
    // No step returns early from here on, so the editor, the context and the three parts are set
    // together. Other functions rely on this: they test m_Editor or m_Context, and then use the
    // parts without a test.
    m_Editor = &editor;
    m_Context = engine->CreateContext(*m_Script, this);
    m_Context->Name = GetKindName();
    // Adds the file name up to its first dot: for a map type, "Race.Script.txt" gives
    // "MapType:Race". If there is no dot, the whole name is kept.
    if (script.Fid) m_Context->Name += u':' + script.Fid->FileName.substr(0, script.Fid->FileName.find(u'.'));
    m_Lists = std::make_shared<CListsForPluginScript>(editor, *m_Script);
    m_Building = std::make_shared<CPluginBuilding>(editor);
    m_Pages = std::make_shared<CPluginPages>(editor);
    return true;
}

// If the script itself has caused this call, the script only ends when it pauses.
void CGameCtnEditorPluginScriptHandler::Stop()
{
    // The engine needs m_Script to find what it is to destroy, so this comes before the pointers
    // are cleared.
    if (CScriptEngine* const engine = CScriptEngine::Get(); engine && m_Script) engine->DestroyScript(m_Script);
    m_Script = nullptr;
    // Update reads this pointer after the run to learn whether the script has ended its own
    // plug-in.
    m_Context = nullptr;
    m_Source = {};
    m_Editor = nullptr;
    m_Lists = nullptr;
    m_Building = nullptr;
    m_Pages = nullptr;
}

void CGameCtnEditorPluginScriptHandler::Update(FEvents events)
{
    // Holds this object until the function returns, because the script can end its own plug-in
    // during the run, and m_Context is still read after that.
    const auto held = Hold(this);
    CScriptEngine* const engine = CScriptEngine::Get();
    if (!engine || !m_Context) return;
    // A script that is over is not run again, but its pages are still updated below.
    if (!m_Context->IsOver()) {
        // Set once before the run and also passed to the engine, so the script sees the same time
        // from the start of a run to its end.
        Now = s32(MwGetTime(EMwClock::Computer));
        m_Lists->BeginRun(std::move(events));
        engine->ExecuteContext(*m_Context, u32(Now));
        // Stop has then also cleared m_Lists, m_Building and m_Pages, so nothing below may be
        // reached.
        if (!m_Context) return; // the script has ended its own plug-in
        m_Lists->EndRun();
        if (m_Context->GetState() == EScriptExecState::Error) {
            Log(ToUtf8(m_Context->Name + u": " + m_Context->GetErrorText()));
            if (m_Building->HasChangedSinceUndoStep)
                AutoSave(); // one undo then takes back only what the script has changed since its last undo step
        }
    }
    m_Pages->Update();
}

bool CGameCtnEditorPluginScriptHandler::IsRunning() const { return m_Context && !m_Context->IsOver(); }

// Finds a block by its place in m_Lists, which knows all blocks that the script is given. Layers, and the controls on
// their pages, are found in m_Pages.
bool CGameCtnEditorPluginScriptHandler::FindChildPath(const CMwNod& target, SMwMemberPath* path)
{
    // The pages are set and cleared together with the lists, so this one test covers both.
    if (!m_Lists) return false;
    // For a block the answer of m_Lists is final. The pages and the base class are asked only
    // about other objects.
    if (const auto* const block = NodAs<CGameCtnBlock>(&target))
        return m_Lists->FindBlockPath(const_cast<CGameCtnBlock&>(*block), path);
    return m_Pages->FindLayerPath(target, path) || CMwNod::FindChildPath(target, path);
}

// What scripts do with the editor and its map.

bool CGameCtnEditorPluginScriptHandler::HasMap() const { return GetMap() && GetMap()->Grid; }
CGameCtnChallenge* CGameCtnEditorPluginScriptHandler::GetMap() const
{
    return m_Editor ? m_Editor->Challenge.Get() : nullptr;
}

// Resolves the name of a button to a member path in the editor, where 0 means that it was found,
// and sets that member without a value. Without an editor, or with an unknown name, it returns
// kParamNotPossible.
int CGameCtnEditorPluginScriptHandler::Click(const char* button)
{
    SMwMemberPath path;
    if (!m_Editor || path.SetFromText(*m_Editor, button) != 0) return kParamNotPossible;
    return m_Editor->ParamSetByPath(path, nullptr);
}

void CGameCtnEditorPluginScriptHandler::AutoSave()
{
    // HasMap is true only if there is an editor, and m_Building exists whenever the editor is set,
    // so both can be used after this test.
    if (!HasMap()) return;
    m_Editor->AutoSave();
    // The undo step just made contains all changes so far. If the flag stayed set, Update would
    // make another step after an error although nothing had changed.
    m_Building->HasChangedSinceUndoStep = false;
}

void CGameCtnEditorPluginScriptHandler::SaveMap(const CFastStringInt& fileName, const CFastStringInt& path)
{
    if (HasMap()) AskSaveMapFromScript(*m_Editor, fileName, path);
}

template <ESweep what> void CGameCtnEditorPluginScriptHandler::Sweep()
{
    // The |= keeps what earlier calls have noted. A plain assignment would clear the flag whenever
    // a sweep returns false.
    if (HasMap()) m_Building->HasChangedSinceUndoStep |= m_Editor->Sweep(what, false);
}

void CGameCtnEditorPluginScriptHandler::RemoveAllBlocksAndTerrain()
{
    Sweep<ESweep::Blocks>();
    Sweep<ESweep::All>();
}

template <bool isShown> void CGameCtnEditorPluginScriptHandler::SetCustomSelectionShown()
{
    if (!HasMap()) return;
    // The function called next is given only the editor and not the wanted state, so the flag has
    // to be set before it.
    m_Editor->ShowsCustomSelection = isShown;
    ::ShowCustomSelection(*m_Editor);
}

// Modes. While the user chooses plug-ins, scripts cannot change the place mode and the edit mode.

static constexpr struct SPlaceModeRow {
    // SetPlaceMode searches the table by this field and GetPlaceMode by the next one. Both take
    // the first match, so a value should stand in one row only. A mode without a row reads as
    // Unknown, and scripts cannot choose it.
    EScriptPlaceMode ForScripts;
    EPlaceMode Mode;
    const char* Button; // null: no button chooses this mode
} kPlaceModes[] = {
    { EScriptPlaceMode::Terraform, EPlaceMode::Terraform, "ButtonInventoryTerraformOnClick" },
    { EScriptPlaceMode::Block, EPlaceMode::Block, "ButtonInventoryBlocksOnClick" },
    { EScriptPlaceMode::Macroblock, EPlaceMode::Macroblock, "ButtonInventoryMacroBlocksOnClick" },
    { EScriptPlaceMode::Skin, EPlaceMode::Skin, "ButtonChooseSkinModeOnClick" },
    { EScriptPlaceMode::CopyPaste, EPlaceMode::CopyPaste, "ButtonCopyPasteOnClick" },
    { EScriptPlaceMode::Test, EPlaceMode::Test, "ButtonTestOnClick" },
    { EScriptPlaceMode::Plugin, EPlaceMode::Plugin, "ButtonInventoryPluginsOnClick" },
    { EScriptPlaceMode::CustomSelection, EPlaceMode::CustomSelection, nullptr },
    { EScriptPlaceMode::OffZone, EPlaceMode::OffZone, "ButtonOffZoneOnClick" },
    { EScriptPlaceMode::BlockProperty, EPlaceMode::BlockProperty, "ButtonBlockPropertyModeOnClick" },
};

static bool AreModesFree(const CGameCtnEditorCommon* editor)
{
    // A missing editor counts as not free, so callers may use m_Editor once this has returned
    // true.
    return editor && editor->GetModes().Place != EPlaceMode::Plugin;
}

EScriptPlaceMode CGameCtnEditorPluginScriptHandler::GetPlaceMode() const
{
    // None has no row in the table, so a missing editor ends as Unknown too.
    const EPlaceMode mode = m_Editor ? m_Editor->GetModes().Place : EPlaceMode::None;
    const auto* const row = std::ranges::find(kPlaceModes, mode, &SPlaceModeRow::Mode);
    return row == std::end(kPlaceModes) ? EScriptPlaceMode::Unknown : row->ForScripts;
}

void CGameCtnEditorPluginScriptHandler::SetPlaceMode(EScriptPlaceMode mode)
{
    const auto* const row = std::ranges::find(kPlaceModes, mode, &SPlaceModeRow::ForScripts);
    // Choosing the present mode again does nothing, not even a click.
    if (!AreModesFree(m_Editor.Get()) || row == std::end(kPlaceModes) || mode == GetPlaceMode()) return;
    // Of all rows only CustomSelection has no button, so it is the only mode set directly.
    if (row->Button)
        Click(row->Button);
    else
        m_Editor->SetPlaceMode(row->Mode);
}

EScriptEditMode CGameCtnEditorPluginScriptHandler::GetEditMode() const
{
    // The values for scripts lie one above those of the editor: 0 there reads as 1 here, and
    // SetEditMode takes the 1 off again.
    return m_Editor ? EScriptEditMode(u32(m_Editor->GetModes().Edit) + 1) : EScriptEditMode::Unknown;
}

void CGameCtnEditorPluginScriptHandler::SetEditMode(EScriptEditMode mode)
{
    // The range has to be tested before the subtraction below, where a 0 from the script would
    // wrap around to 4294967295.
    const bool isKnown = EScriptEditMode::Place <= mode && mode <= EScriptEditMode::SelectionRemove;
    if (isKnown && AreModesFree(m_Editor.Get())) m_Editor->SetEditMode(EEditMode(u32(mode) - 1), false);
}

bool CGameCtnEditorPluginScriptHandler::GetUndergroundMode() const { return m_Editor && m_Editor->IsUnderground; }
void CGameCtnEditorPluginScriptHandler::SetUndergroundMode(bool isUnderground)
{
    if (m_Editor && m_Editor->IsUnderground != isUnderground) m_Editor->SetUnderground(isUnderground);
}

bool CGameCtnEditorPluginScriptHandler::GetBlockStockMode() const { return m_Editor && m_Editor->ShowsBlockStock; }
void CGameCtnEditorPluginScriptHandler::SetBlockStockMode(bool isShown)
{
    // The same button shows and hides the stock, so it is clicked only if the present state is not
    // the wanted one. Without this test, asking for the state that already holds would reverse it.
    if (m_Editor && m_Editor->ShowsBlockStock != isShown) Click("ButtonBlockStockOnClick");
}

// The cursor.

GmNat3 CGameCtnEditorPluginScriptHandler::GetCursorCoord() const
{
    return m_Editor && m_Editor->Cursor ? m_Editor->GetCursor()->Place.Coord : GmNat3{};
}

void CGameCtnEditorPluginScriptHandler::SetCursorCoord(const GmNat3& cell)
{
    // A cell outside the map is ignored, not moved to the nearest one inside.
    if (!HasMap() || !m_Editor->Cursor || !GetMap()->Grid->IsInSize(cell)) return;
    // The cursor and LastCursorCoord get the same cell in one step, so that they agree.
    m_Editor->GetCursor()->Place.Coord = m_Editor->LastCursorCoord = cell;
}

ECardinalDir CGameCtnEditorPluginScriptHandler::GetCursorDir() const
{
    return m_Editor && m_Editor->Cursor ? ECardinalDir(m_Editor->GetCursor()->Place.Yaw.Dir) : kNorth;
}

void CGameCtnEditorPluginScriptHandler::SetCursorDir(ECardinalDir dir)
{
    if (m_Editor && m_Editor->Cursor) m_Editor->GetCursor()->Place.Yaw.Dir = dir;
}

CGameCtnBlockInfo* CGameCtnEditorPluginScriptHandler::GetCursorBlockModel() const
{
    return m_Editor ? m_Editor->CurrentBlockInfo.Get() : nullptr;
}

CGameCtnBlockInfo* CGameCtnEditorPluginScriptHandler::GetCursorTerrainBlockModel() const
{
    return m_Editor ? m_Editor->CurrentTerrainBlockInfo.Get() : nullptr;
}

// Serves both CursorBlockModel and CursorTerrainBlockModel. The kind of the model decides which
// selection changes, not the member that the script has written: a ground model written to
// CursorBlockModel is selected as terrain.
void CGameCtnEditorPluginScriptHandler::SetCursorBlockModel(CGameCtnBlockInfo* model)
{
    if (!m_Editor || !model || model->IsInternal) return;
    const bool isGround = model->GetKind() == EBlockKind::Frontier;
    // Ground models have their own kind and skip this check. Others must pass it, or the selection
    // stays as it was.
    if (!isGround && !IsPlaceableNonTerrain(*model)) return;
    isGround ? m_Editor->SelectTerrainBlockModel(model) : m_Editor->SelectBlockModel(model);
    m_Editor->SelectInInventory(isGround ? EInventory::Terrain : EInventory::Blocks, model);
}

CGameCtnMacroBlockInfo* CGameCtnEditorPluginScriptHandler::GetCursorMacroblockModel() const
{
    return m_Editor ? m_Editor->CurrentMacroBlockInfo.Get() : nullptr;
}

void CGameCtnEditorPluginScriptHandler::SetCursorMacroblockModel(CGameCtnMacroBlockInfo* model)
{
    if (!m_Editor) return;
    // A null model is passed on to the editor here, whereas SetCursorBlockModel ignores one.
    m_Editor->SelectMacroblockModel(model);
    // The inventory is given what the editor holds after the selection, not `model` itself, so the
    // two agree even if the editor has kept something else.
    m_Editor->SelectInInventory(EInventory::Macroblocks, m_Editor->CurrentMacroBlockInfo.Get());
}

// The camera.

SCameraOrbitalKey CGameCtnEditorPluginScriptHandler::GetOrbit() const
{
    return m_Editor && m_Editor->OrbitalCameraControl ? m_Editor->OrbitalCameraControl->GetOrbitKey()
                                                      : SCameraOrbitalKey();
}

void CGameCtnEditorPluginScriptHandler::SetOrbit(const SCameraOrbitalKey& orbit)
{
    CGameControlCameraEditorOrbital* const camera = m_Editor ? m_Editor->OrbitalCameraControl.Get() : nullptr;
    if (!camera) return;
    const auto& limits = camera->GetLimits();
    // Only distance and pitch are limited, while yaw and target are taken as they are. With a
    // MaxDistance of 100, a script that asks for 250 gets 100.
    camera->SetFromOrbitKey({ ClampReal(orbit.Distance, limits.MinDistance, limits.MaxDistance), orbit.Yaw,
                              ClampReal(orbit.Pitch, limits.MinVAngle, limits.MaxVAngle), orbit.Target });
    camera->SetTargetedPosition(orbit.Target);
    // Comes last, so that the location follows from the new orbit and the new target.
    camera->UpdateLocation();
}

template <float SCameraOrbitalKey::*field> void CGameCtnEditorPluginScriptHandler::SetOrbitValue(float value)
{
    // The whole key is read, one field replaced, and the whole key written back, so the other
    // values are kept and the limits in SetOrbit apply to single values as well. Without a camera
    // GetOrbit gives a default key, which SetOrbit then drops.
    SCameraOrbitalKey orbit = GetOrbit();
    orbit.*field = value;
    SetOrbit(orbit);
}

void CGameCtnEditorPluginScriptHandler::SetTargetedPosition(const GmVec3& position)
{
    // Starting from the present orbit keeps the distance and both angles, so only the point that
    // the camera looks at moves.
    SCameraOrbitalKey orbit = GetOrbit();
    orbit.Target = position;
    SetOrbit(orbit);
}
