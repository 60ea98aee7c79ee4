#pragma once

#include "control/frame.h"

// A frame that scrolls its children: once, or again and again in steps.
class CControlFrameAnimated : public CControlFrame {
    MW_CLASS(CControlFrameAnimated, CControlFrame)

    CControlFrameAnimated();
    ~CControlFrameAnimated() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    bool OnInputEvent(const SInputValue& event) override; // takes all input while the frame scrolls

    void StartScroll(float horizontal, float vertical, float seconds); // does nothing while a scroll runs
    // Scrolls by `stepCount` steps, again and again. Each step moves the children by `horizontal` and `vertical` within
    // `seconds`. The next step begins `pause` seconds after the end of this one. After the last step, the children jump
    // back to the start or, with `backAndForth`, return in as many steps. The first step begins after three seconds.
    void SetupAutoScroll(float pause, bool backAndForth, u32 stepCount, float horizontal, float vertical,
                         float seconds);
    void OffsetChildren(float addedX, float addedY);
    void ResetScroll(); // moves all children back to where they were before they scrolled
    bool IsScrolling() const { return DoScrolling; }

    SMwBoundMethod<void> OnScrollEnds;

private:
    // `Home` is the place that the child had before all scrolling, and `Place` the one to which scrolling has moved it.
    // If other code moves the child, `Home` moves by the same distance.
    struct SHome {
        const CControlBase* Child;
        GmVec2 Home, Place;
    };
    struct SAutoScroll {
        GmVec2 Step, Start; // how far one step scrolls, and how far the children are scrolled before the first step
        u32 Count = 0, Done = 0;
        bool IsBackAndForth = false, IsForward = true;
    };
    void UpdateScroll();
    void ScrollOn(u32 now);
    void StartNextStep();
    void StartScrollTo(GmVec2 target, float seconds);
    void SetChildrenOffset(GmVec2 offset);
    void SetDoScrolling(bool isScrolling);

    float ScrollVerticalDistance = 0, ScrollHorizontalDistance = 0; // how far one scroll moves the children
    float ScrolledVerticalDistance = 0, ScrolledHorizontalDistance = 0;
    float ScrollVerticalHistory = 0, ScrollHorizontalHistory = 0; // how far the children are scrolled now
    float ScrollPeriod = -1; // in seconds, from the end of one scroll to the start of the next
    float ScrollCycleTime = 0;
    bool DoScrolling = false;
    bool m_IsAtEnd = false; // the children have arrived, and the next update ends the scroll
    GmVec2 m_From, m_To;    // how far the children are scrolled before the present scroll, and after it
    float m_Seconds = 0;
    u32 m_StartTime = 0;
    std::optional<u32> m_StepWaitStart; // `ScrollPeriod` counts from this time; if empty, no step begins
    std::optional<SAutoScroll> m_AutoScroll;
    std::vector<SHome> m_Homes;
    CMwNodRef<CMwCmdFastCall> m_Command;
};
