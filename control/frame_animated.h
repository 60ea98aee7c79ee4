#pragma once

#include "control/frame.h"

// Scrolls what is in it: once, or again and again by steps.
class CControlFrameAnimated : public CControlFrame {
    MW_CLASS(CControlFrameAnimated, CControlFrame)

    CControlFrameAnimated();
    ~CControlFrameAnimated() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    bool OnInputEvent(const SInputValue& event) override; // nobody gets any while it scrolls

    void StartScroll(float horizontal, float vertical, float seconds); // unless one runs
    // So many steps, then back: at once, or by as many steps. The first begins after three seconds.
    void SetupAutoScroll(float period, bool backAndForth, u32 stepCount, float horizontal, float vertical,
                         float seconds);
    void OffsetChildren(float x, float y);
    void ResetScroll(); // all as it was before the first one
    bool IsScrolling() const { return DoScrolling; }

    SMwBound<void> OnScrollEnds;

private:
    // Where a child was before all scrolling, and where that has put it: whoever moves it then moves its home.
    struct SHome {
        const CControlBase* Child;
        GmVec2 Home, Place;
    };
    struct SAuto {
        GmVec2 Step, Start; // of a cycle
        u32 Count = 0, Done = 0;
        bool IsBackAndForth = false, IsForward = true;
    };
    void UpdateScroll();
    void ScrollOn(u32 now);
    void StartNextStep();
    void StartScrollTo(GmVec2 target, float seconds);
    void SetHistory(GmVec2 history);
    void SetDoScrolling(bool isScrolling);

    float ScrollVerticalDistance = 0, ScrollHorizontalDistance = 0; // of the present scroll
    float ScrolledVerticalDistance = 0, ScrolledHorizontalDistance = 0;
    float ScrollVerticalHistory = 0, ScrollHorizontalHistory = 0; // of all
    float ScrollPeriod = -1;                                      // from the end of a step to the next one
    float ScrollCycleTime = 0;
    bool DoScrolling = false;
    bool m_IsAtEnd = false; // since the last frame
    GmVec2 m_From, m_To;    // of the history
    float m_Seconds = 0;
    u32 m_StartTime = 0;
    std::optional<u32> m_EndTime; // of the last one; none while one runs, and once it was stopped
    std::optional<SAuto> m_Auto;
    std::vector<SHome> m_Homes;
    CMwNodRef<CMwCmdFastCall> m_Command;
};
