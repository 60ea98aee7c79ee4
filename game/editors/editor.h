#pragma once

#include "core/commands/routine.h"
#include "core/gm/gm_2d.h"
#include "core/text/text.h"
#include "game/application/module.h"
#include "game/editors/inputs_replay.h"
#include "game/editors/notices.h"

class CLastingBalance;
class CMwCmdFastCall;
class CSceneHelperDrawer;
class SInputActionMap;
struct SInputValue;
struct SSceneHelperDrawSet;

// Why an editor has ended its run: the application does it, and may let the editor run again.
enum class EEditorStatus : u32 {
    Running,
    Test = 3,
    TestWithParameter = 4, // CGameCtnEditorCommon::ExitParameter says how
    Save = 5,
    SaveInOwnFile = 6,
    SavePuzzle = 8,
    LoadPuzzle = 9,
    EditTools = 10,
    Quit = 11,
    SaveSimple = 13,
    LeaveCutScene = 14, // for the editor of the map, as LeaveSolid
    EditEndRaceReplay = 16,
    ComputeShadows = 17,
    EditSolid = 21, // of a block
    LeaveSolid = 22,
    AdditionalTools = 23,
    SaveMacroblock = 25,
    SaveFromScript = 27, // CGameCtnEditorCommon::ScriptSave says how
    CreatePlugin = 28,
    EditPlugin = 29,
    EditMapType = 30,
    ChooseMapType = 32,
    NeverRun = 33,
};

// What an editor draws with in a frame. All of it is empty at the start.
struct SEditorHelperDrawContext {
    u32 TimeMs;
    float Period;
    const SSceneHelperDrawSet& Picture; // over the view: x from -1.6 to 1.6, y from -0.9 to 0.9
    const SSceneHelperDrawSet& View;    // the same from -1 to 1
    const SSceneHelperDrawSet* Scene;   // null without a scene
};

// An editor of the game. The application makes it, lets it run until it says why it stops, and takes it apart in the
// end; in between a test drive may take its place. While it runs it gets all inputs that no menu takes, and draws what
// helps its user.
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

    virtual CMwRoutineOf<EEditorStatus> RunEditor(); // may be destroyed at any frame
    // Anything but Running ends the run; while a recording plays it only ends that, if it is Quit.
    void SetStatus(EEditorStatus status);
    EEditorStatus GetStatus() const { return m_Status; }

    virtual bool OnInputEvent(const SInputValue&) { return false; } // true: it was meant for the editor
    virtual void ReleaseInputs() {} // somebody else gets them now: what is held down is not any more
    virtual void DrawHelpers(const SEditorHelperDrawContext&) {}
    virtual void UpdateFrame();
    virtual bool IsUnderMenu() const;
    virtual bool HasInterfaceFocus() const { return false; }

    // For pictures. Whatever was hidden before stays so.
    void HideSceneMobils(const CSceneMobil* except = nullptr);
    void ShowSceneMobils();
    // The place that a screen leaves for the view is marked by a card.
    void SetViewRectFromCard(CGameControlCard* card, const CScene2d& overlay);
    const GmRect& GetViewRect() const { return m_ViewRect; }

    CMwNodLink<CGameCtnApp> App; // from InitEditor on
    CMwNodLink<CGameScene> GameScene;
    CMwNodLink<CGameCamera> GameCamera;
    CMwNodRef<CControlContainer> FrameRoot; // of its screen
    CMwNodLink<CControlLabel> StatusLabel;  // shows the tool tip, or else
    CFastStringInt StatusText;              // what was said of this frame
    SGameEditorNotices Notices;
    CEditorInputsReplay InputsReplay;
    CMwNodLink<CSystemFid> MapFid; // beside which recorded inputs are saved

    static inline bool s_AreOutlineBoxesHidden = false; // while a recording plays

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
    bool m_HadInputs = false; // in the last frame
    CMwNodRef<CMwCmdFastCall> m_UpdateCommand, m_DrawCommand;
    std::unique_ptr<CSceneHelperDrawer> m_InScene, m_OverPicture, m_OverView;
    std::unique_ptr<CLastingBalance> m_Balance;
    std::vector<CMwNodLink<CSceneMobil>> m_HiddenMobils;
    GmRect m_ViewRect{ -1, -1, 1, 1 };
};
