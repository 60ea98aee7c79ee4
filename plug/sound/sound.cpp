/*
 * Describes CPlugSound to the object system, and reads and writes its chunks. The read-only chunks
 * take older layouts and convert their values to the present fields. The saved chunks use one
 * function for both directions, so the order of its calls is the layout of the file and must not
 * change. Each saved chunk but the first begins with a version, which tells what follows.
 * OnArchiveRead then passes the shared settings on to the SubSources.
 */
#include "plug/sound/sound.h"

#include "core/archive.h"

#include <cmath>

namespace {

// Old files number the modes in another way: 1 and 2 become In3d, and any other number becomes
// Static2d.
void ReadOldMode(CClassicArchive& archive, EPlugSoundMode* mode)
{
    u32 old = 0;
    archive.DoNat32(&old);
    *mode = old == 1 || old == 2 ? EPlugSoundMode::In3d : EPlugSoundMode::Static2d;
}

// Reads the mode and the kind of a sound from an old file, and skips the unused value behind each of them.
void ReadOldKind(CPlugSound& sound, CClassicArchive& archive)
{
    ReadOldMode(archive, &sound.Mode);
    archive.SkipData(4);
    archive.DoUncheckedEnum(&sound.SoundKind);
    archive.SkipData(4);
}

// Chunks 0x00A and 0x00C store the same fields but not the same meaning, so the values are left as
// they were stored, and each chunk corrects them afterwards.
void ReadOldDistances(CPlugSound& sound, CClassicArchive& archive)
{
    archive.DoReal(&sound.RefDistance);
    archive.DoReal(&sound.MaxDistanceOmni);
    archive.DoBool(&sound.EnableDoppler);
    archive.SkipData(4 * sizeof(float));
    archive.DoReal(&sound.DopplerFactor);
    archive.DoReal(&sound.RolloffFactor);
    archive.DoReal(&sound.RoomRolloffFactor);
    archive.DoReal(&sound.AirAbsorptionFactor);
}

// Chunks 0x009, 0x00D and 0x00E all contain these four fields in this order. A field added here
// would shift the rest of all three layouts; a new one belongs at the end of 0x00E, behind a
// higher version.
void ArchivePlaying(CPlugSound& sound, CClassicArchive& archive)
{
    archive.DoUncheckedEnum(&sound.Mode);
    archive.DoReal(&sound.Volume);
    archive.DoBool(&sound.IsLooping);
    archive.DoBool(&sound.IsContinuous);
}

// Serves the old chunk 0x00B as well as the saved 0x011. The angles are therefore not converted
// here; 0x00B does that itself.
void ArchiveCone(CPlugSound& sound, CClassicArchive& archive)
{
    archive.DoUncheckedEnum(&sound.SoundKind);
    archive.DoNat32(&sound.InsideConeAngle);
    archive.DoNat32(&sound.OutsideConeAngle);
    archive.DoReal(&sound.ConeOutsideAttenuation);
}

void MendRefDistance(CPlugSound& sound)
{
    // The comparison is negated so that it also catches NaN, which is not greater than anything.
    // Zero, negative numbers and NaN become 1, while 0.5 stays.
    if (!(sound.RefDistance > 0.00001f)) sound.RefDistance = 1;
}

void ReadOldRoomFx(CClassicArchive& archive, EAudioRoomFx* roomFx)
{
    using enum EAudioRoomFx;
    // Indexed by the old number, so the order matters: 3 and 4 both become High, 5 becomes Music,
    // and 7 or more falls back to None.
    constexpr EAudioRoomFx kNew[] = { None, Low, Mid, High, High, Music, UI };
    u32 old = 0;
    archive.DoNat32(&old);
    *roomFx = old < std::size(kNew) ? kNew[old] : None;
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugSound) = {
    .ClassId = 0x0901A000,
    .Factory = MwNew<CPlugSound>,
    .Members = {
        NODE(PlugFile, CPlugFileSnd),
        ACTION(SetDirty),
        FIELD(Mode),
        DECIBELS(VolumedB, Volume, -60, 0),
        FIELD(Pitch, .Min = 0.5, .Max = 2),
        FIELD(IsLooping),
        FIELD(IsContinuous),
        FIELD(Priority),
        FIELD(BalanceGroup),
        FIELD(MaxDuplicates),
        FIELD(DuplicatesIntervalMin),
        FIELD(FadeStopDuration),
        FIELD(RefDistance),
        FIELD(MaxDistanceOmni),
        FIELD(RolloffFactor, .Min = 0, .Max = 10),
        FIELD(RoomRolloffFactor, .Min = 1, .Max = 10),
        FIELD(AirAbsorptionFactor, .Min = 0, .Max = 10),
        FIELD(RoomFxSend),
        NODE(VolumeFromDistance, CFuncKeysReal),
        FIELD(EnableDoppler),
        FIELD(DopplerFactor),
        FIELD(UseLowPassFilter),
        FIELD(SoundKind),
        FIELD(InsideConeAngle, .Min = 0, .Max = 360),
        FIELD(OutsideConeAngle, .Min = 0, .Max = 360),
        FIELD(ConeOutsideAttenuation, .Min = 0, .Max = 1),
        FIELD(RelativePos),
        FIELD(RelativeDir),
        NODE(BackingSound, CPlugSound),
        NODE(Exprimental_FocusedSound, CPlugSound),
        NODE(SubSources, CPlugSound, .Access = kRead | kAdd | kRemove, .ElementName = "Sound"),
        ACTION(FillInSubSources),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& sound, CClassicArchive& archive) { archive.DoNodRef(&sound.PlugFile); }},
        {0x001, kReadOnly},
        {0x002, kReadOnly, [](Self& sound, CClassicArchive& archive) { sound.Id.Archive(archive); }},
        {0x003, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            archive.DoReal(&sound.RefDistance);
            archive.DoReal(&sound.MaxDistanceOmni);
            archive.DoNat32(&sound.InsideConeAngle);
            archive.DoNat32(&sound.OutsideConeAngle);
            archive.SkipData(4);
        }},
        {0x004, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldMode(archive, &sound.Mode);
            archive.SkipData(4);
        }},
        {0x005, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldMode(archive, &sound.Mode);
            archive.SkipData(8);
        }},
        {0x006, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldMode(archive, &sound.Mode);
            archive.SkipData(8);
            archive.DoUncheckedEnum(&sound.SoundKind);
        }},
        {0x007, kReadOnly, [](Self& sound, CClassicArchive& archive) { ReadOldKind(sound, archive); }},
        {0x008, kReadOnly, [](Self& sound, CClassicArchive& archive) { ReadOldKind(sound, archive); }},
        {0x009, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ArchivePlaying(sound, archive);
            u32 priority = 0; // from 0 to 10
            archive.DoNat32(&priority);
            // Between the fixed ends, the old steps become an exponential scale: 5 gives 1, and 9
            // gives about 54.6. The limit of 90 matters for numbers beyond the expected range:
            // exp(85) still fits into a float, but exp(89) would be infinite.
            sound.Priority = priority == 0 ? 0 : priority == 10 ? 1000 : std::exp(float(std::min(priority, 90u)) - 5);
        }},
        {0x00A, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldDistances(sound, archive);
            // This chunk stores these three factors lower by one, so a stored 0 means 1.
            // AirAbsorptionFactor is taken as it is.
            for (float* factor : {&sound.DopplerFactor, &sound.RolloffFactor, &sound.RoomRolloffFactor}) *factor += 1;
        }},
        {0x00B, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ArchiveCone(sound, archive);
            archive.SkipData(4);
            // An angle of 90 becomes 180. A value above 180 is kept, because its double would be
            // more than a full circle. The angles of a Point sound are not touched.
            if (sound.SoundKind == EPlugSoundKind::Directional) // older files hold half of each cone angle
                for (u32* angle : {&sound.InsideConeAngle, &sound.OutsideConeAngle})
                    if (*angle <= 180) *angle *= 2;
        }},
        {0x00C, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ReadOldDistances(sound, archive);
            MendRefDistance(sound);
        }},
        {0x00D, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            ArchivePlaying(sound, archive);
            archive.DoReal(&sound.Priority);
        }},
        {0x00E, kSaved, [](Self& sound, CClassicArchive& archive) {
            // This is the version that a saved file gets. When reading, the file's own version
            // decides: version 2 brings MaxDuplicates, but leaves BalanceGroup and the fields
            // after it as they were. A new field needs a higher number here and a check of its own
            // at the end.
            u32 version = 6;
            if (!CheckChunkVersion(archive, &version)) return;
            ArchivePlaying(sound, archive);
            archive.DoReal(&sound.Priority);
            if (version >= 1) archive.DoBool(&sound.UseLowPassFilter);
            if (version >= 2) archive.DoInteger(&sound.MaxDuplicates);
            if (version >= 3) archive.DoUncheckedEnum(&sound.BalanceGroup);
            if (version >= 4) archive.DoInteger(&sound.DuplicatesIntervalMin);
            if (version >= 5) archive.DoReal(&sound.FadeStopDuration);
            if (version >= 6) archive.DoReal(&sound.Pitch);
        }},
        {0x00F, kSaved, [](Self& sound, CClassicArchive& archive) { sound.ArchiveDistances(archive); }},
        {0x010, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodList(&sound.SubSources);
        }},
        {0x011, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) ArchiveCone(sound, archive);
        }},
        {0x012, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&sound.BackingSound);
        }},
        {0x013, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) archive.DoNodRef(&sound.Exprimental_FocusedSound);
        }},
    },
};
// clang-format on

