#pragma once

#include "motion/tracks/track.h"

enum class EMotionPitchinMode : u32 { Normal, Simple };
template <> inline constexpr SMwEnum EnumOf<EMotionPitchinMode> = { "", { "Normal", "Simple" } };

// Lets its owner float. Normally it follows the sea under the vertices of its tree "Assiette", the water line; in the
// simple mode it just rocks.
class CMotionTrackMobilPitchin : public CMotionTrack {
    MW_CLASS(CMotionTrackMobilPitchin, CMotionTrack)

    CMotionTrackMobilPitchin() { AddFastCall(MwBind<&CMotionTrackMobilPitchin::Run>(*this), kMomentFloating); }

    void Start() override;
    void SetOwner(SMotionSceneObject* owner) override;
    void SetSea(CMwNod* sea); // also starts the CMotionPlayer of this track
    void SetPitchinMode(EMotionPitchinMode mode);

    // How fast the owner can rise (Flottaison, in metres), pitch (Tangage) and roll (Roulis, both in radians), per
    // second.
    float Flottaison = 500.01f, Tangage = 1, Roulis = 1;
    float OffsetHauteur = 0;  // the height above the water
    float PeriodDelta = 0.5f; // in the simple mode: how far the roll is ahead of the pitch, in radians
    float MaxAngle = 10;      // in the simple mode: how far the owner pitches and rolls to each side, in degrees

private:
    // The plane that fits the surface of the sea under the owner best.
    struct SWater {
        // AngleAlongZ and AngleAlongX: the angles at which the water rises along the owner's z axis and along its x
        // axis.
        float Height, AngleAlongZ, AngleAlongX;
    };

    void Run();
    void Rock(SMotionSceneObject& owner) const;
    void Float(SMotionSceneObject& owner, SMotionSeas& seas);
    SWater MeasureWater(SMotionSeas& seas, const GmIso4& location);
    void Tilt(GmIso4& location, const SWater& water, float seconds) const;
    void ArchiveSea(CClassicArchive& archive);

    EMotionPitchinMode PitchinMode = EMotionPitchinMode::Normal;
    CMwNodRef<CSceneToySea> Sea;

    bool m_IsRocking = false;
    std::vector<GmVec3> m_Samples, m_SamplesOnSea;
    u32 m_LastTime = 0;
};
