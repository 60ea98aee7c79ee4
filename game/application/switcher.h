#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

class CGameCtnApp;
class CGameEditorModule;
class CGamePlaygroundModule;

// Switches between the editor, the playground and the clip of a map. The application creates editor and playground,
// because their classes depend on the title's kind of game.
class CGameSwitcher : public CMwNod {
    MW_CLASS(CGameSwitcher, CMwNod)

    enum class EMode : u32 { None, Editor, Playground, PlaygroundInEditor, ReplayEndPlayground, Replay };

    explicit CGameSwitcher(CGameCtnApp& app) : m_App(app) {}
    ~CGameSwitcher() override { LeaveModules(); }

    void SwitchModule(EMode mode);
    void Pause();
    void Resume();
    void LeaveModules();
    // With `keep`, creates an editor and a playground, and keeps both when the user switches between them.
    // SwitchModule(EMode::Editor) then also works while the editor runs: it starts the editor again.
    void KeepModules(bool keep);

    static constexpr u32 kDefaultEditor = 0x10000000;
    void CreateEditor(u32 kind);
    void SetEditor(CMwNodRef<CGameEditorModule> editor); // replaces the current editor

    EMode GetMode() const { return Mode; }
    bool GetIsPaused() const { return IsPaused; }

private:
    CGameEditorModule* GetEditor() const;
    CGamePlaygroundModule* GetPlayground() const;

    void LeaveMode(EMode next);
    void DestroyEditor();
    void EnterEditor();
    void ActivateEditor(CGameEditorModule& editor);
    void EnterPlayground(const GmIso4& start);
    void CreatePlayground();
    void DestroyPlayground();
    void PlayPodiumClip();
    void ReleaseClipViewer();

    CGameCtnApp& m_App;
    EMode Mode = EMode::None;
    bool IsPaused = false;
    bool m_KeepsModules = false;
};
template <>
inline constexpr SMwEnum EnumOf<CGameSwitcher::EMode> = {
    "EMode::", { "None", "Editor", "Playground", "PlaygroundInEditor", "ReplayEndPlayground", "Replay" }
};
