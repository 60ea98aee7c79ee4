/*
 * Converts the visible state of a car to and from small byte samples. WriteCarSample packs the
 * place of the car, then either a 2-byte block or a 42-byte block followed by the detached parts.
 * ReadCarSample goes the other way for more versions: the version picks a row of kSampleFormats,
 * which tells how the place is stored, how long the block is and which SDecoder method unpacks it.
 * Encoders and decoders share byte offsets and value ranges, so a change to one side needs the
 * same change on the other.
 */
#include "scene/vehicles/visuals/car_samples.h"

#include "core/gm/gm_finite.h"
#include "core/gm/gm_packed.h"
#include "core/gm/gm_real.h"
#include "core/stream.h"

#include <algorithm>

namespace {

using SWheel = SVehicleVisState::SWheel;

// How a sample stores the place of the car.
enum class EPlace : u8 { None, Compact, Full, Flagged, FlaggedAs65 };

using Bytes = std::array<u8, 42>;
// Unpacks one block into State and Events. A field that the version doesn't store is left alone,
// so it keeps the value from the sample that the caller passed to ReadCarSample.
struct SDecoder {
    const Bytes& Data;
    u32 Size;
    const SCarRpmRange& Rpm;
    SVehicleVisState& State;
    SCarSampleEvents& Events;

