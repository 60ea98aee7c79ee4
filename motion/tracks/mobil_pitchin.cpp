/*
 * Moves its owner with the water, or rocks it where it stands. SetPitchinMode() decides which: it
 * sets m_IsRocking or fills m_Samples with the points of the water line, and Run() picks Rock() or
 * Float() by these two. Float() measures the sea under the samples, then lets the owner rise and
 * tilt towards it at limited speeds, by the game time since the last step. The samples belong to
 * one owner, so they are collected again when another is set.
 */
#include "motion/tracks/mobil_pitchin.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_angles.h"
#include "core/members/member_path.h"
#include "motion/player.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual.h"

#include <bit>
#include <set>

// clang-format off
#define SPEEDS it.Flottaison, it.Tangage, it.Roulis, it.OffsetHauteur
MW_CLASS_TABLE(CMotionTrackMobilPitchin) = {
    .ClassId = 0x08041000,
    .Factory = MwNew<CMotionTrackMobilPitchin>,
    .Members = {
        FIELD(PitchinMode, SET(SetPitchinMode)),
        NODE(Sea, CSceneToySea, .Access = kRead),
        FIELD(Flottaison),
        FIELD(Tangage),
        FIELD(Roulis),
        FIELD(OffsetHauteur),
        FIELD(PeriodDelta),
        FIELD(MaxAngle),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(SPEEDS)},
        {0x001, kReadOnly, STORES(it.Sea, SPEEDS)},
        {0x002, kSaved, [](Self& it, CClassicArchive& archive) {
            it.ArchiveSea(archive);
            DoFields(archive, SPEEDS, it.PitchinMode, it.PeriodDelta, it.MaxAngle);
        }},
    },
};
// clang-format on

namespace {

// Returns the positions of all vertices, each once, in the order in which they are met.
std::vector<GmVec3> CollectPositions(CPlugTree& root)
{
    // Vertices that share a place count once, so that they do not weigh more than others in the
    // means and slopes.
    std::vector<GmVec3> positions;
    std::set<std::array<u32, 3>> seen;
    for (const CPlugTree* tree : root.GetHierarchy()) {
        if (!tree->Visual) continue;
        for (const GmVec3& position : tree->Visual->FindVertexData<GmVec3>(EPlugVertexUsage::Position))
            if (seen.insert(std::bit_cast<std::array<u32, 3>>(position + GmVec3())).second) // adding 0 turns -0 into 0
                positions.push_back(position);
    }
    return positions;
}

GmVec3 Mean(std::span<const GmVec3> points)
{
    // Needs at least one point, because it divides by their number. Run() calls Float() only if
    // there are samples.
    GmVec3 sum;
    for (const GmVec3& point : points) sum += point;
    return sum / float(points.size());
}

// Turns `line` about the horizontal part of `axis`. Does nothing if the axis is vertical.
void TurnAboutLevel(GmVec3& line, GmVec3 axis, float angle)
{
    axis.y = 0;
    if (!axis.Normalize()) return;
    // A quaternion takes half the angle: its cosine comes first, then the axis times its sine.
    axis *= std::sin(angle / 2);
    line.RotateByQuat({ std::cos(angle / 2), axis.x, axis.y, axis.z });
}

bool HasModel(CMwNod& sea)
{
    SMwMemberPath path;
    SMwParamValue model;
    return path.SetFromText(sea, "Model") == 0 && sea.ParamGetByPath(path, &model) == kParamDone && model.Ptr;
}

} // namespace

// A sea that was made from a model is not saved, because it is found again in the scene.
void CMotionTrackMobilPitchin::ArchiveSea(CClassicArchive& archive)
{
    // The place of the sea is filled in either case, because reading expects a nod there, before
    // the speeds.
    if (archive.IsWriting && Sea && HasModel(*Sea.Nod()))
        DoUnusedNods(archive, 1);
    else
        archive.DoNodRef(&Sea);
}

void CMotionTrackMobilPitchin::SetSea(CMwNod* sea)
{
    Sea.SetNod(sea);
    if (TimeBase && TimeBase->Player) TimeBase->Player->Play();
}

void CMotionTrackMobilPitchin::SetOwner(SMotionSceneObject* owner)
{
    if (!owner) return;
    CMotionTrack::SetOwner(owner);
    // Collects the samples of the new owner. This also puts a mode from an archive into effect,
    // since the chunk fills PitchinMode alone.
    SetPitchinMode(PitchinMode);
}

void CMotionTrackMobilPitchin::SetPitchinMode(EMotionPitchinMode mode)
{
    PitchinMode = mode;
    m_IsRocking = mode == EMotionPitchinMode::Simple;
    const bool isFloating = mode == EMotionPitchinMode::Normal && GetOwner();
    CPlugTree* const waterLine = isFloating ? GetOwner()->FindTree(CMwId("Assiette")) : nullptr;
    // Without samples, Run() does not call Float(). This is so in the simple mode, without an
    // owner, and if the owner has no water line.
    m_Samples = waterLine ? CollectPositions(*waterLine) : std::vector<GmVec3>();
}

