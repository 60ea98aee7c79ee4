/*
 * Estimates from the map grid how far a vehicle is under ground, and from random rays how closely
 * walls surround it, then turns both into a room for the echo and a volume for rushing air. Each
 * `Update` first checks for a jump, then moves audibility and speed, sends rays, sums them up and
 * blends the room last, because every step uses the results of those before. Rays are kept over
 * several frames, so a few per frame are enough.
 */
#include "game/scene/vehicle_acoustics.h"

#include "core/gm/gm_random.h"
#include "game/map/decoration/audio.h"
#include "game/map/grid/map_grid.h"
#include "hms/physics/coll_zone.h"
#include "scene/scene_phy.h"

#include <algorithm>

// How much of a place lies under ground.

float ComputeUndergroundRatio(float underground, float all)
{
    // Up to 5/7 of the weight counts as nothing. For 6 of 7 the result is (6.1 - 5) / (7.1 - 5) =
    // 0.52. If no sample was taken, both weights are 0 and so is the result, without a division.
    const float threshold = all * 5 / 7;
    return underground > threshold ? (underground + 0.1f - threshold) / (all + 0.1f - threshold) : 0;
}

static bool IsUnderground(const CMapGrid& grid, const GmNat3& cell)
{
    const EHeightRelation height = grid.GetHeightClassAt(cell);
    const CGameCtnBlockUnitInfo* const unit = grid.GetBlockUnitInfoAt(cell);
    return height == EHeightRelation::Below || (unit && unit->Underground && height != EHeightRelation::Inside);
}

float EstimateUndergroundRatio(const CMapGrid& grid, const GmVec3& position)
{
    const SCellGeometry& cells = grid.GetCellGeometry();
    const float x = cells.SquareSize / 2, y = cells.SquareHeight / 2;
    // The place itself and six points half a block away from it. Points outside the map are left
    // out, and several points may fall into the same cell, which then counts several times.
    const GmVec3 offsets[] = { {}, { x, 0, 0 }, { -x, 0, 0 }, { 0, y, 0 }, { 0, -y, 0 }, { 0, 0, x }, { 0, 0, -x } };
    float underground = 0, all = 0;
    for (const GmVec3& offset : offsets) {
        if (!grid.IsWorldPosInMap(position + offset)) continue;
        const GmNat3 cell = grid.WorldToCoord(position + offset);
        const GmVec3 center = grid.CoordToWorld(cell) + GmVec3{ 0, y, 0 };
        // The distance is that from the place to the middle of the cell, not to the sampled point.
        // It is 1 in the very middle and 1/65 at 8 units, so the nearest cells decide.
        const float weight = 1 / (SquaredLength(position - center) + 1);
        all += weight;
        if (IsUnderground(grid, cell)) underground += weight;
    }
    return ComputeUndergroundRatio(underground, all);
}

// The echo around a vehicle, and the air that rushes past it.

void CVehicleAcoustics::Restart()
{
    // `m_Underground` needs no reset, as each update computes it without regard to its former
    // value.
    m_Probes.clear();
    m_Audibility = m_WeightedSpeed = m_Gain = m_Enclosure = m_Woosh = 0;
}

void CVehicleAcoustics::Update(const SPlace& place, const GmIso4& location, const GmVec3& velocity, bool isFollowed,
                               float seconds)
{
    const CGameCtnDecorationAudio& audio = place.Audio;
    const float block = place.Grid.GetCellGeometry().SquareSize;
    if (Length(location.Transl - m_Position) > block) Restart();
    m_Position = location.Transl;

    const auto follow = [](float* value, float target, float rest) { *value = target + (*value - target) * rest; };
    // The shares of the difference that remain after this frame, whatever the frame rate: 2% are
    // left after 3.5 seconds or after 2 seconds. A car that was fully audible falls below the 0.01
    // of `IsHeard` about 4.1 seconds after the camera has left it.
    const float slow = std::pow(0.02f, seconds / 3.5f), fast = std::pow(0.02f, seconds * 0.5f);
    follow(&m_Audibility, isFollowed, slow);
    follow(&m_WeightedSpeed, Length(velocity) * m_Audibility, fast);
    m_Underground = EstimateUndergroundRatio(place.Grid, location.Transl);

    const float farBlocks = std::clamp(audio.ReverbMaxBlockDist, 0.1f, 8.f);
    // `near` is above zero and at most `far`, which `Sum` relies on when it divides.
    const float far = block * farBlocks, near = block * std::clamp(audio.ReverbMinBlockDist, 0.1f, farBlocks);
    SendProbes(place, location, far);
    const SSurroundings around = Sum(near, far);
    follow(&m_Gain, around.Gain, fast);
    follow(&m_Enclosure, around.Enclosure, fast);

    float strength = 0; // how strongly air rushes past walls
    const float excess = m_WeightedSpeed / (std::max(audio.CameraWooshMinSpeedKmh, 1.f) / 3.6f) - 1;
    // More than a quarter of the probes must have met something close. At twice the least speed,
    // `excess` is 1, and an enclosure of 0.5 gives 1.25 * 0.5 = 0.625.
    if (around.Middle + around.Far < 3 * around.Close && excess > 0) strength = (excess + 0.25f) * m_Enclosure;
    m_IsWooshing = strength > 0.15f;
    follow(&m_Woosh, audio.CameraWooshGain * (m_IsWooshing ? strength : 0), 1 - std::min(seconds, 1.f));
    m_Woosh = std::clamp(m_Woosh, 0.f, 1.f);
    UpdateRoom(audio);
}

