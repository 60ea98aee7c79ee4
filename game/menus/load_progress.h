#pragma once

#include "core/nod_link.h"
#include "system/file.h"

struct SInputValue;

// The screen that is shown during a long load. It draws itself, even while no frames run, with a bar that follows the
// bytes read.
class CGameLoadProgress : public CMwNod, private CSystemFile::CReadCallback {
    MW_CLASS(CGameLoadProgress, CMwNod)

    enum class EState { Idle, Loading, Loaded };

    CGameLoadProgress();
    ~CGameLoadProgress() override;

    // Three functions to be called in this order: BindControls finds the controls of the overlay, Show shows the
    // screen, and FollowLoading makes the screen follow the load.
    void BindControls();
    void Show();
    void FollowLoading(u64 expectedBytes = 100 << 20);
    void EndLoading(); // fills the bar; a label then asks for a key; only tests call this at present
    virtual void Finish() {}
    void Uninstall();
    void Hide();

    void SetProgress(float progress);
    bool OnInputEvent(const SInputValue& event);
    void OnFileRead(u64 total) override;
    bool DrawIfDue(u32 nowMs); // called often after FollowLoading; returns true if it has drawn the loading screen

    CMwNodRef<CScene2d> Overlay;
    CMwNodLink<CHmsViewport> Viewport; // without a viewport, nothing is drawn
    EState GetState() const { return m_State; }
    CControlContainer* GetCard() const;
    CControlBase* GetTipsFrame() const;

private:
    void Install();
    void DrawIfDueNow();
    void Draw(u32 nowMs);
    void SetBarColor(float alpha);

    EState m_State = EState::Idle;
    bool m_AreCallbacksInstalled = false;
    u64 m_ExpectedBytes = 0;
    CMwNodLink<CControlContainer> m_Card;
    CMwNodLink<CControlBase> m_TipsFrame, m_PressKeyLabel;
    CMwNodLink<CControlUiRange> m_Bar;
    static inline u32 s_LastDrawMs = 0, s_LastBlinkMs = 0; // shared by all loading screens
};
