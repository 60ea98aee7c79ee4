#pragma once

#include "core/nod_link.h"
#include "scene/objects/toy.h"

// The wave at the stem of a boat: a ribbon on the water that widens and fades behind it, with spray on both sides.
class CSceneToyStem : public CSceneToy {
    MW_CLASS(CSceneToyStem, CSceneToy)

    CSceneToyStem();
    ~CSceneToyStem() override;
    void OnCreate() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    bool IsItemSaved() const override { return false; }
    void CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const override;

    void SetIsActive(bool isActive);
    void Update(u32 time); // does the work of one frame; `time` is in ms

    CMwNodLink<CSceneObject> Followed; // the boat whose wave this object makes

private:
    // Spray that one side of the stem has thrown up at one moment. It flies until it falls back into the water.
    struct SSpray {
        // `Offset` is the way from the ribbon to the spray, along the axes of SPoint::BoatLocation, or along those of
        // the world once the spray has landed.
        GmVec3 Offset, Velocity;
        bool HasLanded = false;
    };
    // Where the stem was at one moment, and what the wave has become since.
    struct SPoint {
        bool IsEmitted = false, IsShown = false;
        GmIso4 BoatLocation;
        GmVec3 StemPositionInBoat;
        GmVec2 WindDrift, Wind;
        float StartWidth = 0, Growth = 0;
        float TextureV = 0;
        GmVec3 Gravity;
        std::array<SSpray, 2> Sprays;
    };
    struct SStem;

    void UpdateNow();
    void Build();
    void Reset(u32 time);
    // Returns the height of the sea if `useSeaElevation` is true and there is a sea, otherwise SeaLevel.
    float GetHeight(GmVec2 point, bool useSeaElevation) const;
    u32 GetEmitInterval() const;
    bool FindStemUnlessWaiting(SStem* stem);
    void Emit(u32 time);
    void BreakRibbon(u32 time);
    void BuildGeometry(float dt);
    void SetUseWaveProjection(bool hasSpray);
    void SetNbPointZ(u32 count);
    void ReadOldShader(CClassicArchive& archive);

    bool IsActive = false;
    bool UseWaveProjection = true; // whether the wave throws up spray, too
    bool UseSeaElevation = true;
    bool OnlyUnderSea = false; // true: there is no wave while the stem is in the air
    float SeaLevel = 0;        // the height of the water where no sea is used
    CMwNodRef<CSceneToySea> Sea;
    u32 NbPointZ = 80;
    GmVec3 Gravity{ -0.1f, -10, 0 };
    GmVec3 InitialSpeedDir{ 0.6f, 0.6f, 0 };
    float MaxCoefSize = 1.5f;
    float BoatSpeedRef = 4; // the speed through the air at which the boat throws up the usual spray
    float EjectSpeedScale = 2.5f;
    float SplashCoef = 16;
    u32 StemDuration = 4000; // in ms
    GmVec3 RelativePos{ 0, 0, 9 }, RelativePos2;
    bool UseRelativePos2 = false; // with OnlyUnderSea: the stem is at RelativePos2 while RelativePos is in the air
    float StartWidth = 0.25f, EndWidth = 6;
    float TextureSizeInMeter = 100;
    float ValTest1 = 0;
    GmVec4 StemColor{ 0, 0, 0, 1 };
    CMwNodRef<CPlugMaterial> MaterialStem;

    CMwNodRef<CPlugVisualGrid> m_Visual;
    std::vector<SPoint> m_Points; // a ring buffer
    u32 m_Newest = 0;
    bool m_IsAtRelativePos2 = false; // whether the wave starts at RelativePos2 instead of RelativePos
    bool m_HasGap = true;
    u32 m_LastFrameTime = 0, m_LastEmitTime = 0;
    GmVec3 m_BoatPositionAtEmit; // where the boat was when the last point was emitted, or after its last jump
    float m_SplashPhase = 0, m_TextureV = 0, m_RandomPhase = 0;
};
