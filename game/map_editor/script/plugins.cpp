/*
 * Runs the scripts of the map editor: the plug-ins that the user opens, and one script for the
 * type of the map. Start loads them and starts a command that calls Update in each frame; End
 * stops the command first and then the scripts. Open plug-ins stand in the editor's EditorPlugins,
 * while m_Scripts lists the script files that can be opened. The file name ties a script to its
 * entry in the inventory and in the profile, where Unload stores the window position and whether
 * to open the plug-in next time.
 */
#include "game/map_editor/script/plugins.h"

#include "core/commands/frame_moments.h"
#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/undo_stack.h"
#include "game/application/translated.h"
#include "game/current_game.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/collection.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/script/map_type_handler.h"
#include "game/map_editor/script/plugin_lists.h"
#include "game/map_editor/script/plugin_pages.h"
#include "game/profile/chunks/editor_settings.h"
#include "game/profile/profile.h"
#include "game/user_folders.h"
#include "plug/file/file_text_script.h"
#include "system/fid.h"

#include <algorithm>

static constexpr float kOffsetUnit = 50; // the difference in PluginOffset when the window of a plug-in moves by 1

// Returns a copy of `plugins` for a loop, because plug-ins may end during the loop.
static auto CopyOf(const CFastBuffer<CMwNodRef<CGameCtnEditorPluginScriptHandler>>& plugins) { return plugins; }

CMapEditorPlugins::CMapEditorPlugins(CGameCtnEditorCommon& editor)
    : m_Editor(editor), m_Command(new CMwCmdFastCall(MwBind<&CMapEditorPlugins::Update>(*this)))
{
}

// The command calls back into this object, so it must not outlive it while still running.
CMapEditorPlugins::~CMapEditorPlugins() { m_Command->Stop(); }

void CMapEditorPlugins::Start()
{
    StartMapType();
    // The simple editor gets the script of the map type but no plug-ins.
    if (m_Editor.Map.Kind != CGameCtnEditorCommon::EMapEditor::Simple) ReloadAll();
    m_Command->SelectBuffer(kMomentInputRouting); // runs after the editor has handled the user's input
    m_Command->Start();
}

void CMapEditorPlugins::End()
{
    // Stopped first, so that no Update runs between the steps below.
    m_Command->Stop();
    AskSaveFromScriptTask.Abort();
    UnloadAll();
    if (const auto mapType = std::exchange(m_Editor.EditorMapType, {})) mapType->Stop();
}

// Each frame. If a script causes an event, plug-ins only get it in a later frame.

void CMapEditorPlugins::AddEvent(CGameCtnEditorPluginScriptEvent::EType type)
{
    const auto isWaiting = [type](const auto& event) { return event->Type == type; };
    if (m_Editor.EditorMapType) m_Editor.EditorMapType->AddEvent(type);
    // An event type waits once at most: if blocks change five times before the next Update,
    // plug-ins get one event. While no plug-in is open nothing is gathered. The map type has a
    // queue of its own, filled above.
    if (!m_Editor.EditorPlugins.empty() && std::ranges::none_of(m_Events, isWaiting))
        m_Events.emplace_back(new CGameCtnEditorPluginScriptEvent)->Type = type;
}

void CMapEditorPlugins::Update()
{
    // A script may close the editor, so both the editor and this object are held until Update
    // returns.
    const auto held = Hold(&m_Editor);
    const CMwNodRef<CMapEditorPlugins> self = this;
    // While the question about saving is open, no script runs, so the map does not change under
    // it.
    if (!m_Editor.Challenge || !AskSaveFromScriptTask.IsIdle()) return;
    // If the map has got another type, starts the script of this type. This waits until the editor runs again, because
    // a dialog that interrupts it may change the type once more.
    const bool isRunning = m_Editor.GetStatus() == EEditorStatus::Running;
    if (isRunning && m_Editor.Challenge->GetMapType() != m_MapType) {
        if (const auto& parameters = m_Editor.Challenge->ChallengeParameters)
            parameters->IsValidatedForScriptModes = false; // the script of the new type has not validated the map yet
        StartMapType();
        m_Editor.OnValidationChanged();
    }
    const bool hasScripts = m_Editor.EditorMapType || !m_Editor.EditorPlugins.empty();
    if (hasScripts && m_Editor.App && !m_Editor.App->UndoStack->HasStates())
        m_Editor.AutoSave(); // stores the map, so that the first change by a script can be undone
    // The queue is emptied before the first script runs, so events caused during this frame gather
    // for a later one. While the editor is not running they stay in the queue.
    const auto events = isRunning ? std::exchange(m_Events, {}) : CGameCtnEditorPluginScriptHandler::FEvents();
    const CMwNodRef<CGameCtnEditorMapTypeScriptHandler> mapType = m_Editor.EditorMapType;
    // The map type's script also runs while the editor is interrupted, unlike plug-ins. If the
    // type has changed in the meantime, the script of the old type is not run on the map.
    if (mapType && m_Editor.Challenge->GetMapType() == m_MapType) mapType->Update();
    if (!isRunning) return;
    for (const auto& plugin : CopyOf(m_Editor.EditorPlugins)) plugin->Update(events);
    // Done after the scripts have run, so that the save includes their changes of this frame.
    // Resetting the flag makes one permission lead to one save.
    if (std::exchange(MayScriptSaveMap, false)) m_Editor.SetStatus(EEditorStatus::SaveFromScript);
}

