#include "plug/sound/sound_surface.h"

#include "system/archive_nod.h"

// clang-format off
MW_CLASS_TABLE(CPlugSoundSurface) = {
    .ClassId = 0x0905E000,
    .Factory = MwNew<CPlugSoundSurface>,
    .Members = {
        FIELD(ImpactOnlyMode),
        FIELD(MaxSpeed),
        FIELD(SmallImpactAttenuation),
        FIELD(BigImpactAttenuation),
        FIELD(ImpactPitchVariance, .Min = 0, .Max = 1),
        FIELD(ImpactVolumeVariance, .Min = 0, .Max = 1),
        NODE(SmallImpact, CPlugFileSnd, .ElementName = "Sound"),
        NODE(BigImpact, CPlugFileSnd, .ElementName = "Sound"),
        NODE(Texture, CMwNod, .ElementName = "Sound"),
        NODE(Skid, CMwNod, .ElementName = "Sound"),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& sound, CClassicArchive& archive) {
            archive.DoReal(&sound.MaxSpeed);
            sound.ArchiveSlots(archive);
        }},
        {0x001, kReadOnly, [](Self& sound, CClassicArchive& archive) {
            archive.DoReal(&sound.BigImpactAttenuation);
            archive.DoReal(&sound.SmallImpactAttenuation);
        }},
        {0x002, kSaved, [](Self& sound, CClassicArchive& archive) {
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoReal(&sound.BigImpactAttenuation);
            archive.DoReal(&sound.SmallImpactAttenuation);
            archive.DoReal(&sound.ImpactPitchVariance);
            archive.DoReal(&sound.ImpactVolumeVariance);
            if (version >= 2) archive.DoBool(&sound.ImpactOnlyMode);
        }},
    },
};
// clang-format on

void CPlugSoundSurface::ArchiveSlots(CClassicArchive& archive)
{
    u32 count = u32(Texture.size());
    archive.DoNat32(&count);
    if (!archive.IsWriting) {
        archive.CheckBytesLeft(u64(count) * 4 * sizeof(u32));
        SmallImpact = BigImpact = {};
        Texture = {};
        Skid = {};
    }
    for (u32 i = 0; i < count; ++i) {
        CMwNodRef<CPlugFileSnd> unknownImpact; // takes the sounds of surfaces that only a newer program knows
        CMwNodRef<CPlugSoundEngineComponent> unknownContact;
        const bool isKnown = i < Texture.size();
        archive.DoNodRef(isKnown ? &SmallImpact[i] : &unknownImpact);
        archive.DoNodRef(isKnown ? &BigImpact[i] : &unknownImpact);
        archive.DoNodRef(isKnown ? &Texture[i].Component : &unknownContact);
        archive.DoNodRef(isKnown ? &Skid[i].Component : &unknownContact);
    }
}

// Sets Component to a copy of `nod`, or, if `nod` is a sound file, to a new component that plays this file. A file is
// ignored if Component is set already, because an artist may have tuned the settings of the component.
void SPlugSurfaceContact::Set(CMwNod* nod, void (*tune)(CPlugSoundEngineComponent&))
{
    if (!nod)
        Component = {};
    else if (auto* const source = NodAs<CPlugSoundEngineComponent>(nod)) {
        Component = CloneNodViaArchive(*source);
        // The copy shares the sound file, because a copied file would lack samples that were made in memory.
        if (Component) Component->PlugFile = source->PlugFile;
    } else if (auto* const file = NodAs<CPlugFileSnd>(nod); file && !Component) {
        Component = new CPlugSoundEngineComponent;
        Component->PlugFile = file;
        tune(*Component);
    }
}

void SPlugSurfaceRoll::Tune(CPlugSoundEngineComponent& component)
{
    component.FadeInStartRpm = 30;
    component.FadeInEndRpm = 100;
    component.FadeOutStartRpm = component.FadeOutEndRpm = 1000;
    component.MinPitch = 0.9f;
    component.MaxPitch = 1.2f;
    component.PitchShiftStartRpm = 50;
    component.PitchShiftEndRpm = 300;
}

void SPlugSurfaceSkid::Tune(CPlugSoundEngineComponent& component)
{
    component.FadeInStartRpm = 0.3f;
    component.FadeInEndRpm = 0.9f;
    component.FadeOutStartRpm = component.PitchShiftStartRpm = 2;
    component.FadeOutEndRpm = component.PitchShiftEndRpm = 3;
    component.MinPitch = component.MaxPitch = 1;
}
