#pragma once

#include "plug/shading/shader.h"

// Adds plain lighting: how a surface reflects light from all around and from lamps, and how it glows by itself. The
// colours come either from the shader or from the vertices (CV).
class CPlugShaderGeneric : public CPlugShader {
    MW_CLASS(CPlugShaderGeneric, CPlugShader)

    enum EVertexColor : u32 { Custom, CopyGlobal, CopyVertex, LightGlobal, LightVertex, Disabled };

    struct SLighting {
        bool UseAmbient : 1 = true;
        bool UseAmbientCV : 1 = false;
        bool UseDiffuse : 1 = true;
        bool UseDiffuseCV : 1 = false;
        bool UseSpecular : 1 = false;
        bool UseEmissive : 1 = false;
        bool UseEmissiveCV : 1 = false;
        bool NormalizeNs : 1 = false;
        bool OnlyInfiniteLights : 1 = false;
        bool DblSidedLighting : 1 = false;
        bool IsCustom : 1 = false;
        bool IsDisabled : 1 = false;
        u32 Unused : 20 = 0;
    };
    // Files hold this struct as it is in memory.
    struct SColors {
        GmColor AmbientRGB{ 1, 1, 1 };
        GmColor DiffuseRGB{ 1, 1, 1 };
        float DiffuseAlpha = 1;
        GmColor SpecularRGB{ 1, 1, 1 };
        float SpecularExp = 20;
        GmColor EmissiveRGB{ 1, 1, 1 };
        float Unused[3] = {};
        GmColor WireRGB{ 1, 1, 1 };
        float WireAlpha = 1;
        SLighting Lighting;
    };
    static_assert(sizeof(SColors) == 88);

    // Reads or sets the lighting flags as one mode, which says where the colour comes from and whether it is lit.
    EVertexColor GetVertexColor() const;
    void SetVertexColor(EVertexColor mode);
    void SetVertexColorMode(EVertexColor mode, const GmColor& color, float alpha = 1);

    void SetGlobalColor(const GmColor& color, float alpha, bool isAmbientLit, bool isDiffuseLit);
    void SetVertexColorLighting(bool isAmbientLit, bool isDiffuseLit);
    bool GetGlobalColor(GmColor* color, float* alpha) const;
    // Returns false, and sets nothing, if the vertices give the colour.
    virtual bool SetGlobalAlpha(float alpha);

    u32 GetVertexRequirements() const override;
    bool UsesPreLightV() const; // whether light that is baked into the vertices can replace the shader's own lighting
    void CollectDependencies(const CSystemFidParameters& source, CSystemFidParameters& used,
                             std::vector<SFidDependency>& files) override;

    SColors Colors;

private:
    EVertexColor GetVertexColorMode() const;
    void ReadOldColors(CClassicArchive& archive);
};