    float Real8(u32 at, float low, float high) const { return low + float(Data[at]) / 255 * (high - low); }
    float Real16(u32 at, float low, float high) const { return low + float(Nat16(at)) / 65535 * (high - low); }
    // The low byte comes first, as in the `word` helper of EncodeFull.
    u32 Nat16(u32 at) const { return u32(Data[at] | Data[at + 1] << 8); }
    void Speeds();
    void Pedals(u32 at);
    void FrontSteerAngle(u32 at);
    void Wheels(u32 at); // for older samples, which store the angle of a wheel as 0 to 2 pi
    void EngineAndGround(u32 code);
    void Early();
    void SmallOld();
    void Small();
    void Words();
    void Current();
};

// Size counts the bytes of the block alone, without the place before it or the parts after it. It
// must not exceed the 42 of Bytes. MaxParts limits how many detached parts are read after the
// block.
struct SSampleFormat {
    EPlace Place = EPlace::None;
    u8 Size = 0;
    void (SDecoder::*Decode)() = nullptr;
    u8 MaxParts = 0;
};
// The index is the version, so rows must keep their order and new ones go at the end. Row 0 has no
// decoder, and ReadCarSample must reject it before the call.
constexpr SSampleFormat kSampleFormats[] = {
    // one row for each version of the format, from version 0 on
    {},
    { EPlace::None, 22, &SDecoder::Early },
    { EPlace::Flagged, 22, &SDecoder::Early },
    { EPlace::FlaggedAs65, 2, &SDecoder::SmallOld },
    { EPlace::Flagged, 28, &SDecoder::Words },
    { EPlace::Flagged, 30, &SDecoder::Words },
    { EPlace::Compact, 2, &SDecoder::SmallOld },
    { EPlace::Full, 30, &SDecoder::Words },
    { EPlace::Full, 34, &SDecoder::Current },
    { EPlace::Full, 35, &SDecoder::Current },
    { EPlace::Full, 42, &SDecoder::Current },
    { EPlace::Full, 42, &SDecoder::Current, 4 },
    { EPlace::Full, 42, &SDecoder::Current, 7 },
    { EPlace::Compact, 2, &SDecoder::Small },
};

constexpr u32 kCompactPlaceSize = 15, kFullPlaceSize = 26;
constexpr u8 kPlainGround = 16;
constexpr float kRpmShift = 5000;
// Stored words are fractions of these ranges, so changing a limit changes the meaning of samples
// already written. The forward speed has steps of 11000 / 65535, about 0.17.
constexpr float kSlowest = -1000, kFastest = 10000, kSideways = 1000, kMaxRpm = 30000;
constexpr float kDamageLevels[] = { 0, 0.33f, 0.66f, 1 };

// The cast drops the fraction, so a value can come back slightly lower. With the range -1 to 1, 0
// becomes 127.5, is stored as 127 and is read by Real8 as about -0.004. Values outside the range
// are stored as its nearest end.
u8 ToByte(float x, float low, float high) { return u8(ClampReal((x - low) / (high - low) * 255, 0, 255)); }
u16 ToWord(float x, float low, float high) { return u16(ClampReal((x - low) / (high - low) * 65535, 0, 65535)); }

// Compact samples have only 7 bits for the speed of the engine. These tell high speeds apart better than low ones.
constexpr float kRpmPower = 2.5f, kMaxRpmCode = 127;
// Both callers first check that Max is above Idle. With an idle speed of 0 or more, this keeps the
// result below 1, so EncodeRpm can divide by 1 - idle.
float IdlePower(const SCarRpmRange& rpm) { return std::pow(rpm.Idle / rpm.Max, kRpmPower); }
u8 EncodeRpm(float value, const SCarRpmRange& rpm)
{
    if (!(rpm.Max > rpm.Idle)) return 0;
    // With Idle 0 and Max 10000, a value of 5000 gives 0.5 to the power 2.5, about 0.177, and so
    // code 22. DecodeRpm turns that into about 4960. Code 1 already stands for about 1440, while
    // codes 126 and 127 are only about 32 apart.
    const float idle = IdlePower(rpm), power = std::pow(ClampReal(value, rpm.Idle, rpm.Max) / rpm.Max, kRpmPower);
    return u8(ClampReal(kMaxRpmCode * (power - idle) / (1 - idle), 0, kMaxRpmCode));
}
float DecodeRpm(u32 code, const SCarRpmRange& rpm)
{
    if (!(rpm.Max > rpm.Idle)) return rpm.Idle;
    const float idle = IdlePower(rpm), power = idle + float(code) / kMaxRpmCode * (1 - idle);
    return ClampReal(rpm.Max * std::pow(power, 1 / kRpmPower), rpm.Idle, rpm.Max);
}

void SDecoder::Speeds()
{
    State.FrontSpeed = Real16(0, kSlowest, kFastest);
    State.SideSpeed = Real16(2, -kSideways, kSideways);
    State.EngineRpm = Real16(4, 0, kMaxRpm);
}

// One load is split over two bytes, and the byte that holds it tells the pedal. Bytes 0 and 255
// give a throttle of 1 with the brake on; equal bytes mean no braking.
void SDecoder::Pedals(u32 at)
{
    State.Throttle = ClampReal(Real8(at, 0, 1) + Real8(at + 1, 0, 1), 0, 1);
    State.IsBraking = Data[at] < Data[at + 1];
}

// One byte serves both front wheels, which are wheels 0 and 1. The rear wheels get 0.
void SDecoder::FrontSteerAngle(u32 at)
{
    for (u32 i = 0; i < 4; ++i) State.Wheels[i].SteerAngle = i < 2 ? Real8(at, -kPi, kPi) : 0;
}

// Takes three bytes for each wheel. Early passes 8, so the wheels fill bytes 8 to 19 and the flags
// follow at 20.
void SDecoder::Wheels(u32 at)
{
    State.JitterPhase = Real8(6, 0, 1);
    FrontSteerAngle(7);
    for (SWheel& wheel : State.Wheels) {
        wheel.DamperLen = Real8(at, -2, 2);
        wheel.RotAngle = Real8(at + 1, 0, 2 * kPi);
        wheel.GroundMaterial = Data[at + 2];
        at += 3;
    }
}

void SDecoder::Early()
{
    Speeds();
    Wheels(8);
    // Bit 0 is the jitter, then each wheel has a skid bit and a contact bit: for wheel 2 these are
    // bits 5 and 6. The horn has bits 9 and 10, the impulses 11 and 12. Words uses the bits from
    // 13 on.
    const u32 bits = Nat16(20);
    State.IsJittering = bits & 1;
    for (u32 i = 0; i < 4; ++i) {
        State.Wheels[i].SkidLevel = float(bits >> (1 + 2 * i) & 1);
        State.Wheels[i].IsContact = bits >> (2 + 2 * i) & 1;
    }
    State.HornCount = bits >> 9 & 3;
    State.ImpulseCount = bits >> 11 & 3;
}

void SDecoder::Words()
{
    Early();
    // Reads the flags of Early again as the low half of 32 bits, because RpmUpdtMode sits in bits
    // 13 to 15, just above the ones Early used.
    const u32 bits = Nat16(20) | Nat16(22) << 16;
    State.RpmUpdtMode = bits >> 13 & 7;
    State.RpmOffset = bits >> 16 & 1 ? kRpmShift : -kRpmShift;
    State.IsForcedSkid = bits >> 17 & 1;
    State.Steer = Real8(24, -1, 1);
    Pedals(25);
    // Blocks of 28 bytes end before the second material, so impacts and materials are read only
    // from blocks of 30.
    if (Size < 30) return;
    for (u32 i = 0; i < 3; ++i) Events.ImpactLevels[i] = bits >> (18 + 2 * i) & 3;
    Events.Materials = { Data[27], Data[28] };
}

// Common part of the 2-byte blocks. They store no ground material, so each wheel gets
// kPlainGround.
void SDecoder::EngineAndGround(u32 code)
{
    State.HornCount = Data[0] >> 4 & 3;
    State.ImpulseCount = Data[0] >> 6;
    State.EngineRpm = DecodeRpm(code, Rpm);
    for (SWheel& wheel : State.Wheels) wheel.GroundMaterial = kPlainGround;
}

// The low four bits of the first byte are the contacts of the wheels, and a wheel that touches the
// ground also counts as skidding.
void SDecoder::SmallOld()
{
    EngineAndGround(Data[1] >> 1);
    for (u32 i = 0; i < 4; ++i) {
        State.Wheels[i].IsContact = Data[0] >> i & 1;
        State.Wheels[i].SkidLevel = State.Wheels[i].IsContact;
    }
}

// One skid bit and one contact bit serve all four wheels. The low bit of the second byte, which
// SmallOld drops, holds the blow flag here.
void SDecoder::Small()
{
    EngineAndGround(Data[1] >> 1);
    State.IsBraking = Data[0] & 2;
    State.IsGroundContact = Data[0] & 4;
    for (SWheel& wheel : State.Wheels) {
        wheel.SkidLevel = float(Data[0] & 1);
        wheel.IsContact = State.IsGroundContact;
    }
    Events.IsLastImpulseBlow = Data[1] & 1;
}

// Handles blocks of 34, 35 and 42 bytes. The shorter ones are prefixes of the longest, so the size
// checks near the end decide where to stop.
void SDecoder::Current()
{
    Speeds();
    for (u32 i = 0; i < 4; ++i) {
        SWheel& wheel = State.Wheels[i];
        wheel.RotAngle = Real16(6 + 2 * i, 0, SVehicleVisState::kRotAngleRange);
        wheel.DamperLen = Real8(23 + 2 * i, -2, 2);
        wheel.GroundMaterial = Data[24 + 2 * i];
    }
    State.Steer = Real8(14, -1, 1);
    Pedals(15);
    Events.Materials = { Data[17], Data[18] };
    State.PilotHeadPitch = Real8(19, -1, 1);
    State.PilotHeadRoll = Real8(20, -1, 1);
    State.JitterPhase = Real8(21, 0, 1);
    FrontSteerAngle(22);
    State.RpmUpdtMode = Data[31] & 7;
    State.HornCount = Data[31] >> 3 & 3;
    State.ImpulseCount = Data[31] >> 5 & 3;
    State.IsJittering = Data[31] >> 7;
    for (u32 i = 0; i < 3; ++i) Events.ImpactLevels[i] = Data[32] >> 2 * i & 3;
    // The wheel bits cross a byte border: wheel 0 has the top two bits of byte 32, and wheels 1 to
    // 3 have the low six of byte 33.
    const u32 bits = Nat16(32) >> 6;
    for (u32 i = 0; i < 4; ++i) {
        State.Wheels[i].SkidLevel = float(bits >> 2 * i & 1);
        State.Wheels[i].IsContact = bits >> (2 * i + 1) & 1;
    }
    State.RpmOffset = Data[33] >> 6 & 1 ? kRpmShift : -kRpmShift;
    State.IsForcedSkid = Data[33] >> 7;
    if (Size > 34) State.Dirt = Real8(34, 0, 1);
    if (Size < 42) return;
    const u32 damage = u32(Data[39] | Data[40] << 8 | Data[41] << 16);
    for (u32 i = 0; i < State.DamageLevels.size(); ++i) State.DamageLevels[i] = kDamageLevels[damage >> 2 * i & 3];
    // Clears the parts because the state began as a copy of the caller's sample. Without this, a
    // part that was detached there would stay detached; ReadParts then marks only those listed in
    // this sample.
    State.PartAngles = {};
    State.PartModes = {};
    State.PartPoses = {};
}

// Compares with the bytes left before reading, so a buffer that is too short fails without a
// partial read.
bool Take(CClassicBufferMemory& buffer, void* data, u32 size)
{
    return buffer.GetSize() - buffer.GetPosition() >= size && buffer.Read(data, size) == size;
}
template <class T> bool Take(CClassicBufferMemory& buffer, T* value) { return Take(buffer, value, sizeof *value); }

bool ReadPlace(CClassicBufferMemory& buffer, EPlace kind, SVehicleState* place)
{
    switch (kind) {
    case EPlace::None:
        return true;
    case EPlace::Compact:
        return UnpackVehicleState(buffer, place, EVehicleStateKind::Compact);
    case EPlace::Full:
        return UnpackVehicleState(buffer, place, EVehicleStateKind::Full);
    case EPlace::Flagged:
        return UnpackVehicleStateFlagged(buffer, place);
    case EPlace::FlaggedAs65:
        return UnpackVehicleStateFlagged(buffer, place, 65);
    }
    return false;
}

// Reads the places of the parts that came off.
bool ReadParts(CClassicBufferMemory& buffer, u32 count, SVehicleVisState* state)
{
    for (u32 i = 0; i < count; ++i) {
        u8 part = 0;
        GmVec3 position;
        GmPacked<6> turn;
        if (!Take(buffer, &part) || !Take(buffer, &position) || !Take(buffer, &turn) || !AreFinite(position))
            return false;
        // An unknown part is skipped only after its bytes are taken, so the next entry still
        // starts at the right place. If a part appears twice, the later entry wins.
        if (part >= kVehiclePartCount) continue;
        state->PartModes[part] = SVehicleVisState::kDetached;
        state->PartPoses[part] = { DecodeRotation16(turn), position };
    }
    return true;
}

// Writes the layout that Current reads. Bytes 35 to 38 are not assigned and stay 0.
Bytes EncodeFull(const SVehicleVisState& state, const SCarSampleEvents& events)
{
    Bytes data{};
    const auto word = [&](u32 at, u16 value) {
        data[at] = u8(value);
        data[at + 1] = u8(value >> 8);
    };
    word(0, ToWord(state.FrontSpeed, kSlowest, kFastest));
    word(2, ToWord(state.SideSpeed, -kSideways, kSideways));
    word(4, ToWord(state.EngineRpm, 0, kMaxRpm));
    u32 wheelBits = 0;
    for (u32 i = 0; i < 4; ++i) {
        const SWheel& wheel = state.Wheels[i];
        // An angle outside the range is clamped, not wrapped, so it must already lie within one
        // kRotAngleRange.
        word(6 + 2 * i, ToWord(wheel.RotAngle, 0, SVehicleVisState::kRotAngleRange));
        data[23 + 2 * i] = ToByte(wheel.DamperLen, -2, 2);
        data[24 + 2 * i] = wheel.GroundMaterial;
        wheelBits |= u32(wheel.SkidLevel > 0) << 2 * i | u32(wheel.IsContact) << (2 * i + 1);
    }
    data[14] = ToByte(state.Steer, -1, 1);
    const u8 load = ToByte(state.Throttle, 0, 1);
    if (state.IsBraking)
        data[16] = std::max<u8>(load, 1); // at least 1, because a value above 0 also tells that the car brakes
    else
        data[15] = load;
    data[17] = events.Materials[0];
    data[18] = events.Materials[1];
    data[19] = ToByte(state.PilotHeadPitch, -1, 1);
    data[20] = ToByte(state.PilotHeadRoll, -1, 1);
    data[21] = ToByte(state.JitterPhase, 0, 1);
    // Only the angle of wheel 0 is stored; FrontSteerAngle gives it to wheel 1 too when reading.
    data[22] = ToByte(state.Wheels[0].SteerAngle, -kPi, kPi);
    data[31] = u8((state.RpmUpdtMode & 7) | (state.HornCount & 3) << 3 | (state.ImpulseCount & 3) << 5 |
                  state.IsJittering << 7);
    for (u32 i = 0; i < 3; ++i) data[32] |= u8((events.ImpactLevels[i] & 3) << 2 * i);
    data[32] |= u8(wheelBits << 6);
    // Only the sign of RpmOffset is kept. It comes back as plus or minus kRpmShift, and 0 comes
    // back as minus.
    data[33] = u8(wheelBits >> 2 | (state.RpmOffset > 0) << 6 | state.IsForcedSkid << 7);
    data[34] = ToByte(state.Dirt, 0, 1);
    u32 damage = 0;
    for (u32 i = 0; i < state.DamageLevels.size(); ++i) {
        const float level = state.DamageLevels[i];
        // Picks an index into kDamageLevels. A level of 0.7 gives 2 and is read back as 0.66,
        // while a small dent of 0.01 gives 1 and is read back as 0.33.
        damage |= (level < 1e-5f ? 0 : level < 0.5f ? 1 : level < 0.99f ? 2 : 3) << 2 * i;
    }
    const auto partCount = u32(std::ranges::count(state.PartModes, SVehicleVisState::kDetached));
    // Puts the count in bits 2 to 4 of byte 41, where ReadCarSample looks for it. Damage must fit
    // in the 18 bits below, which is room for nine levels, and the count must not exceed 7.
    damage |= partCount << 18;
    for (u32 i = 0; i < 3; ++i) data[39 + i] = u8(damage >> 8 * i);
    return data;
}

std::array<u8, 2> EncodeCompact(const SVehicleVisState& state, const SCarSampleEvents& events, const SCarRpmRange& rpm)
{
    // Small gives the one skid bit to all wheels, so a single wheel that passes this test makes
    // all four skid when read. Skids on other ground materials are not stored.
    const auto skids = [&](const SWheel& wheel) {
        const u8 ground = wheel.GroundMaterial;
        return wheel.SkidLevel > 0 && (ground == 0 || ground == kPlainGround || ground == 19) &&
               (&wheel != &state.Wheels[0] || state.IsGroundContact);
    };
    return { u8(std::ranges::any_of(state.Wheels, skids) | state.IsBraking << 1 | state.IsGroundContact << 2 |
                (state.HornCount & 3) << 4 | (events.ImpulseCount & 3) << 6),
             u8(events.IsLastImpulseBlow | EncodeRpm(state.EngineRpm, rpm) << 1) };
}

} // namespace

