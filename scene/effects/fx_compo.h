#pragma once

#include "plug/file/bitmap.h"
#include "plug/shading/gpu_params.h"
#include "plug/shading/shader_apply.h"
#include "scene/effects/fx.h"
#include "scene/effects/fx_program.h"

// A bitmap that an effect draws into. Its size is that of the screen, times Mul and through Div, or one of its own.
struct SFxTarget {
    const char* Label;
    u32 Mul = 1, Div = 1; // 0: Size
    u32 NbComp = 4;
    CPlugBitmap::EColorDepth ColorDepth = CPlugBitmap::kDefaultColorDepth;
    bool IsFloat = false;
    SHmsNat2 Size{ 1, 1 };
};

// A shader that draws over the whole picture.
struct SFxPass {
    struct SSampler {
        u32 Target;
        u32 TextureOp = CPlugBitmapApply::Modulate;
        CPlugBitmapSampler::EFiltering Filtering = CPlugBitmapSampler::Bilinear;
    };

    const char* Label;
    std::initializer_list<SSampler> Samplers;
    const SFxProgram* PixelProgram = nullptr; // none: the samplers' operations
    const SFxProgram* VertexProgram = nullptr;
    SPlugBlend Blend = kBlendOpaque;
};

// An effect that draws in several passes, by way of bitmaps of its own. These are made when it is first active.
class CSceneFxCompo : public CSceneFx {
    MW_CLASS(CSceneFxCompo, CSceneFx)

    struct SBitmap {
        const char* Label;
        CMwNodRef<CPlugBitmap> Bitmap;
        SHmsNat2 SizeRatio;
    };
    struct SShader {
        const char* Label;
        CMwNodRef<CPlugShaderApply> Shader;
    };

    void CreateResources() override;
    void OnArchiveRead() override { Rebuild(); }
    void Render(CSceneFxNod& nod, CHmsTextureTarget& target) final;
    std::span<const SBitmap> GetBitmaps() const { return m_Bitmaps; }
    std::span<const SShader> GetShaders() const { return m_Shaders; }

protected:
    // In the order in which the effect numbers them.
    virtual void CreateBitmaps() {}
    virtual void CreateShaders() {}
    virtual void OnViewportResized() {}
    virtual bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) = 0; // false: it cannot, and has drawn nothing

    CPlugBitmap& AddBitmap(const SFxTarget& target);
    void AddBitmap(const char* label, CMwNodRef<CPlugBitmap> bitmap); // one that is there already
    void AddBitmaps(std::span<const SFxTarget> targets);
    CPlugShaderApply& AddShader(const SFxPass& pass);
    void AddShader(const char* label, CMwNodRef<CPlugShaderApply> shader);
    void AddShaders(std::span<const SFxPass> passes);
    CPlugBitmap* GetSceneColor(u32 index) const { return Viewport ? Viewport->SceneColors[index].Get() : nullptr; }
    void SetDeviceOrigin(CPlugBitmap& bitmap) const;

    void Rebuild(); // after a change of what shapes them; nothing that does not exist
    // For members that they are made of.
    template <auto Field> void SetPart(CMwNod* nod)
    {
        Assign(Field, nod);
        Rebuild();
    }
    CPlugBitmap* GetBitmap(u32 index) const
    {
        return index < m_Bitmaps.size() ? m_Bitmaps[index].Bitmap.Get() : nullptr;
    }
    CPlugShaderApply* GetShader(u32 index) const
    {
        return index < m_Shaders.size() ? m_Shaders[index].Shader.Get() : nullptr;
    }

    void DrawFullScreen(CHmsTextureTarget& target, CPlugShader& shader, u32 flags = kDrawFlags) const;
    static constexpr u32 kDrawFlags = CHmsTextureTarget::kFromTop | CHmsTextureTarget::kDefault;

    bool m_PreparesResources = true; // else the device makes them as they are drawn

private:
    template <class Fx, class Ref> void Assign(Ref Fx::*field, CMwNod* nod)
    {
        Ref& ref = static_cast<Fx*>(this)->*field;
        if constexpr (requires { ref.SetNod(nod); })
            ref.SetNod(nod);
        else
            ref.Set(nod); // a file and what is in it
    }

    CMwNodLink<CHmsViewport> m_Creator; // for which they were made
    std::vector<SBitmap> m_Bitmaps;
    std::vector<SShader> m_Shaders;
    SHmsNat2 m_ViewportSize;
};

inline constexpr u32 kLargestFxBlur = 1024; // in texels, whatever a file asks for
GmVec2 GetFxEvenScale(SHmsNat2 size);       // to the next even one, which has a half
CMwNodRef<CPlugShaderApply> MakeFxShader(); // without light, shadow and fog
void SetFxPrograms(CPlugShaderApply& shader, const SFxProgram* pixelProgram, const SFxProgram* vertexProgram);
// A row of numbers for a program to look up.
void SetFxTexels(CPlugBitmap& bitmap, std::span<const float> texels);
void SetFxTexels(CPlugBitmap& bitmap, std::span<const u16> texels); // of 65,535
// A sampler as effects want it: the picture ends at its edges.
CPlugBitmapApply& AddFxSampler(CPlugShaderApply& shader, const CMwNodRef<CPlugBitmap>& bitmap,
                               const SFxPass::SSampler& settings = {});
void SetUpFxSampler(CPlugBitmapSampler& sampler, CPlugBitmap* bitmap, CPlugBitmapSampler::EFiltering filtering);
// If the shader has that sampler.
void SetFxBitmap(const CPlugShader& shader, u32 sampler, CPlugBitmap* bitmap);
void SetFxBitmap(const CPlugShader& shader, const char* sampler, CPlugBitmap* bitmap);
// Has the sampler's bitmap drawn with the next picture of the scene. False when the shader has none of that name.
bool RequestFxBitmap(CHmsTextureTarget& target, CHmsTextureTarget::EContent content, const CPlugShader& shader,
                     const char* sampler);