// Files.

static CFastStringInt GetName(const CPlugFileTextScript& script)
{
    return script.Fid ? script.Fid->FileName : CFastStringInt();
}

CMapEditorPlugins::FScript CMapEditorPlugins::FindScript(std::u16string_view name) const
{
    const auto found = std::ranges::find_if(m_Scripts, [=](const FScript& script) { return GetName(*script) == name; });
    return found == m_Scripts.end() ? nullptr : *found;
}

CGameCtnEditorPluginScriptHandler* CMapEditorPlugins::FindLoaded(const CPlugFileTextScript* script) const
{
    const auto found = std::ranges::find_if(m_Editor.EditorPlugins,
                                            [=](const auto& plugin) { return plugin->GetScript().Get() == script; });
    // Without the check of `script`, null could match a handler that has no source.
    return script && found != m_Editor.EditorPlugins.end() ? found->Get() : nullptr;
}

// Lists the plug-ins as articles of the environment, because that is how the inventory shows them.
void CMapEditorPlugins::ListPluginsAsArticles()
{
    CGameCtnCollection* const collection = m_Editor.Challenge ? m_Editor.Challenge->Collection.Get() : nullptr;
    if (!collection) return;
    // Built anew each time, so articles of files that are gone disappear.
    collection->ArticlePluginList.clear();
    for (const FScript& script : m_Scripts) {
        const CFastStringInt name = GetName(*script);
        const SGameCtnIdentifier ident{ CMwId(ToUtf8(name)), collection->CollectionId, CMwId("PluginHackId") };
        const auto article = CGameCtnArticle::CreateFromIdent(script->Fid, ident, {});
        article->Name = name;
        collection->ArticlePluginList.push_back(article);
    }
    if (m_Editor.EditorInterface) m_Editor.GetScreen()->ShowPlugins(collection->ArticlePluginList);
}

// Returns null without a profile or without editor settings in it, so callers have to check.
static CGamePlayerProfileChunk_EditorSettings* GetSettings()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    return profile ? profile->EditorSettings.Get() : nullptr;
}

void CMapEditorPlugins::ReloadAll()
{
    // Also stores in the settings which plug-ins were running, and the end of this method reads
    // that to open them again.
    UnloadAll();
    m_Scripts.clear(); // all scripts are read again, because the user may just have written one
    CSystemFids* const ofUser = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kScriptsFolder);
    // Looks through the user's folder again, so that files added since are found by the listing
    // below.
    if (ofUser) ofUser->Browse(true);
    if (m_Editor.App) m_Scripts = ListScriptsOfContext(*m_Editor.App, u"EditorPlugins");
    m_Files.clear();
    for (const FScript& script : m_Scripts) m_Files.emplace_back(script->Fid);
    // Must come before plug-ins are loaded, because Load marks their entries on the screen by
    // name.
    ListPluginsAsArticles();
    const auto* const settings = GetSettings();
    if (!settings || !settings->ReopensPlugins) return;
    for (const FScript& script : m_Scripts)
        if (const auto* const entry = settings->FindPlugin(GetName(*script)); entry && entry->WasLoaded)
            Load(script, false);
}

// Loading and unloading plug-ins.

static void TellBroken(const CGameCtnEditorCommon& editor, const CPlugFileTextScript& script)
{
    editor.ShowMessage(Translated(u"Compilation Error in: ") + GetName(script), false);
}

