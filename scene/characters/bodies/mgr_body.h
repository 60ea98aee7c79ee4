#pragma once

#include "core/nod_link.h"
#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/character/body_graph.h"
#include "scene/characters/bodies/body_vis_params.h"
#include "scene/characters/toy_character.h"
#include "scene/manager.h"
#include "scene/objects/recorded_states.h"

class CSceneMgrBulletPhy;
struct SHmsCollItem;
struct SSceneGun;
class GmSurf;

// A player whom the bodies can see and shoot at.
struct SBodyTarget {
    GmVec3 Pos;
    u32 Id;
};

// A character that the computer moves. It plays the clips of a spot on the map, and then walks along a path to another
// spot. The spots lie at the vertices of a CPlugBodyGraph, and the paths are its edges.
struct SBody {
    struct SPose {
        GmVec3 Pos, Vel;
        float Yaw = 0, Pitch = 0;
    };
    enum EPhase : u32 { Enter, In, Exit, Walking };

    u32 Id = 0;
    s32 LastReachedVertex = 0;
    s32 HalfEdge = -1; // the half-edge on which the body walks; -1: it does not walk
    EPhase Phase = In;
    float TimeInPhase = 0; // in ms: how much of `Phase`, or of the way along the path, is over
    // The clip that the body plays, as an index in the BakedClips of the animation file, and the time when it began.
    // While the body walks, Clip is kNoAnimIndex.
    u32 Clip = kNoAnimIndex, ClipStart = 0;
    SPose Pose, PrevPose; // where the body was after the last step, and after the one before

    bool HasTarget = false, SeesTarget = false;
    SBodyTarget Target = {};
    u32 LastSeenTime = 0;
    u32 DistanceBand = 3; // how far the target is: from 1, near, to 3, far
    u32 Ammo = 0;

    CMwNodRef<CSceneToyCharacter> Toy; // the character that shows the body in the scene
    std::shared_ptr<const GmSurf> Shape;
    SHmsCollItem* CollItem = nullptr; // the body's item in the collision zone
    SSceneGun* Gun = nullptr;
};

// Characters that walk the graph of a map by themselves, and shoot at the players whom they see. There is never more
// than one: Simulate only creates a body if there is none.
class CSceneMgrBody : public CSceneManager {
    MW_CLASS(CSceneMgrBody, CSceneManager)

    struct SInit {
        CSceneMgrBulletPhy* BulletMgr = nullptr; // without it the bodies have no guns
        CHmsCollZone* CollZone = nullptr;
        CPlugCharPhyModel* PhyModel = nullptr;
        CSceneBodyVisParams* VisParams = nullptr; // without them the bodies are neither visible nor solid
        CPlugBodyGraph* Graph = nullptr;
        CPlugAnimFile* AnimFile = nullptr;              // contains the clips of the spots
        CFastBuffer<SPlugAnimPhasedClipRef> Spots = {}; // the SpotIndex of a vertex is an index in this list
    };
    ~CSceneMgrBody() override;
    void Init(const SInit& init);
    void Detach() override;

    void StartBodies();
    void StopBodies();
    void Simulate(u32 now, u32 step, std::span<const SBodyTarget> players);
    void UpdateSim() override; // shows the bodies at places between those of the last two steps
    std::span<const std::unique_ptr<SBody>> GetBodies() const { return m_Bodies; }
    CPlugBodyGraph* GetGraph() const { return m_Graph.Get(); }
    const SPlugAnimPhasedClipRef* FindSpot(s32 vertex) const; // null if the vertex has no spot

    u32 BulletModelIndex = 1, MaxAmmo = 4;
    float SightScope0 = 5, SightScope1 = 12, SightScope2 = 25, SightScope3 = 40;
    u32 ShotDelay = 500, ReloadDelay = 2500;
    u32 DurationTargetKeptInMemory = 3000;
    float EyesHeight = 1.8f;
    u32 InitialRandSeed = 42;
    // Tools can set SimultaneousBodies, InitialLifePoints and DistToPathForVictor, but nothing uses them.
    u32 SimultaneousBodies = 32, InitialLifePoints = 1;
    float SpeedCoeff = 0.5f;
    float DistToPathForVictor = 1;

private:
    static constexpr u32 kMaxAmmoLimit = 7, kNever = 0xFFFFFFFF;

    void SpawnBody();
    void RemoveBody(SBody& body);
    void Advance(SBody& body, u32 now, float ms);
    bool ChooseNextPhase(SBody& body); // sets the body's next phase; returns false if there is none
    bool HasSingleClip(s32 vertex) const;
    float GetDuration(const SBody& body) const;
    void EnterPhase(SBody& body, SBody::EPhase phase, u32 startTime);
    void UpdatePose(SBody& body, float elapsedSeconds) const;
    bool CanSee(const SBody& body, const SBodyTarget& player) const;
    void UpdateTarget(SBody& body, u32 now, std::span<const SBodyTarget> players) const;
    void UpdateGun(SBody& body, u32 now);
    void OnZoneEnds(CMwNod*); // clears the bodies' collision items, which are gone with the zone

    CMwNodLink<CSceneMgrBulletPhy> m_BulletMgr;
    CMwNodWatch<CHmsCollZone> m_CollZone{ MwBind<&CSceneMgrBody::OnZoneEnds, CMwNod*>(*this) };
    CMwNodRef<CPlugCharPhyModel> m_PhyModel;
    CMwNodRef<CSceneBodyVisParams> m_VisParams;
    CMwNodRef<CPlugBodyGraph> m_Graph;
    CMwNodRef<CPlugAnimFile> m_AnimFile;
    CFastBuffer<SPlugAnimPhasedClipRef> m_Spots;

    std::vector<std::unique_ptr<SBody>> m_Bodies;
    bool m_IsRunning = false;
    u32 m_CurrentRandSeed = 42;
    u32 m_LastSimTime = kNever, m_LastStepMs = 0;
};
