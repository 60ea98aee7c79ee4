#pragma once

#include "core/nod_link.h"
#include "core/ref_buffer.h"
#include "scene/characters/char_phy_preset.h"

struct SHmsCollItem;

// A character as a physical body: its inputs and its state.
struct SCharPhyRecord {
    // The player's inputs in the last steps: 0 to 255 stand for -1 to 1. Head is the index after the newest input.
    struct SWishMoves {
        static constexpr u32 kMaxCount = 200;
        struct SWish {
            u8 Walk, Strafe;
        };
        static float Decode(u8 byte) { return float(byte) / 255 * 2 - 1; }

        void Add(float walk, float strafe);
        const SWish& GetWishByAge(u32 age) const { return Wishes[(Head + kMaxCount - 1 - age) % kMaxCount]; }

        std::array<SWish, kMaxCount> Wishes;
        u32 Head = 0, Count = 0;
    };
    static constexpr u8 kNoGround = 255;

    u8 PresetIndex = 0;
    SCharPhyInput Input;
    SCharPhyState State;
    float FilteredWalk = 0, FilteredStrafe = 0;
    u8 GroundMaterialId = kNoGround;
    float ImmersionDepth = 0;
    SWishMoves WishMoveHistory;
};

// The characters of a scene as physical bodies: the values that follow from their models, and a record for each
// character. The manager only keeps the records: it does not move the characters.
class CSceneMgrCharPhy : public CMwNod {
    MW_CLASS(CSceneMgrCharPhy, CMwNod)

    static constexpr u32 kMaxRecords = 50;

    // What characters collide with. Groups count from 1. No code obeys these values so far.
    struct SCollisionParams {
        u32 UnusedWords[2] = {};
        u32 GroupA = 0, GroupB = 0;
        u32 GroupMaskA = 0, GroupMaskB = 0; // computed by Init from the groups
        bool PvPCollisions = true;
    };
    struct SInit {
        CMwRefBuffer* Library = nullptr; // one list for each model: see SelectModelVersion
        CHmsCollZone* CollZone = nullptr;
        SCollisionParams Collision = {};
        std::span<const GmVec3> StaticSphereCenters = {}; // centres of static spheres of radius 1 in CollZone
        u32 StepMs = 25;
        std::span<const SCharJumpTarget> JumpTargets = {};
        CFastString ServerVersionBuild = {};
    };

    ~CSceneMgrCharPhy() override { Shutdown(); }
    void Init(const SInit& init);
    void Shutdown();
    void BuildPresets();
    // Returns the version of a model that servers of the given build use, because older builds had other models. With
    // `useLatest`, returns the newest version. Returns null if `entry` has no models.
    static CPlugCharPhyModel* SelectModelVersion(const CFastString& serverBuild, bool useLatest,
                                                 const CMwRefBuffer& entry);

    SCharPhyRecord* CreateRecord(); // null if there are kMaxRecords already
    void DestroyRecord(SCharPhyRecord*& record);
    const std::vector<std::unique_ptr<SCharPhyRecord>>& GetRecords() const { return m_Records; }

    CFastString ServerVersionBuild;
    CMwNodRef<CMwRefBuffer> CharPhyModelLibrary;
    bool CinematicAutoTrigger = false;
    float LocalYawPitchSmoothing = 0, NetworkYawPitchSmoothing = 0;
    bool PvPCollisions = true;
    CFastBuffer<float> FilterInputRemoveCommutationsParams;

    std::vector<SCharPhyPreset> Presets; // one for each entry of the library
    SCollisionParams CollisionParams;
    bool FilterEnabled = false;
    bool UseLatestVersion = false;
    u32 CurrentPreset = 0;
    u32 SimTime = 0; // the clock of the simulation, in ms; the code that moves the characters must set it
    u32 SimStepMs = 25;

private:
    std::vector<std::unique_ptr<SCharPhyRecord>> m_Records;
    std::vector<SCharJumpTarget> m_JumpTargets;
    CMwNodLink<CHmsCollZone> m_CollZone;
    std::vector<SHmsCollItem*> m_SphereItems;
};