bool CMapEditorPlugins::Load(const FScript& script, bool reportsErrors)
{
    const CFastStringInt name = GetName(*script);
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> plugin = new CGameCtnEditorPluginScriptHandler;
    // On failure the handler is dropped with the local reference and does not get into
    // EditorPlugins. Code that walks this list therefore relies on its plug-ins having lists and
    // pages.
    if (!plugin->Start(m_Editor, *script)) {
        if (reportsErrors) TellBroken(m_Editor, *script);
        return false;
    }
    m_Editor.EditorPlugins.push_back(plugin);
    const auto* const settings = GetSettings();
    // Puts the window back where the user left it, according to the profile. Without an entry it
    // stays at its default position.
    if (const auto* const entry = settings ? settings->FindPlugin(name) : nullptr)
        plugin->GetPages()->SetWindowPosition(entry->WindowPosition);
    if (m_Editor.EditorInterface) m_Editor.GetScreen()->MarkPlugin(name, true);
    return true;
}

// Must be called before the plug-in is stopped, because GetPages returns null afterwards.
void CMapEditorPlugins::StoreSettings(const CGameCtnEditorPluginScriptHandler& plugin, bool isOpenNextTime) const
{
    auto* const settings = GetSettings();
    if (settings && plugin.GetScript())
        settings->SetPlugin({ GetName(*plugin.GetScript()), isOpenNextTime, plugin.GetPages()->GetWindowPosition() });
}

// Stops a script, and unmarks the cells that it has marked on the map. GetLists returns null for a script that has not
// started.
static void StopScript(CGameCtnEditorPluginScriptHandler& handler)
{
    // The marks go first, because Stop takes the lists away and they know whether the script made
    // any.
    if (handler.GetLists()) handler.GetLists()->ClearCustomSelection();
    handler.Stop();
}

void CMapEditorPlugins::Unload(CGameCtnEditorPluginScriptHandler& plugin, bool isOpenNextTime)
{
    // The list may hold the last other reference, and erasing it would otherwise destroy the
    // plug-in before StopScript. The name and settings are read before that too, while the script
    // and its pages still exist.
    const CMwNodRef<CGameCtnEditorPluginScriptHandler> held = &plugin;
    const CFastStringInt name = GetName(*plugin.GetScript());
    StoreSettings(plugin, isOpenNextTime);
    std::erase(m_Editor.EditorPlugins, held);
    StopScript(plugin);
    if (m_Editor.EditorInterface) m_Editor.GetScreen()->MarkPlugin(name, false);
}

void CMapEditorPlugins::UnloadAll()
{
    // A plug-in whose script has ended is not opened again, because it would build the same on the next map.
    for (const auto& plugin : CopyOf(m_Editor.EditorPlugins)) Unload(*plugin, plugin->IsRunning());
    // Events meant for the closed plug-ins must not reach those that are opened next.
    m_Events.clear();
    m_Editor.PluginToEdit = nullptr;
    if (m_Editor.EditorInterface) m_Editor.GetScreen()->ShowPluginToEdit({});
}

// Reads a script again, because its author may have mended it since.
CMapEditorPlugins::FScript CMapEditorPlugins::ReadAgain(const FScript& script)
{
    const CMwNodRef<CSystemFid> file = script->Fid;
    // Separates the file from the loaded script, so that the loader reads the file and does not
    // hand back the old object.
    file->UnlinkNod();
    const FScript read = LoadNodRefFromFid<CPlugFileTextScript>(*file);
    // The new script takes the old one's place in m_Scripts, because FindLoaded compares pointers:
    // a plug-in started from a script missing in the list would not be found by name.
    if (read)
        std::ranges::replace(m_Scripts, script, read);
    else
        file->AttachNod(*script); // the file cannot be read any more, so the loaded script stays
    return read ? read : script;
}

void CMapEditorPlugins::Toggle(const CFastStringInt& name)
{
    const FScript script = FindScript(name);
    // Closing by hand stores that the plug-in stays closed next time. An unknown name gives a null
    // script, and then nothing happens. If loading fails, the entry's mark is taken away again.
    if (CGameCtnEditorPluginScriptHandler* const plugin = FindLoaded(script.Get()))
        Unload(*plugin, false);
    else if (script && !Load(ReadAgain(script), true) && m_Editor.EditorInterface)
        m_Editor.GetScreen()->MarkPlugin(name, false);
}

bool CMapEditorPlugins::IsOpen(const CFastStringInt& name) const { return FindLoaded(FindScript(name).Get()); }

void CMapEditorPlugins::RefreshMacroblockModels() const
{
    // Plug-ins in the list have started and so have lists. The map type is checked below, because
    // its handler stays in the editor even if its script did not compile.
    for (const auto& plugin : m_Editor.EditorPlugins) plugin->GetLists()->RefreshMacroblockModels();
    const auto* const mapType = m_Editor.EditorMapType.Get();
    if (mapType && mapType->GetLists()) mapType->GetLists()->RefreshMacroblockModels();
}

