/*
 * Turns the owner step by step: each run adds the turn between the value shown last and the
 * current one to whatever location the owner has. Start() takes over the current value first, or
 * the first run would also turn by what came before.
 */
#include "motion/tracks/mobil_rotate.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CMotionTrackMobilRotate) = {
    .ClassId = 0x08035000,
    .Factory = MwNew<CMotionTrackMobilRotate>,
    .Members = {
        VALUE(float, LoopAngle, GET(GetLoopDegrees), SET(SetLoopDegrees)),
        FIELD(Axe),
        FIELD(IsLeftMult),
        FIELD(RotationCenter),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.LoopAngle)},
        {0x001, kReadOnly, STORES(it.LoopAngle, it.Axe)},
        {0x002, kReadOnly, STORES(it.LoopAngle, it.Axe, it.IsLeftMult)},
        {0x003, kSaved, STORES(it.LoopAngle, it.Axe, it.IsLeftMult, it.RotationCenter)},
    },
};
// clang-format on

void CMotionTrackMobilRotate::Start()
{
    m_ShownValue = GetNormedValue();
    CMotionTrack::Start();
}

GmIso4 CMotionTrackMobilRotate::Turn(GmIso4 location, float loops) const
{
    const float angle = loops * LoopAngle;
    GmIso4 turn;
    if (Axe.x != 0) turn.RotateX(angle);
    if (Axe.y != 0) turn.RotateY(angle);
    if (Axe.z != 0) turn.RotateZ(angle);
    location.Transl -= RotationCenter;
    IsLeftMult ? location.MultRight(turn) : location.MultLeft(turn);
    // Each run builds on the result of the last, so rounding errors would add up without this.
    location.Orthonormalize();
    location.Transl += RotationCenter;
    return location;
}

void CMotionTrackMobilRotate::Run()
{
    SMotionSceneObject* const owner = GetOwnerInScene();
    if (!owner) return;
    const float value = GetNormedValue();
    // When the value wraps from 0.9 to 0.1, the step is -0.8 loops, which for a full circle ends
    // where +0.2 would.
    owner->SetLocation(Turn(owner->GetLocation(), value - std::exchange(m_ShownValue, value)));
}
