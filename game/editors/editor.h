#pragma once

#include "core/commands/routine.h"
#include "core/gm/gm_2d.h"
#include "core/text/text.h"
#include "game/application/module.h"
#include "game/editors/inputs_replay.h"
#include "game/editors/notices.h"

class CScopedAudioBalance;
class CMwCmdFastCall;
class CSceneHelperDrawer;
class SInputActionMap;
struct SInputValue;
struct SSceneHelperDrawSet;

// Why an editor has ended its run. The application then does what the status says, and may let the editor run again.
enum class EEditorStatus : u32 {
    Running,
    Test = 3,
    // Lets the player drive the map to the finish, which shows that others can finish it, too. If
    // CGameCtnEditorCommon::ExitParameter is not 3, or in the editor of puzzles, the editor just goes on.
    TestWithParameter = 4,
    Save = 5,
    SaveInOwnFile = 6,
    SaveSolution = 8,
    LoadSolution = 9,
    EditTools = 10,
    Quit = 11,
    SaveSimple = 13,
    LeaveCutScene = 14, // leaves the editor of cut scenes, for the map editor or the menus
    EditEndRaceReplay = 16,
    ComputeShadows = 17,
    EditSolid = 21, // edits the solid of a block in an editor of its own
    LeaveSolid = 22,
    AdditionalTools = 23,
    SaveMacroblock = 25,
    SaveFromScript = 27, // saves the map as a script has asked: CGameCtnEditorCommon::ScriptSave
    CreatePlugin = 28,
    EditPlugin = 29,
    EditMapType = 30,
    ChooseMapType = 32,
    NeverRun = 33,
};

// What DrawHelpers draws with. The draw sets are empty at the start of a frame.
struct SEditorHelperDrawContext {
    u32 TimeMs;
    float StepSeconds;
    const SSceneHelperDrawSet& Overlay16By9; // over the view: x from -1.6 (right) to 1.6, y from -0.9 (bottom) to 0.9
    const SSceneHelperDrawSet& NormalizedOverlay; // over the view, too, but x and y go from -1 to 1
    const SSceneHelperDrawSet* Scene;             // null without a scene
};

// An editor inside the game. The application creates it, runs it until its status says why it has stopped, and destroys
// it in the end. In between, the application may start a test drive, and then runs the editor again. While the editor
// runs, it gets the inputs that no menu or overlay takes, and draws what helps its user.
class CGameCtnEditor : public CGameEditorModule {
    MW_CLASS(CGameCtnEditor, CGameEditorModule)

    CGameCtnEditor();
    ~CGameCtnEditor() override;

    void InitEditor(CGameCtnApp& app) override;
    void UninitEditor() override;
    void Activate() override;
    void Deactivate() override;
    void Suspend() override;
    void Resume() override;

    virtual CMwRoutineOf<EEditorStatus> RunEditor(); // the caller may destroy the routine at any frame
    // The status Running begins a new run, and any other status ends the run. But while recorded inputs are played, no
    // status ends the run: Quit only ends the playback.
    void SetStatus(EEditorStatus status);
    EEditorStatus GetStatus() const { return m_Status; }

    virtual bool OnInputEvent(const SInputValue&) { return false; } // true: the event was meant for the editor
    // Called when the inputs pass to something else, or back to the editor. What was held down counts as released.
    virtual void ReleaseHeldInputs() {}
    virtual void DrawHelpers(const SEditorHelperDrawContext&) {}
    virtual void UpdateFrame();
    virtual bool IsUnderMenu() const;
    virtual bool HasInterfaceFocus() const { return false; }

    // HideSceneMobils hides all objects of the scene but `except`, and ShowSceneMobils shows them again. Objects that
    // were hidden before stay hidden.
    void HideSceneMobils(const CSceneMobil* except = nullptr);
    void ShowSceneMobils();
    // Sets `FrameRoot`, and gives this editor to the controls that name one of its members: UpdateBindingsForOwner. The
    // controls of the former screen lose it, because the next editor may show the same screen.
    void SetFrameRoot(CControlContainer* root);
    // Makes GetViewRect return the part of the screen that `card` covers, and hides the card.
    void SetViewRectFromCard(CControlBase* card, const CScene2d& overlay);
    const GmRect& GetViewRect() const { return m_ViewRect; }

    CMwNodLink<CGameCtnApp> App; // null before InitEditor
    CMwNodLink<CGameScene> GameScene;
    CMwNodLink<CGameCamera> GameCamera;
    CMwNodRef<CControlContainer> FrameRoot; // the root of the editor's screen
    CMwNodLink<CControlLabel> StatusLabel;  // shows the tool tip of the focused button, or else StatusText
    CFastStringInt StatusText;              // emptied in each frame before DrawHelpers
    SGameEditorNotices Notices;
    CEditorInputsReplay InputsReplay;
    CMwNodLink<CSystemFid> MapFid; // the file of the map, beside which recorded inputs are saved
    // HackMixMapping of the map editor from which the user came here. The map editor gets it back when it opens again.
    bool WasMixMappingOn = false;

    static inline bool s_AreOutlineBoxesHidden = false; // true while recorded inputs are played

protected:
    virtual SInputActionMap* CreateActionMap(); // null without an input port
    CInputPort* GetInputPort() const;
    bool IsActive() const { return m_IsActive; }

private:
    void BeginRun();
    bool UpdateActionMap();
    void DestroyActionMap();
    void DrawFrameHelpers();
    void UpdateStatusLabel();

    EEditorStatus m_Status = EEditorStatus::NeverRun;
    bool m_IsActive = false;
    SInputActionMap* m_ActionMap = nullptr;
    bool m_HadInputsAtLastUpdate = false;
    CMwNodRef<CMwCmdFastCall> m_UpdateCommand, m_DrawCommand;
    std::unique_ptr<CSceneHelperDrawer> m_InScene, m_Overlay16By9, m_NormalizedOverlay;
    std::unique_ptr<CScopedAudioBalance> m_Balance;
    std::vector<CMwNodLink<CSceneMobil>> m_HiddenMobils;
    GmRect m_ViewRect{ -1, -1, 1, 1 };
};
