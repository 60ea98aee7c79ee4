#pragma once

#include "core/commands/cmd_container.h"
#include "core/gm/gm_field.h"
#include "curve/keys.h"
#include "motion/managed.h"
#include "motion/wind/manager_meteo_puff_lull.h"

// Wind and water of a scene, for sailing. Points are (x, z). Directions are angles in radians, which grow from z
// towards x. They tell where the wind or the stream comes from.
class CMotionManagerMeteo : public CMotionManager {
    MW_CLASS(CMotionManagerMeteo, CMotionManager)

    CMotionManagerMeteo();

    void AddManaged(CMotionManaged& motion) override;
    void RemoveManaged(CMotionManaged& motion) override;
    bool HasManaged() const override { return !m_Blockers.empty(); }
    void SetZone(CHmsZone* zone) override;
    CHmsZone* GetZone() const override;

    struct SFlow {
        float Intensity = 0, Direction = 0;
    };
    struct SWind : SFlow {
        SFlow WithoutPuffsAndBlockers; // and without lulls
    };
    SWind GetWindAt(GmVec2 point, const CMotionWindBlocker* ownBlocker = nullptr) const;
    SFlow GetStreamAt(GmVec2 point) const;

    // Wind and water only change by themselves while there is a clock source. The manager does not keep it alive,
    // because it may be the scene.
    void SetClockSource(CMwNod* source, SMwBoundMethod<u32> getTimeMs);
    void SetBaseDirection(float direction) { m_BaseDirection = direction; }
    float GetMeanDirection() const { return m_MeanDirection; }

    // Without StreamFields[0], there is neither stream nor wind, and the other fields are not used.
    using CFields = std::array<std::shared_ptr<const GmField2Base>, 4>;
    CFields StreamFields; // one for each quarter of the tide
    // AxisWindFields: the winds for a -WindGlobalDirection of 0, 90, 180 and 270 degrees. DiagonalWindFields: those for
    // 45, 135, 225 and 315 degrees. For other directions, the nearest two are blended.
    CFields AxisWindFields, DiagonalWindFields;

    float WindGlobalIntensity = 15.4332f, StreamGlobalIntensity = 5;
    float BlockerDist = 1; // factor for the strength of the wind from which blockers compute their wind shadows
    bool HasGusts = false; // the wind turns by up to 15 degrees, and puffs and lulls turn with it
    bool HasVariations = false;
    float VariationsAmp = 0, VariationsTimeFactor = 0; // VariationsAmp is in degrees, VariationsTimeFactor in seconds
    u32 TideOriginMs = 0;
    float TideIn01 = 0.5f;
    float TideBlend = 0; // 0 to 1: how much the stream follows the field of the tide's next quarter
    CMwNodRef<CMotionManagerMeteoPuffLull> MeteoPuffLull;

private:
    void Update();
    void UpdatePuffDisplay();
    float GetPuffDirection(u32 timeMs) const; // the direction of the wind without its variation
    float GetDirectionVariation(u32 timeMs) const;
    SFlow GetFieldWind(GmVec2 point) const;
    const CFastBuffer<CMotionWindBlocker*>& GetBlockers() const { return m_Blockers; }
    CFuncKeysReal* GetTideBlendFunc() const { return m_TideBlendByHour.Get(); }

    // the direction of the wind now; only changes while HasGusts or HasVariations is set, and then swings around
    // m_BaseDirection
    float WindGlobalDirection = 0;
    float m_BaseDirection = 0;
    // WindGlobalDirection without gusts and variation. The swell moves this way. If the swell turned with the gusts, it
    // would turn around the origin, and the waves far from there would race sideways.
    float m_MeanDirection = 0;
    const CCurveRef m_TideBlendByHour;
    CFastBuffer<CMotionWindBlocker*> m_Blockers;
    CMwNodLink<CHmsZone> m_Zone;
    CMwNodLink<CMwNod> m_ClockSource;
    SMwBoundMethod<u32> m_GetTimeMs;
    CMwCmdContainer m_Commands;
};
