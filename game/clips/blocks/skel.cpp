/*
 * Blends the poses and the place of a figure between keys. Attaching the block puts a mobil into
 * the 3D scene; Apply then blends the joints over the rest pose of the skeleton, computes the
 * joint matrices and moves the mobil. Reading brings the keys of older files into the coordinates
 * of the scene, so that Apply needs to know one form only.
 */
#include "game/clips/blocks/skel.h"

#include "core/chunk_rows.h"
#include "core/gm/gm_finite.h"
#include "core/gm/gm_motion.h"
#include "game/clips/block_context.h"
#include "plug/anim/skel.h"
#include "plug/geometry/tree.h"
#include "scene/objects/mobil.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaBlockSkel) = {
    .ClassId = 0x0314A000,
    .Factory = MwNew<CGameCtnMediaBlockSkel>,
    .Members = {
        NODE(Mobil, CSceneMobil, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchivePoses(archive))},
    },
};
// clang-format on

void SMediaPoseKey::SetInterpolated(const SMediaPoseKey& a, const SMediaPoseKey& b, float t)
{
    *this = a;
    BlendMembers<&SMediaPoseKey::Position, &SMediaPoseKey::Angle>(*this, a, b, t);
    // Poses with different numbers of joints are not blended; the result keeps the pose of `a`.
    if (a.Pose.size() == b.Pose.size()) GmTransQuatBlendArrays(a.Pose, b.Pose, t, Pose);
}

void SMediaPoseKey::Archive(CClassicArchive& archive, u32 version)
{
    DoFields(archive, Time);
    if (version >= 2) DoFields(archive, Position, Angle);
    archive.DoArray(&Pose);
}

void SMediaPoseKey::TurnThenMove(const GmVec3& offset, float angle)
{
    // The old position is turned about the origin before the offset is added, so the offset itself
    // is not turned. A key at the origin ends up exactly at `offset`.
    Position.MultMat3(GmMat3().RotateY(angle)) += offset;
    Angle += angle;
}

void CGameCtnMediaBlockSkel::ArchivePoses(CClassicArchive& archive)
{
    // The version that is written; reading replaces it with that of the file.
    u32 version = 5;
    if (!CheckChunkVersion(archive, &version)) return;
    ArchiveKeys(archive, version);
    if (version >= 1) DoFields(archive, m_UnknownValue);
    if (version <= 3) { // older files store poses relative to a point and a direction, not to the scene
        GmVec3 offset{ 100, 1, 100 };
        float angle = 1;
        // Only version 3 stores the point and the direction; versions 0 to 2 use the fixed values
        // above.
        if (version == 3) DoFields(archive, offset, angle);
        for (SMediaPoseKey& key : Keys.Keys) key.TurnThenMove(offset, angle);
    } else if (version == 4)
        DoFields(archive, u32(), std::array<float, 5>());
}

void CGameCtnMediaBlockSkel::CopyKeyValue(u32 from, u32 to)
{
    if (from < GetKeyCount() && to < GetKeyCount()) Keys.Keys[to].Pose = Keys.Keys[from].Pose;
}

void CGameCtnMediaBlockSkel::OnAttach()
{
    CScene3d* const scene = GetContext()->GetScene3d();
    if (!scene) return;
    Mobil = new CSceneMobil;
    // an empty tree: so far, no code attaches a figure to it
    Mobil->SetTree(CMwNodRef(new CPlugTree).Get());
    scene->AddObject(*Mobil);
    Apply({});
}

void CGameCtnMediaBlockSkel::OnDetach()
{
    if (Mobil) Mobil->RemoveFromScene();
    Mobil = nullptr;
}

void CGameCtnMediaBlockSkel::Apply(const SMediaBlockTime& time)
{
    if (!Mobil || !Skeleton || !Keys.GetInterpolation(time.Time, &m_Span)) return;
    const SMediaPoseKey &a = Keys.Keys[m_Span.Prev], &b = Keys.Keys[m_Span.Next];
    const float t = m_Span.Factor;
    m_Pose = Skeleton->LocalJoints;
    // Joints that one of the keys lacks stay at rest: with 20 joints and poses of 15 and 12, the
    // first 12 are blended and the other 8 keep the rest pose copied above.
    const size_t known = std::min({ m_Pose.size(), a.Pose.size(), b.Pose.size() });
    GmTransQuatBlendArrays(a.Pose, b.Pose, t, std::span(m_Pose).first(known));
    JointMatrices.resize(m_Pose.size());
    Skeleton->LocalsToGlobalIsos(m_Pose, JointMatrices);
    // The angle is blended as a plain number, so keys of 0 and 2π make a full turn.
    const float angle = a.Angle * (1 - t) + b.Angle * t;
    const GmVec3 position = a.Position * (1 - t) + b.Position * t;
    // If the place is not finite, the mobil stays where it was.
    if (IsRealValid(angle) && AreFinite(position)) Mobil->SetLocation({ GmMat3().RotateY(angle), position });
}
