/*
 * Moves a camera along a smooth curve through its keys. RebuildPath caches the curve and a
 * weighted length for each span; GetKeyAt and EvenOutSpeed call it first whenever IsPathDirty is
 * set, since they would otherwise work with old positions. GetKeyAt takes the position from the
 * curve and the angles from a spline of quaternions, while EvenOutSpeed uses the lengths to spread
 * the inner keys over time.
 */
#include "game/clips/cameras/camera_path.h"

#include "core/chunk_rows.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockCameraPath) = {
    .ClassId = 0x030A1000,
    .Factory = MwNew<CGameCtnMediaBlockCameraPath>,
    .Members = {
        FIELD(IsPathDirty),
        NODE(Path, CFuncKeysTrans, .Access = kRead),
        FIELD(Lengths, .Access = kRead),
        FIELD(CurveLength, .Access = kRead),
        FIELD(TotalWeight, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveKeys(archive, 0u))},
        {0x001, kReadOnly, RUNS(it.ArchiveKeys(archive, 1u))},
        {0x002, kReadOnly, RUNS(it.ArchiveKeys(archive, 2u))},
        {0x003, kSaved, VERSIONED(3, it.ArchiveKeys(archive, version))},
    },
};
// clang-format on

void SMediaPathKey::Archive(CClassicArchive& archive, u32 format)
{
    DoFields(archive, Time, Value.Pos, Value.Pitch, Value.Yaw, Value.Roll, Value.Fov);
    if (format >= 3) DoFields(archive, Value.NearZ);
    DoFields(archive, UseAnchorOrientation);
    DoGhostIndex(archive, Anchor, format == 1);
    DoFields(archive, IsAnchorVisible);
    DoGhostIndex(archive, Target, format == 1);
    DoFields(archive, Value.TargetPos, Weight, Orientation);
    const GmQuat& q = Orientation;
    const float length = q.w * q.w + q.x * q.x + q.y * q.y + q.z * q.z;
    // `length` is the squared length, which is 1 for a valid rotation. A quaternion of zeros gives
    // 0 and is replaced; the negated comparison catches NaN as well.
    if (!archive.IsWriting && !(std::fabs(length - 1) < 0.01f)) UpdateOrientation();
}

void SMediaPathKey::Transform(const SMediaPlacement& place)
{
    Value.Pos.MultIso4(place.GetLocation());
    Value.Pitch += place.Angles.x;
    Value.Yaw += place.Angles.y;
    Value.Roll += place.Angles.z;
    // GetKeyAt blends Orientation and not the angles, so it has to follow every change of them.
    UpdateOrientation();
}

static float GetWeight(const SMediaPathKey& key) { return key.Weight > 0 && IsRealValid(key.Weight) ? key.Weight : 1; }

// Returns how much yaw, pitch and roll of two keys differ in all, in degrees, or 0 if one of them looks at a target.
static float GetTurn(const SCameraTrackKey& a, const SCameraTrackKey& b)
{
    if (a.Target != a.kNobody || b.Target != b.kNobody) return 0;
    const float radians = std::fabs(a.Value.Yaw - b.Value.Yaw) + std::fabs(a.Value.Pitch - b.Value.Pitch) +
                          std::fabs(a.Value.Roll - b.Value.Roll);
    return radians * 180 / kPi;
}

