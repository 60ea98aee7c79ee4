#pragma once

#include "game/application/task.h"
#include "game/map_editor/script/plugin_handler.h"

class CGameCtnArticle;
class CMwCmdFastCall;

// The scripts that run beside the map editor: plug-ins from the user's folder, and that of the map's type. The profile
// remembers which plug-ins were open, and where their windows stood. CGameCtnEditorCommon::EditorPlugins lists those
// that run.
class CMapEditorPlugins : public CMwNod {
public:
    explicit CMapEditorPlugins(CGameCtnEditorCommon& editor);
    ~CMapEditorPlugins() override;

    void Start(); // runs them in each frame, from now on until it ends
    void End();
    void AddEvent(CGameCtnEditorPluginScriptEvent::EType type); // for all of them, in the next run

    void Reload(); // also those whose files have changed
    void UnloadAll();
    void Toggle(const CFastStringInt& name); // as the user chooses it
    bool IsOpen(const CFastStringInt& name) const;
    void RefreshMacroblockModels() const; // of all scripts

    // The one that is edited: CGameCtnEditorCommon::PluginToEdit. While its text changes it does not run.
    void ChooseToEdit(const CFastStringInt& name);
    void MoveWindow();                          // to CGameCtnEditorCommon::PluginOffset
    CMwNodRef<CPlugFileTextScript> BeginEdit(); // null: none is chosen
    void EndEdit();

    void StartMapType(); // in place of the former one; a race needs none

    CGameTask SaveTask;         // what a script has asked for: all of them wait until the user has answered
    bool IsSaveAllowed = false; // of the map: once the editor goes on

private:
    using FScript = CMwNodRef<CPlugFileTextScript>;
    void Update();
    bool Load(const FScript& script, bool reportsErrors);
    void Unload(CGameCtnEditorPluginScriptHandler& plugin, bool isOpenNextTime);
    void StoreSettings(const CGameCtnEditorPluginScriptHandler& plugin, bool isOpen) const;
    void ListArticles();
    FScript ReadAgain(const FScript& script);
    FScript FindScript(std::u16string_view name) const; // null, like these, for none
    CGameCtnEditorPluginScriptHandler* FindLoaded(const CPlugFileTextScript* script) const;

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CMwCmdFastCall> m_Command;
    std::vector<FScript> m_Scripts;
    std::vector<CMwNodRef<CSystemFid>> m_Files; // of these, which keep their names also when they are gone
    CGameCtnEditorPluginScriptHandler::FEvents m_Events;
    bool m_WasEditedLoaded = false;
    CFastStringInt m_MapType; // whose script was looked for
};
