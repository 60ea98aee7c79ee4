#pragma once

#include "scene/characters/animation/anim_char.h"
#include "scene/characters/char_phy_state.h"
#include "scene/characters/char_vis_slots.h"
#include "scene/objects/recorded_states.h"
#include "scene/vis_item_flags.h"

class CHmsSolidVisCst_Dynamic;
class CSceneCharVisModelHandle;
struct SCharVisModelEntry;

// The values that the bits of SSceneCharVisState::VisFlags hold.
struct SCharVisFlags {
    explicit SCharVisFlags(const SSceneCharVisState& state) : Word(state.VisFlags) {}

    bool IsPulledByAttractor() const { return Word & 1 << 1; }
    bool ShowsTeamColors() const { return Word & 1 << 2; }
    bool HasStrongTeamColor() const { return Word & 1 << 3; }
    bool IsEvolving() const { return Word & 1 << 4; }
    bool IsSpeaking() const { return Word & 1 << 5; }
    u32 GetEvolutionIndex() const { return (Word >> 6 & 0xF) < 3 ? Word >> 6 & 0xF : 0; }
    u32 GetGroundSurfaceId() const { return (Word >> 10 & 0xFF) < 45 ? Word >> 10 & 0xFF : 0; }
    u32 GetLifeCounter() const { return Word >> 18 & 0xFF; } // changes when the character begins a new life
    u32 GetDisplayMode() const { return Word >> 28 & 7; }

    u32 Word;
};
inline bool IsDeactivated(u32 state)
{
    return state == u32(ECharPhyState::DeactivatedShot) || state == u32(ECharPhyState::Deactivated);
}

// The view through a character's eyes, which sways, kicks and zooms. Pos, Pitch and Yaw are relative to those of the
// character's state.
struct SCharVisViewOffset {
    GmVec3 Pos;
    float Pitch = 0, Yaw = 0, Roll = 0, Fov = 80, Scale = 1;
};

// Times are those of the scene in ms, 0 for never.
struct SCharVisTimes {
    u32 Jump = 0, Land = 0, Hurt = 0, Fire = 0, Taunt = 0, PointTo = 0;
};

// A character that a scene shows. The code that moves the character writes State before CSceneMgrCharVis::UpdateSim.
struct SCharVisInstance {
    enum ESound { Breathe, EvolutionInProgress, Gliding, Swimming, Attractor, SlideSurf, kSoundCount };
    enum EEmitter { Evolution, Weapon, DeactivatedShot, Deactivated, kEmitterCount };
    struct SHit {
        u32 Time = 0; // when the hit happened; 0 if this entry is free
        GmVec3 Direction;
    };

    explicit SCharVisInstance(CSceneMobil& mobil);
    u32 GetStateEvolutionIndex() const { return SCharVisFlags(State).GetEvolutionIndex(); }
    // Returns the place of a joint, relative to State.Pos and along the axes of the world. Returns null if there is no
    // such joint.
    const GmIso4* GetJoint(u16 joint) const;
    SAnimChar* GetAnimLink() const { return AnimManager ? AnimLink : nullptr; }
    void ReleaseAnimLink();

    SSceneCharVisState State;
    SSceneCharVisState Previous;        // the State of the last frame, with which UpdateSim compares the new one
    bool HasJumped = false;             // set this if State does not go on from the last one; UpdateSim clears it
    const CMwNodRef<CSceneMobil> Mobil; // the character's sounds are attached to this mobil
    CMwNodRef<CSceneCharVisModelHandle> ModelHandle;
    CMwNodRef<CPlugCharPhyModel> PhyModel;
    SCharVisModelEntry* Entry = nullptr;
    u32 AudioGroupId = 0xFFFFFFFF; // which of the audio groups for players the character belongs to
    // HasFakeShadow and HasShadow only count while the character is visible.
    SSceneVisItemFlags Display = { .HasFakeShadow = true, .HasShadow = true };
    bool IsShown = true;
    bool HidesGlowAndShield = false, HasTacticalTeamLight = false; // no code sets HasTacticalTeamLight

    u32 VisualId = 0xFFFFFFFF; // the id of the character's visual in the zone
    CHmsSolidVisCst_Dynamic* VisCst = nullptr;
    u32 VisualEvolutionIndex = 0xFFFFFFFF; // which of the model's Evolutions is shown
    CMwNodLink<CSceneMgrAnim> AnimManager; // the manager that owns AnimLink
    SAnimChar* AnimLink = nullptr;
    float VisMinY = 0, VisMaxY = 0;

    SCharVisTimes Times;
    u8 FireKind = 0;
    u32 DeactivatedTime = 0;
    SHit HurtRing[4];
    float RandomRoll = 0;
    float SmoothedSpeed = 0, SmoothedStrafe = 0;
    float ImmersionDepth = 0;

    float StepPhase = 0; // the progress of a pair of steps: at 0.5 the left foot comes down, at 1 the right one
    // When to play the sound that the body makes after a step, such as Sound_WalkBody; 0 if none is due.
    u32 BodySoundDueTime = 0;
    u32 LastBodyVariant = 0, LastImpactVariant = 0, LastBreathTime = 0;

    SCharVisViewOffset View, PrevView;
    // How much of PrevView is still shown: 1 when State.State has just changed, and then less and less.
    float ViewBlend = 0;
    GmVec3 JointOffset; // from the point of view to the right hand, along the axes of the world

    std::shared_ptr<SSceneBeam> AttractorVisual; // the beam to an attractor, null if there is none
    std::array<CCharSoundSlot, kSoundCount> Sounds;
    std::array<CCharEmitterSlot, kEmitterCount> Emitters;
    u32 ActiveIndex = 0; // the character's place in the manager's list

    std::vector<SSceneEvent> RecentEventsToRecord; // the events of the last second
};
