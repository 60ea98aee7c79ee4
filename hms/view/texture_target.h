#pragma once

#include "core/gm/gm_frustum.h"
#include "core/nod.h"
#include "hms/view/view_rect.h"

#include <optional>

// The eye for which a pass is drawn.
enum class EHmsEye : u32 { Left, Right, Both };

// How the picture of the scene is to be drawn.
struct SHmsDrawParams {
    static constexpr u32 kFlipped = 1, kClears = 0x1C;
    static constexpr u32 kWritesRed = 0x08000000, kWritesGreen = 0x10000000, kWritesBlue = 0x20000000,
                         kWritesAlpha = 0x40000000, kWritesAll = 0x78000000;
    // This picture is one of several samples that together make up the shown one.
    static constexpr u32 kOneOfSeveralSamples = 0x02000000;
    static constexpr u32 kWithMotion = 0x01000000, kWithoutShadows = 0x80;

    u32 Flags = kWritesAll | 0x5E; // the bits that have no name here only mean something to renderers
    GmVec4 ClearColor;
};

struct SHmsBlur {
    float Radius = 1;       // in texels
    float CenterWeight = 2; // the weight of the blur's centre, relative to that of its edges
    GmVec4 Scale{ 1, 1, 1, 1 };
    u32 AddressMode = 2;
};

// The values by which a shader compares depths, to find out where little light comes.
struct SHmsOcclusionParams {
    GmFrustum View;
    float ImageRadius = 0; // how far around a pixel depths are compared, on the screen
    GmVec2 Offset;         // the offset of the sample in its pixel
};

// A renderer's texture, for a camera whose picture goes through effects before it is shown. Effects draw with the
// functions of this class. A function draws into the first bitmap that it gets; null stands for the screen.
class CHmsTextureTarget {
public:
    // kFromTop: the renderer takes the origin of the sampled bitmap to be at its top. kDefault only means something to
    // renderers.
    enum EDraw : u32 { kFromTop = 1, kDefault = 2 };
    // What a picture of the scene can show.
    enum EContent : u32 {
        kColors,
        kDepth,
        kDepthBlur,
        kMotion,
        kDepthAndMotion,
        kShadows,
        kShine,
        kFaceNormals,
        kVertexNormals
    };
    // Asks that the next DrawScene() also draws other values of the scene, such as its depths, into a bitmap.
    struct SBitmapRequest {
        EContent Content;
        CMwNodRef<CPlugBitmap> Bitmap;
        u32 RendererValue;
    };

    virtual ~CHmsTextureTarget() = default;
    virtual void Render() = 0;

    void CopyScene(CPlugBitmap* out, const SHmsDrawParams& params)
    {
        DrawScene(out, params);
        BitmapRequests.clear();
    }
    virtual void DrawFullScreen(CPlugBitmap* out, CPlugShader& shader, u32 flags) = 0;
    virtual void DrawTrees(CPlugBitmap* out, std::span<CPlugTree* const> trees, const SHmsDrawParams& params) = 0;
    virtual void CopyBitmap(CPlugBitmap& out, CPlugBitmap& in, float scale) = 0;
    // Shrinks `in` into `out`: each pixel becomes the average of `factor` x `factor` pixels. `factor` is 2 or 4.
    virtual void Downsample(CPlugBitmap& out, CPlugBitmap& in, u32 factor, float scale) = 0;
    virtual void AddUpsampled(CPlugBitmap& out, CPlugBitmap& in, const GmVec4& scale) = 0;
    virtual void Blur(CPlugBitmap& bitmap, const SHmsBlur& blur) = 0;
    virtual void CopyWindow(CPlugBitmap& out, const GmRect& window) = 0;
    virtual void DrawLensDirt(CPlugBitmap& out, float intensity) = 0;
    virtual void RefreshLights() = 0; // call it when the lights of the camera's zone have moved

    // Set by the viewport for each pass.
    GmFrustum Projection;
    SHmsPixelRect PixelRect;
    SHmsNat2 ViewportSize;
    EHmsEye StereoEye = EHmsEye::Both;
    bool IsPickingWhileDrawing = false, IsTiled = false;
    bool IsCapturing = false; // whether the requested capture takes its picture from this target, not from the screen
    CHmsCamera* Camera = nullptr;

    // Whether the scene is drawn into the first or the second one of the viewport's SceneBitmaps. Tone mapping sets it.
    bool IsSceneInFirstBitmap = true;

    // Given by a renderer.
    u32 StereoPassCount = 1;
    CPlugBitmap* DepthBitmap = nullptr;
    bool AllowsMotionBlur = true;
    // If this is not None, the picture shows the materials themselves, and tone mapping leaves it as it is.
    enum class EMaterialView { None, Values, Colors } MaterialView = {};

    // Effects hand the following values on to each other and to the renderer.
    bool AreEffectsDrawn = true;                     // false: effects draw nothing, and only create what they will need
    CPlugBitmap* CurrentEffectDestination = nullptr; // null: the screen
    EContent Content = kColors;                      // what the next picture of the scene shows
    float Exposure = 0;                              // in stops
    // Numbers for GPU programs: those of tone mapping, of the depth of field and of motion blur.
    GmVec4 FilmCurve[2]{ { 0, 0, 1, 1 }, { 0, 1, 0, 0 } };
    GmVec4 DepthBlur, MotionBlur;
    SHmsOcclusionParams OcclusionParams;
    std::vector<SBitmapRequest> BitmapRequests;
    bool NextShowsSameMoment = false;
    u32 EyePass = 0;
    std::optional<GmIso4> ZoneToEye; // from the zone into the view of one eye of a stereoscopic picture
    float DofLensScale = 1, InputMax = 0;
    bool LacksSamples = false;
    float LightDivisor = 1; // samples of supersampling are drawn darker: the renderer divides all lights by this

protected:
    // Draws the scene into `out`, and what BitmapRequests ask for into their bitmaps.
    virtual void DrawScene(CPlugBitmap* out, const SHmsDrawParams& params) = 0;
};

// The effects that a camera's picture goes through.
class CHmsPostEffects {
public:
    virtual void RenderEffects(CHmsTextureTarget& target) = 0;

protected:
    ~CHmsPostEffects() = default;
};
