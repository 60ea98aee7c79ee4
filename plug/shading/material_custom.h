#pragma once

#include "core/id.h"
#include "plug/plug.h"
#include "plug/shading/load_parameters.h"

inline constexpr u32 kMaxMaterialNames = 1000; // limit for names of samplers and values; programs have far fewer

// What a material changes about the shaders that it takes over from another one: textures, values for the programs,
// flags. The shaders' files are loaded again with these as parameters.
class CPlugMaterialCustom : public CPlug {
    MW_CLASS(CPlugMaterialCustom, CPlug)

    struct SBitmap {
        CMwId Name; // the name of a sampler
        CMwNodRef<CSystemFid> Fid;
    };
    struct SBitmapSkip {
        CMwId Name;
        bool Skip = false;
    };
    struct SGpuFx {
        CMwId Name;            // the name of a parameter of the GPU programs
        bool IsDefault = true; // if true, this entry is neither used nor saved
        bool StoredFlag = false;
        SPlugGpuFxValues Set;
    };

    CPlugMaterial* GetOwner() const { return m_Owner; }
    void SetOwner(CPlugMaterial* owner); // also takes over the SkipSamplerIds of the owner's base material

    // Returns false, and changes nothing, if there is no owner, if the file gives no object or, with `checksSize`, if
    // it gives an image with a side of more than 256 pixels that is no power of two.
    bool SetBitmap(u32 index, CSystemFid& fid, bool checksSize);
    // Returns false, and changes nothing, if no compiled program of the owner has this parameter, or `fx` has no such
    // element.
    bool SetGpuFx(SGpuFx& fx, const GmVec4& value, u32 element);
    CSystemFidParameters GetParameters() const;
    // Loads the shader of a file, with the changes of `custom` if that is given. Returns null if the file gives no
    // shader.
    static CMwNodRef<CPlugShader> LoadShader(CSystemFid& fid, const CPlugMaterialCustom* custom);

    CFastArray<SBitmapSkip> SkipSamplers;
    CFastArray<SBitmap> Bitmaps;
    CFastArray<SGpuFx> GpuFxColors, GpuFxReals;
    std::vector<CMwNodRef<CSystemFid>> FuncShaderFids;
    SPlugShaderFlagChanges ShaderFlags{ .Override = 0x01FC0000 };
    CMwNodRef<CPlugBitmap> ShadowOpacityBitmap;             // only used by shaders that are translucent and blended
    float VisibleMaxDist = -1, VisibleMinScreenHeight = -1; // 0 or less: the shader's own

private:
    enum EGpuFxForm { kVector, kOneElement, kElements };
    void ArchiveGpuFxs(CClassicArchive& archive, EGpuFxForm form);
    void ArchiveBitmaps(CClassicArchive& archive, bool hasSecondName = false);
    void ArchiveVIds(CClassicArchive& archive, bool hasMask);

    CPlugMaterial* m_Owner = nullptr;
};
