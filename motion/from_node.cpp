/*
 * Finds or makes the motion for a node by testing its class. Motions are returned themselves,
 * models of particles get an emitter, and the rest goes through CreateTrack() to a player.
 * Whatever results is then tied to the owner.
 */
#include "motion/from_node.h"

#include "curve/keys_trans.h"
#include "motion/emitters/emitter_particles.h"
#include "motion/player.h"
#include "motion/tracks/light.h"
#include "motion/tracks/mobil_move.h"
#include "plug/shading/effects/particle_emitter.h"

static CMwNodRef<CMotionTrack> CreateTrack(CMwNod& nod)
{
    if (auto* const track = NodAs<CMotionTrack>(&nod)) return track;
    // Keys and light functions cannot be played directly, so each gets a new track that refers to
    // the given node.
    if (auto* const keys = NodAs<CFuncKeysTrans>(&nod)) {
        const CMwNodRef<CMotionTrackMobilMove> move = new CMotionTrackMobilMove;
        move->KeysTrans = keys;
        return move.Get();
    }
    if (nod.IsKindOf(ClassIdOf<CFuncLight>)) {
        const CMwNodRef<CMotionLight> light = new CMotionLight;
        light->FuncLight.SetNod(&nod);
        return light.Get();
    }
    return {};
}

CMwNodRef<CMotion> CreateMotionFromNode(SMotionSceneObject* owner, CMwNod* nod)
{
    CMwNodRef<CMotion> motion;
    if (!nod) return motion;
    if (auto* const given = NodAs<CMotion>(nod))
        motion = given;
    else if (auto* const model = NodAs<CPlugParticleEmitterModel>(nod)) {
        const CMwNodRef<CMotionEmitterParticles> emitter = new CMotionEmitterParticles;
        emitter->SetEmitterModel(model);
        motion = emitter.Get();
    } else if (const CMwNodRef<CMotionTrack> track = CreateTrack(*nod))
        motion = CreateMotionPlayer(owner, *track).Get();
    // This also reaches a motion that was passed in. A plain CMotion that still has another object
    // keeps that one.
    if (motion) motion->SetSceneObject(owner);
    return motion;
}
