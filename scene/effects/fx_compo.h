#pragma once

#include "plug/file/bitmap.h"
#include "plug/shading/gpu_params.h"
#include "plug/shading/shader_apply.h"
#include "scene/effects/fx.h"
#include "scene/effects/fx_program.h"

// A bitmap that an effect draws into. It has the size of the screen, times Mul and divided by Div. If Mul or Div is 0,
// it has the size `FixedSize` instead.
struct SFxTarget {
    const char* Label;
    u32 Mul = 1, Div = 1; // if one of them is 0, `FixedSize` counts instead
    u32 NbComp = 4;
    CPlugBitmap::EColorDepth ColorDepth = CPlugBitmap::kDefaultColorDepth;
    bool IsFloat = false;
    SHmsNat2 FixedSize{ 1, 1 };
};

// One pass of an effect: the shader with which it draws, and the bitmaps that the shader reads.
struct SFxPass {
    struct SSampler {
        u32 Target;
        u32 TextureOp = CPlugBitmapApply::Modulate;
        CPlugBitmapSampler::EFiltering Filtering = CPlugBitmapSampler::Bilinear;
    };

    const char* Label;
    std::initializer_list<SSampler> Samplers;
    const SFxProgram* PixelProgram = nullptr; // null: the effect sets one later, or the samplers make the colour
    const SFxProgram* VertexProgram = nullptr;
    SPlugBlend Blend = kBlendOpaque;
};

// An effect that can have shaders and bitmaps of its own. These shaders and bitmaps are made when the effect is first
// active, or earlier if WantPreLoad is set.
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
    // Add the bitmaps and the shaders, in the order in which the effect numbers them.
    virtual void CreateBitmaps() {}
    virtual void CreateShaders() {}
    virtual void OnViewportResized() {}
    // Returns false if the effect cannot draw, and has drawn nothing.
    virtual bool Draw(CSceneFxNod& nod, CHmsTextureTarget& target) = 0;

    CPlugBitmap& AddBitmap(const SFxTarget& target);
    void AddBitmap(const char* label, CMwNodRef<CPlugBitmap> bitmap); // adds a bitmap that exists already
    void AddBitmaps(std::span<const SFxTarget> targets);
    CPlugShaderApply& AddShader(const SFxPass& pass);
    void AddShader(const char* label, CMwNodRef<CPlugShaderApply> shader);
    void AddShaders(std::span<const SFxPass> passes);
    CPlugBitmap* GetSceneBitmap(u32 index) const { return Viewport ? Viewport->SceneBitmaps[index].Get() : nullptr; }
    void SetDeviceOrigin(CPlugBitmap& bitmap) const;

    void Rebuild(); // makes the resources anew, if they exist, because settings have changed
    // Sets a member from which the resources are made, and rebuilds them.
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

    bool m_CreatesDeviceResourcesEarly = true; // if false, the device creates the resources when they are drawn

private:
    template <class Fx, class Ref> void Assign(Ref Fx::*field, CMwNod* nod)
    {
        Ref& ref = static_cast<Fx*>(this)->*field;
        if constexpr (requires { ref.SetNod(nod); })
            ref.SetNod(nod);
        else
            ref.Set(nod); // for a FidNodRef, which has no SetNod()
    }

    CMwNodLink<CHmsViewport> m_ResourceViewport; // the viewport for which the resources were made
    std::vector<SBitmap> m_Bitmaps;
    std::vector<SShader> m_Shaders;
    SHmsNat2 m_LastViewportSize;
};

inline constexpr u32 kLargestFxBlurRadius = 1024; // in texels, whatever a file asks for
// Returns the factors by which to multiply the two sides of `size`. The sides are then even numbers, and can be halved.
GmVec2 GetFxScaleToEvenSize(SHmsNat2 size);
CMwNodRef<CPlugShaderApply> MakeFxShader(); // makes a shader without light, shadow and fog
void SetFxPrograms(CPlugShaderApply& shader, const SFxProgram* pixelProgram, const SFxProgram* vertexProgram);
// Fill a bitmap with a row of numbers that a program can look up.
void SetFxTexels(CPlugBitmap& bitmap, std::span<const float> texels);
void SetFxTexels(CPlugBitmap& bitmap, std::span<const u16> texels); // a texel of 65,535 stands for 1
// Adds a sampler that suits effects: outside the picture it returns the colour of the edge.
CPlugBitmapApply& AddFxSampler(CPlugShaderApply& shader, const CMwNodRef<CPlugBitmap>& bitmap,
                               const SFxPass::SSampler& settings = {});
void SetUpFxSampler(CPlugBitmapSampler& sampler, CPlugBitmap* bitmap, CPlugBitmapSampler::EFiltering filtering);
// Set the bitmap of a sampler, if the shader has that sampler.
void SetFxBitmap(const CPlugShader& shader, u32 sampler, CPlugBitmap* bitmap);
void SetFxBitmap(const CPlugShader& shader, const char* sampler, CPlugBitmap* bitmap);
// Asks the renderer to draw `content`, such as depths, into the sampler's bitmap together with the next picture of the
// scene. Returns false if the shader has no sampler of that name, or the sampler no bitmap.
bool RequestFxBitmap(CHmsTextureTarget& target, CHmsTextureTarget::EContent content, const CPlugShader& shader,
                     const char* sampler);
