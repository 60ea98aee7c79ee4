#pragma once

#include "plug/model/tree_generator.h"

// Shows a copy of a solid's tree under each node that has this generator. With MergeInstances, one copy holds the
// geometry for all such nodes of a tree if that is possible.
class CPlugTreeGenSolid : public CPlugTreeGenerator {
    MW_CLASS(CPlugTreeGenSolid, CPlugTreeGenerator)

    CPlugTreeGenSolid();
    ~CPlugTreeGenSolid() override;

    void Generate(CPlugTree& tree) override; // adds a copy even if `tree` has one already, unless instances are merged
    void ClearGenerated(CPlugTree& tree) override;
    bool Copies(const CPlugTree& tree) const override;
    // Returns true if the solid's tree has a name. Faulty copies in older files can only be found by this name.
    bool CorrectsOlderFiles() const override;

    CPlugSolid* GetSolid() const;
    void SetSolid(CPlugSolid* solid); // does nothing if `solid` shows this generator itself

    CMwNodRef<CPlugMaterial> SolidReplaceMaterial;
    float CustomFuncTreePhase = 0;
    float CustomFuncTreePeriodScale = 1;
    struct SSolidFlags {
        bool MergeInstances : 1 = false;
        bool UseCustomFuncTree : 1 = false; // only has an effect with SolidReplaceMaterial
        u32 Others : 30 = 0;

        void Archive(CClassicArchive& archive);
    } SolidFlags;

private:
    bool IsUsedBy(const CPlugSolid* solid) const;
    void GenerateForAllInstances(CPlugTree& oneInstance, const CPlugTree& source);
    void AddCopy(CPlugTree& tree, const CMwNodRef<CPlugTree>& copy) const;

    CMwNodRef<CPlugSolid> Solid;
};
