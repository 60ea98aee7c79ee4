/*
 * Decodes one recorded character state from a stream into SCharPhyNetState. Read takes a block
 * whose size depends on the version, and CBytes then hands out its fields, so the order of the
 * Take calls is the layout of the format.
 */
#include "scene/characters/char_phy_state.h"

#include "core/gm/gm_packed.h"
#include "core/stream.h"

#include <cstring>

namespace {

class CBytes {
public:
    explicit CBytes(const u8* bytes) : m_Bytes(bytes) {}
    template <class T> T Take()
    {
        T value;
        std::memcpy(&value, m_Bytes, sizeof value);
        m_Bytes += sizeof value;
        return value;
    }

private:
    const u8* m_Bytes;
};

} // namespace

bool SCharPhyNetState::Read(CClassicBuffer& stream, u32 version)
{
    // The index is the version, and versions above 4 are read like 4. Version 2 adds up to 12 + 4
    // + 2 + 4 + 4 + 12 + 2 = 40 bytes.
    constexpr u32 kSizes[] = { 26, 60, 40, 34, 18 };
    u8 data[60];
    if (!stream.ReadAll(data, kSizes[std::min(version, kVersion)])) return false;
    if (version < 2) return true;

    CBytes bytes(data);
    State.Pos = bytes.Take<GmVec3>();
    State.WorldVel = DecodeVectorLog(bytes.Take<GmPacked<4>>());
    if (version == 2) {
        Input.Walk = DecodeByte11(bytes.Take<u8>());
        Input.Strafe = DecodeByte11(bytes.Take<u8>());
    } else if (version == 3)
        Input.Walk = Input.Strafe = 0;
    if (version <= 3) {
        Input.Yaw = DecodeAngle16(bytes.Take<s16>());
        Input.Pitch = DecodeAngle16(bytes.Take<s16>());
        Input.Flags = version == 2 ? bytes.Take<u32>() : 0;
        State.SecondaryVel = bytes.Take<GmVec3>();
    }
    // For example, 0x1406 gives state 6 and, from bits 10 to 12, count 5.
    const u16 last = bytes.Take<u16>();
    State.State = last & 0xFF;
    State.DiscontinuityCount = last >> 10 & 7;
    State.Up = { 0, 1, 0 };
    State.Turbo = State.SpeedUp = State.FreeWheeling = State.StateStartTime = 0;
    return true;
}
