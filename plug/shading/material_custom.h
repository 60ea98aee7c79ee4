#pragma once

#include "core/id.h"
#include "plug/plug.h"
#include "plug/shading/load_parameters.h"

inline constexpr u32 kMaxMaterialNames = 1000; // of samplers and values: far more than programs have

// What a material changes about the shaders that it takes over from another one: textures, values for the programs,
// flags. The shaders' files are loaded again with these as parameters.
class CPlugMaterialCustom : public CPlug {
    MW_CLASS(CPlugMaterialCustom, CPlug)

    struct SBitmap {
        CMwId Name; // of the sampler
        CMwNodRef<CSystemFid> Fid;
    };
    struct SBitmapSkip {
        CMwId Name;
        bool Skip = false;
    };
    struct SGpuFx {
        CMwId Name;            // of the programs' parameter
        bool IsDefault = true; // neither used nor saved
        bool IsFlagged = false;
        SPlugGpuFxValues Set;
    };

    CPlugMaterial* GetOwner() const { return m_Owner; }
    void SetOwner(CPlugMaterial* owner); // leaves out what the owner's base says

    // False, and nothing changes, when the file gives no object, or an image of a size that devices do not take.
    bool SetBitmap(u32 index, CSystemFid& fid, bool checksSize);
    // False, and nothing changes, when no compiled program of the owner has such a value.
    bool SetGpuFx(SGpuFx& fx, const GmVec4& value, u32 element);
    CSystemFidParameters GetParameters() const;
    // Null when the file gives no shader.
    static CMwNodRef<CPlugShader> LoadShader(CSystemFid& fid, const CPlugMaterialCustom* custom);

    CFastArray<SBitmapSkip> SkipSamplers;
    CFastArray<SBitmap> Bitmaps;
    CFastArray<SGpuFx> GpuFxColors, GpuFxReals;
    std::vector<CMwNodRef<CSystemFid>> FuncShaderFids;
    SPlugShaderFlagChanges ShaderFlags{ .Override = 0x01FC0000 };
    CMwNodRef<CPlugBitmap> ShadowOpacityBitmap;             // for shaders that one can see through
    float VisibleMaxDist = -1, VisibleMinScreenHeight = -1; // negative: the shader's own

private:
    enum EGpuFxForm { kVector, kOneElement, kElements };
    void ArchiveGpuFxs(CClassicArchive& archive, EGpuFxForm form);
    void ArchiveBitmaps(CClassicArchive& archive, bool hasSecondName = false);
    void ArchiveVIds(CClassicArchive& archive, bool hasMask);

    CPlugMaterial* m_Owner = nullptr;
};
