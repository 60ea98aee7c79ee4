/*
 * Makes a motion from a node that describes one. Tracks go to a player, and keys or light
 * functions are first put into a new track. A model of particles gets an emitter, and a node that
 * fits none of these gives null.
 */
#include "motion/engine.h"

#include "curve/keys_trans.h"
#include "function/light.h"
#include "motion/emitters/emitter_particles.h"
#include "motion/player.h"
#include "motion/tracks/light.h"
#include "motion/tracks/mobil_move.h"
#include "plug/shading/effects/particle_emitter.h"

static CMwNodRef<CMotionTrack> MakeTrack(CMwNod& nod)
{
    // An existing track is used itself, not copied.
    if (nod.IsKindOf(ClassIdOf<CMotionTrack>)) return static_cast<CMotionTrack*>(&nod);
    if (nod.IsKindOf(ClassIdOf<CFuncKeysTrans>)) {
        auto* const track = new CMotionTrackMobilMove;
        track->KeysTrans = static_cast<CFuncKeysTrans*>(&nod);
        return track;
    }
    if (nod.IsKindOf(ClassIdOf<CFuncLight>)) {
        auto* const track = new CMotionLight;
        track->FuncLight = static_cast<CFuncLight*>(&nod);
        return track;
    }
    return nullptr;
}

CMwNodRef<CMotion> CMotionEngine::CreateMotionForNod(SMotionOwner* object, CMwNod& nod)
{
    if (const CMwNodRef<CMotionTrack> track = MakeTrack(nod)) return CreateMotionPlayer(object, *track).Get();
    if (!nod.IsKindOf(ClassIdOf<CPlugParticleEmitterModel>)) return nullptr;
    auto* const emitter = new CMotionEmitterParticles;
    emitter->SetEmitterModel(static_cast<CPlugParticleEmitterModel*>(&nod));
    // The emitter gets its object here, while a player gets it through CreateMotionPlayer().
    emitter->SetSceneObject(object);
    return emitter;
}
