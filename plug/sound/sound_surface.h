#pragma once

#include "core/fixed_slots.h"
#include "plug/physics/surface_id.h"
#include "plug/sound/sound.h"
#include "plug/sound/sound_engine_component.h"

template <class T> using SPlugSurfaceSlots = SFixedSlots<T, kSurfaceNames.size()>;

// The sound while something rolls or slides over a surface. Tools can set it to a CPlugSoundEngineComponent or to a
// sound file. For a file, a new component is made with the settings for this kind of contact, unless there is a
// component already.
struct SPlugSurfaceContact {
    void Set(CMwNod* nod, void (*tune)(CPlugSoundEngineComponent&));

    CMwNodRef<CPlugSoundEngineComponent> Component;
};
struct SPlugSurfaceRoll : SPlugSurfaceContact {
    static void Tune(CPlugSoundEngineComponent& component); // sets up `component` for something that rolls
};
struct SPlugSurfaceSkid : SPlugSurfaceContact {
    static void Tune(CPlugSoundEngineComponent& component);
};
template <class T>
inline constexpr SMwNodSlot SurfaceContactSlot = {
    ClassIdOf<CMwNod>,
    [](void* slot) { return static_cast<T*>(slot)->Component.Nod(); },
    [](void* slot, CMwNod* nod) { static_cast<T*>(slot)->Set(nod, T::Tune); },
};
template <> inline constexpr EMwParam ParamKind<SPlugSurfaceRoll> = EMwParam::Class;
template <> inline constexpr EMwParam ParamKind<SPlugSurfaceSkid> = EMwParam::Class;
template <> inline constexpr SMwNodSlot NodSlot<SPlugSurfaceRoll> = SurfaceContactSlot<SPlugSurfaceRoll>;
template <> inline constexpr SMwNodSlot NodSlot<SPlugSurfaceSkid> = SurfaceContactSlot<SPlugSurfaceSkid>;

// How something sounds that hits, rolls over or slides over surfaces.
class CPlugSoundSurface : public CPlugSound {
    MW_CLASS(CPlugSoundSurface, CPlugSound)

    bool ImpactOnlyMode = false;
    float MaxSpeed = 500;
    SPlugSurfaceSlots<CMwNodRef<CPlugFileSnd>> SmallImpact, BigImpact;
    SPlugSurfaceSlots<SPlugSurfaceRoll> Texture;
    SPlugSurfaceSlots<SPlugSurfaceSkid> Skid;
    float SmallImpactAttenuation = 0.8f, BigImpactAttenuation = 1.2f;
    float ImpactPitchVariance = 0.02f, ImpactVolumeVariance = 0.2f;

private:
    void ArchiveSlots(CClassicArchive& archive);
};
