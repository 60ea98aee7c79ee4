#pragma once

#include "core/gm/gm_2d.h"
#include "core/gm/gm_box.h"
#include "plug/plug.h"

#include <functional>
#include <optional>

class CHmsViewport;

// What a rendering engine does for light maps: it draws what it is told into targets, and hands their pixels back.
// There is at most one such engine, and none in this program. Requests return false if they fail, and GetLastError
// tells the reason.
class CHmsLightMapRenderer {
public:
    enum class EError : u32 { None, Failed, DeviceLost, OutOfMemory };

    // A part of the scenery with its place in the target. The corners of the target are (-1, -1) and (1, 1).
    struct SBlock {
        CPlugTree* Tree;
        GmIso4 Location;
        GmScaleOffset2 ToTarget;
    };
    enum class ESource : u32 {
        Blocks,    // the given blocks, by the shaders of the pass
        Harmonics, // up to nine quads, one for each coefficient of the sprites or probes
        Image,     // the whole target, by one shader
    };
    struct SDraw {
        CPlugBitmap* Target = nullptr;
        ESource Source = ESource::Blocks;
        u32 Pass = 0; // one of the kinds of pass in EHmsPass, with its flags
        std::span<const SBlock> Blocks = {};
        // may return null: the surface is then left out
        std::function<CPlugShader*(const CPlugShader& surface)> SelectShader = {};
        std::vector<CPlugShader*> QuadShaders = {};
        // for ESource::Harmonics without `QuadShaders`: the colour of each coefficient
        std::vector<GmVec3> QuadColors = {};
        bool Replaces = false; // replaces what the target holds; otherwise the drawing is added to it
        float Weight = 1;
        GmVec2 TexelOffset = {}; // moves all blocks, in the coordinates of the target
        // If not 0: draws nothing but a border of this width around each block, in the colours at the block's edge.
        u32 GutterTexelCount = 0;
        u32 Channels = 0xF; // one bit each for red, green, blue and alpha
    };
    // A request for one layer of the scenery. Each layer shows only what lies behind the surfaces of the layer before.
    struct SPeel {
        u32 Layer = 0;
        CPlugBitmap *FormerDepth = nullptr, *ColorTarget = nullptr;
        float SkyFactor = 0; // the factor for the sky's light, which is drawn where no surface is left
        bool PeelContextFlag = false, IsPeelSwitchOn = false;
    };
    // A request to draw the shadow map of a light, which holds the depths that the light sees.
    struct SShadow {
        CPlugBitmap* Target = nullptr;
        const GxLight* Light = nullptr;
        GmIso4 Location = {};
        GmBoxAligned Receivers = {};
        // The LOD bias of the textures. It is negative, which makes them sharper, if the light has several samples,
        // because together these blur the shadow.
        float LodBias = 0;
        bool IsClippedToReceivers = false;
        std::optional<SPeel> Peel = {};
    };

    virtual bool CreateTarget(CPlugBitmap& target) = 0;
    virtual void ReleaseTarget(CPlugBitmap& target) = 0;
    virtual bool Draw(const SDraw& draw) = 0;
    virtual bool DrawShadow(const SShadow& shadow) = 0;
    virtual bool Clear(CPlugBitmap& target, const GmVec4& color) = 0;
    virtual bool Copy(CPlugBitmap& to, CPlugBitmap& from) = 0;
    virtual bool ReadBack(CPlugBitmap& target, CPlugFileImg& image) = 0;
    virtual bool WriteBack(CPlugBitmap& target, const CPlugFileImg& image) = 0;
    virtual bool Compress(const CPlugFileImg& image, u32 mipCount, CPlugFileImg& result) = 0;
    // Returns how many texels the latest layer shows, or nothing if there is no answer yet.
    virtual std::optional<u32> CountVisibleTexels(bool waits) = 0;
    virtual bool ComputeSkyHarmonics(CPlugSphericalHarmonics& result) = 0; // gives the harmonics of the sky's light
    virtual GmMat4 GetShadowMatrix() const = 0; // leads from the world into the last shadow map

    virtual EError GetLastError() const = 0;
    virtual bool CanDraw() const = 0; // returns false while the device is lost
    virtual void EnableShadows(bool isOn) = 0;
    virtual void SetSafeMode(bool isOn) = 0;
    virtual void UseSingleGpu(bool isOn) = 0;
    virtual void RebuildRenderState() = 0;
    // bitmaps that the renderer uses for its frames
    virtual std::vector<CMwNodRef<CPlugBitmap>> GetFrameTargets() const = 0;
    virtual CHmsViewport* GetViewport() const = 0;

    static CHmsLightMapRenderer* Get() { return s_Instance; }

protected:
    CHmsLightMapRenderer() { s_Instance = this; }
    ~CHmsLightMapRenderer() { s_Instance = nullptr; }

private:
    static inline CHmsLightMapRenderer* s_Instance = nullptr;
};
