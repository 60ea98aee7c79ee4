#pragma once

#include "hms/item.h"
#include "scene/environment/view_numbers.h"
#include "scene/objects/mobil.h"

class CPlugVisualQuads;

// Leaves that fall from the trees in front of a camera.
class CSceneMobilLeaves : public CSceneMobil, private CHmsItem::CCallback {
    MW_CLASS(CSceneMobilLeaves, CSceneMobil)

    CSceneMobilLeaves();
    ~CSceneMobilLeaves() override;
    void OnAddedToScene() override;

    void AddEmitter(CMotionEmitterLeaves& emitter);
    // Leaves that already fall from the emitter go on falling. All leaves are hidden while no emitter is in view.
    void RemoveEmitter(CMotionEmitterLeaves& emitter);
    void UpdateLeaves(SPlugTreeView& view);

    static constexpr u32 kMaxLeaves = 16383; // so that 16-bit indices can name the corners of all leaves

private:
    struct SEmitter {
        CMotionEmitterLeaves& Motion;
        GmVec3 Position = {};
        std::array<u32, CViewNumbers::kCount> LeafCounts = {}; // for each view
    };
    struct SLeaf {
        SEmitter* Emitter = nullptr;
        float StartBeta = 0; // a random angle
        GmVec3 Start;
        u32 End = 0; // when the leaf's life ends, in game time; 0: the leaf is not falling
        float HalfSize = 0, AlphaSpeed = 0, BetaSpeed = 0, FallingSpeed = 0;
        float SwayFrequency = 0, SwayAmplitude = 0;
    };

    u32 GetIndex() const override { return 0; }
    void Release() override {}
    void RenderBefore(SPlugTreeView& view) override { UpdateLeaves(view); }
    bool IsItemSaved() const override { return false; }

    void SetLeafMaxCount(u32 count);
    void ResetLeaves();
    u32 GetMaxLifeMs() const;
    bool SpawnLeaf(SLeaf& leaf, u32 viewNumber, std::span<SEmitter* const> emitters, u32 now) const;
    void DrawLeaf(const SLeaf& leaf, const GmVec3& eye, u32 now, CPlugVisualQuads& visual, u32 firstVertex) const;
    void ArchiveSettings(CClassicArchive& archive);

    CMwNodRef<CPlugShader> LeafShader;
    u32 LeafMaxCount = 100, LeafEmitterMaxCount = 20;
    // The values of each leaf lie between `Base - Random` and `Base + Random`.
    float LeafRadiusBase = 0.05f, LeafRadiusRandom = 0.03f;
    float LeafFallingSpeedBase = 1, LeafFallingSpeedRandom = 0.5f;
    float LeafOscillationPeriodBase = 0.5f, LeafOscillationPeriodRandom = 0.5f;
    float LeafOscillationAmplitudeBase = 1, LeafOscillationAmplitudeRandom = 1;
    float LeafAlphaSpeedMax = 4, LeafBetaSpeedlMax = 4;
    GmVec3 Wind;
    float RespawnPeriod = 3500; // the longest time that a leaf falls, in ms
    float FarZ = 50;
    float Curvature = 0.2f;

    std::vector<std::unique_ptr<SEmitter>> m_Emitters;
    std::vector<SLeaf> m_Leaves[CViewNumbers::kCount]; // for each view
    CViewNumbers m_Views;
};