// The plug-in that is edited.

void CMapEditorPlugins::ChooseToEdit(const CFastStringInt& name)
{
    constexpr float kFarthest = 1000;
    const FScript script = FindScript(name);
    if (!script) return;
    m_Editor.PluginToEdit = script->Fid;
    if (m_Editor.EditorInterface) m_Editor.GetScreen()->ShowPluginToEdit(name);
    const CGameCtnEditorPluginScriptHandler* const plugin = FindLoaded(script.Get());
    const auto* const settings = GetSettings();
    const auto* const entry = settings ? settings->FindPlugin(name) : nullptr;
    // An open plug-in tells its present position, a closed one the position in the profile, and
    // one without an entry gets zero.
    const GmVec3 position = plugin ? plugin->GetPages()->GetWindowPosition() : entry ? entry->WindowPosition : GmVec3();
    const auto toOffset = [](float place) { return s32(ClampReal(place, -kFarthest, kFarthest) * kOffsetUnit); };
    // The x axis is turned round: position (2, 1, 0) gives the offset (-100, 50, 0). The limit of
    // 1000 keeps values within 50000, so the conversion to s32 cannot overflow.
    m_Editor.PluginOffset = { toOffset(-position.x), toOffset(position.y), toOffset(position.z) };
}

void CMapEditorPlugins::MoveWindowToPluginOffset()
{
    if (!m_Editor.PluginToEdit) return;
    const FScript script = FindScript(m_Editor.PluginToEdit->FileName);
    GmInt3& offset = m_Editor.PluginOffset;
    // The reverse of ChooseToEdit: the offset (-100, 50, 0) puts the window at (2, 1, 0).
    if (const CGameCtnEditorPluginScriptHandler* const plugin = FindLoaded(script.Get()))
        return plugin->GetPages()->SetWindowPosition(
            { -float(offset.x) / kOffsetUnit, float(offset.y) / kOffsetUnit, float(offset.z) / kOffsetUnit });
    // There is no window to move, so the offset goes back to zero and does not build up.
    offset = {};
    m_Editor.ShowMessage(u"You need to activate the plugin before moving it.");
}

CMapEditorPlugins::FScript CMapEditorPlugins::UnloadForEdit()
{
    const FScript script = m_Editor.PluginToEdit ? FindScript(m_Editor.PluginToEdit->FileName) : nullptr;
    CGameCtnEditorPluginScriptHandler* const plugin = FindLoaded(script.Get());
    // Remembered for LoadAgainAfterEdit, which opens the plug-in again only if it was open here.
    m_WasEditedLoaded = plugin;
    if (plugin) Unload(*plugin, plugin->IsRunning());
    return script;
}

void CMapEditorPlugins::LoadAgainAfterEdit()
{
    const FScript script = m_Editor.PluginToEdit ? FindScript(m_Editor.PluginToEdit->FileName) : nullptr;
    const bool isThere = script && m_Editor.PluginToEdit->Exists(); // false if the user has deleted the file
    // The flag is reset first in the condition, so that it is used up even if the file is gone and
    // a later edit starts afresh.
    if (std::exchange(m_WasEditedLoaded, false) && isThere) Load(script, true);
}

// The map's type.

void CMapEditorPlugins::StartMapType()
{
    // Taken out of the editor before it is stopped, so that the check for other users of the marks
    // no longer meets it.
    if (const auto former = std::exchange(m_Editor.EditorMapType, {})) StopScript(*former);
    const CGameCtnChallenge* const map = m_Editor.Challenge.Get();
    // Set before the checks below, so that a type without a usable script is not tried again in
    // each frame: Update compares the map's type with this value.
    m_MapType = map ? map->GetMapType() : CFastStringInt();
    if (!map || map->IsRaceMapType() || m_MapType.empty() || !m_Editor.App) return;
    const FScript script = LoadScriptFile(*m_Editor.App, u"MapTypes", m_MapType);
    if (!script) return;
    m_Editor.EditorMapType = new CGameCtnEditorMapTypeScriptHandler;
    // A handler that failed to start stays in place, but its GetLists returns null.
    if (!m_Editor.EditorMapType->Start(m_Editor, *script)) TellBroken(m_Editor, *script);
    // Carries the map's stored validation over to the new script. After a change of type Update
    // has already reset it, so the new script does not start as validated.
    if (map->ChallengeParameters->IsValidatedForScriptModes)
        m_Editor.EditorMapType->ValidationStatus = CGameCtnEditorMapTypeScriptHandler::EValidation::Validated;
}
