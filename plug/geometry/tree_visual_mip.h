#pragma once

#include "plug/geometry/tree.h"

// Shows one of several trees, by the distance from which it is seen.
class CPlugTreeVisualMip : public CPlugTree {
    MW_CLASS(CPlugTreeVisualMip, CPlugTree)

    CPlugTreeVisualMip() = default;
    // Copies the tree without its levels: Copy() adds copies of these.
    CPlugTreeVisualMip(const CPlugTreeVisualMip& source) : CPlugTree(source) {}
    ~CPlugTreeVisualMip() override;
    CMwNodRef<CPlugTree> Copy(bool withGenerated) const override;
    std::vector<CPlugTree*> GetTreesDirectlyBelow() const override;

    // Levels are sorted by rising distance. A new one comes after those of the same distance.
    bool AddLevel(CPlugTree* tree, float farZ);
    CPlugTree* SelectLevel(float distance) const; // null without levels

    const CFastArray<CMwNodRef<CPlugTree>>& GetLevels() const { return m_Trees; }
    const CFastArray<float>& GetFarZs() const { return m_FarZs; }

private:
    void ArchiveLevels(CClassicArchive& archive);

    CFastArray<float> m_FarZs;
    CFastArray<CMwNodRef<CPlugTree>> m_Trees;
};
