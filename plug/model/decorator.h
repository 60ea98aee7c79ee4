#pragma once

#include "system/fid_nod_ref.h"

// At which levels of quality something applies. IsCondMet and Apply take such a level as a number: 0 is low, 1 medium,
// 2 high.
enum class EBoolCond : u32 { Never, LowOnly, LowAndMedium, MediumOnly, MediumAndHigh, HighOnly, Always };
template <>
inline constexpr SMwEnum EnumOf<EBoolCond> = {
    "EBoolCond", { "Never", "LowOnly", "LowAndMedium", "MediumOnly", "MediumAndHigh", "HighOnly", "Always" }
};

// Changes one tree of a solid to suit a level of quality.
class CPlugDecoratorTree : public CMwNod {
    MW_CLASS(CPlugDecoratorTree, CMwNod)

    static bool IsCondMet(s32 level, EBoolCond condition);
    void Apply(CPlugTree& tree, s32 level);

    CMwId TreeId;
    FidNodRef<CPlugMaterial> Material;
    FidNodRef<CPlugTreeLight> TreeLight; // each decorated tree gets a light of its own from this file
    EBoolCond ExistCond = EBoolCond::Always;
    EBoolCond VisibleCond = EBoolCond::Always;
    bool VisibleApplyOnChilds = false;
    EBoolCond ShadowCasterCond = EBoolCond::Always;
    bool ShadowCasterApplyOnChilds = false;
    bool TransformVisualToSurface = false;
    EBoolCond CollidableCond = EBoolCond::Never;
    bool NoLocation = false; // files contain it, but no code uses it
};

// Changes a solid to suit a level of quality.
class CPlugDecoratorSolid : public CMwNod {
    MW_CLASS(CPlugDecoratorSolid, CMwNod)

    // Changes `solid` as the decorators want it for the quality `level`. If the root or all trees directly below it are
    // then hidden, uses the next higher level.
    void Apply(CPlugSolid& solid, s32 level);
    // Returns null if the visual has no triangles.
    static CMwNodRef<CPlugSurface> CreateSurfaceFromVisual(const CPlugVisualIndexedTriangles& visual);

    // If false, a decorated tree casts a shadow whenever it is visible, whatever its ShadowCasterCond says.
    static inline bool s_UsesShadowCasterCond = true;

    CFastBuffer<CMwNodRef<CPlugDecoratorTree>> TreeDecorators;

private:
    void AddTreeDecorator(CPlugDecoratorTree* decorator); // does nothing if `decorator` is in the list already
};