void CPlugSound::ArchiveDistances(CClassicArchive& archive)
{
    u32 version = 5;
    if (!CheckChunkVersion(archive, &version)) return;
    archive.DoReal(&RefDistance);
    // Needed only for values from a file; saving leaves RefDistance alone.
    if (!archive.IsWriting) MendRefDistance(*this);
    archive.DoReal(&MaxDistanceOmni);
    archive.DoBool(&EnableDoppler);
    archive.DoReal(&DopplerFactor);
    RelativePos.Archive(archive);
    RelativeDir.Archive(archive);
    RelativeDir.Normalize();
    if (version >= 1) archive.DoReal(&RolloffFactor);
    if (version >= 2) archive.DoNodRef(&VolumeFromDistance);
    // Version 5 stores the present enum, and versions 3 and 4 store the old numbers. Older files
    // hold nothing here, so the value follows from Mode: Static2d and Dynamic2d get None, the
    // others High. That relies on Mode having been read before this chunk.
    if (version >= 5)
        archive.DoUncheckedEnum(&RoomFxSend);
    else if (version >= 3)
        ReadOldRoomFx(archive, &RoomFxSend);
    else
        RoomFxSend = Mode < EPlugSoundMode::In3d ? EAudioRoomFx::None : EAudioRoomFx::High;
    // Kept apart from the branches above, because version 4 has these two factors but still the
    // old room numbers.
    if (version >= 4) {
        archive.DoReal(&RoomRolloffFactor);
        archive.DoReal(&AirAbsorptionFactor);
    }
}

