#pragma once

#include "scene/vehicles/boats/sail_state.h"

// The change of the head sail: the new one is hoisted, then the old one is lowered, step by step.
class CHeadSailChange {
public:
    struct SStep {
        CMwNodRef<CBoatSailState> Sail;
        EBoatSailState State = EBoatSailState::Down;
        bool IsReversed = false;
        bool operator==(const SStep&) const = default;
    };

    // Replaces the head sail by `sail`, or only lowers it if `sail` is null. While a new sail is being hoisted, only a
    // request for the old head sail is accepted: it cancels the hoist. Returns false if the request is refused.
    bool Request(CBoatSailState* sail);
    void Advance(float dt);
    void Clear();

    bool IsRunning() const { return !m_Steps.empty(); }
    SStep GetStep() const { return IsRunning() ? m_Steps.front() : SStep(); }
    const CManoeuvre* GetManoeuvre() const; // null if no step runs, or if the crew has nothing to do in it
    float GetProgress() const;              // how far the running step has come, from 0 to 1; 1 if none runs
    // Returns the type of the sail that is to go up. If no sail is to go up, returns the type of the head sail, even
    // while the crew lowers it.
    EBoatSailType GetTargetType() const;
    // Returns the type of the sail that is being hoisted or lowered and is not `HeadSail`, or None.
    EBoatSailType GetSecondHeadSailType() const;
    CBoatSailState* GetSecondHeadSail() const;

    CMwNodRef<CBoatSailState> HeadSail; // null if no head sail is up

private:
    std::vector<SStep> m_Steps; // the first step is running
    float m_Time = 0;           // how long the first step has run, in seconds
};
