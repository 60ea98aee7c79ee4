/*
 * Reads boat states and control messages from compact binary buffers, and blends two states into
 * one between them. Both Read functions hand a reader to ReadWhole, which lets it fill a copy and
 * stores that copy only if the whole read succeeds. The readers build on small helpers that expand
 * integers to angles, speeds and shares. Fields have no tags, so the order of the calls is the
 * format itself. Interpolate works only on records already in memory.
 */
#include "scene/vehicles/boats/boat_record.h"

#include "core/archive_fields.h"
#include "core/gm/gm_packed.h"

namespace {

constexpr float kTurn = 2 * kPi;

// Numbers are stored as a part of their range: 0 stands for its lowest value, and the greatest integer for its highest.
float ReadShare8(CClassicArchive& archive)
{
    u8 value = 0;
    archive.DoNat8(&value);
    return float(value) / 255;
}
float ReadShare16(CClassicArchive& archive)
{
    u16 value = 0;
    archive.DoNat16(&value);
    return float(value) / 65535;
}
// The range is -pi to pi in steps of about 0.0246. No byte stands for exactly 0: 127 gives about
// -0.0123 and 128 about 0.0123, so code that uses these angles should not compare them with 0.
float ReadAngle8(CClassicArchive& archive) { return ReadShare8(archive) * kTurn - kPi; }
float ReadAngle16(CClassicArchive& archive) { return ReadShare16(archive) * kTurn - kPi; }
// Covers -10 to 90 in steps of about 0.0015. Zero falls between two codes: 6553 gives about
// -0.0008.
float ReadSpeed(CClassicArchive& archive) { return ReadShare16(archive) * 100 - 10; }

GmVec3 ReadPosition(CClassicArchive& archive)
{
    GmVec3 position;
    DoFields(archive, position);
    // One test covers all three coordinates, because an infinity or NaN in one of them makes the
    // sum infinite or NaN as well. Infinities of opposite sign add up to NaN, so they do not
    // cancel out.
    if (!IsRealValid(position.x + position.y + position.z))
        archive.ThrowCorrupted("The position of a boat is not a number");
    return position;
}

GmIso4 ReadPlace(CClassicArchive& archive, bool isPrecise)
{
    const GmVec3 position = ReadPosition(archive);
    GmPacked<6> precise = {};
    GmPacked<3> coarse = {};
    // Only the form in use is read, since reading the other as well would shift everything that
    // follows.
    isPrecise ? DoFields(archive, precise) : DoFields(archive, coarse);
    return { GmMat3().SetFromQuat(isPrecise ? DecodeRotation16(precise) : DecodeRotation8(coarse)), position };
}

// Codes above None become None, so an unknown number from a buffer never turns into a value beyond
// the enum.
EBoatSailType TypeFrom(u32 code) { return EBoatSailType(std::min(code, u32(EBoatSailType::None))); }

void ReadSail(CClassicArchive& archive, SBoatSailRecord& sail, bool isPrecise)
{
    u8 state = 0;
    // The two layouts differ in order as well as in precision: the state byte comes last in the
    // precise one and first in the other.
    if (isPrecise) {
        sail.Angle = ReadAngle16(archive);
        sail.BoomAngle = ReadAngle16(archive);
        sail.StateCoef = ReadShare8(archive);
        archive.DoNat8(&state);
    } else {
        archive.DoNat8(&state);
        sail.StateCoef = ReadShare8(archive);
        sail.Angle = ReadAngle8(archive);
        sail.BoomAngle = ReadAngle8(archive);
    }
    // The byte holds the type in bits 0 to 2, the state in bits 3 to 5 and the sound in bits 6 and
    // 7. For example, 0x4A holds type code 2, state code 1 and sound 1. State codes above Down
    // become Down.
    sail.Type = TypeFrom(state & 7);
    sail.State = EBoatSailState(std::min(state >> 3 & 7u, u32(EBoatSailState::Down)));
    sail.SheetSound = state >> 6;
}

void ReadOldRecord(CClassicArchive& archive, SBoatRecord& record)
{
    record.Speed = ReadSpeed(archive);
    record.Location = ReadPlace(archive, false);
    u8 type = 0;
    // reads only `type`, and skips the two bytes of the tiller before it and four unused bytes after it
    DoFields(archive, u16(), type, std::array<u8, 4>());
    // The angle of the main sail comes first in the buffer. This format has one angle for each of
    // the two sails, so it is used twice below.
    const float mainAngle = ReadAngle8(archive), headAngle = ReadAngle8(archive);
    record.Sails[0] = { EBoatSailType::MainSail, EBoatSailState::Up, 0, 0, mainAngle, mainAngle };
    record.Sails[1] = { TypeFrom(type & 0x3F), EBoatSailState::Up, 0, 0, headAngle, headAngle };
    record.Sails[2] = { EBoatSailType::None, EBoatSailState::Up };
}

void ReadRecord(CClassicArchive& archive, SBoatRecord& record, u32 version)
{
    const bool isPrecise = version > 4;
    record.Location = ReadPlace(archive, isPrecise);
    // Version 2 has neither speed nor weather. Those fields keep what the record held before the
    // read.
    if (version > 3) {
        record.Speed = ReadSpeed(archive);
        record.WindSpeed = ReadShare16(archive) * 90;
        record.WindDirection = ReadAngle8(archive);
        record.StreamSpeed = ReadShare8(archive) * 50;
        record.StreamDirection = ReadAngle8(archive);
    }
    // The main sail has a single angle in the buffer, which also serves as the angle of its boom.
    // Its type and state are not read.
    record.Sails[0].Angle = record.Sails[0].BoomAngle = isPrecise ? ReadAngle16(archive) : ReadAngle8(archive);
    ReadSail(archive, record.Sails[1], isPrecise);
    ReadSail(archive, record.Sails[2], isPrecise);
}

template <class T, class F> bool ReadWhole(CClassicBuffer& buffer, T& record, F read)
{
    // Starting from the present record, not an empty one, keeps the fields that a format lacks. If
    // the buffer ends early or is corrupted, the caller's record stays as it was.
    T whole = record;
    try {
        CClassicArchive archive(buffer, CClassicArchive::Reads);
        read(archive, whole);
    } catch (const CClassicBufferException&) {
        return false;
    }
    record = whole;
    return true;
}

float Lerp(float a, float b, float t) { return a + (b - a) * t; }

} // namespace

