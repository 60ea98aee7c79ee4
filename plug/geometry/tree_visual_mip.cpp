/*
 * Keeps levels of detail as two parallel lists, distances and trees, sorted by distance. Loading
 * and copying both go through AddLevel, which keeps the order that the binary search in
 * SelectLevel needs and makes this tree the parent of each level.
 */
#include "plug/geometry/tree_visual_mip.h"

#include "core/archive.h"

// clang-format off
MW_CLASS_TABLE(CPlugTreeVisualMip) = {
    .ClassId = 0x09015000,
    .Factory = MwNew<CPlugTreeVisualMip>,
    .Members = {
        FIELD_AS(LevelsFarZ, m_FarZs, .Access = kRead),
        FIELD_AS(LevelsTree, m_Trees, .Target = ClassIdOf<CPlugTree>, .Access = kRead),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& mip, CClassicArchive& archive) {
            u32 version = 0;
            if (CheckChunkVersion(archive, &version)) mip.ArchiveLevels(archive);
        }},
    },
};
// clang-format on

CPlugTreeVisualMip::~CPlugTreeVisualMip()
{
    // A level may outlive this tree if something else holds it, and would then point to a deleted
    // parent.
    for (const auto& tree : m_Trees) ClearParentOf(*tree);
}

bool CPlugTreeVisualMip::AddLevel(CPlugTree* tree, float farZ)
{
    if (!BecomeParentOf(tree)) return false;
    // One index serves both lists, so it is found before either changes. Equal distances keep the
    // order in which they were added.
    const auto place = std::ranges::upper_bound(m_FarZs, farZ) - m_FarZs.begin();
    m_FarZs.insert(m_FarZs.begin() + place, farZ);
    m_Trees.insert(m_Trees.begin() + place, tree);
    return true;
}

CPlugTree* CPlugTreeVisualMip::SelectLevel(float distance) const
{
    if (m_Trees.empty()) return nullptr;
    // A level ends just before its own distance. With 10 and 50, a distance of 10 already gives
    // the second level, and so does 60, because the last level has no end.
    const size_t place = size_t(std::ranges::upper_bound(m_FarZs, distance) - m_FarZs.begin());
    return m_Trees[std::min(place, m_Trees.size() - 1)].Get();
}

std::vector<CPlugTree*> CPlugTreeVisualMip::GetTreesDirectlyBelow() const
{
    std::vector<CPlugTree*> trees = CPlugTree::GetTreesDirectlyBelow();
    for (const auto& tree : m_Trees) trees.push_back(tree.Get());
    return trees;
}

CMwNodRef<CPlugTree> CPlugTreeVisualMip::Copy(bool withGenerated) const
{
    const CMwNodRef<CPlugTreeVisualMip> copy = CopyAs(*this, withGenerated);
    // CopyAs adds copies of the children only, so the levels are copied here.
    for (size_t i = 0; i < m_Trees.size(); ++i) copy->AddLevel(m_Trees[i]->Copy(withGenerated).Get(), m_FarZs[i]);
    return copy.Get();
}

void CPlugTreeVisualMip::ArchiveLevels(CClassicArchive& archive)
{
    constexpr u32 kMax = 1000; // far more levels than any model has; more would take long to sort
    u32 count = u32(m_Trees.size());
    archive.DoNat32(&count);
    if (!archive.IsWriting && count > kMax) archive.ThrowCorrupted("A model has too many levels of detail");
    for (u32 i = 0; i < count; ++i) {
        float farZ = archive.IsWriting ? m_FarZs[i] : 0;
        CMwNodRef<CPlugTree> tree = archive.IsWriting ? m_Trees[i] : nullptr;
        archive.DoReal(&farZ);
        archive.DoNodRef(&tree);
        // An empty reference is dropped together with its distance.
        if (!archive.IsWriting && tree && !AddLevel(tree.Get(), farZ))
            archive.ThrowCorrupted("A tree has two parents, or is its own ancestor");
    }
}
