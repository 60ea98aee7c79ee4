/*
 * Runs the change of the head sail as a queue of steps. Request fills the queue or turns a running
 * hoist around, Advance moves the first step on by the elapsed time and writes its state into the
 * sail, and the getters read the same queue. Advance changes HeadSail when it reaches an Up or
 * Down step, so during a hoist it still names the old sail.
 */
#include "scene/vehicles/boats/head_sail_change.h"

#include <algorithm>

using EState = EBoatSailState;

static float GetDuration(const CManoeuvre* manoeuvre) { return manoeuvre ? std::max(manoeuvre->Duration, 0.f) : 0; }
static EBoatSailType TypeOf(const CBoatSailState* sail) { return sail ? sail->GetType() : EBoatSailType::None; }

void CHeadSailChange::Clear()
{
    m_Steps.clear();
    m_Time = 0;
}

const CManoeuvre* CHeadSailChange::GetManoeuvre() const
{
    const SStep step = GetStep();
    return step.Sail && step.Sail->Sail ? step.Sail->Sail->GetManoeuvre(step.State) : nullptr;
}

float CHeadSailChange::GetProgress() const
{
    const float duration = GetDuration(GetManoeuvre());
    return duration > 0 ? ClampReal(m_Time / duration, 0, 1) : 1;
}

CBoatSailState* CHeadSailChange::GetSecondHeadSail() const
{
    // Before the Up step this finds the new sail; after it HeadSail is the new one, and the old
    // sail is found.
    const auto other = std::ranges::find_if(m_Steps, [this](const SStep& step) { return step.Sail != HeadSail; });
    return other == m_Steps.end() ? nullptr : other->Sail.Get();
}
EBoatSailType CHeadSailChange::GetSecondHeadSailType() const { return TypeOf(GetSecondHeadSail()); }

EBoatSailType CHeadSailChange::GetTargetType() const
{
    const auto up = std::ranges::find(m_Steps, EState::Up, &SStep::State);
    return TypeOf(up == m_Steps.end() ? HeadSail.Get() : up->Sail.Get());
}

bool CHeadSailChange::Request(CBoatSailState* sail)
{
    const bool isPresent = sail == HeadSail.Get();
    if (!IsRunning()) {
        if (isPresent) return false;
        if (sail)
            for (const EState state : { EState::PrepareHaulUp, EState::HaulUp, EState::Up })
                m_Steps.push_back({ sail, state });
        if (HeadSail)
            for (const EState state : { EState::PrepareHaulDown, EState::HaulDown, EState::Down })
                m_Steps.push_back({ HeadSail, state });
        m_Time = 0;
        return true;
    }
    const SStep step = m_Steps.front();
    if (!isPresent || step.IsReversed) return false;
    if (step.State != EState::PrepareHaulUp && step.State != EState::HaulUp) return false;
    // Turns the time around so that the sail starts back from where it is: 1 s into a hoist of 4 s
    // becomes 3 s, and the reversed coefficient is 1 - 3/4 = 0.25, as before.
    m_Time = step.State == EState::HaulUp ? std::max(GetDuration(GetManoeuvre()) - m_Time, 0.f) : 0;
    m_Steps.clear();
    // In PrepareHaulUp nothing is raised yet, so the sail goes straight to Down.
    if (step.State == EState::HaulUp) m_Steps.push_back({ step.Sail, EState::HaulUp, true });
    m_Steps.push_back({ step.Sail, EState::Down });
    return true;
}

void CHeadSailChange::Advance(float dt)
{
    if (!IsRunning()) return;
    m_Time += dt;
    while (IsRunning()) {
        const SStep step = m_Steps.front();
        step.Sail->SailState = step.State;
        if (step.State == EState::Up)
            HeadSail = step.Sail;
        else if (step.State == EState::Down) {
            // The old sail comes down after the new one is up, and must not clear it.
            if (HeadSail == step.Sail) HeadSail = nullptr;
        } else {
            const float duration = GetDuration(GetManoeuvre());
            step.Sail->SailStateCoef = step.IsReversed ? 1 - GetProgress() : GetProgress();
            if (duration > 0 && duration >= m_Time) return;
            // Carries the rest of the time over, so one long dt can finish several steps.
            m_Time -= duration;
        }
        m_Steps.erase(m_Steps.begin());
    }
    m_Time = 0;
}
