#pragma once

#include "core/gm/gm_mat4.h"
#include "hms/lightmap/compute/renderer.h"
#include "plug/file/bitmap.h"

#include <algorithm>
#include <functional>
#include <map>

// Notes most of what light maps ask of a rendering engine. `Light` has the sum of the weights that were drawn into each
// target, without those that a later drawing has replaced. ReadBack fills images with `Byte`, unless a test sets
// `MakeImage`. Drawing fails if a test sets `Error` or `FailsWithoutErrorCode`.
struct CRecordingLightMapRenderer final : CHmsLightMapRenderer {
    struct SNote {
        std::string What;
        const CPlugBitmap* Target = nullptr;
        SDraw Draw = {};
        SShadow Shadow = {};
        std::vector<SBlock> Blocks = {};
    };

    u32 Count(std::string_view what) const { return u32(std::ranges::count(Notes, what, &SNote::What)); }
    // Returns the kinds of requests in their order. Requests of the same kind in a row count once.
    std::string GetOrder() const
    {
        std::string order;
        for (const SNote* last = nullptr; const SNote& note : Notes) {
            if (!last || last->What != note.What) order += (order.empty() ? "" : " ") + note.What;
            last = &note;
        }
        return order;
    }

    bool Note(const std::string& what, const CPlugBitmap* target = nullptr, SDraw draw = {}, SShadow shadow = {})
    {
        if (OnRequest) OnRequest(what);
        if (Error != EError::None || FailsWithoutErrorCode) return false;
        Notes.push_back({ what, target, draw, shadow, { draw.Blocks.begin(), draw.Blocks.end() } });
        return true;
    }

    bool CreateTarget(CPlugBitmap&) override { return Error == EError::None && !FailsWithoutErrorCode; }
    void ReleaseTarget(CPlugBitmap&) override {}
    bool Draw(const SDraw& draw) override
    {
        static const char* const s_Passes[] = { "ambient", "sun",      "occlusion", "spot", "ball",
                                                "peel",    "indirect", "several",   "sh",   "sh-indirect" };
        float& light = Light[draw.Target];
        light = (draw.Replaces ? 0 : light) + draw.Weight;
        if (draw.GutterTexelCount != 0) return Note("gutter", draw.Target, draw);
        if (draw.Source == ESource::Harmonics) return Note("harmonics", draw.Target, draw);
        return Note(draw.Source == ESource::Image ? "image" : s_Passes[draw.Pass & 15], draw.Target, draw);
    }
    bool DrawShadow(const SShadow& shadow) override
    {
        return Note(shadow.Peel ? "layer" : "shadow", shadow.Target, {}, shadow);
    }
    bool Clear(CPlugBitmap& target, const GmVec4&) override { return Note("clear", &target); }
    bool Copy(CPlugBitmap& to, CPlugBitmap& from) override
    {
        Light[&to] = Light[&from];
        return Note("copy", &to);
    }
    bool ReadBack(CPlugBitmap& target, CPlugFileImg& image) override
    {
        SPlugImgLayout layout = target.Image->Layout();
        layout.Width = std::min(layout.Width, LargestImageSide);
        layout.Height = std::min(layout.Height, LargestImageSide);
        std::vector<u8> pixels(layout.ByteCount(), Byte);
        if (MakeImage) pixels = MakeImage(target);
        image.SetPixels(layout, std::move(pixels));
        return Note("read", &target);
    }
    bool WriteBack(CPlugBitmap& target, const CPlugFileImg&) override { return Note("write", &target); }
    bool Compress(const CPlugFileImg& image, u32, CPlugFileImg& result) override
    {
        std::vector<u8> pixels = image.Pixels();
        for (u8& byte : pixels) byte = u8(byte + CompressionDeviation);
        result.SetPixels(image.Layout(), std::move(pixels));
        Compressed.push_back(image.Pixels()[0]);
        return Note("compress");
    }
    std::optional<u32> CountVisibleTexels(bool waits) override
    {
        return waits ? std::optional(VisibleTexels) : std::nullopt;
    }
    bool ComputeSkyHarmonics(CPlugSphericalHarmonics&) override { return Note("sky"); }
    GmMat4 GetShadowMatrix() const override { return {}; }

    EError GetLastError() const override { return Error; }
    bool CanDraw() const override { return !IsLost; }
    void EnableShadows(bool isOn) override { AreShadowsEnabled = isOn; }
    void SetSafeMode(bool) override {}
    void UseSingleGpu(bool) override {}
    void RebuildRenderState() override {}
    std::vector<CMwNodRef<CPlugBitmap>> GetFrameTargets() const override { return {}; }
    CHmsViewport* GetViewport() const override { return nullptr; }

    std::vector<SNote> Notes;
    std::map<const CPlugBitmap*, float> Light;
    std::function<void(const std::string& what)> OnRequest;
    std::function<std::vector<u8>(const CPlugBitmap& target)> MakeImage;
    std::vector<u8> Compressed; // the first byte of each image that was compressed
    EError Error = EError::None;
    bool FailsWithoutErrorCode = false, IsLost = false, AreShadowsEnabled = true;
    u32 VisibleTexels = 0;
    u32 LargestImageSide = 16; // most texels along a side of the images from ReadBack, so that tests stay quick
    u8 Byte = 0x3C;            // fills the images from ReadBack; 0x3C3C is about 1 as a 16-bit float
    s8 CompressionDeviation = 0;
};
