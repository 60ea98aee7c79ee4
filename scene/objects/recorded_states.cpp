/*
 * Reads and writes recorded states and events, shifts their times and interpolates between two
 * states. The Archive methods use one field list for both directions, save for the oldest
 * character record, which is only read, so the order of the fields is the stored format. The
 * version decides which fields of a state take part; for an event, its type does, through tables
 * of forms.
 */
#include "scene/objects/recorded_states.h"

#include "core/archive_fields.h"
#include "core/known_version.h"

#include <algorithm>

static_assert(sizeof(SSceneCharVisState) == 120 && sizeof(SSceneLocatedState) == 88 && sizeof(SSceneTimedState) == 44);

template <class T> static T Lerp(const T& a, const T& b, float t) { return a + (b - a) * t; }

// Adds or takes off one turn at most, which is enough for the sum or difference of two angles
// between -pi and pi.
static float WrapOnce(float angle) { return angle > kPi ? angle - 2 * kPi : angle < -kPi ? angle + 2 * kPi : angle; }

// Computes in 64 bits so that nothing wraps around, and stops at kNoTime - 1 so that a real time
// cannot turn into the marker. A time of 500 shifted by -800 becomes 0.
static u32 Shifted(u32 time, s32 delta)
{
    return time == kNoTime ? kNoTime : u32(std::clamp<s64>(s64(time) + delta, 0, kNoTime - 1));
}

static void CheckVersion(const CClassicArchive& archive, u32 version, u32 first, u32 last)
{
    RequireKnownVersion(archive, version, first, last, "Unknown version of a recorded state");
}

void SSceneCharVisState::Archive(CClassicArchive& archive, u32 version)
{
    // IsWriting serves as the lowest version allowed, 1 when writing and 0 when reading: the first
    // version can be read but not written.
    CheckVersion(archive, version, archive.IsWriting, kVersion);
    if (!archive.IsWriting) *this = {};
    if (version == 0) return ReadFirstVersion(archive);
    DoFields(archive, Id, State, Pos, Pitch, Yaw);
    if (version < 4) DoFields(archive, 0.f);
    DoFields(archive, Vel, UnusedNumber, Strafe, StaminaRatio, AttractorTarget, VisFlags, WeaponInfo, ActionTime,
             EnergyRatio, ColorHues);
    if (version >= 3) DoFields(archive, ZoomRatio);
    if (version >= 6) DoFields(archive, ActionParam);
    if (version >= 7) DoFields(archive, UnusedVector);
    if (version >= 8) DoFields(archive, CrouchCoef);
    if (version >= 9) DoFields(archive, Time);
    if (archive.IsWriting) return;
    VisFlags &= 0x7FFFFFFF;
    WeaponInfo &= 0x00FFFFFF;
    // Versions 1 to 4 keep only the lower 29 bits and are marked as shown; version 0 has returned
    // above with flags of its own.
    if (version < 5) VisFlags = (VisFlags & 0x1FFFFFFF) | kIsShown;
}

// Reads the first version of the record, which has the flags spread over three numbers.
void SSceneCharVisState::ReadFirstVersion(CClassicArchive& archive)
{
    u32 switches = 0, groundLifeAndWeapon = 0, skin = 0;
    DoFields(archive, Id, State, Pos, Pitch, Yaw, 0.f, Vel, UnusedNumber, Strafe, StaminaRatio, AttractorTarget,
             switches, groundLifeAndWeapon, ActionTime, EnergyRatio, skin, ColorHues);
    // Packs switches into bits 0 to 5, skin into 6 to 9 and the lower half of groundLifeAndWeapon
    // into 10 to 25. The values 0x21, 3 and 2 give 0x21 + 0xC0 + 0x800 = 0x8E1, before kIsShown is
    // added.
    VisFlags = (switches & 0x3F) | (skin & 0xF) << 6 | (groundLifeAndWeapon & 0xFFFF) << 10 | kIsShown;
    WeaponInfo = groundLifeAndWeapon >> 16 << 8;
}

void SSceneCharVisState::ShiftTime(s32 delta)
{
    Time = Shifted(Time, delta);
    if (ActionTime != 0) ActionTime = Shifted(ActionTime, delta); // 0: there is no action
}

SSceneCharVisState SSceneCharVisState::Interpolate(const SSceneCharVisState& a, const SSceneCharVisState& b, float t)
{
    // Starting from a copy means that Id, State, flags, weapon and times keep the values of a,
    // whatever t is.
    SSceneCharVisState between = a;
    for (const auto vector : { &SSceneCharVisState::Pos, &SSceneCharVisState::Vel })
        between.*vector = Lerp(a.*vector, b.*vector, t);
    // Turns the short way round: from 3.0 to -3.0 the difference of -6 wraps to about 0.283, so t
    // = 0.75 gives 3.212, which wraps to -3.071.
    for (const auto angle : { &SSceneCharVisState::Pitch, &SSceneCharVisState::Yaw })
        between.*angle = WrapOnce(a.*angle + WrapOnce(b.*angle - a.*angle) * t);
    for (const auto number :
         { &SSceneCharVisState::Unsaved, &SSceneCharVisState::UnusedNumber, &SSceneCharVisState::Strafe,
           &SSceneCharVisState::StaminaRatio, &SSceneCharVisState::CrouchCoef, &SSceneCharVisState::EnergyRatio })
        between.*number = Lerp(a.*number, b.*number, t);
    // With t beyond 1 the result can leave the range of u16, so it is clamped before the cast:
    // 65000 and 65500 at t = 2 give 66000, stored as 65535.
    between.ZoomRatio = u16(std::clamp(Lerp(float(a.ZoomRatio), float(b.ZoomRatio), t), 0.f, 65535.f));
    return between;
}

