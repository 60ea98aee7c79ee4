#pragma once

#include "plug/geometry/tree.h"

// Shows one of several trees, by the distance from which it is seen.
class CPlugTreeVisualMip : public CPlugTree {
    MW_CLASS(CPlugTreeVisualMip, CPlugTree)

    ~CPlugTreeVisualMip() override;

    // Levels stand by rising distance; one of the same distance comes after.
    bool AddLevel(CPlugTree* tree, float farZ);
    CPlugTree* SelectLevel(float distance) const; // null without levels

    const CFastArray<CMwNodRef<CPlugTree>>& GetLevels() const { return m_Trees; }
    const CFastArray<float>& GetFarZs() const { return m_FarZs; }

protected:
    std::vector<CPlugTree*> GetSubTrees() const override;
    void CopyContentFrom(const CPlugTree& source, bool withGenerated) override;

private:
    void ArchiveLevels(CClassicArchive& archive);

    CFastArray<float> m_FarZs;
    CFastArray<CMwNodRef<CPlugTree>> m_Trees;
};
