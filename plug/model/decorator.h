#pragma once

#include "system/fid_nod_ref.h"

// At which levels of quality something holds: 0 is low, 1 medium, 2 high.
enum class EBoolCond : u32 { Never, LowOnly, LowAndMedium, MediumOnly, MediumAndHigh, HighOnly, Always };
template <>
inline constexpr SMwEnum EnumOf<EBoolCond> = {
    "EBoolCond", { "Never", "LowOnly", "LowAndMedium", "MediumOnly", "MediumAndHigh", "HighOnly", "Always" }
};

// What becomes of one tree of a solid at each level of quality.
class CPlugDecoratorTree : public CMwNod {
    MW_CLASS(CPlugDecoratorTree, CMwNod)

    static bool IsCondMet(s32 level, EBoolCond condition);
    void Apply(CPlugTree& tree, s32 level);

    CMwId TreeId;
    FidNodRef<CPlugMaterial> Material;
    FidNodRef<CPlugTreeLight> TreeLight; // each tree gets one of its own
    EBoolCond ExistCond = EBoolCond::Always;
    EBoolCond VisibleCond = EBoolCond::Always;
    bool VisibleApplyOnChilds = false;
    EBoolCond ShadowCasterCond = EBoolCond::Always;
    bool ShadowCasterApplyOnChilds = false;
    bool TransformVisualToSurface = false;
    EBoolCond CollidableCond = EBoolCond::Never;
    bool NoLocation = false; // without an effect
};

// Fits a solid to a level of quality.
class CPlugDecoratorSolid : public CMwNod {
    MW_CLASS(CPlugDecoratorSolid, CMwNod)

    // Goes on to the higher levels as long as nothing is to be seen.
    void Apply(CPlugSolid& solid, s32 level);
    // Null for a visual without a triangle.
    static CMwNodRef<CPlugSurface> CreateSurfaceFromVisual(const CPlugVisualIndexedTriangles& visual);

    static inline bool s_UsesShadowCasterCond = true; // else what is visible casts a shadow; a scene's choice

    CFastBuffer<CMwNodRef<CPlugDecoratorTree>> TreeDecorators;

private:
    void AddTreeDecorator(CPlugDecoratorTree* decorator); // once
};
