#pragma once

#include "scene/vehicles/boats/sail_state.h"

// The change of the head sail: one is hoisted, then the other one lowered, step by step.
class CBoatManoeuvres {
public:
    struct SStep {
        CMwNodRef<CBoatSailState> Sail;
        EBoatSailState State = EBoatSailState::Down;
        bool IsReversed = false;
        bool operator==(const SStep&) const = default;
    };

    // That sail instead of the present one; null: none. While one is hoisted, only the old one may be asked for again,
    // and the hoist runs back. False: refused.
    bool Request(CBoatSailState* sail);
    void Advance(float dt);
    void Clear();

    bool IsRunning() const { return !m_Steps.empty(); }
    SStep GetStep() const { return IsRunning() ? m_Steps.front() : SStep(); }
    const CManoeuvre* GetManoeuvre() const; // null: none, or no work
    float GetProgress() const;              // of the step, from 0 to 1
    EBoatSailType GetTargetType() const;    // once it is done
    EBoatSailType GetOtherType() const;     // beside the head sail
    CBoatSailState* GetOtherSail() const;

    CMwNodRef<CBoatSailState> HeadSail; // null: none is up

private:
    std::vector<SStep> m_Steps; // the first one runs
    float m_Time = 0;           // of it, in seconds
};