// Overwrites what the sources held in these fields. PlugFile, Volume, RefDistance, RoomFxSend,
// VolumeFromDistance, RelativePos and RelativeDir are not copied, so each source keeps its own.
// This goes one level down and does not reach the SubSources of a source.
void CPlugSound::FillInSubSources()
{
    for (const CMwNodRef<CPlugSound>& source : SubSources) {
        if (!source) continue;
        // Takes pointers to members and assigns each field in turn. A new setting of CPlugSound
        // reaches the sources only if it is added to the list below.
        const auto share = [&](auto... fields) { ((source.Get()->*fields = this->*fields), ...); };
        share(&Self::Mode, &Self::Pitch, &Self::IsLooping, &Self::IsContinuous, &Self::Priority, &Self::BalanceGroup,
              &Self::MaxDuplicates, &Self::DuplicatesIntervalMin, &Self::MaxDistanceOmni, &Self::EnableDoppler,
              &Self::DopplerFactor, &Self::UseLowPassFilter, &Self::FadeStopDuration, &Self::SoundKind,
              &Self::InsideConeAngle, &Self::OutsideConeAngle, &Self::ConeOutsideAttenuation, &Self::RolloffFactor,
              &Self::RoomRolloffFactor, &Self::AirAbsorptionFactor);
    }
}
