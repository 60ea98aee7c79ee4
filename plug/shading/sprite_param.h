#pragma once

#include "core/gm/gm.h"
#include "plug/plug.h"

// How a set of sprites is drawn: which way the quads turn, from how far they are seen, and what they show, such as
// clouds.
class CPlugSpriteParam : public CPlug {
    MW_CLASS(CPlugSpriteParam, CPlug)

    enum ERenderMode : u32 { Quad, RotatedQuad };
    enum EUsage : u32 { Unknown, Clouds, TreeFoliage, Decal3d };
    struct SFlags {
        u32 RenderMode : 3 = RotatedQuad;
        bool RadiusInScreen : 1 = false;
        bool SortBackToFront : 1 = false;
        bool UseGlobalDir : 1 = false;
        u32 Unstored : 4 = 0;
        u32 Unnamed : 1 = 0;
        u32 Usage : 5 = Unknown;
        u32 Unnamed2 : 16 = 0;
    };

    void OnArchiveRead() override;

    void CopyFrom(const CPlugSpriteParam& other);
    void SetFlags(const SFlags& flags);
    void SetRenderMode(ERenderMode mode, bool radiusInScreen);
    const SFlags& GetFlags() const { return m_Flags; }
    // Returns the render mode as a bit for a renderer.
    u32 GetRenderModeCode() const { return m_Flags.RenderMode == Quad ? 0x10000 : 0x4000; }

    GmVec3 GlobalDirection{ 0, 1, 0 };
    GmVec2 PivotPoint;
    float ZBiasFactor = 0; // not in files
    float GlobalDirTiltFactor = 0.75f;
    float TextureHeightInWorld = 0;
    float VisibleMaxDistAtFov90 = -1; // negative: no limit
    float VisibleMinScreenHeight01 = -1;

    CPlugVisual* Owner = nullptr; // the visual that has these settings

private:
    void ArchiveFirstVersion(CClassicArchive& archive);
    void OnBitFieldSet();

    SFlags m_Flags;
};
