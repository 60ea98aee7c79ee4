#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "plug/shading/material.h"

// Adds behaviour to the surfaces of a material.
class CPlugMaterialFx : public CPlug {
    MW_CLASS(CPlugMaterialFx, CPlug)

    // Bits of GetKindMask: what the effect does.
    enum EKind : u32 { kOnObject = 1, kApplyToTree = 2, kBuildForTree = 4, kDynamic = 8 };
    virtual u32 GetKindMask() const = 0;
    virtual void ApplyToTree(CPlugTree&) {}
    virtual void BuildForTree(CPlugTree&) {}
    // Returns this effect if it is for a simulation (kDynamic), or the first such effect of a list. Otherwise returns
    // null.
    virtual CPlugMaterialFx* GetDynamicFx() { return nullptr; }
};

// Sets flags of the trees that have the material. Materials now have these flags themselves: loading moves them there.
class CPlugMaterialFxFlags : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxFlags, CPlugMaterialFx)

    u32 GetKindMask() const override { return FxFlags.Unnamed ? kApplyToTree | kOnObject : u32(kApplyToTree); }
    void ApplyToTree(CPlugTree& tree) override;

    CPlugMaterial::SFlags FxFlags{ .IsFromMaterial = false };
};

// Fur as shells around the surface, each in its own colour.
class CPlugMaterialFxFur : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxFur, CPlugMaterialFx)

    u32 GetKindMask() const override { return ShellCount ? kOnObject | kBuildForTree : 0; }
    // Gives the shells their colours, and sorts the triangles so that the inner shells are drawn first. The red of a
    // vertex says how far out it lies.
    void BuildForTree(CPlugTree& tree) override;

    u32 ShellCount = 4;
    float ShellThick = 1;
    GmColor ShellLowRGB, ShellHighRGB{ 1, 1, 1 };
    float ShellLowAlpha = 1, ShellHighAlpha = 1;
    u32 FenceCount = 2;
    float FenceHeight = 3;
    CMwNodRef<CPlugBitmap> FenceBitmap;
};

// Several effects in one.
class CPlugMaterialFxs : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxs, CPlugMaterialFx)

    u32 GetKindMask() const override;
    void ApplyToTree(CPlugTree& tree) override;
    void BuildForTree(CPlugTree& tree) override;
    CPlugMaterialFx* GetDynamicFx() override;

    CFastArray<CMwNodRef<CPlugMaterialFx>> MaterialFxs;

private:
    void ReplaceListsByTheirEffects(CClassicArchive& archive);
    void Add(CPlugMaterialFx* fx); // does nothing if `fx` is a list of effects
    std::vector<CPlugMaterialFx*> GetEffects() const;
};

// Settings for a surface that gets bumps in a simulation. Files hold them; nothing here reads them.
class CPlugMaterialFxDynaBump : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxDynaBump, CPlugMaterialFx)

    u32 GetKindMask() const override { return kDynamic; }
    CPlugMaterialFx* GetDynamicFx() override { return this; }

    bool IsCollidable = false;
    float SpeedMaxIntens = 30, MaxIntens = 0.5f;
    float Inter1SizeX = 2, Inter1SizeZ = 5;
};

// Marks a material whose objects move in a simulation. Nothing here reads it.
class CPlugMaterialFxDynaMobil : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxDynaMobil, CPlugMaterialFx)

    u32 GetKindMask() const override { return kDynamic; }
    CPlugMaterialFx* GetDynamicFx() override { return this; }
};

// Settings for tools that compute the colours of vertices, with rays towards the surfaces of some materials. Nothing
// here reads them.
class CPlugMaterialFxGenCV : public CPlugMaterialFx {
    MW_CLASS(CPlugMaterialFxGenCV, CPlugMaterialFx)

    u32 GetKindMask() const override { return kBuildForTree; }

    float DeltaYMax = 1, DeltaYMin = -10;
    CFastArray<CMwNodRef<CPlugMaterial>> MaterialToRayCasts;
};
