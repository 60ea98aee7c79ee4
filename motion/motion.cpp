/*
 * Implements the tie of a motion to its object, and the list that lets one object have several
 * motions. The list passes calls on to its members, which may be lists themselves, so most of its
 * functions recurse. This ends only if no list contains itself: AddMotion() refuses such a list,
 * and loading limits the number of nested motions.
 */
#include "motion/motion.h"

#include "core/chunk_rows.h"
#include "motion/player.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CMotion) = {
    .ClassId = 0x08001000,
    .Chunks = {{0x000, kSaved, STORES(it.Id)}},
};

MW_CLASS_TABLE(CMotions) = {
    .ClassId = 0x08028000,
    .Factory = MwNew<CMotions>,
    .Members = {
        VALUE(CFastArray<CMwNodRef<CMotion>>, Motions, .Target = ClassIdOf<CMwNod>, .Access = kRead | kAdd | kRemove,
              GET(GetMotions), ADD(Append), SUB(RemoveMotion)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ArchiveMotions(archive))},
        {0x001, kSaved, RUNS(it.ArchiveMotions(archive))},
    },
};
// clang-format on

void CMotion::SetSceneObject(SMotionSceneObject* object)
{
    if (!m_Object) m_Object = object;
}

u32 CMotions::AddMotion(CMwNod* nod)
{
    CMwNodRef<CMotion> motion;
    if (auto* const given = NodAs<CMotion>(nod))
        motion = given;
    else if (auto* const track = NodAs<CMotionTrack>(nod))
        motion = CreateMotionPlayer(GetSceneObject(), *track).Get();
    if (!motion || IsWithin(*motion)) return kRefused;

    motion->SetSceneObject(GetSceneObject());
    // If the motion is not found, the index equals the old size, which is its place after
    // push_back(). In a list of three, a new motion gets 3, while one that is already there
    // returns its present place and is not added again.
    const u32 index = u32(std::ranges::find(m_Motions, motion) - m_Motions.begin());
    if (index < m_Motions.size()) return index;
    std::vector<CMwNod*> others;
    for (const CMwNodRef<CMotion>& other : m_Motions) others.push_back(other.Get());
    MakeUniqueInList(others, *motion, "NewMotion");
    m_Motions.push_back(motion);
    return index;
}

void CMotions::RemoveMotion(u32 index)
{
    // An index past the end, such as kRefused, is ignored.
    if (index < m_Motions.size()) m_Motions.erase(m_Motions.begin() + index);
}

// Searches downwards from `outer` for this list. If A contains B, then B.AddMotion(A) finds B
// below A and is refused.
bool CMotions::IsWithin(const CMotion& outer) const
{
    if (&outer == this) return true;
    const auto* const list = NodAs<CMotions>(&outer);
    return list &&
           std::ranges::any_of(list->m_Motions, [this](const CMwNodRef<CMotion>& inner) { return IsWithin(*inner); });
}

void CMotions::ForEachMotion(void (CMotion::*operation)())
{
    for (const CMwNodRef<CMotion>& motion : m_Motions) (*motion.*operation)();
}

// An empty list is not playing, yet counts as both paused and stopped, because any_of is false and
// all_of is true for no elements.
bool CMotions::IsPlaying() const { return std::ranges::any_of(m_Motions, &CMotion::IsPlaying); }
bool CMotions::IsPaused() const { return std::ranges::all_of(m_Motions, &CMotion::IsPaused); }
bool CMotions::IsStopped() const { return std::ranges::all_of(m_Motions, &CMotion::IsStopped); }
bool CMotions::IsArchived() const { return IsSaved && std::ranges::any_of(m_Motions, &CMotion::IsArchived); }

CMotion* CMotions::FindById(CMwId id)
{
    // Searches depth first and returns the first match in list order. The Id of the list itself is
    // not compared.
    for (const CMwNodRef<CMotion>& motion : m_Motions)
        if (CMotion* found = motion->FindById(id)) return found;
    return nullptr;
}

void CMotions::SetSceneObject(SMotionSceneObject* object)
{
    // Unlike CMotion, a list takes the new object even if it has one. Each member then decides for
    // itself.
    m_Object = object;
    for (const CMwNodRef<CMotion>& motion : m_Motions) motion->SetSceneObject(object);
}

void CMotions::OnAddedToScene(SMotionScene& scene)
{
    for (const CMwNodRef<CMotion>& motion : m_Motions) motion->OnAddedToScene(scene);
}

// Throws if there are too many motions. The lists in a file could each hold the next list twice, so that the number of
// motions doubles from list to list.
static void CheckCount(const CMotions& list, u32* left, const CClassicArchive& archive)
{
    for (const CMwNodRef<CMotion>& motion : list.GetMotions()) {
        // The count is shared by all levels: 10,000 motions pass and the next one throws. With two
        // entries in each list, 12 levels make 8,190 motions and pass, while 13 levels make 16,382
        // and throw. The check comes before the descent, so it also limits the depth.
        if ((*left)-- == 0) archive.ThrowCorrupted("Too many motions lie within other motions");
        if (auto* const inner = NodAs<CMotions>(motion.Get())) CheckCount(*inner, left, archive);
    }
}

void CMotions::ArchiveMotions(CClassicArchive& archive)
{
    CFastArray<CMwNodRef<CMotion>> stored;
    std::ranges::copy_if(m_Motions, std::back_inserter(stored), &CMotion::IsArchived);
    archive.DoUnversionedNodList(&stored);
    // Writing must not touch m_Motions, because `stored` lacks the motions that are not saved.
    if (archive.IsWriting) return;
    // The other functions call each member without a test for null, so empty entries must not get
    // into the list.
    std::erase(stored, nullptr);
    m_Motions = std::move(stored);
    u32 left = 10'000;
    CheckCount(*this, &left, archive);
}