// Kinds above 2 also give Compact here, though GetCarSampleSize returns 0 for them.
ECarSampleFormat GetCarSampleFormat(u32 recordKind)
{
    return recordKind == 0 || recordKind == 2 ? ECarSampleFormat::Full : ECarSampleFormat::Compact;
}

// Gives 17 bytes for kind 1 and 68 for kinds 0 and 2. Detached parts come on top of the 68, so a
// full sample can be longer.
u32 GetCarSampleSize(u32 recordKind)
{
    if (recordKind > 2) return 0;
    return recordKind == 1 ? kCompactPlaceSize + 2 : kFullPlaceSize + u32(sizeof(Bytes));
}

bool WriteCarSample(CClassicBufferMemory& buffer, ECarSampleFormat format, const SVehicleState& place,
                    const SVehicleVisState& state, const SCarSampleEvents& events, const SCarRpmRange& rpm)
{
    const auto write = [&](const auto& data) { return buffer.WriteAll(&data, sizeof data); };
    if (format == ECarSampleFormat::Compact)
        return PackVehicleState(buffer, place, EVehicleStateKind::Compact) && write(EncodeCompact(state, events, rpm));
    if (format != ECarSampleFormat::Full || !PackVehicleState(buffer, place, EVehicleStateKind::Full) ||
        !write(EncodeFull(state, events)))
        return false;
    // Must write exactly as many entries as EncodeFull counted, so both test for kDetached. A
    // failure leaves what was already written in the buffer.
    for (u32 i = 0; i < kVehiclePartCount; ++i) {
        if (state.PartModes[i] != SVehicleVisState::kDetached) continue;
        const GmTransQuat& pose = state.PartPoses[i];
        if (!write(u8(i)) || !write(pose.Trans) || !write(EncodeRotation16(pose.Rot))) return false;
    }
    return true;
}

