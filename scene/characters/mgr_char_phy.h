#pragma once

#include "core/nod_link.h"
#include "core/ref_buffer.h"
#include "scene/characters/char_phy_preset.h"

struct SHmsCollItem;

// A character that the simulation moves.
struct SCharPhyRecord {
    // What the stick asked for in the last steps, the newest at the head: 0 to 255 stand for -1 to 1.
    struct SWishMoves {
        static constexpr u32 kCount = 200;
        struct SWish {
            u8 Walk, Strafe;
        };
        static float Decode(u8 byte) { return float(byte) / 255 * 2 - 1; }

        void Add(float walk, float strafe);
        const SWish& GetNewest(u32 age) const { return Wishes[(Head + kCount - 1 - age) % kCount]; }

        std::array<SWish, kCount> Wishes;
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

// The characters of a scene as bodies that move: what their models come to, and the state of each. The game moves them.
class CSceneMgrCharPhy : public CMwNod {
    MW_CLASS(CSceneMgrCharPhy, CMwNod)

    static constexpr u32 kMaxRecords = 50;

    // The first two words are the game's; groups count from 1.
    struct SCollisionParams {
        u32 Words[2] = {};
        u32 GroupA = 0, GroupB = 0;
        u32 GroupMaskA = 0, GroupMaskB = 0; // found by Init
        bool PvPCollisions = true;
    };
    struct SInit {
        CMwRefBuffer* Library = nullptr; // of lists: the versions of each model
        CHmsCollZone* CollZone = nullptr;
        SCollisionParams Collision = {};
        std::span<const GmVec3> Spheres = {}; // of radius 1, that stand in the zone for good
        u32 StepMs = 25;
        std::span<const SCharJumpTarget> JumpTargets = {};
        CFastString ServerVersionBuild = {};
    };

    ~CSceneMgrCharPhy() override { Shutdown(); }
    void Init(const SInit& init);
    void Shutdown();
    void BuildPresets();
    // Servers of other builds play by the versions of their time. Null for an entry that holds no model.
    static CPlugCharPhyModel* SelectModelVersion(const CFastString& build, bool useLatest, const CMwRefBuffer& entry);

    SCharPhyRecord* CreateRecord(); // null once there are enough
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
    u32 SimTime = 0; // the clock of the simulation, in ms
    u32 SimStepMs = 25;

private:
    std::vector<std::unique_ptr<SCharPhyRecord>> m_Records;
    std::vector<SCharJumpTarget> m_JumpTargets;
    CMwNodLink<CHmsCollZone> m_CollZone;
    std::vector<SHmsCollItem*> m_SphereItems;
};
