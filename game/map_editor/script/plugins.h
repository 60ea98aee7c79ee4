#pragma once

#include "game/application/task.h"
#include "game/map_editor/script/plugin_handler.h"

class CGameCtnArticle;
class CMwCmdFastCall;

// The scripts that run beside the map editor: plug-ins from the folders of the user and of the game, and the script of
// the map's type. The profile remembers which plug-ins were open, and where their windows stood.
// CGameCtnEditorCommon::EditorPlugins lists the plug-ins that run.
class CMapEditorPlugins : public CMwNod {
public:
    explicit CMapEditorPlugins(CGameCtnEditorCommon& editor);
    ~CMapEditorPlugins() override;

    void Start(); // starts the scripts, and runs them in each frame
    void End();
    void AddEvent(CGameCtnEditorPluginScriptEvent::EType type); // scripts get the event in a later run

    // reads all files again, and opens the plug-ins that were still running, unless the profile forbids plug-ins
    void ReloadAll();
    void UnloadAll();
    void Toggle(const CFastStringInt& name); // opens or closes a plug-in
    bool IsOpen(const CFastStringInt& name) const;
    void RefreshMacroblockModels() const; // updates MacroblockModels for all scripts that run

    // The plug-in that is edited is CGameCtnEditorCommon::PluginToEdit. It does not run while its text is changed.
    void ChooseToEdit(const CFastStringInt& name);
    void MoveWindowToPluginOffset();                // moves the window of the edited plug-in to PluginOffset
    CMwNodRef<CPlugFileTextScript> UnloadForEdit(); // returns null if no plug-in is chosen to be edited
    void LoadAgainAfterEdit();

    void StartMapType(); // ends the former script, and starts that of the map's type; the type for races has none

    CGameTask AskSaveFromScriptTask; // asks the user whether a script may save a file; until the answer, no script runs
    bool MayScriptSaveMap = false;   // the user has agreed: the map is saved as soon as the editor runs again

private:
    using FScript = CMwNodRef<CPlugFileTextScript>;
    void Update();
    bool Load(const FScript& script, bool reportsErrors);
    void Unload(CGameCtnEditorPluginScriptHandler& plugin, bool isOpenNextTime);
    void StoreSettings(const CGameCtnEditorPluginScriptHandler& plugin, bool isOpenNextTime) const;
    void ListPluginsAsArticles();
    FScript ReadAgain(const FScript& script);
    FScript FindScript(std::u16string_view name) const; // FindScript and FindLoaded return null if they find nothing
    CGameCtnEditorPluginScriptHandler* FindLoaded(const CPlugFileTextScript* script) const;

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CMwCmdFastCall> m_Command;
    std::vector<FScript> m_Scripts;
    std::vector<CMwNodRef<CSystemFid>> m_Files; // keeps the files of m_Scripts, so that even deleted ones have a name
    CGameCtnEditorPluginScriptHandler::FEvents m_Events;
    bool m_WasEditedLoaded = false;
    CFastStringInt m_MapType; // the map's type when StartMapType was last called
};
