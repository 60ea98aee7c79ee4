#pragma once

#include "core/nod_link.h"
#include "scene/characters/animation/aim.h"
#include "scene/characters/animation/anim_char.h"
#include "scene/characters/animation/limbs.h"
#include "scene/manager.h"

// Animates the characters of a scene: turns their inputs into poses in every frame. The owners of the characters set
// the inputs.
class CSceneMgrAnim : public CSceneManager {
    MW_CLASS(CSceneMgrAnim, CSceneManager)

    // `forcedClipBinding` may be null, and is ignored if it belongs to another skeleton. `output` must last as long as
    // the character.
    SAnimChar* CreateAnimChar(CSceneAnimFileSkelBinding& binding, CSceneAnimFileSkelBinding* forcedClipBinding,
                              std::span<GmIso4> output, const SAnimCharInputs& inputs);
    void ResetAnimChar(SAnimChar& character);
    void DestroyAnimChar(SAnimChar*& character);
    std::span<const std::unique_ptr<SAnimChar>> GetAnimChars() const { return m_Chars; }

    void UpdateSim() override;
    void Update(u32 time, float dt); // `time` is in ms, `dt` in seconds
    const SAnimStats& GetStats() const { return m_Stats; }

    CMwNodLink<CHmsCollZone> CollZone; // where feet find the ground; UpdateSim takes the zone of the scene

    bool Active = true;
    bool FootGroundIKEnabled = true, FootWallIKEnabled = true;
    float EdClingOffsetDist = 0.4f, EdWaterOffset = 1.3f;
    bool EdVelFromPos = false;
    u32 EdVelFilterDelay = 0;
    bool EdForceNullInputSpeed = false;
    u32 WallJumpDuration = 500, WallJumpImpulseTopDuration = 30;
    float WallJumpHDist = 0.3f, WallJumpVDist = 0.2f;

private:
    void Debug() {}
    SAnimStepContext GetContext(SAnimChar& character, float dt);
    void Step(SAnimChar& character, u32 time, float dt);
    bool ApplyForcedClip(const SAnimStepContext& step, const SAnimChar& character, u32 time, SAnimFootFlags* flags);
    void ApplyLayers(SAnimStepContext& step, SAnimChar& character, SAnimFootFlags* flags);
    float ApplyBaseLayerAndGetLookFactor(SAnimStepContext& step, SAnimLayer& layer, SAnimFootFlags* flags);
    void ApplyLayer(const SAnimStepContext& step, SAnimLayer& layer);
    void MoveClipsAtWallOrWater(const SAnimStepContext& step, SAnimClipList& clips) const;
    bool BlendClips(const SAnimStepContext& step, const SAnimClipList& clips, SAnimPose& pose, SAnimTransformSum* root);
    void MakePoseFromSum(const CPlugSkel& skel);
    void WriteOutput(const SAnimStepContext& step, SAnimChar& character);

    std::vector<std::unique_ptr<SAnimChar>> m_Chars;
    SAnimStats m_Stats;

    // Buffers that the steps of all characters use, one after the other.
    std::vector<GmTransQuat> m_Pose, m_Samples;
    std::vector<GmIso4> m_Places;
    SAnimPose m_Sum;
    SAnimAimScratch m_Aim;
};
