#pragma once

#include "control/panels/ui_element.h"
#include "curve/func.h"

class CMwCmdFastCall;

// A panel that can be opened and closed, and whose model can turn or slide meanwhile. SetCurScreen shows one of its
// screens, and hides the others.
class CControlUiDockable : public CControlUiElement {
    MW_CLASS(CControlUiDockable, CControlUiElement)

    CControlUiDockable();
    ~CControlUiDockable() override;

    void Open() { SetIsClosed(false); }
    void Close() { SetIsClosed(true); }
    void Switch() { SetIsClosed(!IsClosed); }
    float GetOpenRatio() const { return m_OpenRatio; }

    void AddScreen(CControlForm& screen);
    void SetCurScreen(u32 index); // -1 shows the last screen, an index beyond the last one the first
    void NextScreen() { SetCurScreen(CurScreen + 1); }
    void PrevScreen() { SetCurScreen(CurScreen - 1); }

    void CreateRotate(const GmVec3& axis, float minAngle, float maxAngle);
    void CreateTranslate(const GmVec3& startPoint, const GmVec3& endPoint);

    void OnAddedToScene() override;
    u32 RemoveControl(CControlBase& control, bool keepInScene = false) override;

protected:
    void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child) override;

private:
    void SetIsClosed(bool isClosed);
    bool GetIsOpened() const { return !IsClosed; }
    void SetIsOpened(bool isOpened) { SetIsClosed(!isOpened); }
    EMwParamResult AddScreenByScript(CControlBase*& screen, const CFastString& id);
    void SetDockMotion(CFuncTree& motion);
    void StepDocking();

    CFastBuffer<CMwNodLink<CControlForm>> Screens;
    u32 CurScreen = 0;
    bool IsClosed = true;
    float m_OpenRatio = 0;
    CFuncStateRef m_MotionState;
    CMwNodRef<CMwCmdFastCall> m_DockCommand;
};
