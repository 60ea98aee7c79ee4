#pragma once

#include "core/ring_buffer.h"
#include "hms/physics/vehicle_state.h"

#include <optional>

// The states received of another player's vehicle, and what to show of it at any time: a state between two others, a
// guess ahead of the newest one, or the way from such a guess to the states that have arrived since. Times are in
// milliseconds and may wrap.
class SVehicleStateTrack {
public:
    struct SShown {
        GmVec3 Position;
        GmMat3 Orientation;
        GmVec3 Velocity;
        u32 Time = 0;
    };

    // Returns false if the state is damaged, not newer than the newest one, or far ahead of the scene's clock.
    bool AddState(CClassicBufferMemory& buffer, u32 time, EVehicleStateKind kind, u32 now);
    std::optional<SShown> GetState(u32 time); // empty only while there is no state at all

    const auto& GetStatesFromNewest() const { return m_StatesFromNewest; }

    bool HasReceived = false; // true once an undamaged state has come

private:
    struct STimed : SShown {
        GmVec3 Acceleration = {};
        bool IsJump = false;      // the state does not continue the motion of those before it
        bool HasVelocity = false; // false: the vehicle is shown at this state until the next one
        std::array<bool, 3> IsCurved = {};
    };
    enum class EMode { Following, Extrapolating, Capped, Blending };

    void Prune(u32 now, u32 time); // makes room for a state at `time`
    bool IsNewestAJump() const;
    void ComputeVelocity();
    void StartBlending();
    s32 GetNewestGap() const; // in ms, between the two newest states
    bool AreStatesRare() const;
    SShown Extrapolate(u32 time) const;
    static SShown Interpolate(const SShown& from, const STimed& to, u32 time);

    CFastRingBuffer<STimed> m_StatesFromNewest;
    EMode m_Mode = EMode::Following;
    SShown m_Shown, m_BlendSource;
    STimed m_BlendTarget;
    u32 m_ExtrapolationStart = 0;
};