void CGameCtnMediaBlockCameraPath::RebuildPath() const
{
    IsPathDirty = false;
    const CFastBuffer<SMediaPathKey>& keys = Keys.Keys;
    if (keys.empty()) return;
    Path->ClearKeys();
    TotalWeight = CurveLength = 0;
    for (const SMediaPathKey& key : keys) {
        // The curve runs over key indices, not seconds: place 2.3 lies three tenths of the way
        // from key 2 to key 3. GetPositionAt relies on this.
        Path->AppendKey({ .Time = float(Path->GetKeyCount()), .Trans = key.Value.Pos });
        TotalWeight += GetWeight(key);
    }
    Lengths.resize(keys.size() - 1);
    u32 hint = 0;
    for (u32 i = 0; i < Lengths.size(); ++i) {
        constexpr u32 kChordCount = 10;
        float length = 0;
        GmVec3 from = keys[i].Value.Pos;
        // Ten straight chords stand in for the length of the curve.
        for (u32 chord = 1; chord <= kChordCount; ++chord) {
            const float place = float(i) + float(chord) / kChordCount;
            const GmVec3 to = Path->Evaluate(place, EFuncTransInterp::Cubic, &hint).Position;
            length += Length(to - from);
            from = to;
        }
        const float turn = s_OrientWeight * GetTurn(keys[i], keys[i + 1]);
        // A turn counts as extra way where the camera hardly moves, so that it still gets time. It
        // counts in full at length 0 and fades out linearly: if turn * s_OrientWeightDist is 40, a
        // length of 10 adds three quarters of the turn.
        if (turn > 0) length += std::max(0.f, 1 - length / (turn * s_OrientWeightDist)) * turn;
        // Heavier keys shorten the span and so speed up the camera there: a length of 20 becomes
        // 10 for weights 1 and 1, but 5 for weights 1 and 3.
        Lengths[i] = length / (GetWeight(keys[i]) + GetWeight(keys[i + 1]));
        CurveLength += Lengths[i];
    }
}

GmVec3 CGameCtnMediaBlockCameraPath::GetPositionAt(const SKeySpan& span) const
{
    const CFastBuffer<SMediaPathKey>& keys = Keys.Keys;
    // Two keys, or a path with almost no length, are joined by a straight line instead.
    if (keys.size() >= 3 && CurveLength >= 1e-5f)
        return Path->Evaluate(float(span.Prev) + span.Factor, EFuncTransInterp::Cubic).Position;
    const SMediaPathKey &a = keys[span.Prev], &b = keys[span.Next];
    return a.Value.Pos + (b.Value.Pos - a.Value.Pos) * span.Factor;
}

void CGameCtnMediaBlockCameraPath::EvenOutSpeed()
{
    if (GetKeyCount() < 3) return;
    if (IsPathDirty) RebuildPath();
    if (!(CurveLength >= 1e-5f)) return;
    const float start = GetStart(), seconds = GetEnd() - start;
    float way = 0;
    for (u32 i = 1; i + 1 < GetKeyCount(); ++i) {
        way += Lengths[i - 1];
        // The first and last key keep their times. With lengths 1, 3 and 4 over 10 seconds from 0,
        // the inner keys move to 1.25 and 5.
        Keys.SetKeyTime(i, start + seconds * way / CurveLength);
    }
}

SMediaPathKey CGameCtnMediaBlockCameraPath::GetKeyAt(float time) const
{
    if (IsPathDirty) RebuildPath();
    SMediaPathKey key;
    if (Keys.GetInterpolation(time, &m_Span)) {
        const CFastBuffer<SMediaPathKey>& keys = Keys.Keys;
        const SMediaPathKey &a = keys[m_Span.Prev], &b = keys[m_Span.Next];
        const float t = m_Span.Factor;
        key = t >= 1 ? b : a;
        // Keys with different ties are not blended; the view of the earlier one holds until the
        // next.
        if (t > 0 && t < 1 && AreTiedAlike(a, b)) {
            using V = SCameraTrackKey::SValue;
            BlendMembers<&V::Fov, &V::NearZ, &V::TargetPos>(key.Value, a.Value, b.Value, t);
            key.Value.Pos = GetPositionAt(m_Span);
            // At the ends of the track the outermost key stands in for its missing neighbour. With
            // 3 keys, the span from 0 to 1 uses keys 0 and 2 around it.
            const SMediaPathKey& before = keys[std::max(m_Span.Prev, 1u) - 1];
            const SMediaPathKey& after = keys[std::min<size_t>(m_Span.Next + 1, keys.size() - 1)];
            key.Orientation.SquadSegment(before.Orientation, a.Orientation, b.Orientation, after.Orientation, t);
            const GmVec3 angles = key.Orientation.GetEuler();
            // GetEuler puts yaw in x and pitch in y, the reverse of the Angles in Transform.
            key.Value.Yaw = angles.x, key.Value.Pitch = angles.y, key.Value.Roll = angles.z;
        }
    }
    key.Time = time;
    return key;
}