void SSceneLocatedState::Archive(CClassicArchive& archive)
{
    DoFields(archive, Id, ModelAndHue, Time, Location, UnusedVectors[0], UnusedVectors[1]);
}

void SSceneLocatedState::ShiftTime(s32 delta) { Time = Shifted(Time, delta); }

SSceneLocatedState SSceneLocatedState::Interpolate(const SSceneLocatedState& a, const SSceneLocatedState& b, float t)
{
    SSceneLocatedState between = a;
    between.Location.SetInterpolated(a.Location, b.Location, t);
    for (u32 i = 0; i < 2; ++i) between.UnusedVectors[i] = Lerp(a.UnusedVectors[i], b.UnusedVectors[i], t);
    return between;
}

void SSceneTimedState::Archive(CClassicArchive& archive, u32 version)
{
    CheckVersion(archive, version, 0, kVersion);
    DoFields(archive, Id, ModelAndHue, Times[0], Times[1], Vectors[0], Vectors[1]);
    if (version < 3) DoFields(archive, GmVec3());
    if (version >= 2) DoFields(archive, TimeFactor);
}

void SSceneTimedState::ShiftTime(s32 delta)
{
    for (u32& time : Times) time = Shifted(time, delta);
}

namespace {
struct SEventForm {
    u32 VectorCount = 0;
    bool HasSurfaceOrWeapon = false, HasSpeed = false, CanDestroyShield = false;
};
constexpr SEventForm kPlain, kWithWeapon = { 0, true }, kPlaced = { 2 }, kPlacedWithSpeed = { 2, true, true },
                             kPlacedHit = { 2, false, false, true }, kPlacedWithSurface = { 3, true };
// The position in the table is the event type, 0 to 26, so reordering or dropping an entry would
// misread stored events.
constexpr SEventForm kCharacterEvents[] = {
    kPlacedWithSpeed, kPlacedWithSpeed, kPlacedWithSpeed, kPlacedWithSpeed, kPlain,      kPlacedWithSpeed,
    kPlain,           kPlain,           kPlain,           kPlain,           kWithWeapon, kPlain,
    kPlain,           kPlain,           kPlain,           kPlain,           kPlain,      kPlain,
    kPlacedHit,       kPlacedWithSpeed, kPlacedWithSpeed, kPlain,           kPlain,      kPlain,
    kPlain,           kPlain,           kPlain,
};
constexpr SEventForm kShotEvents[] = { kPlain, kPlaced, kPlacedWithSurface, kPlacedWithSurface };
} // namespace

void SSceneTypedEventList::Archive(CClassicArchive& archive)
{
    const std::span<const SEventForm> forms =
        Owner == Characters ? std::span<const SEventForm>(kCharacterEvents) : kShotEvents;
    archive.DoCount(&Events, 3 * sizeof(u32));
    for (SSceneEvent& event : Events) {
        DoFields(archive, event.Type, event.Time, event.Id);
        // Checked before the lookup: without a form the length of the record is unknown, so
        // nothing after it could be read either.
        if (event.Type >= forms.size()) archive.ThrowCorrupted("Unknown type of a recorded event", kNewerVersionCode);
        const SEventForm& form = forms[event.Type];
        for (u32 i = 0; i < form.VectorCount; ++i) DoFields(archive, event.Vectors[i]);
        if (form.HasSurfaceOrWeapon) DoFields(archive, event.SurfaceOrWeapon);
        if (form.HasSpeed) DoFields(archive, event.Speed);
        if (form.CanDestroyShield) DoFields(archive, event.DestroysShield);
    }
}

void SSceneTypedEventList::ShiftTime(s32 delta)
{
    for (SSceneEvent& event : Events) event.Time = Shifted(event.Time, delta);
}

void ReadCharVisStates(CClassicBuffer& recording, u32 offset, CFastBuffer<SSceneCharVisState>* states)
{
    recording.SetPosition(offset);
    CClassicArchive(recording, CClassicArchive::Reads).DoArray(states);
}

void ReadLocatedAndTimedStates(CClassicBuffer& recording, u32 offset, CFastBuffer<SSceneLocatedState>* located,
                               CFastBuffer<SSceneTimedState>* timed)
{
    recording.SetPosition(offset);
    // One archive reads both arrays, since the timed states begin right where the located ones
    // end.
    CClassicArchive archive(recording, CClassicArchive::Reads);
    archive.DoArray(located);
    archive.DoArray(timed);
}
