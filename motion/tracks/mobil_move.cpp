#include "motion/tracks/mobil_move.h"

#include "core/chunk_rows.h"
#include "curve/keys_path.h"
#include "hms/item.h"

// clang-format off
MW_CLASS_TABLE(CMotionTrackMobilMove) = {
    .ClassId = 0x08039000,
    .Factory = MwNew<CMotionTrackMobilMove>,
    .Members = {
        NODE(KeysTrans, CFuncKeysTrans),
        FIELD(IsAbsolute),
        ACTION(BuildChordLengthParametrization),
        VALUE(float, ParametrizationDistMax, GET(GetDistMax), SET(SetDistMax)),
    },
    .Chunks = {{0x000, kSaved, STORES(it.KeysTrans)}},
};
// clang-format on

// Returns `step`, repeated `times` times. If `times` is negative, the steps lead back.
static GmIso4 Repeat(GmIso4 step, s32 times)
{
    if (times < 0) step.Invert();
    u32 count = u32(std::abs(s64(times)));
    GmIso4 whole;
    for (; count != 0; count >>= 1) {
        if (count & 1) whole.MultLeft(step);
        step.MultLeft(GmIso4(step)).Orthonormalize();
    }
    return whole;
}

bool CMotionTrackMobilMove::HasKeys() const { return KeysTrans && KeysTrans->GetKeyCount() > 0; }

std::optional<float> CMotionTrackMobilMove::GetPeriod() const
{
    if (!KeysTrans) return {};
    return HasKeys() ? KeysTrans->Track.GetLastTime() - KeysTrans->Track.GetFirstTime() : 1;
}

// Returns where the object is on the way at `value`, from 0 to 1. If the keys have rotations, the object goes straight
// from key to key, and takes their rotations. Otherwise it follows a curve, keeps the up axis of `location`, and turns
// about this axis to look along the curve. Where the curve has no direction, or runs along the axis, the object keeps
// the whole rotation of `location`.
GmIso4 CMotionTrackMobilMove::Evaluate(float value, GmIso4 location)
{
    const float time = KeysTrans->Track.GetFirstTime() + value * *GetPeriod();
    if (const auto* const poses = NodAs<CFuncKeysTransQuat>(KeysTrans.Get())) {
        GmTransQuat pose;
        poses->Evaluate(time, &pose, &m_KeyHint);
        return location.SetFromTransQuat(pose);
    }
    const CFuncKeysTrans::SPoint point = KeysTrans->Evaluate(time, EFuncTransInterp::Cubic, &m_KeyHint);
    const GmVec3 up = location.GetAxisY();
    if (Cross(up, point.Velocity).Normalize()) location.SetFromUpDir(up, point.Velocity);
    location.Transl = point.Position;
    return location;
}

GmIso4 CMotionTrackMobilMove::GetKeyLocation(size_t key) const
{
    return GmIso4().SetFromTransQuat(KeysTrans->Track.Keys[key].GetPose());
}

void CMotionTrackMobilMove::Start()
{
    if (HasKeys()) m_LastWayLocation = Evaluate(GetNormedValue(), m_LastWayLocation);
    m_LastWrapCount = GetTotalWrapCount();
    CMotionTrack::Start();
}

void CMotionTrackMobilMove::Run()
{
    SMotionSceneObject* const owner = GetOwner();
    if (!owner || !HasKeys()) return;
    if (!IsAbsolute) return MoveByStepSinceLastRun(*owner);
    const float value =
        m_ValueByDistance ? m_ValueByDistance->Evaluate(GetNormedValue(), &m_DistanceHint) : GetNormedValue();
    owner->SetLocation(Evaluate(value, owner->GetLocation()));
}

// Moves the owner by as much as the way has advanced since the last call, so that the owner goes on from wherever it
// stands. When the value wraps, the next copy of the way begins where the last one has ended.
void CMotionTrackMobilMove::MoveByStepSinceLastRun(SMotionSceneObject& owner)
{
    const GmIso4 location = Evaluate(GetNormedValue(), m_LastWayLocation);
    GmIso4 step = location;
    if (const s32 wraps = s32(GetTotalWrapCount() - std::exchange(m_LastWrapCount, GetTotalWrapCount())))
        step.MultLeft(Repeat(GetKeyLocation(0).Invert().MultLeft(GetKeyLocation(KeysTrans->GetKeyCount() - 1)), wraps));
    step.MultLeftInverse(std::exchange(m_LastWayLocation, location));
    if (CHmsItem* item = owner.GetItem()) item->ApplyLocalTransform(step);
}

void CMotionTrackMobilMove::BuildChordLengthParametrization()
{
    if (!KeysTrans) return;
    m_ValueByDistance = nullptr;
    std::vector<CFuncKeysTrans::SSample> samples;
    const bool hasTurns = KeysTrans->IsKindOf(ClassIdOf<CFuncKeysTransQuat>);
    const EFuncTransInterp interp = hasTurns ? EFuncTransInterp::Linear : EFuncTransInterp::Cubic;
    const float length = KeysTrans->GetLength(interp, s_ParametrizationDistMax, &samples), duration = *GetPeriod();
    if (!(length > 1e-5f && duration > 0)) return;
    // Each sample is the beginning of a piece of the way, so the end of the way has to be added.
    samples.push_back({ length, KeysTrans->Track.GetLastTime() });
    m_ValueByDistance = new CFuncKeysReal;
    for (const auto& [distance, time] : samples)
        m_ValueByDistance->AppendKey({ distance / length, (time - KeysTrans->Track.GetFirstTime()) / duration });
}
