#pragma once

#include "core/nod_link.h"
#include "system/file.h"

struct SInputValue;

// The screen that is shown while much is loaded, when no frames run. It draws itself meanwhile: a bar that follows the
// bytes read, then a blinking label that asks for a key.
class CGameLoadProgress : public CMwNod, private CSystemFile::CReadCallback {
    MW_CLASS(CGameLoadProgress, CMwNod)

    enum class EState { Idle, Loading, Loaded };

    CGameLoadProgress();
    ~CGameLoadProgress() override;

    // In this order: the controls of the overlay, the screen, and what drives it.
    void BindControls();
    void Show();
    void StartLoading(u64 expectedBytes = 100 << 20);
    void EndLoading(); // the bar is full
    virtual void Finish() {}
    void Uninstall();
    void Hide();

    void SetProgress(float progress);
    bool OnInputEvent(const SInputValue& event);
    void OnFileRead(u64 total) override;
    bool Tick(u32 nowMs); // among the high-frequency calls; true when it drew a picture of a load

    CMwNodRef<CScene2d> Overlay;
    CMwNodLink<CHmsViewport> Viewport; // without it nothing is drawn
    EState GetState() const { return m_State; }
    CControlContainer* GetCard() const;
    CControlBase* GetTipsFrame() const;

private:
    void Install();
    void TickNow();
    void Draw(u32 nowMs);
    void SetBarColor(float alpha);

    EState m_State = EState::Idle;
    bool m_IsInstalled = false;
    u64 m_ExpectedBytes = 0;
    CMwNodLink<CControlContainer> m_Card;
    CMwNodLink<CControlBase> m_TipsFrame, m_PressKeyLabel;
    CMwNodLink<CControlUiRange> m_Bar;
    static inline u32 s_LastDrawMs = 0, s_LastBlinkMs = 0; // of whichever screen
};
