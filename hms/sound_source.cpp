/*
 * Describes sound sources and listeners to the engine's class system and keeps a source's zone
 * membership in order. The class tables give the members by name and the file chunks, in which
 * older layouts are read but not saved. A source leaves its zone's list when it moves to another
 * zone or is destroyed, and joining the new list is a separate step for the caller.
 */
#include "hms/sound_source.h"

#include "core/archive_fields.h"
#include "hms/zone.h"

// clang-format off
MW_CLASS_TABLE(CHmsSoundSource) = {
    .ClassId = 0x0600D000,
    .Factory = MwNew<CHmsSoundSource>,
    .Members = {
        NODE(PlugSound, CPlugSound),
        FIELD(PriorityAdjustement),
        FIELD(UseLowQuality),
        FIELD(VolumicSize),
        FIELD(BalanceGroup),
        FIELD(AudioGroupId),
        FIELD(Play),
        FIELD(Stop),
        FIELD(Volume, .Min = 0, .Max = 1),
        FIELD(Pitch, .Min = 0, .Max = 2),
        FIELD(Variant),
        FIELD(RpmOrSpeed),
        FIELD(Accel, .Min = -1, .Max = 1),
        FIELD(Alpha, .Min = 0, .Max = 1),
        FIELD(SurfaceId),
        FIELD(Impact),
        FIELD(SkidIntensity),
        NODE(AudioSoundMain, CAudioSound, .Access = kRead),
        NODE(AudioSoundBacking, CAudioSound, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& source, CClassicArchive& archive) { DoFields(archive, source.PlugSound); }},
        {0x001, kReadOnly, [](Self& source, CClassicArchive& archive) { DoFields(archive, source.Volume, source.Pitch); }},
        {0x002, kReadOnly, [](Self& source, CClassicArchive& archive) {
            // This layout holds the priority as a whole power of e: 0 becomes 1, and 1 becomes
            // about 2.718. Chunk 0x005 stores the factor itself.
            s32 exponent = 0;
            DoFields(archive, source.PlugSound, exponent, source.UseLowQuality);
            source.PriorityAdjustement = std::exp(float(exponent));
        }},
        {0x003, kSaved, [](Self& source, CClassicArchive& archive) {
            DoFields(archive, source.Volume, source.Pitch, source.RpmOrSpeed);
        }},
        {0x004, kSaved, [](Self& source, CClassicArchive& archive) { DoFields(archive, source.VolumicSize); }},
        {0x005, kSaved, [](Self& source, CClassicArchive& archive) {
            DoFields(archive, source.PlugSound, source.PriorityAdjustement, source.UseLowQuality);
        }},
    },
};

MW_CLASS_TABLE(CHmsListener) = {
    .ClassId = 0x0600A000,
    .Factory = MwNew<CHmsListener>,
    .Members = {
        NODE(AudioEnvironment, CPlugAudioEnvironment),
        FIELD(InsideCoef),
        FIELD(EnclosedCoef),
        FIELD(UnderwaterCoef),
        FIELD(AudioGroupIdOfInterrest),
    },
};
// clang-format on

CHmsSoundSource::~CHmsSoundSource()
{
    // Otherwise the zone's list could go on naming a destroyed source.
    if (Zone) Zone->RemoveSound(*this);
}

void CHmsSoundSource::PlaceInZone(CHmsZone* zone, const GmIso4& location)
{
    // This has to come before the base call, while Zone still names the former zone. A move within
    // the same zone keeps the place on the list.
    if (Zone && Zone != zone) Zone->RemoveSound(*this);
    CHmsPoc::PlaceInZone(zone, location);
}

// Resets only the values that shape the sound. Play, Stop, PlugSound and the audio engine's own
// members stay as they are.
void CHmsSoundSource::ResetPlayback()
{
    Volume = Pitch = 1;
    Variant = kNone;
    RpmOrSpeed = Accel = Alpha = SkidIntensity = 0;
    SurfaceId = Impact = 0;
}