void CMotionTrackMobilPitchin::Start()
{
    // Makes the first step count from 0: with the game clock at 20000 ms, it is longer than
    // kLongestStepMs, and Float() puts the owner on the water at once.
    m_LastTime = 0;
    const SMotionSceneObject* const owner = GetOwnerInScene();
    if (SMotionSeas* seas = owner ? owner->GetMotionScene()->GetMotionSeas() : nullptr; seas && !Sea)
        Sea.SetNod(seas->FindSea(owner->GetZone()));
    CMotionTrack::Start();
}

void CMotionTrackMobilPitchin::Run()
{
    SMotionSceneObject* const owner = GetOwnerInScene();
    if (owner && m_IsRocking) Rock(*owner);
    SMotionSeas* const seas = owner ? owner->GetMotionScene()->GetMotionSeas() : nullptr;
    if (seas && Sea && !m_Samples.empty()) Float(*owner, *seas);
}

void CMotionTrackMobilPitchin::Rock(SMotionSceneObject& owner) const
{
    // One cycle of the value is one full swing. With MaxAngle 10 and PeriodDelta 0.5, the value
    // 0.25 gives a pitch of 10 degrees and a roll of sin(pi / 2 + 0.5) * 10, about 8.8 degrees.
    const float amplitude = MaxAngle * (kPi / 180), x = GetNormedValue() * (2 * kPi);
    GmIso4 location;
    location.RotateX(std::sin(x) * amplitude).RotateZ(std::sin(x + PeriodDelta) * amplitude);
    location.Transl = owner.GetLocation().Transl;
    owner.SetLocation(location);
}

void CMotionTrackMobilPitchin::Float(SMotionSceneObject& owner, SMotionSeas& seas)
{
    constexpr u32 kLongestStepMs = 500;
    // The difference is unsigned, so a clock that goes back from 1000 to 990 gives a huge step,
    // not a negative one.
    const u32 now = MwGetTime(EMwClock::Game), stepMs = now - std::exchange(m_LastTime, now);
    if (stepMs == 0) return;
    GmIso4 location = owner.GetLocation();
    const SWater water = MeasureWater(seas, location);
    const float height = water.Height + OffsetHauteur, seconds = float(stepMs) * 0.001f;
    float& y = location.Transl.y;
    if (stepMs > kLongestStepMs) // the step is too long for a smooth motion, or the clock went back
        y = height;
    else {
        // Only rising takes time: at Flottaison 2, a step of 100 ms lifts the owner by at most
        // 0.2, but it sinks to the water at once. At 0, short steps leave the height alone.
        if (Flottaison != 0) y = height > y ? y + std::min(height - y, Flottaison * seconds) : height;
        if (Tangage != 0 || Roulis != 0) Tilt(location, water, seconds);
    }
    owner.SetLocation(location);
}

CMotionTrackMobilPitchin::SWater CMotionTrackMobilPitchin::MeasureWater(SMotionSeas& seas, const GmIso4& location)
{
    m_SamplesOnSea = m_Samples;
    for (GmVec3& sample : m_SamplesOnSea) sample.MultIso4(location);
    seas.SetHeights(*Sea.Nod(), m_SamplesOnSea);

    const GmVec3 center = Mean(m_Samples);
    const float height = Mean(m_SamplesOnSea).y, count = float(m_Samples.size());
    // Fits a line to the heights by least squares. Samples at -2 and 2 with the heights 0 and 1
    // give the variance 8 and the covariance 2, so a slope of 0.25, or 0.245 radians.
    const auto slopeAlong = [&](u32 axis) {
        float variance = 0, covariance = 0;
        for (size_t i = 0; i < m_Samples.size(); ++i) {
            const float offset = m_Samples[i][axis] - center[axis];
            variance += offset * offset;
            covariance += offset * (m_SamplesOnSea[i].y - height);
        }
        // If the samples hardly spread along the axis, they tell no slope, and the division could
        // fail.
        return variance / count > 1e-5f ? std::atan(covariance / variance) : 0;
    };
    return { height, slopeAlong(2), slopeAlong(0) };
}

void CMotionTrackMobilPitchin::Tilt(GmIso4& location, const SWater& water, float seconds) const
{
    const auto limit = [seconds](float angle, float speed) {
        return ClampReal(angle, -speed * seconds, speed * seconds);
    };
    GmVec3 x = location.GetAxisX(), z = location.GetAxisZ();
    // A positive pitch points the z axis down, a positive roll lifts the x axis. Hence water that
    // rises along z asks for a negative pitch, while AngleAlongX keeps its sign. At Tangage 1, a
    // level owner on a rise of 0.2 pitches by -0.1 in 100 ms.
    const float pitch = ClampedAsin(-z.y), roll = ClampedAsin(x.y);
    TurnAboutLevel(z, x, limit(-water.AngleAlongZ - pitch, Tangage));
    TurnAboutLevel(x, z, limit(water.AngleAlongX - roll, Roulis));
    location.SetFromDirSide(z, x);
}