bool ReadCarSample(CClassicBufferMemory& buffer, u32 version, const SCarRpmRange& rpm, SCarSample* sample)
{
    // Works on a copy, so a failed read leaves the caller's sample as it was. The buffer position
    // is not put back.
    SCarSample read = *sample;
    SVehicleState place;
    const EPlace placeKind = version < std::size(kSampleFormats) ? kSampleFormats[version].Place : EPlace::None;
    if (!ReadPlace(buffer, placeKind, &place) || !AreFinite(place.Velocity)) return false;
    if (placeKind != EPlace::None) read.Place = place;
    // A full place always counts as having a velocity. For the other kinds a velocity of zero
    // counts as none.
    read.HasVelocity = placeKind == EPlace::Full || SquaredLength(place.Velocity) > 0;
    // For versions 0 and 1 the real version is the next byte of the buffer. The place was already
    // settled by the outer version: if that is 1 and the byte is 5, a 30-byte block is read with
    // no place before it.
    if (u8 own = 0; version < 2) {
        if (!Take(buffer, &own)) return false;
        version = own;
    }
    // Checks the range again, because the version may just have come from the buffer.
    if (version == 0 || version >= std::size(kSampleFormats)) return false;
    const SSampleFormat& format = kSampleFormats[version];
    // Starts as zeros, so byte 41 gives a part count of 0 when the block is shorter than 42 bytes.
    Bytes data{};
    if (!Take(buffer, data.data(), format.Size)) return false;
    (SDecoder{ data, format.Size, rpm, read.State, read.Events }.*format.Decode)();
    if (!ReadParts(buffer, std::min<u32>(data[41] >> 2 & 7, format.MaxParts), &read.State)) return false;
    read.IsCompact = format.Size == 2;
    *sample = std::move(read);
    return true;
}
