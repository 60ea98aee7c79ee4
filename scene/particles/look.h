#pragma once

#include "hms/arrays.h"
#include "plug/shading/effects/particle_emitter.h"

// How particles look in the course of their life. `ratio` is the part of the life that is over, from 0 to 1.

struct SSceneParticleSize {
    float x = 0, y = 0;
};
SSceneParticleSize ParticleEvalSize(const CPlugParticleEmitterSubModel& model, SSceneParticleSize atBirth, float ratio);

// Returns the colour of a particle, with its opacity in the last component. A negative `hue` changes nothing.
GmVec4 ParticleEvalColor(const CPlugParticleEmitterSubModel& model, const GmColor& atBirth, float hue, float opacity,
                         float ratio);
GmColor ParticleSetHue(const GmColor& color, float hue);
GmVec4 ParticleSetHueFullValue(const GmColor& color, float hue); // the brightness of `color` becomes the opacity
GmColor ParticleGetHueCode(float hue);                           // returns a colour from which shaders take the hue

CHmsLightArray::SBall ParticleEvalLight(const CPlugParticleEmitterSubModel& model, const GmVec3& position,
                                        const GmVec4& color, float hue, float ratio);

s32 ParticleAtlasIndex(const CPlugParticleEmitterSubModel& model, u32 age, s32 base); // `age` is in ms
