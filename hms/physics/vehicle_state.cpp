#include "hms/physics/vehicle_state.h"

#include "core/gm/gm_packed.h"
#include "core/stream.h"

#include <algorithm>
#include <bit>

namespace {

// Returns false if a vector is not finite, or has a length of kFar or more. Damaged records may hold such vectors, and
// a few steps of arithmetic could make them infinite.
template <class... Vec3> bool AreNear(const Vec3&... v)
{
    constexpr float kFar = 1e6f;
    return ((Length(v) < kFar) && ...);
}

// Reads the fields of one record from a buffer. If some fields are missing, Finish() goes back to the start of the
// record.
class CRecordReader {
public:
    explicit CRecordReader(CClassicBufferMemory& buffer) : m_Buffer(buffer), m_Start(buffer.GetPosition()) {}

    template <class T> T Read()
    {
        T value{};
        m_IsWhole &= m_Buffer.GetSize() - m_Buffer.GetPosition() >= sizeof value;
        if (m_IsWhole) m_Buffer.Read(&value, sizeof value);
        return value;
    }
    template <class T, class Packed> T Read(T (*decode)(const Packed&)) { return decode(Read<Packed>()); }

    bool Finish(const SVehicleState& read, SVehicleState* state)
    {
        if (!m_IsWhole) m_Buffer.SetPosition(m_Start);
        if (!m_IsWhole || !AreNear(read.Position, read.Velocity, read.AngularVelocity)) return false;
        *state = read;
        return true;
    }

private:
    CClassicBufferMemory& m_Buffer;
    u32 m_Start;
    bool m_IsWhole = true;
};

struct SRecordFlags {
    u8 Mode : 4;
    bool IsPacked : 1; // if set, the position is exact, but velocities and rotation are coarser than without it
    bool HasVelocities : 1;
    bool HasAngularVelocity : 1;
    bool HasVelocityInAnyMode : 1;
};

} // namespace

bool PackVehicleState(CClassicBufferMemory& buffer, const SVehicleState& state, EVehicleStateKind kind)
{
    const auto write = [&](const auto&... fields) { return (buffer.WriteAll(&fields, sizeof fields) && ...); };
    const GmPacked<6> turn = EncodeRotation16(state.Orientation);
    if (kind == EVehicleStateKind::Compact) return write(EncodeVec3Fixed24(state.Position), turn);
    return kind == EVehicleStateKind::Full &&
           write(state.Position, turn, EncodeVectorLog(state.Velocity), EncodeVectorLog(state.AngularVelocity));
}

bool UnpackVehicleState(CClassicBufferMemory& buffer, SVehicleState* state, EVehicleStateKind kind)
{
    CRecordReader record(buffer);
    if (kind == EVehicleStateKind::Compact)
        return record.Finish({ record.Read(DecodeVec3Fixed24), record.Read(DecodeRotation16), {}, {} }, state);
    return kind == EVehicleStateKind::Full &&
           record.Finish({ record.Read<GmVec3>(), record.Read(DecodeRotation16), record.Read(DecodeVectorLog),
                           record.Read(DecodeVectorLog) },
                         state);
}

bool UnpackVehicleStateFlagged(CClassicBufferMemory& buffer, SVehicleState* state, u8 givenFlags)
{
    CRecordReader record(buffer);
    const auto flags = std::bit_cast<SRecordFlags>(givenFlags == kReadFlagsFromBuffer ? record.Read<u8>() : givenFlags);
    const auto readVelocity = [&] { return flags.IsPacked ? record.Read(DecodeVectorLog) : record.Read<GmVec3>(); };
    SVehicleState read;
    read.Position = flags.IsPacked ? record.Read<GmVec3>() : record.Read(DecodeVec3Fixed24);
    read.Orientation = flags.IsPacked ? record.Read(DecodeRotation8) : record.Read(DecodeRotation16);
    if (flags.HasVelocities && (flags.Mode == 0 || flags.HasVelocityInAnyMode)) read.Velocity = readVelocity();
    if (flags.HasVelocities && flags.HasAngularVelocity) read.AngularVelocity = readVelocity();
    return record.Finish(read, state);
}

bool IsTeleport(const GmVec3& way, const GmVec3& before, const GmVec3& after, float seconds)
{
    constexpr float kGained = 15;     // in m/s: how much speed a hit or a boost can add
    constexpr float kInexact = 0.05f; // in s: how far the times of the states may be off
    // An object that only speeds up, slows down or turns gets to a place between these two.
    const GmVec3 first = before * seconds, last = after * seconds;
    const float detour = Length(way - first) + Length(way - last) - Length(last - first);
    return detour > 2 * (kGained * seconds + std::max(Length(before), Length(after)) * kInexact);
}