SBoatRecord SBoatRecord::Interpolate(const SBoatRecord& a, const SBoatRecord& b, float t)
{
    // What is not blended below comes from `a`, even at t = 1. This includes the directions of
    // wind and stream and the type, state and sound of each sail.
    SBoatRecord between = a;
    between.Location.SetInterpolated(a.Location, b.Location, t);
    for (const auto number : { &SBoatRecord::Speed, &SBoatRecord::WindSpeed, &SBoatRecord::StreamSpeed })
        between.*number = Lerp(a.*number, b.*number, t);
    for (size_t i = 0; i < a.Sails.size(); ++i) {
        const SBoatSailRecord &from = a.Sails[i], &to = b.Sails[i];
        SBoatSailRecord& sail = between.Sails[i];
        // Angles of two different kinds of sail have nothing between them, so the sail stays as it
        // is in `a`.
        if (from.Type != to.Type) continue;
        if (from.State == to.State) sail.StateCoef = Lerp(from.StateCoef, to.StateCoef, t);
        // The angle of a spinnaker that changes sides is not interpolated: the sail would swing through the boat.
        if (from.Type != EBoatSailType::Spi)
            sail.Angle = AngleLerp(from.Angle, to.Angle, t);
        else if (std::signbit(from.Angle) == std::signbit(to.Angle))
            sail.Angle = WrapRealToRange(Lerp(from.Angle, to.Angle, t), -kPi, kPi);
        sail.BoomAngle = AngleLerp(from.BoomAngle, to.BoomAngle, t);
    }
    return between;
}

bool SBoatRecord::Read(CClassicBuffer& buffer, u32 format)
{
    // An unknown format is refused before anything is taken from the buffer.
    if (format != Old && format != Version2 && format != Version4 && format != Version5) return false;
    return ReadWhole(buffer, *this, [format](CClassicArchive& archive, SBoatRecord& record) {
        format == Old ? ReadOldRecord(archive, record) : ReadRecord(archive, record, format);
    });
}

bool SBoatControlMessage::Read(CClassicBuffer& buffer)
{
    return ReadWhole(buffer, *this, [](CClassicArchive& archive, SBoatControlMessage& control) {
        control.Location = ReadPlace(archive, false);
        u8 sails = 0;
        archive.DoNat8(&sails);
        // The low six bits are the head sail and the top two are switches: 0xC1 means sail code 1
        // with both switches on.
        control.HeadSail = TypeFrom(sails & 0x3F);
        control.AutoTrim = sails & 0x40;
        control.SailToWind = sails & 0x80;
        control.Speed = ReadSpeed(archive);
        control.Tiller = ReadAngle8(archive);
        control.Heel = ReadAngle8(archive);
        control.Sheet = ReadShare8(archive);
    });
}
