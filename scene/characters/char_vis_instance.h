#pragma once

#include "scene/characters/animation/anim_char.h"
#include "scene/characters/char_phy_state.h"
#include "scene/characters/char_vis_slots.h"
#include "scene/objects/recorded_states.h"
#include "scene/vis_item_flags.h"

class CHmsSolidVisCst_Dynamic;
class CSceneCharVisModelHandle;
struct SCharVisModelEntry;

// What the state of a character says about its look.
struct SCharVisFlags {
    explicit SCharVisFlags(const SSceneCharVisState& state) : Word(state.VisFlags) {}

    bool HasAttractor() const { return Word & 1 << 1; }
    bool HasSecondLook() const { return Word & 1 << 2; }
    bool HasStrongTeamColor() const { return Word & 1 << 3; }
    bool IsEvolving() const { return Word & 1 << 4; }
    bool IsSpeaking() const { return Word & 1 << 5; }
    u32 GetSkin() const { return (Word >> 6 & 0xF) < 3 ? Word >> 6 & 0xF : 0; }
    u32 GetGround() const { return (Word >> 10 & 0xFF) < 45 ? Word >> 10 & 0xFF : 0; } // its material
    u32 GetLifeCounter() const { return Word >> 18 & 0xFF; } // another one: the character has started anew
    u32 GetDisplayMode() const { return Word >> 28 & 7; }

    u32 Word;
};
inline bool IsDeactivated(u32 state)
{
    return state == u32(ECharPhyState::DeactivatedShot) || state == u32(ECharPhyState::Deactivated);
}

// How a character's own view sways, kicks and zooms, around its position.
struct SCharVisViewOffset {
    GmVec3 Pos;
    float Pitch = 0, Yaw = 0, Roll = 0, Fov = 80, Scale = 1;
};

// Times are those of the scene in ms, 0 for never.
struct SCharVisTimes {
    u32 Jump = 0, Land = 0, Hurt = 0, Fire = 0, Taunt = 0, PointTo = 0;
};

// A character that a scene shows. Whoever moves it writes its state, between the frames.
struct SCharVisInstance {
    enum ESound { Breathe, EvolutionInProgress, Gliding, Swimming, Attractor, SlideSurf, kSoundCount };
    enum EEmitter { Evolution, Weapon, DeactivatedShot, Deactivated, kEmitterCount };
    struct SHit {
        u32 Time = 0; // 0: free
        GmVec3 Direction;
    };

    explicit SCharVisInstance(CSceneMobil& mobil);
    u32 GetSkin() const { return SCharVisFlags(State).GetSkin(); }
    const GmIso4* GetJoint(u16 joint) const; // where it is, seen from the character; null for none
    SAnimChar* GetAnimLink() const { return AnimManager ? AnimLink : nullptr; }
    void ReleaseAnimLink();

    SSceneCharVisState State;
    SSceneCharVisState Previous;        // in the frame before
    const CMwNodRef<CSceneMobil> Mobil; // to which its sounds are attached
    CMwNodRef<CSceneCharVisModelHandle> ModelHandle;
    CMwNodRef<CPlugCharPhyModel> PhyModel;
    SCharVisModelEntry* Entry = nullptr;
    u32 Slot = 0xFFFFFFFF; // among the players, and among what the audio engine tells apart
    SSceneVisItemFlags Display = { .HasOcclusion = true, .HasShadow = true }; // while it is visible
    bool IsShown = true;
    bool IsLookSuppressed = false, HasTacticalLight = false; // as the game says

    u32 VisualId = 0xFFFFFFFF; // in the zone
    CHmsSolidVisCst_Dynamic* VisCst = nullptr;
    u32 Skin = 0xFFFFFFFF;                 // that the visual has
    CMwNodLink<CSceneMgrAnim> AnimManager; // to which the link belongs
    SAnimChar* AnimLink = nullptr;
    float VisMinY = 0, VisMaxY = 0;

    SCharVisTimes Times;
    u8 FireKind = 0;
    u32 DeactivatedTime = 0;
    SHit HurtRing[4];
    float RandomRoll = 0;
    float SmoothedSpeed = 0, SmoothedStrafe = 0;
    float ImmersionDepth = 0;

    float StepPhase = 0;   // of two steps: the left one at a half, the right one at the end
    u32 BodySoundTime = 0; // of the last step, if it is still to come
    u32 LastBodyVariant = 0, LastImpactVariant = 0, LastBreath = 0;

    SCharVisViewOffset View, PrevView;
    float ViewBlend = 0; // from 1, the view before the last change of state, to 0
    GmVec3 JointOffset;  // of the hand from the view

    std::shared_ptr<SSceneBeam> AttractorVisual; // while it hangs on one
    std::array<CCharSoundSlot, kSoundCount> Sounds;
    std::array<CCharEmitterSlot, kEmitterCount> Emitters;
    u32 ActiveIndex = 0; // in its manager's list

    std::vector<SSceneEvent> RecentEvents; // of the last second, for recordings
};
