#pragma once

#include "plug/vehicle/vehicle_vis_quality.h"
#include "system/fid_nod_ref.h"

// How a kind of car looks and sounds. Files hold templates; each skin and quality gets an instance with a body.
class CPlugVehicleVisModel : public CMwNod {
    MW_CLASS(CPlugVehicleVisModel, CMwNod)

    enum ESound : u32 {
        kHorn,
        kWheelSurface,
        kEngine,
        kTurbo,
        kWheelSurfaceFront,
        kBrakes,
        kBodySurface,
        kGearChange,
        kBrakeLights,
        kRoar,
        kVibrations,
        kSparkles,
        kSoundCount
    };

    // Creates an instance with the textures and sounds of the skin that is applied. Its body comes from the last of the
    // `skinFolders` that has a usable one. If none has, the default body is used. The instance has no solid if there is
    // no body, or if a material is missing.
    CMwNodRef<CPlugVehicleVisModel> CreateInstance(std::span<CSystemFids* const> skinFolders, EVehicleQuality quality);

    // Returns false, and adds the reason to `messages`, for a body that is too large or too fine for the quality.
    static bool CheckQualityLimits(const SPlugVehicleVisQuality& record, EVehicleQuality quality,
                                   CFastString& messages);
    // Takes over what a skin's description says about the hinges.
    static void ReadDescFile(CClassicBuffer* file, SPlugVehicleVisQuality& record, CFastStringInt& log);

    // For artists who try their skin: true gives the body of exactly the wanted quality, even beyond its limits.
    static inline bool s_WantsExactQuality = false;

    CMwNodRef<CPlugVehicleVisModelShared> VisModelShared;
    FidNodRef<CPlugSolid> DefaultVisGeomSolids[kVehicleQualityCount];
    CMwNodRef<CPlugLocatedSound> Sounds[kSoundCount];
    CMwNodRef<CPlugLocatedSound> SoundEventGlassSmash, SoundEventBodyImpact;
    float DefaultDamperMinLen = -2, DefaultWheelOffsetY = 0;

    // The body that this instance has, and the messages from building it.
    SPlugVehicleVisQuality InstanceQuality;
    CFastStringInt BuildLog;

private:
    void BuildQuality(std::span<CSystemFids* const> skinFolders, EVehicleQuality quality,
                      SPlugVehicleVisQuality& target, CFastStringInt& log);
    bool BuildExactBody(CSystemFids& folder, EVehicleQuality quality, SPlugVehicleVisQuality& target,
                        CFastStringInt& log) const;
    bool BuildBestBodyWithinLimits(CSystemFids& folder, EVehicleQuality quality, SPlugVehicleVisQuality& target,
                                   CFastStringInt& log) const;
    void CopyDefaultBody(EVehicleQuality quality, SPlugVehicleVisQuality& target, CFastStringInt& log);
    bool Convert(const CPlugSolid& solid, EVehicleQuality quality, bool refusesOldGeometry,
                 SPlugVehicleVisQuality& target, CFastString& messages) const;

    SPlugVehicleVisQuality m_DefaultBodies[kVehicleQualityCount]; // made from `DefaultVisGeomSolids`
};
