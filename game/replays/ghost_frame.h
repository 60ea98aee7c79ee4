#pragma once

#include "core/id.h"
#include "game/replays/ghost_samples.h"
#include "scene/objects/recorded_states.h"

class CGameGhost;

// The version in which a ghost's samples were written, and the names of the bullet models, which the samples only call
// by their numbers. The ghost keeps both beside the samples.
struct SGameGhostRecordFormat {
    static constexpr u32 kMajor = 3, kMinor = 9;
    static constexpr u8 kUnknownBulletModel = 255;

    void SetFromBulletModels(std::span<const CMwId> bulletModels);
    void Archive(CClassicArchive& archive);
    void ReadFromGhost(const CGameGhost& ghost);
    void WriteToGhost(CGameGhost& ghost);

    // Prepares RemapBulletModel, which turns the ghost's index of a bullet model into the index of this model in
    // `sceneBulletModels`, or into kUnknownBulletModel.
    void BuildRemap(std::span<const CMwId> sceneBulletModels);
    u8 RemapBulletModel(u32 recordedBulletModel) const
    {
        return recordedBulletModel < m_BulletModelRemap.size() ? m_BulletModelRemap[recordedBulletModel]
                                                               : kUnknownBulletModel;
    }

    u32 Major = kMajor, Minor = kMinor;
    std::vector<CMwId> BulletModels;

private:
    std::vector<u8> m_BulletModelRemap;
};

// A sample of a ghost: the states of one player at one moment, and what has happened since the sample before.
struct SGameGhostFrame {
    void Clear();
    void SetPlayer(u8 player);
    void AddTime(s32 offset);
    void SetTint(const GmVec2& hues);
    void Remap(const SGameGhostRecordFormat& format);
    void Archive(CClassicArchive& archive, const SGameGhostRecordFormat& format);

    // SampleAt computes what a ghost shows at `nowNs`, which may lie between two samples. The events are those since
    // the last call, so that each event is shown once. `lastNs` keeps the time of that call: pass the same variable
    // each time, and set it to kUnset before the first call.
    static constexpr s64 kUnset = std::numeric_limits<s64>::min();
    void SampleAt(const SGhostSamples& samples, const SGameGhostRecordFormat& format, s64 nowNs, s64* lastNs);

    void ReadSample(const SGhostSamples& samples, u32 index, const SGameGhostRecordFormat& format);

    std::vector<SSceneCharVisState> Characters;
    std::vector<SSceneLocatedState> Guns;
    std::vector<SSceneTimedState> Bullets;
    SSceneTypedEventList CharacterEvents{ SSceneTypedEventList::Characters };
    SSceneTypedEventList ShotEvents{ SSceneTypedEventList::Shots };

private:
    bool HasStartedAnew(const SGameGhostFrame& next, float seconds) const;
    void Blend(const SGameGhostFrame& next, float factor);
};

// The id of a record contains the number of the player to whom the record belongs.
constexpr u8 GetRecordPlayer(u32 id) { return u8(id >> 20); }
constexpr u32 WithRecordPlayer(u32 id, u8 player) { return (id & ~0xFF00000u) | u32(player) << 20; }
