/*
 * Moves the children of a frame by a common offset, either once or in repeated steps. While the
 * frame is in a scene, a command calls UpdateScroll at each update: a running scroll moves on in
 * ScrollOn, otherwise an automatic step begins in StartNextStep once its pause is over. Single
 * scrolls and steps both start in StartScrollTo, and all movement goes through SetChildrenOffset,
 * which keeps the history fields equal to the offset in effect.
 */
#include "control/frame_animated.h"

#include "core/commands/clock.h"
#include "core/commands/cmd.h"
#include "core/commands/frame_moments.h"

#include <algorithm>
#include <cmath>

// clang-format off
MW_CLASS_TABLE(CControlFrameAnimated) = {
    .ClassId = 0x07032000,
    .Factory = MwNew<CControlFrameAnimated>,
    .Members = {
        FIELD_AS(IsClippingContainer, ClipChildren),
        FIELD(ScrollVerticalDistance),
        FIELD(ScrollHorizontalDistance),
        FIELD(ScrollPeriod),
        FIELD(ScrollCycleTime),
        FIELD(DoScrolling, SET(SetDoScrolling)),
        FIELD(ScrolledVerticalDistance),
        FIELD(ScrolledHorizontalDistance),
        FIELD(ScrollVerticalHistory, .Access = kRead),
        FIELD(ScrollHorizontalHistory, .Access = kRead),
    },
};
// clang-format on

CControlFrameAnimated::CControlFrameAnimated()
    : m_Command(new CMwCmdFastCall(MwBind<&CControlFrameAnimated::UpdateScroll>(*this)))
{
    NoStyleEffects = true; // no effects of a style, because the frame moves its children itself
    m_Command->SelectBuffer(kMomentUpdate);
}

CControlFrameAnimated::~CControlFrameAnimated() { m_Command->Stop(); }

void CControlFrameAnimated::OnArchiveRead()
{
    NoStyleEffects = true;
    CControlFrame::OnArchiveRead();
}

void CControlFrameAnimated::OnAddedToScene()
{
    CControlFrame::OnAddedToScene();
    // The computer's clock runs on while the frame is out of the scene, so a scroll of 1 second
    // that is resumed after 5 seconds arrives at the first update.
    m_Command->Start();
}

void CControlFrameAnimated::OnRemovedFromScene()
{
    m_Command->Stop();
    CControlFrame::OnRemovedFromScene();
}

bool CControlFrameAnimated::OnInputEvent(const SInputValue& event)
{
    return DoScrolling || CControlFrame::OnInputEvent(event);
}

// Shifts all children by `offset` from the places that they have before any scrolling. These places are remembered, so
// that rounding errors do not add up.
void CControlFrameAnimated::SetChildrenOffset(GmVec2 offset)
{
    // A child that is new or was moved by other code is taken to be scrolled by the former offset.
    // With a former offset of 0.3, a recorded home of 1 and a place of 1.3, a child found at 1.5
    // gets the home 1.2.
    const GmVec2 former{ ScrollHorizontalHistory, ScrollVerticalHistory };
    std::vector<SHome> homes;
    for (u32 i = 0; i < Childs.size(); ++i) {
        GmVec3& place = ChildsRelativeLocations[i].Transl;
        const auto known = std::ranges::find(m_Homes, Childs[i].Get(), &SHome::Child);
        const bool isAtPlace = known != m_Homes.end() && known->Place == GmVec2{ place.x, place.y };
        const GmVec2 home = isAtPlace ? known->Home : GmVec2{ place.x - former.x, place.y - former.y };
        place.x = home.x + offset.x;
        place.y = home.y + offset.y;
        // The list is built anew from the present children, so entries of removed ones vanish.
        homes.push_back({ Childs[i].Get(), home, { place.x, place.y } });
    }
    m_Homes = std::move(homes);
    ScrollHorizontalHistory = offset.x;
    ScrollVerticalHistory = offset.y;
    UpdateChildren();
}

void CControlFrameAnimated::OffsetChildren(float addedX, float addedY)
{
    SetChildrenOffset({ ScrollHorizontalHistory + addedX, ScrollVerticalHistory + addedY });
}

void CControlFrameAnimated::ResetScroll()
{
    DoScrolling = false;
    ScrollHorizontalDistance = ScrollVerticalDistance = 0;
    SetChildrenOffset({});
    if (!m_AutoScroll) return;
    m_AutoScroll->Start = {};
    m_AutoScroll->Done = 0;
    m_AutoScroll->IsForward = true;
    // After a reset, the first step waits for ScrollPeriod, not for the three seconds of
    // SetupAutoScroll.
    m_StepWaitStart = MwGetTime(EMwClock::Computer);
}

