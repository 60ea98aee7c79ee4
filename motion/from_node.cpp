#include "motion/from_node.h"

#include "curve/keys_trans.h"
#include "motion/emitters/emitter_particles.h"
#include "motion/player.h"
#include "motion/tracks/light.h"
#include "motion/tracks/mobil_move.h"
#include "plug/shading/effects/particle_emitter.h"

static CMwNodRef<CMotionTrack> CreateTrack(CMwNod& nod)
{
    if (nod.IsKindOf(ClassIdOf<CMotionTrack>)) return static_cast<CMotionTrack*>(&nod);
    if (nod.IsKindOf(ClassIdOf<CFuncKeysTrans>)) {
        const CMwNodRef<CMotionTrackMobilMove> move = new CMotionTrackMobilMove;
        move->KeysTrans = static_cast<CFuncKeysTrans*>(&nod);
        return move.Get();
    }
    if (nod.IsKindOf(ClassIdOf<CFuncLight>)) {
        const CMwNodRef<CMotionLight> light = new CMotionLight;
        light->FuncLight.SetNod(&nod);
        return light.Get();
    }
    return {};
}

CMwNodRef<CMotion> CreateMotionFromNode(SMotionOwner* owner, CMwNod* nod)
{
    CMwNodRef<CMotion> motion;
    if (!nod) return motion;
    if (nod->IsKindOf(ClassIdOf<CMotion>))
        motion = static_cast<CMotion*>(nod);
    else if (nod->IsKindOf(ClassIdOf<CPlugParticleEmitterModel>)) {
        const CMwNodRef<CMotionEmitterParticles> emitter = new CMotionEmitterParticles;
        emitter->SetEmitterModel(static_cast<CPlugParticleEmitterModel*>(nod));
        motion = emitter.Get();
    } else if (const CMwNodRef<CMotionTrack> track = CreateTrack(*nod))
        motion = CreateMotionPlayer(owner, *track).Get();
    if (motion) motion->SetSceneObject(owner);
    return motion;
}
