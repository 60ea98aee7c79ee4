#pragma once

#include "core/gm/gm.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "curve/func.h"

#include <algorithm>
#include <array>
#include <bit>

// Animates one layer of a shader: moves, turns or scales its texture, or changes its picture.
class CFuncShaderLayerUV : public CFuncShader {
    MW_CLASS(CFuncShaderLayerUV, CFuncShader)

    enum ESignalType : u32 {
        TransLinear,
        TransCircular,
        Rotate,
        TransSubTexture,
        TransLinearScale,
        CopySubTexture,
        Scale,
        Reset,
        TransSubTexture2,
        ToComponents,
        TransLinearScaleRotate,
    };
    struct SFlags { // files hold these flags as one word
        ESignalType SignalType : 8 = TransLinear;
        bool EnablePingPong : 1 = false;
        bool EnableSmooth : 1 = false;
        u32 Unnamed : 22 = 0;
    };

    CFuncShaderLayerUV() { ResetSignalValues(); }

    CFuncStateRef NewCache(CPlugShader& shader) const override;
    void Apply(float x, CPlugShader& shader, CFuncStateRef& cache) override;
    void Restore(CPlugShader& shader, CFuncStateRef& cache) override;
    void OnShaderLoaded(CPlugShader& shader) override; // called for a shader that was loaded with this function
    const CFastString* GetLayerName() const override { return &LayerName; }

    void SetSignalType(ESignalType type); // if the type changes, the values of the new type get their defaults

    // The name of the shader's layer that this function changes. If the shader has no layer of this name, its last
    // layer is changed.
    CFastString LayerName = "EnvMap";
    s32 LayerIndex = -1; // only from old files: the layer's number, from which OnShaderLoaded finds LayerName
    SFlags Flags;
    float Angle = 0; // in degrees: the fixed angle by which TransLinearScaleRotate turns the texture

private:
    // All signal types keep their values in the six words of `m_Words`. "Base" and "NbSubTexture", for example, share
    // the first word.
    template <class T> T Get(u32 word) const
    {
        std::array<u32, sizeof(T) / 4> words;
        std::copy_n(&m_Words[word], words.size(), words.begin());
        return std::bit_cast<T>(words);
    }
    template <class T> void Set(u32 word, const T& value)
    {
        std::ranges::copy(std::bit_cast<std::array<u32, sizeof(T) / 4>>(value), &m_Words[word]);
    }
    bool GetBit(u32 word, u32 bit) const { return m_Words[word] >> bit & 1; }
    void SetBit(u32 word, u32 bit, bool value) { m_Words[word] = (m_Words[word] & ~(1u << bit)) | u32(value) << bit; }

    ESignalType GetSignalType() const { return Flags.SignalType; }
    float GetAngleStart() const { return Get<float>(2); }
    float GetAngleEnd() const { return Get<float>(3); }
    // GetNbSubTexture and GetNbSubTexturePerLine return at least 1, because tools can set the same words to 0 under
    // another name, such as "Base".
    u32 GetNbSubTexture() const { return std::max(m_Words[0], 1u); }
    u32 GetNbSubTexturePerLine() const { return std::max(m_Words[1], 1u); }
    u32 GetLineCount() const { return (GetNbSubTexture() - 1) / GetNbSubTexturePerLine() + 1; }
    u32 GetSubTexture(float u) const;
    void SetAngleStart(float degrees);
    void SetAngleEnd(float degrees);
    void SetNbSubTexture(u32 count);
    void SetNbSubTexturePerLine(u32 count);
    u32 GetLayerEnum() const;
    void SetLayerEnum(u32 layer);
    CPlugBitmap* GetBitmapCopy() const;
    void SetBitmapCopy(CPlugBitmap* copySource);

    void ResetSignalValues();
    void ArchiveReals(CClassicArchive& archive, u32 count);
    void ArchiveBit(CClassicArchive& archive, u32 word, u32 bit);
    void ArchiveSubTextureCounts(CClassicArchive& archive);
    void ArchiveCopySource(CClassicArchive& archive);
    void ReadPingPong(CClassicArchive& archive);
    void ReadOldGrid(CClassicArchive& archive);
    void ReadOldHead(CClassicArchive& archive);

    u32 FindLayerIndex(const CPlugShader& shader) const;
    CPlugBitmapApply* GetLayerIfCached(const CPlugShader& shader, CFuncStateRef& cache) const;
    std::array<float, 6> GetTransform(float u) const; // a 2 x 2 matrix and an offset
    std::array<float, 6> GetSubTextureTransform(float u) const;
    void RequestSubTexture(float u, CPlugBitmap& target) const;

    std::array<u32, 6> m_Words{};
    CMwNodRef<CPlugBitmap> m_CopySource;
    CMwNodLink<CPlugShader> m_OwnerShader; // the shader loaded with this function: LayerEnum chooses one of its layers
};
template <>
inline constexpr SMwEnum EnumOf<CFuncShaderLayerUV::ESignalType> = {
    "SignalType",
    { "TransLinear", "TransCircular", "Rotate", "TransSubTexture", "TransLinearScale", "CopySubTexture", "Scale",
      "Reset", "TransSubTexture2", "=>Comp", "TransLinearScaleRotate" }
};