void CControlFrameAnimated::StartScroll(float horizontal, float vertical, float seconds)
{
    if (!DoScrolling)
        StartScrollTo({ ScrollHorizontalHistory + horizontal, ScrollVerticalHistory + vertical }, seconds);
}

void CControlFrameAnimated::StartScrollTo(GmVec2 target, float seconds)
{
    // Such a target would enter the places, and subtracting it later could not bring back the
    // homes.
    if (!std::isfinite(target.x) || !std::isfinite(target.y)) return;
    m_From = { ScrollHorizontalHistory, ScrollVerticalHistory };
    m_To = target;
    m_Seconds = seconds;
    m_StartTime = MwGetTime(EMwClock::Computer);
    // No step is due while a scroll runs. ScrollOn sets the time again at the end, so stopping a
    // scroll through SetDoScrolling also halts the automatic steps.
    m_StepWaitStart.reset();
    m_IsAtEnd = false;
    DoScrolling = true;
    ScrollHorizontalDistance = m_To.x - m_From.x;
    ScrollVerticalDistance = m_To.y - m_From.y;
    ScrolledHorizontalDistance = ScrolledVerticalDistance = 0;
}

void CControlFrameAnimated::SetDoScrolling(bool isScrolling)
{
    if (isScrolling)
        StartScroll(ScrollHorizontalDistance, ScrollVerticalDistance, m_Seconds);
    else
        DoScrolling = false;
}

void CControlFrameAnimated::SetupAutoScroll(float pause, bool backAndForth, u32 stepCount, float horizontal,
                                            float vertical, float seconds)
{
    // The first step begins after this many seconds, each later one after a pause of `pause` seconds.
    constexpr float kFirst = 3;
    ScrollPeriod = pause;
    ScrollCycleTime = seconds;
    m_AutoScroll = {
        { horizontal, vertical }, { ScrollHorizontalHistory, ScrollVerticalHistory }, stepCount, 0, backAndForth
    };
    // With a pause of 2, the wait begins 1 second from now; with 5, it began 2 seconds ago. The
    // cast through s32 allows for the negative value.
    m_StepWaitStart = MwGetTime(EMwClock::Computer) +
                      // Counts the first pause from such a time that it ends after kFirst seconds. A pause of 3000
                      // seconds or more is waited for in full.
                      (pause < 1000 * kFirst ? u32(s32((kFirst - pause) * 1000)) : 0);
}

void CControlFrameAnimated::UpdateScroll()
{
    const u32 now = MwGetTime(EMwClock::Computer);
    // The wait can begin in the future, so the difference is taken as signed: 1000 ms ahead counts
    // as -1 second.
    if (DoScrolling)
        ScrollOn(now);
    else if (m_AutoScroll && m_StepWaitStart && float(s32(now - *m_StepWaitStart)) * 0.001f >= ScrollPeriod)
        StartNextStep();
}

void CControlFrameAnimated::ScrollOn(u32 now)
{
    // The update before has already moved the children to the target; this one only ends the
    // scroll. The state is complete before OnScrollEnds runs, so a handler can start the next
    // scroll.
    if (m_IsAtEnd) {
        DoScrolling = m_IsAtEnd = false;
        m_StepWaitStart = now;
        if (m_AutoScroll) ++m_AutoScroll->Done;
        if (OnScrollEnds.Function) OnScrollEnds();
        return;
    }
    const float elapsed = float(now - m_StartTime) * 0.001f;
    // A duration of 0 or NaN counts as over, so no division by 0 follows.
    m_IsAtEnd = !(elapsed < m_Seconds);
    const GmVec2 offset = m_IsAtEnd ? m_To : m_From + (m_To - m_From) * (elapsed / m_Seconds);
    ScrolledHorizontalDistance = offset.x - m_From.x;
    ScrolledVerticalDistance = offset.y - m_From.y;
    SetChildrenOffset(offset);
}

void CControlFrameAnimated::StartNextStep()
{
    SAutoScroll& steps = *m_AutoScroll;
    if (steps.Done >= steps.Count) {
        steps.Done = 0;
        if (steps.IsBackAndForth)
            steps.IsForward = !steps.IsForward;
        else
            SetChildrenOffset(steps.Start);
    }
    // With 3 steps, the way forth has the places 1, 2, 3 and the way back 2, 1, 0. The minimum
    // keeps a count of 0 from wrapping around.
    const u32 place = steps.IsForward ? steps.Done + 1 : steps.Count - std::min(steps.Done + 1, steps.Count);
    StartScrollTo(steps.Start + steps.Step * float(place), ScrollCycleTime);
}
