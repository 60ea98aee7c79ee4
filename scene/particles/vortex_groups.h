#pragma once

#include "scene/particles/group.h"

// Whirling smoke. The air turns around lines that are called filaments, and takes along the smoke and the filaments.

// The filaments of all groups, as they are in one frame.
struct SSceneVortexField {
    struct SSegment {
        GmVec3 Middle, Swirl; // `Swirl` points along the segment; the longer `Swirl` is, the faster the air turns
        float InverseSquaredCore;
    };
    struct SFilament {
        GmVec3 Center;
        float SquaredReach;
        // The index behind the filament's last segment. The segments of a filament follow those of the filament before.
        size_t EndSegment;
    };
    GmVec3 GetVelocity(const GmVec3& point) const; // the velocity of the air, in metres a second

    std::vector<SSegment> Segments;
    std::vector<SFilament> Filaments;
};

struct SSceneVortexParticle : SSceneParticleLife {
    GmVec3 Position;
    GmColor Color;
};

class SSceneVortexParticles : public SSceneParticleRing<SSceneVortexParticle> {
public:
    SSceneVortexParticles(CPlugParticleEmitterSubModel& model, u32 seed);
    void MoveOneStep(const SSceneVortexField& field, u32 time);

private:
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    u32 DrawParticles(u32 time) override;

    CPlugVisualSprite& m_Sprites;
};

struct SSceneVortexFilament : SSceneParticleLife {
    struct SSegment {
        GmVec3 Middle, Direction; // `Direction` is 0 if the segment has no length
        float Length = 1, Core = 0;
    };
    void UpdateSegments(); // to be called after the points of the filament have moved

    std::array<GmVec3, 6> Points;
    std::array<SSegment, 5> Segments;
};

class SSceneVortexFilaments : public SSceneParticleRing<SSceneVortexFilament> {
public:
    SSceneVortexFilaments(CPlugParticleEmitterSubModel& model, u32 seed);
    void AddTo(SSceneVortexField& field, u32 time);
    void MoveOneStep(const SSceneVortexField& field, u32 time);

private:
    u32 WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32* seed) override;
    u32 DrawParticles(u32 time) override;

    CPlugVisualIndexedLines& m_Lines;
    CPlugVisualSprite& m_SegmentSprites;
};

// Moves smoke and filaments as far as they go in 25 ms, however long ago the last call was.
void MoveVortexGroupsOneStep(std::span<const std::unique_ptr<SSceneParticleGroup>> groups, u32 time);
