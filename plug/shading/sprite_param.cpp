/*
 * Holds and stores the settings for drawing sprites: their mode, direction, pivot and limits of
 * visibility. The current chunk contains the first version's data followed by later additions, so
 * both chunks share one function. Changes of the flags end in OnBitFieldSet, which tells the
 * owner.
 */
#include "plug/shading/sprite_param.h"

#include "core/bits.h"
#include "core/gm/gm_real.h"
#include "plug/geometry/visuals/visual.h"

MW_CLASS_TABLE(CPlugSpriteParam) = {
    .ClassId = 0x090AC000,
    .Factory = MwNew<CPlugSpriteParam>,
    .Members = {
        BITS_CHOICE(RenderMode, m_Flags, "Quad", "RotatedQuad"),
        BITS_CHOICE(Usage, m_Flags, "Unknown", "T3 Clouds", "T3 TreeFoliageSH", "T3 Decal3d"),
        BITS(RadiusInScreen, m_Flags),
        BITS(UseGlobalDir, m_Flags),
        BITS(SortBackToFront, m_Flags),
        FIELD(GlobalDirection),
        FIELD(PivotPoint),
        FIELD(GlobalDirTiltFactor, .Min = 0, .Max = 1),
        FIELD(ZBiasFactor, .Min = 0, .Max = 1),
        FIELD(TextureHeightInWorld),
        FIELD(VisibleMaxDistAtFov90),
        FIELD(VisibleMinScreenHeight01),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& param, CClassicArchive& archive) { param.ArchiveFirstVersion(archive); }},
        {0x001, kSaved, [](Self& param, CClassicArchive& archive) {
            // This is the version that is written. Data of version 0 ends after the texture
            // height, and the two limits of visibility then keep the values they had.
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            param.ArchiveFirstVersion(archive);
            archive.DoReal(&param.TextureHeightInWorld);
            if (version < 1) return;
            archive.DoReal(&param.VisibleMaxDistAtFov90);
            archive.DoReal(&param.VisibleMinScreenHeight01);
        }},
    },
};

void CPlugSpriteParam::ArchiveFirstVersion(CClassicArchive& archive)
{
    // The flags go into the file as raw bytes, so the size and layout of m_Flags are part of the
    // format.
    archive.DoData(&m_Flags, sizeof m_Flags);
    GlobalDirection.Archive(archive);
    PivotPoint.Archive(archive);
    archive.DoReal(&GlobalDirTiltFactor);
}

// Resets the tilt to its default, whatever the file holds.
void CPlugSpriteParam::OnArchiveRead()
{
    // The raw bytes also bring in bits that have no meaning in a file, so they are cleared after
    // each read.
    m_Flags.Unstored = 0;
    GlobalDirTiltFactor = 0.75f;
}

void CPlugSpriteParam::CopyFrom(const CPlugSpriteParam& other)
{
    GlobalDirection = other.GlobalDirection;
    PivotPoint = other.PivotPoint;
    ZBiasFactor = other.ZBiasFactor;
    GlobalDirTiltFactor = other.GlobalDirTiltFactor;
    TextureHeightInWorld = other.TextureHeightInWorld;
    VisibleMaxDistAtFov90 = other.VisibleMaxDistAtFov90;
    VisibleMinScreenHeight01 = other.VisibleMinScreenHeight01;
    // Comes last, because it notifies the owner, which should find the other values already in
    // place.
    SetFlags(other.m_Flags);
}

void CPlugSpriteParam::SetFlags(const SFlags& flags)
{
    m_Flags = flags;
    OnBitFieldSet();
}

void CPlugSpriteParam::SetRenderMode(ERenderMode mode, bool radiusInScreen)
{
    m_Flags.RadiusInScreen = radiusInScreen;
    // With the mode unchanged, the owner is not notified.
    if (m_Flags.RenderMode == mode) return;
    m_Flags.RenderMode = mode;
    OnBitFieldSet();
}

void CPlugSpriteParam::OnBitFieldSet()
{
    if (Owner) Owner->MarkChanged();
}