void CVehicleAcoustics::SendProbes(const SPlace& place, const GmIso4& location, float far)
{
    constexpr size_t kEachFrame = 5, kLeast = 6;
    const float reach = far * 1.2f;
    // Sends five rays, or six when there are none yet. Earlier ones stay relative to where the
    // vehicle was when they were sent.
    for (size_t i = 0; i < kEachFrame || m_Probes.size() < kLeast; ++i) {
        GmVec3 way = location.GetAxisX() * GmRandReal(-1, 1) + location.GetAxisY() * GmRandReal(-0.1f, 1) +
                     location.GetAxisZ() * GmRandReal(-0.5f, 0.75f);
        way.Normalize();
        const SHmsCollHit hit =
            place.Zone.FindFirstContact({ .Categories = SHmsCollFilter::kStatic }, { location.Transl, way * reach });
        // A ray that meets nothing counts as twice its reach, or 2.4 times `far`.
        float distance = 2, gain = 1;
        if (hit) {
            const float straightness = std::clamp(-Dot(hit.Normal, way), 0.f, 1.f);
            // Walls that are hit at a slant count as farther away. Head-on the divisor is 1.01, at
            // a straightness of 0.25 it is 0.51, which nearly doubles the distance.
            distance = std::clamp(hit.Time / (std::sqrt(straightness) + 0.01f), 0.f, 2.f);
            const auto& gains = place.Audio.ReverbMaterialGains;
            if (hit.SurfaceId < gains.size()) gain = gains[hit.SurfaceId];
        }
        m_Probes.PushFront({ way * (reach * distance), gain });
    }
}

CVehicleAcoustics::SSurroundings CVehicleAcoustics::Sum(float near, float far) const
{
    SSurroundings around;
    float weights = 0, gains = 0;
    for (const SProbe& probe : m_Probes) {
        const float squared = SquaredLength(probe.ToHit);
        ++(squared >= far * far ? around.Far : squared >= near * near ? around.Middle : around.Close);
        const float weight = 1 / std::max(squared, near * near);
        weights += weight;
        gains += weight * probe.Gain;
    }
    // The two 0.01 draw the gain towards 1 when walls are far away and weigh little, so that their
    // material hardly matters there.
    around.Gain = (gains + 0.01f) / (weights + 0.01f);
    const float open = float(m_Probes.size()) / (far * far), closed = float(m_Probes.size()) / (near * near);
    // Compares the weight with that of equally many probes at `far` and at `near`. If both
    // distances are equal, one of the first two cases applies, so there is no division by zero.
    around.Enclosure = weights <= open ? 0 : weights >= closed ? 1 : (weights - open) / (closed - open);
    return around;
}

void CVehicleAcoustics::UpdateRoom(const CGameCtnDecorationAudio& audio)
{
    const bool isBelow = m_Underground >= 0.75f;
    const auto& open = isBelow ? audio.AudioEnvUndergroundOpen : audio.AudioEnvOutsideOpen;
    const auto& enclosed = isBelow ? audio.AudioEnvUndergroundEnclosed : audio.AudioEnvOutsideEnclosed;
    CPlugAudioEnvironment usual; // for places without an audio environment
    usual.LowPassGainHF = 1;     // muffles nothing
    // Full weight replaces the values of the last frame. Otherwise the gain multiplied in below
    // would pile up from frame to frame.
    m_Room->BlendTowards(open ? *open : usual, 1);
    if (enclosed) m_Room->BlendTowards(*enclosed, m_Enclosure);
    m_Room->Gain *= m_Gain;
}

CAirSounds::SHeard CVehicleAcoustics::GetAir() const
{
    // The speed already contains the audibility, the woosh does not, so it is weighted here.
    return { m_Audibility, m_WeightedSpeed, m_Woosh * m_Audibility, m_IsWooshing };
}
